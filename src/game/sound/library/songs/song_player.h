// Plays songs: their tracks start patterns, and the patterns start notes and move controllers.
#pragma once

#include "game/sound/library/data/registry.h"
#include "game/sound/library/songs/songs.h"
#include "game/sound/library/voices/controllers.h"

#include <vector>

namespace game::synth {

// Ticks of a song, with 16 bits of fraction.
using SongTime = u64;

// The bends or the modulations of a pattern.
struct Curve {
    u32 next = 0;  // 0 at its end
    u32 tick = 0;
    u16 value = 0;
};

struct PatternPlayer {
    SongTime clock = 0;
    u32 next_event = 0, last_tick = 0;
    Curve bends = {}, modulations = {};
    u8 channel = 0;
    s8 transpose = 0, velocity_offset = 0;
};

struct Track {
    u32 entries = 0, next_entry = 0;
    SongTime clock = 0;
    u8 volume_group = 0;
    PatternPlayer pattern = {};
};

struct SongNote {
    s32 handle;
    u32 end_tick;
    SongTime clock;  // of its pattern, which may be replaced before the note ends
    bool is_held = true;
};

// A SongCommand, kept until it is due.
struct Transition {
    s32 old_song = 0, next_song = 0;
    u16 fade_out_ms = 0, fade_in_ms = 0;
    Ptr<void> data = {};
    u16 group_id = 0, song_id = 0;
    u8 volume = 0;
    std::array<u32, 2> track_mask{};
    u16 speed = 0;
    u8 flags = 0;
    Ptr<s32> result = {};  // without it no song follows
};

struct Song {
    bool is_used = false, is_playing = false;
    s32 handle = no_handle;
    u32 data = 0;
    Orchestra orchestra{};
    std::array<std::optional<ProgramEntry>, song_channels> programs{};
    std::array<Track, song_tracks> tracks{};
    std::array<u32, 2> track_mask{~0u, ~0u};
    std::vector<SongNote> notes = {};

    u32 tempo = 0;
    u16 speed = normal_song_speed;
    u32 next_tempo_change = 0;
    SongTime tempo_clock = 0, step = 0;
    bool loops = true;
    u16 loop_count = 0;

    Transition transition = {};
    bool waits_for_trigger = false;

    u8 slot() const;
    u8 volume_group() const { return first_song_group + slot(); }
};

std::span<Song> songs();

Song* begin_song(const Orchestra& orchestra, u32 data);  // null when all slots are used
void play_songs(s32 samples);                            // as far as they get in that many of the output

// The ticks in 8 seconds: of a slot's song, or with no_byte of what belongs to none.
constexpr u32 usual_tempo = 120;
extern Routine<void(u32 tempo, u8 slot)> set_song_tempo_rate;
u32 tempo_rate(u8 slot);

// For each program's number its place in a list of them, or no_byte.
constexpr u32 program_numbers = 128;
extern Routine<void(Ptr<u8> map, u32 programs)> build_program_map;

extern Routine<void(s32 song, u8 program, u8 channel)> set_channel_program;

}
