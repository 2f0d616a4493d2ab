// The controllers of each channel, and how a voice's parameters follow them.
#pragma once

#include "game/sound/library/voices/commands.h"

#include <optional>

namespace game::synth {

constexpr u32 song_slots = 8;

struct Voice;

class Channel {
public:
    std::optional<u8> last_key;
    bool glides = false;           // a new note takes over the voices that sound
    const Voice* owner = nullptr;  // started last

    void reset();
    void set(u8 number, u32 value);  // seven bits
    void set_wide(u8 number, u32 value);
    s32 get_wide(u8 number) const;  // fourteen bits, whatever it holds

private:
    std::array<u8, controller::Count> values{};
};

// Each song has its channels. Without a slot there is one for each voice, which sound effects use.
struct ChannelId {
    u8 number = no_byte, slot = no_byte;
};
Channel* find_channel(ChannelId id);  // null without a number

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
