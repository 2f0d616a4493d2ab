/*
 * Advances the songs that are playing by one tick per call of play_songs, with all positions kept
 * as clocks of 16.16 song ticks. The tempo turns the samples of a tick into a step. Tracks then
 * start patterns, patterns start notes and move controllers, and notes are released when their
 * time is up. Data is read in place through addresses, and an address of 0 means that a list is
 * absent or finished. Each part looks up what is due with its clock as it stood before this tick's
 * step, so the order of the calls in play matters.
 */
#include "game/sound/library/songs/song_player.h"

#include "game/sound/library/run_state.h"
#include "game/sound/library/sounds.h"
#include "game/sound/library/voices/notes.h"
#include "game/sound/library/voices/voice_update.h"

namespace game::synth {

// One entry for each slot, and a last one for sounds that belong to no song. tempo_rate_of clamps
// the slot, so no_byte lands on that last entry.
const Live<u32[song_slots + 1]> tempo_rates{0x8004FA20};

// play_note counts against this and starts nothing more once it is reached. Released notes that
// still sound are counted too.
constexpr u32 most_notes = 256;  // of all songs together
constexpr u32 most_programs = 255;
constexpr u32 most_at_once = 1024;  // entries of a list in one tick; those of damaged data may be due for ever

namespace {

struct Songs {
    std::array<Song, song_slots> slots{};
    s32 next_handle = 0;
};

}

static RunState<Songs> state;

std::span<Song> songs() { return state->slots; }
// Worked out from the song's address in the array, so it holds for the songs in the state only,
// not for a copy of one.
u8 Song::slot() const { return u8(this - songs().data()); }

static u32& tempo_rate_of(u8 slot) { return tempo_rates[std::min<u32>(slot, song_slots)]; }

// Tempo is in beats a minute, and the result in ticks per 8 seconds: 120 gives 120 * 32 / 240 = 16
// beats' worth of ticks.
constexpr u32 rate_at(u32 tempo) { return tempo * (ticks_per_beat * 32) / 240; }

GAME_ROUTINE(0x80019A60, void, set_song_tempo_rate)(u32 tempo, u8 slot) { tempo_rate_of(slot) = rate_at(tempo); }

u32 tempo_rate(u8 slot)
{
    // A rate of 0 means that none has been set yet, and the usual tempo stands in for it.
    const u32 rate = tempo_rate_of(slot);
    return rate ? rate : rate_at(usual_tempo);
}

// Cuts the fraction off and does not round. With a clock of 100.75 and a step of 4.5, due_until
// gives 100 + 4 / 2 = 102.
constexpr u32 ticks_of(SongTime time) { return u32(time >> 16); }

// Whatever is nearer to this tick than to the next is played now.
static u32 due_until(const Song& song, SongTime clock) { return ticks_of(clock) + ticks_of(song.step) / 2; }

// Offsets count from the start of the song's data. An offset of 0 stays 0, which the readers take
// as nothing to play, instead of becoming the address of the header.
static u32 part_of(const Song& song, u32 offset) { return offset ? song.data + offset : 0; }
static const Channel& channel_of(const Song& song, u8 number) { return *find_channel({number, song.slot()}); }

// Of two entries with one number the later counts.
GAME_ROUTINE(0x8001785C, void, build_program_map)(Ptr<u8> map, u32 programs)
{
    for (u32 number = 0; number < program_numbers; ++number) map[number] = no_byte;
    for (u32 i = 0; i < most_programs; ++i) {
        const u8 number = read<ProgramEntry>(programs, i).number;
        // The list ends at an entry numbered no_byte, or after most_programs entries, so that each
        // index fits into a byte of the map.
        if (number == no_byte) break;
        if (number < program_numbers) map[number] = i;
    }
}

GAME_ROUTINE(0x80017720, void, set_channel_program)(s32 handle, u8 program, u8 channel)
{
    const s32 slot = find_song_slot(handle);
    // A handle with the mark of a deferred song gives a negative slot as well, so it is turned
    // away here like an unknown one.
    if (slot < 0 || channel >= song_channels || program >= program_numbers) return;
    Song& song = songs()[u32(slot) % song_slots];
    const u32 list = channel == drum_channel ? song.orchestra.drums : song.orchestra.programs;
    const Local<u8> map(program_numbers);
    build_program_map(map, list);
    // A program that the list lacks leaves the channel with the one it had.
    if (map[program] != no_byte) song.programs[channel] = read<ProgramEntry>(list, map[program]);
}

static void set_up_channels(Song& song)
{
    const Local<u8> map(program_numbers);
    // Gives each channel the program whose entry names it. Drums come second and so win a channel
    // that both lists claim. Within a list the highest program number wins.
    for (const u32 list : {song.orchestra.programs, song.orchestra.drums}) {
        build_program_map(map, list);
        for (u32 number = 0; number < program_numbers; ++number) {
            if (map[number] == no_byte) continue;
            const ProgramEntry entry = read<ProgramEntry>(list, map[number]);
            if (entry.channel < song_channels) song.programs[entry.channel] = entry;
        }
    }

    const SongEntry entry = read<SongEntry>(song.orchestra.setup);
    for (u8 number = 0; number < song_channels; ++number) {
        const Channel& channel = channel_of(song, number);
        // The reset has to come before the values of the setup, or it would undo them. A song
        // without a setup keeps just the reset.
        reset_channel_controllers(number, song.slot());
        if (!song.orchestra.setup) continue;
        const ChannelSetup& setup = entry.channels[number];
        set_channel_program(song.handle, setup.program, number);
        channel.set(controller::Volume, setup.volume);
        channel.set(controller::Pan, setup.pan);
        channel.set(controller::Reverb, setup.reverb);
        channel.set(controller::Chorus, setup.chorus);
    }
}

static s32 next_song_handle()
{
    for (;;) {
        // The mask keeps the mark of a deferred song out of the numbers, so a handle from here is
        // never negative. Numbers still held by a song in use are skipped. As there are fewer
        // songs than numbers, the loop ends.
        const s32 handle = std::exchange(state->next_handle, (state->next_handle + 1) & ~deferred_song);
        if (std::ranges::none_of(songs(), [&](const Song& song) { return song.is_used && song.handle == handle; }))
            return handle;
    }
}

static void set_tempo(Song& song, u32 tempo)
{
    // The tempo is kept twice: here for the song's own step, and as a rate by slot for those who
    // ask tempo_rate.
    song.tempo = tempo;
    set_song_tempo_rate(tempo, song.slot());
}

Song* begin_song(const Orchestra& orchestra, u32 data)
{
    const auto free = std::ranges::find(songs(), false, &Song::is_used);
    if (free == songs().end()) return nullptr;

    const SongHeader header = read<SongHeader>(data);
    // Replaces the whole slot, so notes, masks, speed, clocks and a waiting transition of its last
    // song are all gone. The handle is drawn while the slot still counts as free.
    Song& song = *free = {true, true, next_song_handle(), data, orchestra};
    set_tempo(song, header.tempo);
    song.next_tempo_change = part_of(song, header.tempo_changes);
    for (u32 i = 0; i < song_tracks; ++i) {
        const u32 entries = part_of(song, read<Big<u32>>(data + header.tracks, i));
        // The start of the list is kept besides the next entry, because a loop entry names its
        // target by its index from there.
        song.tracks[i] = {.entries = entries, .next_entry = entries, .volume_group = song.volume_group()};
        track_volumes[i] = full_volume;
    }
    // This must follow the assignment of the slot: set_channel_program looks the song up by its
    // handle and finds only songs in use.
    set_up_channels(song);
    return &song;
}

static void follow_tempo(Song& song, s32 samples)
{
    // Changes that are due are taken in order, so the last of them counts. What is due is judged
    // with the step of the tick before, as the new one is not known until the tempo is.
    for (u32 i = 0; i < most_at_once && song.next_tempo_change; ++i) {
        const TempoChange change = read<TempoChange>(song.next_tempo_change);
        if (change.tick == end_of_tempo_changes || change.tick > due_until(song, song.tempo_clock)) break;
        set_tempo(song, change.tempo);
        song.next_tempo_change += u32(sizeof change);
    }
    const u32 seconds = u32((samples << 16) / synth_output_rate);
    // Counting over 8 seconds keeps eighths of a tick per second that whole numbers would lose.
    // For a hundredth of a second, seconds is 655. At tempo 120 the step is then 655 * 16 / 8 =
    // 1310 per tick of a beat, or about 0.02 beats. A speed of 256 leaves that as it is, and 512
    // doubles it.
    const u32 ticks_in_8_seconds = song.tempo * (8 * ticks_per_beat) / 60;
    song.step = seconds * ticks_in_8_seconds / 8 * song.speed / normal_song_speed;
}

static void start_pattern(Song& song, u32 track, const TrackEntry& entry)
{
    const SongHeader header = read<SongHeader>(song.data);
    const u32 address = song.data + read<Big<u32>>(song.data + header.patterns, entry.pattern);
    const PatternHeader pattern = read<PatternHeader>(address);
    const u8 channel = read<u8>(song.data + header.channels, track) % song_channels;
    // The player is replaced as a whole, so its clock and last tick start from 0 and the pattern's
    // events are timed from its own start. Notes of the pattern before are not lost, since each
    // carries its own clock. Bends start from the centre, modulations from 0.
    song.tracks[track].pattern = {.next_event = address + u32(sizeof pattern),
                                  .bends{.next = part_of(song, pattern.bends), .value = controller::centre},
                                  .modulations{part_of(song, pattern.modulations)},
                                  .channel = channel,
                                  .transpose = entry.transpose,
                                  .velocity_offset = entry.velocity_offset};
    // These come after the channel is known and last beyond the pattern: with no_byte the channel
    // keeps what an earlier pattern gave it.
    if (entry.program != no_byte) set_channel_program(song.handle, entry.program, channel);
    if (entry.volume != no_byte) channel_of(song, channel).set(controller::Volume, entry.volume);
}

static void rewind_tempo(Song& song, s32 samples)
{
    const SongHeader header = read<SongHeader>(song.data);
    // The changes are read again from the first, so that the tempo in force at the loop's tick is
    // found. With changes at 0, 480 and 1200 and a loop to 960, the first two are applied at once
    // and the third waits.
    song.next_tempo_change = part_of(song, header.tempo_changes);
    song.tempo_clock = SongTime(header.loop_tick) << 16;
    follow_tempo(song, samples);
    ++song.loop_count;
}

static void play_tracks(Song& song, s32 samples)
{
    // Several tracks may loop in one tick. Only the first rewinds the tempo, so that the loop is
    // counted once for that tick.
    bool has_looped = false;
    for (u32 number = 0; number < song_tracks; ++number) {
        Track& track = song.tracks[number];
        for (u32 i = 0; i < most_at_once && track.next_entry; ++i) {
            const TrackEntry entry = read<TrackEntry>(track.next_entry);
            if (entry.tick > due_until(song, track.clock)) break;
            track.next_entry += u32(sizeof entry);

            if (entry.pattern < loop_back) start_pattern(song, number, entry);
            else if (entry.pattern == end_of_track || !song.loops) track.next_entry = 0;
            else {
                // In a loop entry the two signed bytes together hold the index of the entry to go
                // to, high byte first: 1 and 4 give 256 + 4 = 260. The inner loop then goes on
                // from there, so entries due at the loop's tick start without a gap.
                track.next_entry = track.entries + u32(sizeof entry) * u16(entry.transpose << 8 | u8(entry.velocity_offset));
                track.clock = SongTime(read<SongHeader>(song.data).loop_tick) << 16;
                if (!std::exchange(has_looped, true)) rewind_tempo(song, samples);
            }
        }
        // The step is read anew for each track, since rewind_tempo may have changed it on the way.
        track.clock += song.step;
    }
}

static void play_note(Song& song, u8 number, const Event& event, u16 length)
{
    const Track& track = song.tracks[number];
    const PatternPlayer& pattern = track.pattern;
    const std::optional<ProgramEntry>& program = song.programs[pattern.channel];
    std::size_t notes = 0;
    for (const Song& each : songs()) notes += each.notes.size();
    // Each track has one bit in the mask: track 37 is bit 5 of the second word. A note turned away
    // here is still passed over by play_events, so a masked track keeps its place and can come
    // back at any time.
    if (!(song.track_mask[number / 32] >> number % 32 & 1) || !program || notes >= most_notes) return;

    // The notes of a song that fades out give way to those of the next.
    const s32 handle = start_note_voices(
        program_word(program->object, program->priority, program->limit), clamp_key(event.key + pattern.transpose),
        u8(std::clamp<s32>(event.velocity + pattern.velocity_offset, 0, full_volume)), centre_pan, pattern.channel, song.slot(),
        0, number, track.volume_group, -group_is_fading_out(song.volume_group()));
    // The end is in ticks of the pattern, whose last_tick already stands at this event: a note at
    // 96 with a length of 48 ends at 144. A note that got no voices is not kept.
    if (handle != no_handle) song.notes.push_back({handle, pattern.last_tick + length, pattern.clock});
}

static void play_value(Song& song, u8 channel, u8 meaning, u8 value)
{
    if (meaning == Event::Program) set_channel_program(song.handle, value, channel);
    else if (meaning == Event::Pressure) channel_of(song, channel).set(controller::Pressure, value);
    else if (meaning != Event::Trigger) channel_of(song, channel).set(u8(meaning - Event::ControllerMark), value);
    else if (std::exchange(song.waits_for_trigger, false)) run_transition(song.transition);
}

static void play_events(Song& song, u8 track)
{
    PatternPlayer& pattern = song.tracks[track].pattern;
    for (u32 i = 0; i < most_at_once && pattern.next_event; ++i) {
        const Event event = read<Event>(pattern.next_event);
        // Events hold the ticks since the one before. With last_tick at 90 and 10 ticks, the event
        // is due at 100. Until then nothing is consumed, and it is read again on the next tick.
        if (pattern.last_tick + event.ticks > due_until(song, pattern.clock)) break;
        pattern.last_tick += event.ticks;
        pattern.next_event += u32(sizeof event);

        // Velocities between the two marks name no value, so such an event is taken for a note
        // even with a high key.
        const bool has_meaning = event.velocity <= Event::Pressure || event.velocity >= Event::ControllerMark;
        if (event.key == Event::End && event.velocity == Event::End) pattern.next_event = 0;
        else if (event.key >= Event::ValueMark && has_meaning)
            play_value(song, pattern.channel, event.velocity, u8(event.key - Event::ValueMark));
        else if (event.key || event.velocity) {
            // Only notes are followed by two more bytes, their length. An event with key and
            // velocity both 0 has none and merely lets its ticks pass.
            play_note(song, track, event, read<Big<u16>>(pattern.next_event));
            pattern.next_event += 2;
        }
    }
}

// Reads one number of a curve. It is negative with its highest bit set, if it has so many.
static s32 take_number(u32& address, s32 signed_from_bits)
{
    const u8 first = read<u8>(address++);
    const s32 bits = first & two_byte_mark ? 15 : 7;
    const s32 number = first & two_byte_mark ? (first - two_byte_mark) << 8 | read<u8>(address++) : first;
    // Takes the highest of the 7 or 15 bits as the sign: a single byte of 127 becomes 127 - 128 =
    // -1 when short numbers are signed, and stays 127 otherwise.
    return bits >= signed_from_bits && number >> (bits - 1) ? number - (1 << bits) : number;
}

static void play_curve(const Song& song, const PatternPlayer& pattern, Curve& curve, u8 controller)
{
    // The least number of bits from which a number has a sign. Bends are signed in both lengths,
    // modulations in the long one only, and ticks never, as no number has 16 bits.
    constexpr s32 short_too = 7, only_long = 15, never = 16;
    for (u32 i = 0; i < most_at_once && curve.next; ++i) {
        // Reading goes on in a copy. The curve moves on only once the point is due, otherwise the
        // same bytes are read again next tick.
        u32 address = curve.next;
        if (read<Big<u16>>(address) == end_of_curve) curve.next = 0;
        const u32 tick = curve.tick + u32(take_number(address, never));
        if (!curve.next || tick > due_until(song, pattern.clock)) break;
        const s32 change = take_number(address, controller == controller::PitchBend ? short_too : only_long);
        // Both the tick and the value are differences from the point before, so no point may be
        // left out.
        curve = {address, tick, u16(curve.value + change)};
        channel_of(song, pattern.channel).set_wide(controller, curve.value);
    }
}

// A released note is kept for as long as it sounds, so that a pause can cut it off.
static void end_notes(Song& song)
{
    for (SongNote& note : song.notes) {
        // The note's clock goes by the same step as its pattern's, and stops once the end is
        // reached. The key is released once, then is_held stays false.
        if (s32(due_until(song, note.clock)) < s32(note.end_tick)) note.clock += song.step;
        else if (std::exchange(note.is_held, false)) handle_key_off(note.handle);
    }
    // A held note stays listed even if its voices are gone already, because is_over waits for its
    // end.
    std::erase_if(song.notes,
                  [](const SongNote& note) { return !note.is_held && sound_check_handle(note.handle) == no_handle; });
}

static bool is_over(const Song& song)
{
    // Released notes that still ring do not keep a song going, nor do curves with points left.
    return std::ranges::none_of(song.tracks, [](const Track& track) { return track.next_entry || track.pattern.next_event; }) &&
           std::ranges::none_of(song.notes, &SongNote::is_held);
}

static void play(Song& song, s32 samples)
{
    // Asked before anything is played, so the song is ended one tick after it has run out.
    const bool is_last_tick = is_over(song);
    follow_tempo(song, samples);
    song.tempo_clock += song.step;
    // Tracks come before events, so that a new pattern plays its first events in the same tick.
    // The pattern clocks move on only after events and curves have both used them.
    play_tracks(song, samples);
    for (u8 track = 0; track < song_tracks; ++track) play_events(song, track);
    for (Track& track : song.tracks) {
        PatternPlayer& pattern = track.pattern;
        play_curve(song, pattern, pattern.bends, controller::PitchBend);
        play_curve(song, pattern, pattern.modulations, controller::Modulation);
        pattern.clock += song.step;
    }
    end_notes(song);
    if (!is_last_tick) return;
    song.is_used = song.is_playing = false;
    // Only forgets the released notes. Nothing stops their voices, so they may ring out after the
    // slot is free.
    song.notes.clear();
}

// A song started by a trigger on the way is reached in this same call if its slot comes later,
// else at the next one.
void play_songs(s32 samples)
{
    for (Song& song : songs())
        if (song.is_playing) play(song, samples);
}

}
