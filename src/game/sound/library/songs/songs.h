// How the game starts songs, changes them, and goes from one to the next. Up to eight play at once.
#pragma once

#include "game/sound/library/lock.h"
#include "game/sound/library/voices/volume_groups.h"

namespace game {

constexpr u16 normal_song_speed = 256;

struct SongStartParams {
    enum : u32 { HasTrackMask = 0x01, HasSpeed = 0x02, Fades = 0x04, HasTrackGroups = 0x08, Paused = 0x10 };

    u32 flags;
    u32 track_mask[2];
    Small<u16> speed, fade_ms;
    Small<u8> volume;
    GAP(0x11, 0x12)
    Small<u8> track_group_count;
    GAP(0x13, 0x14)
    Ptr<u8> track_groups;  // pairs of a track and its volume group
    Small<u8> faded_group_count;
    GAP(0x19, 0x1C)
    Ptr<u8> faded_groups;  // besides the song's own
};
static_assert(sizeof(SongStartParams) == 0x20);

// The song must be one of a pushed group. Gives its handle, or -1.
extern Routine<s32(u16 group_id, u16 song_id, Ptr<void> data, Ptr<SongStartParams> parameters)> start_group_song,
    start_group_song_held;

// A pause cuts off the notes that sound.
extern Routine<void(s32 handle)> song_stop, song_pause, song_resume;
extern Routine<void(s32 handle, u16 speed)> song_set_speed;
extern Routine<void(s32 handle, u32 low_tracks, u32 high_tracks)> song_set_track_mask;
extern Routine<void(u8 volume, u16 milliseconds, s32 handle, FadeEnd end)> song_fade;
extern Routine<void(s32 handle, u8 track, u8 group)> song_set_track_group;

// These give 0 for a song that is over.
extern Routine<s32(s32 handle)> song_is_active, song_get_loop_count, song_get_group;
extern Routine<s32(s32 handle, u8 loops)> song_set_looping;

// Fades one song out and another in.
struct SongCommand {
    enum : u8 {
        PausesOld = 0x01,
        Continues = 0x02,  // the next song, instead of starting one
        Deferred = 0x04,   // to the old song's next trigger
        StartsPaused = 0x08,
        HasTrackMask = 0x10,
        HasSpeed = 0x20,
        MutesOld = 0x40,
        StartsMuted = 0x80,
    };

    s32 old_song;
    Small<u16> fade_out_ms;
    GAP(0x06, 0x08)
    s32 next_song;
    Small<u16> fade_in_ms;
    GAP(0x0E, 0x10)
    Ptr<void> data;
    Small<u16> group_id, song_id;
    Small<u8> volume;
    GAP(0x19, 0x1C)
    u32 track_mask[2];
    Small<u16> speed;
    Small<u8> flags;
    GAP(0x27, 0x28)
};
static_assert(sizeof(SongCommand) == 40);

// The result becomes the new song's handle. While the command waits, it is one with this mark, by which the routines
// above change the command.
constexpr s32 deferred_song = s32(0x80000000);
extern Routine<void(const SongCommand& command, Ptr<s32> result)> song_command, run_song_command;
extern Routine<s32(const s32& result)> song_command_done;

}

namespace game::synth {

// For those who hold the lock.
extern Routine<s32(u32 programs, u32 drums, u32 setup, Ptr<void> data, Ptr<SongStartParams> parameters)> sequencer_start_song;
extern Routine<void(s32 handle)> song_stop_unlocked, song_pause_unlocked, song_resume_unlocked;
extern Routine<void(s32 handle, u16 speed)> song_set_speed_unlocked;
extern Routine<void(s32 handle, u32 low_tracks, u32 high_tracks)> song_set_track_mask_unlocked;
extern Routine<void(u8 volume, u16 milliseconds, s32 handle, FadeEnd end)> song_fade_unlocked;
extern Routine<void()> stop_all_songs;

// A song's place among the eight, with the mark of a deferred song if the handle has it, or -1.
extern Routine<s32(s32 handle)> find_song_slot;

struct Transition;
void run_transition(const Transition& transition);

}
