/*
 * Plays up to four sounds one after another under a single handle. Starting a sequence only fills
 * a record and activates it; update_sound_sequences then starts each sound once the one before is
 * over. The record is freed when no sound is left, when a stop was requested, or when the first
 * sound could not begin within its window.
 */
#include "game/sound/sequences.h"

#include "game/sound/clock.h"
#include "game/sound/effects.h"
#include "guest/exports.h"

namespace game {

constexpr s32 sequence_count = 6;

extern Routine<void(SoundSequence& sequence)> free_sequence;

void create_sequences()
{
    sound_sequences.create(sequence_count);
    // The handle begins as the record's own index. This has to follow create, which zeroes the
    // records.
    for (s32 i = 0; i < sequence_count; ++i) sound_sequences.records[i].handle = i;
}

GAME_ROUTINE(0x80098874, void, free_sequence, s0)(SoundSequence& sequence)
{
    // Strips the handle down to the index, which the next alloc_sequence needs to build a new
    // handle for the same record.
    sequence.handle &= voice_handle_mask;
    sound_sequences.give_back(sequence);
}

// Nobody knows where the cartridge has these two, so mods get them by name. The first is for those who hold the lock, and gives
// null when all are in use.
MOD_EXPORT(Ptr<SoundSequence>, alloc_sequence)
{
    const Ptr<SoundSequence> sequence = sound_system_started ? sound_sequences.take() : nullptr;
    if (sequence) sequence->handle = next_handle(sequence->handle, sequence_generation);
    return sequence;
}

// The first sound must begin within so many seconds. Gives the sequence's handle, or -1.
MOD_EXPORT(s32, start_sound_sequence, u8 priority, f32 window, s32 mode, u32 source, s32 count, s32 first, s32 second,
           s32 third, s32 fourth)
{
    if (!sound_system_started) return no_sound;
    const Lock lock(sound_command_lock);
    const Ptr<SoundSequence> sequence = alloc_sequence();
    if (!sequence) return no_sound;
    sequence->priority = priority;
    sequence->start_time = sound_clock;
    sequence->window = window;
    sequence->mode = mode;
    sequence->source = source;
    sequence->stop_request = sequence->next_index = 0;
    for (s32 i = 0; const s32 sound : {first, second, third, fourth}) {
        // With a count of 2 the last two places become no_sound, which start_next_sound skips.
        sequence->sound_ids[i] = i < count ? sound : no_sound;
        ++i;
    }
    // Marks that nothing has begun: the window applies only as long as this stands.
    sequence->current = no_sound;
    sound_sequences.activate(*sequence);
    return sequence->handle;
}

// Not a mere question: a voice that has ended is released here, and later calls then find none and
// give true.
static bool is_over(s32 handle)
{
    const Lock lock(sound_command_lock);
    const Ptr<SoundVoice> voice = lookup_sound_handle(handle);
    if (!voice) return true;
    if (!has_ended(*voice)) return false;
    release_sound_voice(*voice);
    return true;
}

// With sounds 5, none, 7, none it starts 5, later skips to 7, and frees the sequence on the call
// after 7 has ended.
static void start_next_sound(SoundSequence& sequence)
{
    const auto has_more = [&] { return sequence.next_index < std::size(sequence.sound_ids); };
    while (has_more() && sequence.sound_ids[sequence.next_index] == no_sound) sequence.next_index += 1;
    if (!has_more()) return free_sequence(sequence);

    const s32 handle = start_sound(sequence.sound_ids[sequence.next_index], sequence.source, sequence.mode, sequence.priority);
    const Ptr<SoundVoice> voice = lookup_sound_handle(handle);
    // next_index and current are still unchanged, so the same sound is tried again. If it is the
    // first, the window keeps running.
    if (!voice) return;  // the next tick tries again
    voice->attached_record = address_of(sequence);
    sequence.current = handle;
    sequence.next_index += 1;
}

GAME_ROUTINE(0x800988D8, void, update_sound_sequences)()
{
    for_each_in<SoundSequence>(sound_sequences.active, [](SoundSequence& sequence) {
        const bool too_late = sequence.current == no_sound && time_elapsed_wrapped(sequence.start_time, sequence.window);
        if (sequence.stop_request || too_late) {
            // Has to come before the sequence is freed, as the record may then be taken for
            // another one.
            stop_sound(sequence.current);
            free_sequence(sequence);
        } else if (is_over(sequence.current)) {
            start_next_sound(sequence);
        }
    });
}

// Only leaves a request; the sound stops at the next update. The masked handle gives the index,
// and comparing the whole handle turns away one from an earlier use of the record.
GAME_ROUTINE(0x800FE7A4, Ptr<SoundSequence>, flag_sound_record_by_handle)(s32 handle)
{
    const Lock lock(sound_command_lock);
    if (handle == no_sound) return nullptr;
    SoundSequence& sequence = sound_sequences.records[handle & voice_handle_mask];
    if (sequence.handle != handle) return nullptr;
    sequence.stop_request = 1;
    return address_of(sequence);
}

}
