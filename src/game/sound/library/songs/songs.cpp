/*
 * Controls songs by handle and carries out the change from one song to the next. A plain handle
 * leads to the song itself. One with the deferred mark leads to the Transition stored in the old
 * song's slot, so the same routines either act on a song at once or rewrite the command that
 * waits. The unlocked routines do the work, and most of the public ones reach them through
 * when_running. run_song_command runs a transition immediately or leaves it in the slot, from
 * where the song player runs it at a trigger.
 */
#include "game/sound/library/songs/songs.h"

#include "game/sound/library/songs/song_player.h"
#include "game/sound/library/voices/voices.h"

namespace game::synth {

GAME_ROUTINE(0x80017644, s32, find_song_slot)(s32 handle)
{
    // The mark is taken off for the search and put back on the result: a deferred handle whose
    // song is in slot 3 gives 0x80000003. That is negative but differs from no_handle, so callers
    // must tell the two apart.
    for (const Song& song : songs())
        if (sound_library_running && song.is_used && song.handle == (handle & ~deferred_song))
            return song.slot() | (handle & deferred_song);
    return no_handle;
}

static Song* find_slot(s32 handle)
{
    const s32 slot = find_song_slot(handle);
    // The remainder drops the mark: with eight slots, 0x80000003 gives 3.
    return slot == no_handle ? nullptr : &songs()[u32(slot) % song_slots];
}

// A handle names a song or the change that waits in it, never both.
static Song* find_song(s32 handle) { return handle & deferred_song ? nullptr : find_slot(handle); }

static Transition* find_transition(s32 handle)
{
    Song* song = handle & deferred_song ? find_slot(handle) : nullptr;
    return song ? &song->transition : nullptr;
}

static void set_track_group(Song& song, u8 track, u8 group, GroupClass group_class)
{
    // A track or group out of range is ignored. The class goes to the group as a whole, not to
    // this track alone.
    if (track >= song_tracks || !is_volume_group(group)) return;
    song.tracks[track].volume_group = group;
    set_group_class(group, group_class);
}

GAME_ROUTINE(0x80018C2C, void, song_pause_unlocked)(s32 handle)
{
    // While the old song plays, a waiting change is only noted as starting paused, and the old
    // song itself goes on.
    if (Transition* next = find_transition(handle); next && find_slot(handle)->is_playing)
        next->flags |= SongCommand::StartsPaused;
    if (Song* song = find_song(handle)) {
        song->is_playing = false;
        for (const SongNote& note : song->notes) stop_handle_voices(note.handle);
        // The voices have been stopped, so their handles are of no more use. After a resume these
        // notes do not come back, and the song goes on with the next events.
        song->notes.clear();
    }
}

GAME_ROUTINE(0x80018D40, void, song_stop_unlocked)(s32 handle)
{
    // Without a result the transition still fades the old song out at its trigger, but starts
    // nothing after it.
    if (Transition* next = find_transition(handle); next && find_slot(handle)->is_playing) next->result = nullptr;
    if (Song* song = find_song(handle)) {
        // The pause has to come first: it finds the song only while it is in use, and it needs the
        // list of notes to cut off their voices.
        song_pause_unlocked(handle);
        song->is_used = false;
    }
}

GAME_ROUTINE(0x80018E6C, void, stop_all_songs)()
{
    // Free slots may still hold an old handle, but the search passes over songs that are not in
    // use.
    for (const Song& song : songs()) song_stop_unlocked(song.handle);
}

GAME_ROUTINE(0x80018FEC, void, song_resume_unlocked)(s32 handle)
{
    if (Transition* next = find_transition(handle)) next->flags &= u8(~SongCommand::StartsPaused);
    // The clocks stood still during the pause, so the song continues where it was.
    if (Song* song = find_song(handle)) song->is_playing = true;
}

GAME_ROUTINE(0x80018F20, void, song_set_speed_unlocked)(s32 handle, u16 speed)
{
    // The song player reads the speed at each tick, so a new one counts from the next step on.
    if (Song* song = find_song(handle)) song->speed = speed;
    if (Transition* next = find_transition(handle)) {
        next->speed = speed;
        // run_transition looks at the speed only with this flag set, so value and flag must be set
        // together.
        next->flags |= SongCommand::HasSpeed;
    }
}

GAME_ROUTINE(0x800190AC, void, song_set_track_mask_unlocked)(s32 handle, u32 low_tracks, u32 high_tracks)
{
    // The mask is asked when a note starts. Notes that already sound play to their end.
    if (Song* song = find_song(handle)) song->track_mask = {low_tracks, high_tracks};
    if (Transition* next = find_transition(handle)) {
        next->track_mask = {low_tracks, high_tracks};
        next->flags |= SongCommand::HasTrackMask;
    }
}

GAME_ROUTINE(0x80019194, void, song_fade_unlocked)(u8 volume, u16 milliseconds, s32 handle, FadeEnd end)
{
    if (const Song* song = find_song(handle)) {
        // Tracks may have been moved to groups of their own, so each one's group is faded. Only
        // the fade of the song's own group carries the end and the handle, so that the song is
        // stopped or paused by one fade and not by every track's.
        for (const Track& track : song->tracks) start_group_fade(volume, milliseconds, track.volume_group, FadeEnd::Nothing, 0);
        start_group_fade(volume, milliseconds, song->volume_group(), end, handle);
    }
    Transition* next = find_transition(handle);
    // From here on only a waiting change is altered. Bits above the low four are dropped, and ends
    // beyond Mute change nothing.
    end = FadeEnd(u8(end) & 0x0F);
    if (!next || end > FadeEnd::Mute) return;
    // Stopping cancels the next song. Any other end makes the volume the one that the next song
    // will fade to, while the milliseconds are not used here.
    if (end == FadeEnd::Stop) next->result = nullptr;
    else next->volume = volume;
    if (end == FadeEnd::Pause) next->flags |= SongCommand::StartsPaused;
    if (end == FadeEnd::Mute) next->flags |= SongCommand::StartsMuted;
}

static void apply(const SongStartParams& parameters, Song& song)
{
    const auto fade = [&](u8 group) { start_group_fade(parameters.volume, parameters.fade_ms, group, FadeEnd::Nothing, 0); };
    const u32 flags = parameters.flags;
    if (flags & SongStartParams::HasTrackMask) song.track_mask = std::to_array(parameters.track_mask);
    if (flags & SongStartParams::HasSpeed) song.speed = parameters.speed;
    if (flags & SongStartParams::HasTrackGroups)
        for (u32 i = 0; i < parameters.track_group_count; ++i)
            set_track_group(song, parameters.track_groups[2 * i], parameters.track_groups[2 * i + 1], GroupClass::Songs);
    // Only the song's own group and those listed are faded. A track moved to another group just
    // above is left out unless that group is in the list.
    if (flags & SongStartParams::Fades) {
        fade(song.volume_group());
        for (u32 i = 0; i < parameters.faded_group_count; ++i) fade(parameters.faded_groups[i]);
    }
    // begin_song leaves the song playing, so this is what holds a paused start back before its
    // first tick.
    song.is_playing = !(flags & SongStartParams::Paused);
}

GAME_ROUTINE(0x800178B0, s32, sequencer_start_song)
(u32 programs, u32 drums, u32 setup, Ptr<void> data, Ptr<SongStartParams> parameters)
{
    Song* song = begin_song({programs, drums, setup}, data.address);
    // A faded song leaves its group silent. But a mod may hold all songs down.
    if (song && volume_group(song->volume_group()).song != no_handle)
        start_group_fade(full_volume, 0, song->volume_group(), FadeEnd::Nothing, no_handle);
    // Comes after the group was brought to full volume, so that a fade asked for in the parameters
    // is the later one. Without parameters the song keeps the defaults of its slot.
    if (song && parameters) apply(*parameters, *song);
    return song ? song->handle : no_handle;
}

void run_transition(const Transition& transition)
{
    const u8 flags = transition.flags;
    // If both flags are set, pausing goes before muting. With neither, the old song is stopped at
    // the end of its fade.
    const FadeEnd end = flags & SongCommand::PausesOld  ? FadeEnd::Pause
                        : flags & SongCommand::MutesOld ? FadeEnd::Mute
                                                        : FadeEnd::Stop;
    song_fade_unlocked(0, transition.fade_out_ms, transition.old_song, end);
    if (!transition.result) return;

    // Either the song named by next_song is taken up again, or a new one is started without
    // parameters, as the transition's own settings follow below.
    const bool continues = flags & SongCommand::Continues;
    const s32 handle = continues ? transition.next_song
                                 : start_group_song_held(transition.group_id, transition.song_id, transition.data, nullptr);
    *transition.result = song_is_active(handle) ? handle : no_handle;

    // A song to be continued may have been paused, so it is set going before its fade. The pause
    // further down must come after this, or it would be undone.
    song_resume_unlocked(handle);
    song_fade_unlocked(transition.volume, transition.fade_in_ms, handle, FadeEnd::Nothing);
    if (flags & SongCommand::HasTrackMask)
        song_set_track_mask_unlocked(handle, transition.track_mask[0], transition.track_mask[1]);
    if (flags & SongCommand::HasSpeed) song_set_speed_unlocked(handle, transition.speed);
    if (flags & SongCommand::StartsPaused && !continues) song_pause_unlocked(handle);
    // Muting clears the mask after HasTrackMask was applied, and so overrides it. Both ways of
    // starting silent are for new songs only, and a continued one ignores them.
    if (flags & SongCommand::StartsMuted && !continues) song_set_track_mask_unlocked(handle, 0, 0);
}

}

