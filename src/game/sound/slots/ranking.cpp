/*
 * Decides with each tick which voices hold a slot. hand_out_slots scores the voices, files them in
 * a tree with the lowest and so most important score first, and lets sound_tree_node_check compare
 * each rank with the number of slots. The commands that follow from this are collected during the
 * walk and posted after it, interrupts before starts. The tree and both collections are shared and
 * rebuilt each time, under the lock of the sound commands.
 */
#include "game/sound/slots/ranking.h"

#include "game/sound/clock.h"
#include "game/sound/pools.h"
#include "game/sound/slots/slots.h"
#include "game/sound/slots/tree.h"
#include "game/sound/system.h"

namespace game {

namespace {

// Commands that are posted once all sounds have been looked at. There is room for all commands.
struct Deferred {
    const Live<Ptr<SoundCommand>[sound_commands.size()]> commands;
    const Live<s32> count;

    Deferred(u32 commands, u32 count) : commands(commands), count(count) {}

    // When new_command gives none the change is left out; the next tick ranks the voices afresh
    // and can ask again.
    void add(SoundOrder order, Ptr<SoundVoice> voice) const
    {
        const Ptr<SoundCommand> command = new_command(order, voice);
        if (!command) return;
        commands[count] = command;
        count += 1;
    }

    void post_all() const
    {
        for (s32 i = 0; i < count; ++i) post(*commands[i]);
    }
};

}

const Live<Tree> voice_ranking{0x80143F58};
const Live<Ptr<TreeEntry>> ranking_entries{0x80110248};
const Deferred deferred_interrupts{0x80143CF0, 0x80110250}, deferred_starts{0x80143AE8, 0x8011024C};

// With a limit of 16, ranks 0 to 11 have room and rank 12 has none.
constexpr f32 heard_share = 0.75;  // of the slots; the others are for sounds that die away
// A voice that begins at waiting_begins, -1, falls to -11 in its tenth pass and is given up there.
constexpr f32 waiting_ends = -10;

// What makes a sound less important, in the units of its priority.
constexpr f32 silence_costs = 80, second_costs = 4;
constexpr s32 restarting_costs = 8;

extern Routine<s32(const SoundVoice& voice)> voice_score;
extern Routine<s32(const TreeEntry& one, const TreeEntry& other)> compare_priority;
extern Routine<TreeVisit> sound_tree_node_check;

static void clear_ranking()
{
    tree_clear(voice_ranking);
    deferred_interrupts.count = deferred_starts.count = 0;
}

void create_ranking()
{
    ranking_entries = allocate_records<TreeEntry>(sound_voice_count);
    voice_ranking->compare = compare_priority;
    clear_ranking();
}

void free_ranking() { heap_free(ranking_entries); }

// Lower is better. Volume 0.5 with priority 10 gives 40 + 10 = 50; a restartable voice gets 58,
// while one that isn't reaches 70 after playing for 5 seconds. Priority 0 doesn't age.
GAME_ROUTINE(0x80098710, s32, voice_score)(const SoundVoice& voice)
{
    const s32 score = truncate((1 - voice.levels.volume) * silence_costs + voice.priority);
    if (voice.restartable) return score + restarting_costs;
    const bool ages = voice.priority != 0 && voice.start_time >= 0 && voice.state == VoiceState::Playing;
    return ages ? truncate(sound_seconds_since(voice.start_time) * second_costs + f32(score)) : score;
}

GAME_ROUTINE(0x8009539C, s32, compare_priority)(const TreeEntry& one, const TreeEntry& other)
{
    return one.value.as<SoundVoice>()->score - other.value.as<SoundVoice>()->score;
}

// The tree's count is also the index of the next unused entry, as tree_insert raises it.
static void rank(SoundVoice& voice)
{
    voice.score = voice_score(voice);
    TreeEntry& entry = ranking_entries[voice_ranking->count];
    entry.value = address_of(voice);
    tree_insert(voice_ranking, address_of(entry));
}

static bool stays_silent(const SoundVoice& voice)
{
    return voice.restartable && !(voice.levels.volume > 0) && time_elapsed_wrapped(voice.start_time, silent_sound_seconds);
}

// A positional sound that comes only once can't wait until somebody is near.
static bool is_worth_a_slot(const SoundVoice& voice)
{
    return voice.levels.volume > least_heard_volume || (!voice.restartable && voice.kind == VoiceKind::Positional);
}

// A posted voice takes up a rank but gets no second command.
GAME_ROUTINE(0x800951E0, void, sound_tree_node_check)(const TreeEntry& entry, s32 rank)
{
    const Ptr<SoundVoice> voice = entry.value.as<SoundVoice>();
    const bool has_room = f32(rank) < f32(sound_effect_limit) * heard_share;
    if (voice->state == VoiceState::Playing) {
        if (!has_room || stays_silent(*voice)) deferred_interrupts.add(SoundOrder::Interrupt, voice);
    } else if (voice->state != VoiceState::Posted) {
        if (has_room && is_worth_a_slot(*voice)) deferred_starts.add(SoundOrder::GiveSlot, voice);
    }
}

void hand_out_slots()
{
    const Lock lock(sound_command_lock);
    clear_ranking();
    // Playing voices come first: one that has lost its slot may move to the pending list, where
    // the second loop ranks it, and at equal scores those that play stay ahead.
    for_each_in<SoundVoice>(playing_voices, [](SoundVoice& voice) {
        if (slot_is_alive(voice.slot_id)) rank(voice);
        else if (voice.restartable && voice.state != VoiceState::Idle) requeue_sound_voice(voice);
        else release_sound_voice(voice);
    });
    for_each_in<SoundVoice>(pending_voices, [](SoundVoice& voice) {
        if (!voice.restartable && --voice.start_time < waiting_ends) release_sound_voice(voice);
        else rank(voice);
    });
    tree_for_each(voice_ranking, sound_tree_node_check);
    deferred_interrupts.post_all();
    deferred_starts.post_all();
}

}
