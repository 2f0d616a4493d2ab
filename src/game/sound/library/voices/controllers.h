// The controllers of each channel, and how a voice's parameters follow them.
#pragma once

#include "game/sound/library/voices/commands.h"
#include "guest/routine.h"

namespace game::synth {

constexpr u32 song_slots = 8;

struct Voice;

// Each song has its channels. Without a slot there is one for each voice, which sound effects use.
struct ChannelId {
    u8 number = no_byte, slot = no_byte;
};

struct Channel {
    ChannelId id;
    std::array<u8, controller::Count> values{};
    u8 last_key = no_byte;
    bool glides = false;           // a new note takes over the voices that sound
    const Voice* owner = nullptr;  // started last

    void set(u8 number, u32 value) const;  // seven bits
    void set_wide(u8 number, u32 value) const;
    void set_last_key(u8 key) const;
    s32 get_wide(u8 number) const;  // fourteen bits, whatever it holds
};
Channel* find_channel(ChannelId id);  // null without a number

// Whoever changes a channel does it by these.
extern Routine<void(u8 controller, u8 channel, u8 slot, u8 value)> set_channel_controller;
extern Routine<void(u8 channel, u8 slot)> reset_channel_controllers;
extern Routine<void(u8 channel, u8 slot, u8 value)> set_channel_last_key, set_channel_portamento_flag;
extern Routine<u8(u8 channel, u8 slot)> get_channel_portamento_flag;

u8 map_macro_controller_number(u8 number);

using Oscillations = std::array<s16, 2>;

// A parameter of a voice, made of up to four controllers.
class Mapping {
public:
    struct Term {
        u8 source;
        command::Combination combination = command::Replacing;
        s16 scale = 0x100;
    };

    Mapping(u8 usual_source) : terms{{{usual_source}}} {}
    void connect(const Term& term);
    s32 evaluate(const Channel& channel, Oscillations oscillations) const;

private:
    std::array<Term, 4> terms;
    u8 count = 1;
    bool is_usual = true;
};

}
