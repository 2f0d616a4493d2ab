// Writes songs as the sound library plays them. Times are ticks, and may be given in any order.
//
//     const Pattern riff = Pattern().note(0, 48, beat).note(beat, 55, beat / 2);
//     const Track bass{.channel = 0, .passages = {{0, riff}, {4 * beat, riff, 5}}};
//     put_resource(16, song_file({.tempo = 132, .tracks = {bass}, .loop_end = 8 * beat}));
#pragma once

#include "cartridge/data.h"
#include "game/sound/library/data/formats.h"

#include <map>

namespace cartridge::sound {

constexpr u32 beat = game::synth::ticks_per_beat;

// Its ticks count from where a track starts it.
struct Pattern {
    struct Event {
        u8 key, velocity;
        std::optional<u16> length = {};
    };
    using Curve = std::map<u32, s32>;

    std::multimap<u32, Event> events;
    Curve bends = {}, modulations = {};  // controller values by tick; a bend rests at 8192

    Pattern& note(u32 tick, s32 key, u32 length, u8 velocity = 100);
    Pattern& program(u32 tick, u8 number);
    Pattern& controller(u32 tick, u8 number, u8 value);
    Pattern& trigger(u32 tick);  // where a deferred change of songs takes place
};

// A pattern takes the place of the one before it, whose notes end by themselves.
struct Passage {
    u32 tick;
    Pattern pattern;
    s8 transpose = 0, velocity_offset = 0;
};

struct Track {
    u8 channel = 0;
    std::vector<Passage> passages;
};

struct Song {
    u32 tempo = 120;
    std::vector<Track> tracks;
    u32 loop_start = 0, loop_end = 0;       // without an end it plays once
    std::map<u32, u32> tempo_changes = {};  // by tick
};

File song_file(const Song& song);

}