namespace game {

using namespace synth;

// Takes no lock itself, since run_song_command gets here through run_transition with the lock
// already held. Gives no_handle while the library is off or when the group has no such song.
GAME_ROUTINE(0x8001558C, s32, start_group_song_held)(u16 group_id, u16 song_id, Ptr<void> data, Ptr<SongStartParams> parameters)
{
    const std::optional<Orchestra> found = sound_library_running ? find_orchestra(group_id, song_id) : std::nullopt;
    return found ? sequencer_start_song(found->programs, found->drums, found->setup, data, parameters) : no_handle;
}

GAME_ROUTINE(0x800156E8, s32, start_group_song)(u16 group_id, u16 song_id, Ptr<void> data, Ptr<SongStartParams> parameters)
{
    return when_running(start_group_song_held, group_id, song_id, data, parameters);
}

GAME_ROUTINE(0x80018E2C, void, song_stop)(s32 handle) { when_running(song_stop_unlocked, handle); }
GAME_ROUTINE(0x80018D00, void, song_pause)(s32 handle) { when_running(song_pause_unlocked, handle); }
GAME_ROUTINE(0x8001906C, void, song_resume)(s32 handle) { when_running(song_resume_unlocked, handle); }
GAME_ROUTINE(0x80018FA4, void, song_set_speed)(s32 handle, u16 speed) { when_running(song_set_speed_unlocked, handle, speed); }

GAME_ROUTINE(0x80019144, void, song_set_track_mask)(s32 handle, u32 low_tracks, u32 high_tracks)
{
    when_running(song_set_track_mask_unlocked, handle, low_tracks, high_tracks);
}

GAME_ROUTINE(0x80019370, void, song_fade)(u8 volume, u16 milliseconds, s32 handle, FadeEnd end)
{
    when_running(song_fade_unlocked, volume, milliseconds, handle, end);
}

GAME_ROUTINE(0x80019420, void, song_set_track_group)(s32 handle, u8 track, u8 group)
{
    // With a deferred handle this changes the old song that is still there, not the waiting one.
    // The group gets the class for tracks, where the start parameters give it the one for songs.
    if (Song* song = find_slot(handle)) set_track_group(*song, track, group, GroupClass::Tracks);
}

// A paused song counts as active, and so does a deferred handle for as long as the old song is in
// use.
GAME_ROUTINE(0x80018BEC, s32, song_is_active)(s32 handle) { return find_slot(handle) != nullptr; }

GAME_ROUTINE(0x80018B8C, s32, song_get_loop_count)(s32 handle)
{
    // A waiting change has no loops of its own, so a deferred handle gives 0 here, while
    // song_get_group answers with the old song's group.
    const Song* song = find_song(handle);
    return song ? song->loop_count : 0;
}

GAME_ROUTINE(0x800193C8, s32, song_get_group)(s32 handle)
{
    const Song* song = find_slot(handle);
    return song ? song->volume_group() : 0;
}

GAME_ROUTINE(0x80018EB4, s32, song_set_looping)(s32 handle, u8 loops)
{
    Song* song = find_song(handle);
    // Turning loops off does not end the song at once: each track plays on to its loop entry and
    // ends there. The result is 0 when there is no such song, and for a deferred handle.
    if (song) song->loops = loops;
    return song != nullptr;
}

GAME_ROUTINE(0x80019490, void, run_song_command)(const SongCommand& command, Ptr<s32> result)
{
    const LibraryLock lock;
    Song* song = find_slot(command.old_song);
    // Without the old song nothing happens at all: the next song is not started and the result is
    // left as it was.
    if (!song) return;

    // The values go by position, so their order must be that of the fields of Transition.
    const Transition transition{command.old_song,   command.next_song, command.fade_out_ms,
                                command.fade_in_ms, command.data,      command.group_id,
                                command.song_id,    command.volume,    std::to_array(command.track_mask),
                                command.speed,      command.flags,     result};
    if (!(command.flags & SongCommand::Deferred)) return run_transition(transition);
    // A slot has room for one change, so a second deferred command replaces the first. The
    // result's address is kept with it and written again at the trigger, so it must stay valid
    // until then.
    song->transition = transition;
    song->waits_for_trigger = true;
    // For an old song with handle 5 the caller sees 0x80000005, until the transition puts the new
    // song's handle in its place.
    if (result) *result = command.old_song | deferred_song;
}

GAME_ROUTINE(0x80019850, void, song_command)(const SongCommand& command, Ptr<s32> result) { run_song_command(command, result); }

// Handles are 0 or more and a failed start gives -1, so both count as done. A deferred handle such
// as 0x80000005 is far below -1 and still waits.
GAME_ROUTINE(0x8001989C, s32, song_command_done)(const s32& result) { return result >= no_handle; }

}
