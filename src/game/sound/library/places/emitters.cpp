/*
 * Gives sounds a place in the world. Emitters and listeners are the caller's own records, linked
 * into two lists, so a record must stay valid until it is removed. In each frame
 * sound3d_frame_update works out what the listeners hear of each emitter and then starts, adjusts,
 * parks or ends its sound by its handle. Emitters of a group only queue up during that walk, and a
 * contest decides about them once the whole list has been seen. The flags in the record carry its
 * state from one frame to the next.
 */
#include "game/sound/library/places/emitters.h"

#include "game/library/maths.h"
#include "game/sound/library/sounds.h"
#include "game/sound/library/voices/notes.h"

#include <map>
#include <set>
#include <vector>

namespace game::synth {

const Live<Ptr<SoundEmitter>> first_emitter{0x8004FD50};
const Live<Ptr<SoundListener>> first_listener{0x8004FD54};

constexpr u32 most_contestants = 32;  // groups, playing emitters and waiting ones each
constexpr u16 frames_to_take_over = 20;

namespace {

struct Heard {
    // These defaults matter: without listeners sound3d_compute_params leaves pan, height and span
    // as they were.
    f32 volume = 0, pan = 0, height = 0, span = 0, doppler = 1;

    // The two routines take their values in a different order: the Doppler factor is second here
    // and last in apply_to.
    explicit Heard(const SoundEmitter& emitter) { sound3d_compute_params(emitter, volume, doppler, pan, height, span); }
    void apply_to(const SoundEmitter& emitter) const { sound3d_apply_params(emitter, volume, pan, height, span, doppler); }
};

// Who plays and who wants to, among the emitters of each group.
class Contest {
public:
    void note_playing(const SoundEmitter& emitter, f32 volume);
    void queue_start(SoundEmitter& emitter, const Heard& heard);
    void decide();

private:
    // The playing volumes begin with the softest and the waiting ones with the loudest, so decide
    // can take both from the front.
    struct Group {
        u32 key;
        std::multiset<f32> playing = {};
        std::multimap<f32, std::pair<SoundEmitter*, Heard>, std::greater<>> waiting = {};
    };
    Group* admit(u32 key, u32& count);

    std::vector<Group> groups;
    // Totals over all groups, not for each.
    u32 playing = 0, waiting = 0;
};

}

// False when it is not in the list.
template <class Node> static bool unlink(Ptr<Node>& first, Ptr<Node> node)
{
    // Walks over the links rather than the nodes, so the head of the list needs no case of its
    // own. The node keeps its own next, which sound3d_frame_update relies on.
    for (Ptr<Node>* link = &first; *link; link = &(*link)->next)
        if (*link == node) {
            *link = node->next;
            if (node->next) node->next->previous = node->previous;
            return true;
        }
    return false;
}

// The node must not be in the list already, so callers unlink it first.
template <class Node> static void link(Ptr<Node>& first, Ptr<Node> node)
{
    node->next = first;
    node->previous = nullptr;
    if (first) first->previous = node;
    first = node;
}

static f32 length(const Vec3& v) { return game_sqrtf(dot(v, v)); }
static f32 share_of(u8 volume) { return f32(volume) / full_volume; }

// Compares the distance now with that after the look-ahead time, and takes the whole relative
// speed as approaching or receding. At a sound speed of 340 and a relative speed of 34, drawing
// nearer gives 340 / 306, about 1.11, and moving apart 340 / 374, about 0.91. The flag of either
// side is enough. Nothing is given without a flag or relative motion.
static std::optional<f32> doppler(const SoundEmitter& emitter, const SoundListener& listener, f32 distance)
{
    const f32 speed = length(listener.velocity - emitter.velocity), time = emitter_rules->look_ahead;
    if (!(emitter.flags & SoundEmitter::Doppler || listener.flags & SoundListener::Doppler) || speed == 0) return {};
    const f32 soon = length((emitter.position + emitter.velocity * time) - (listener.position + listener.velocity * time));
    return listener.sound_speed / (listener.sound_speed + (distance > soon ? -speed : speed));
}

// The volumes of all listeners add up; of their directions the mean is taken.
GAME_ROUTINE(0x8001C860, void, sound3d_compute_params)
(const SoundEmitter& emitter, f32& volume, f32& doppler_factor, f32& pan, f32& height, f32& span)
{
    volume = 0;
    doppler_factor = 1;
    Vec3 direction{};
    f32 listeners = 0;
    // A listener that is skipped below still counts for the mean: with one of two out of range, a
    // sound wholly to the right has a pan of 0.5.
    for (Ptr<SoundListener> listener = first_listener; listener; listener = listener->next, ++listeners) {
        const f32 distance = length(emitter.position - listener->position);
        if (emitter.range < distance) continue;
        // The test keeps a range of 0 from dividing 0 by 0.
        const f32 way = distance > 0 ? distance / emitter.range : 0;
        // At half the range a curve of 0 loses 0.5, a curve of 1 loses 0.25, and a curve of 0.5
        // loses 0.375.
        const f32 loss = (1 - emitter.curve) * way + emitter.curve * way * way;
        volume += listener->gain * (emitter.far_volume + (emitter.near_volume - emitter.far_volume) * (1 - loss));
        // For a parked emitter update looks at nothing but the volume, so the rest is spared.
        if (emitter.flags & SoundEmitter::Parked) continue;
        // Factors aren't mixed: the last listener in range that yields one decides.
        doppler_factor = doppler(emitter, *listener, distance).value_or(doppler_factor);

        const Vec3 place = transform_point_3x4(listener->view, emitter.position);
        // A sound at the listener's own place has no direction, and dividing by its length would
        // fail.
        if (distance == 0 || !(length(place) > 0)) continue;
        direction.x += place.x / length(place);
        direction.y += place.y / length(place);
        // With a front distance of 10, a sound 4 ahead adds 0.4, and from 10 on it adds 1. A front
        // or rear distance of 0 gives the full value without a division.
        if (place.z >= 0) direction.z += place.z < listener->front_distance ? place.z / listener->front_distance : 1;
        else direction.z += place.z > -listener->rear_distance ? place.z / listener->rear_distance : -1;
    }
    if (listeners == 0) return;
    pan = direction.x / listeners;
    height = direction.y / listeners;
    span = direction.z / listeners;
}

GAME_ROUTINE(0x8001CC9C, u32, clamp_to_127)(u8 value) { return std::min<u32>(value, full_volume); }
GAME_ROUTINE(0x8001CCC0, u32, clamp_to_16383)(u32 value) { return std::min<u32>(value, controller::highest); }

GAME_ROUTINE(0x8001CCDC, void, sound3d_apply_params)
(const SoundEmitter& emitter, f32 volume, f32 pan, f32, f32 span, f32 doppler)
{
    // The first limit is needed because clamp_to_127 takes a byte: 300 would wrap to 44 and be
    // soft instead of loud.
    const auto limited = [](f32 value) { return clamp_to_127(std::clamp(truncate(value), 0, 0xFF)); };
    // The fade changes only what is applied here. The contest compares volumes without it.
    if (emitter.flags & SoundEmitter::FadesIn) volume *= emitter.fade_gain;
    handle_set_volume(emitter.handle, limited(volume * full_volume));
    handle_set_pan(emitter.handle, limited((pan + 1) * centre_pan));
    // The span runs the other way round: 1, wholly in front, becomes 0. The height isn't passed on
    // to the sound at all.
    handle_set_span(emitter.handle, limited((1 - span) * centre_pan));
    // A factor of 1 lands on the centre, which leaves the pitch as it is.
    handle_set_pitch_factor(emitter.handle, clamp_to_16383(u32(truncate(doppler * controller::centre))));
}

// The sound begins at full volume in the centre, so the caller has to apply what is heard right
// afterwards. If no sound could start, a kept emitter still wants its start and tries again in the
// next frame, while another is marked for removal.
static bool start(SoundEmitter& emitter)
{
    emitter.handle = start_sound_effect(emitter.effect, full_volume, centre_pan);
    const bool has_started = emitter.handle != no_handle;
    if (!has_started && emitter.flags & SoundEmitter::Kept) return false;
    emitter.flags &= ~SoundEmitter::WantsStart;
    if (!has_started) emitter.flags |= SoundEmitter::WantsRemoval;
    return has_started;
}

// Finds the group of a key or opens one, and counts the contestant. Gives null when the total or
// the number of groups is at its limit; a waiting emitter then simply tries again in the next
// frame. The pointer holds only until the next call, since the vector may move its groups.
Contest::Group* Contest::admit(u32 key, u32& count)
{
    const auto found = std::ranges::find(groups, key, &Group::key);
    if (count == most_contestants || (found == groups.end() && groups.size() == most_contestants)) return nullptr;
    ++count;
    return found != groups.end() ? &*found : &groups.emplace_back(Group{key});
}

void Contest::note_playing(const SoundEmitter& emitter, f32 volume)
{
    if (Group* group = admit(emitter.group_key, playing)) group->playing.insert(volume);
}

void Contest::queue_start(SoundEmitter& emitter, const Heard& heard)
{
    if (Group* group = admit(emitter.group_key, waiting)) group->waiting.insert({heard.volume, {&emitter, heard}});
}

// Above the clear margin an emitter wins at once. Between the two margins it wins in its twentieth
// such frame: with margins of 0.1 and 0.5, being louder by 0.2 takes that long. At or below the
// least margin it loses and its count stays as it is.
static bool takes_over(SoundEmitter& emitter, f32 margin)
{
    if (margin <= emitter_rules->least_margin) return false;
    emitter.louder_frames = margin > emitter_rules->clear_margin ? 0 : emitter.louder_frames + 1;
    return margin > emitter_rules->clear_margin || emitter.louder_frames >= frames_to_take_over;
}

// The softer one is not stopped here: the limits of the voices see to that.
void Contest::decide()
{
    for (Group& group : groups)
        for (const auto& [volume, contestant] : group.waiting) {
            const auto& [emitter, heard] = contestant;
            // A group in which nothing plays lets the contestant in without a comparison.
            if (!group.playing.empty() && !takes_over(*emitter, volume - *group.playing.begin())) continue;
            if (!start(*emitter)) continue;
            // Gain and flag are set before the volume is applied, so that the sound is silent at
            // first.
            emitter->fade_gain = 0;
            emitter->flags |= SoundEmitter::FadesIn;
            heard.apply_to(*emitter);
            // Each start uses up the softest opponent. If 0.2 and 0.5 are playing, the loudest
            // contestant is measured against 0.2, and after its start the next one against 0.5.
            if (!group.playing.empty()) group.playing.erase(group.playing.begin());
        }
}

// Moves one emitter on by a frame. It is either parked, waiting for its start, or playing, and the
// flags tell which.
static void update(SoundEmitter& emitter, Contest& contest)
{
    const Heard heard(emitter);
    u32& flags = emitter.flags;
    const bool falls_silent = heard.volume == 0 && flags & SoundEmitter::StopsWhenSilent;
    // A kept emitter goes into the given state. Another is taken out of the list in the next
    // frame.
    const auto end_sound = [&](u32 if_kept) { flags |= flags & SoundEmitter::Kept ? if_kept : SoundEmitter::WantsRemoval; };

    if (flags & SoundEmitter::Parked) {
        // The start itself follows in the next frame, when the direction is worked out as well.
        if (heard.volume != 0) flags = (flags & ~SoundEmitter::Parked) | SoundEmitter::WantsStart;
        return;
    }
    // An emitter that would start unheard is parked if it stops when silent, even when it isn't
    // kept. One that has already played is parked only if it is kept.
    if (!(flags & SoundEmitter::WantsStart)) {
        // This notices a sound that has ended by itself, for its handle is then no longer valid.
        emitter.handle = sound_check_handle(emitter.handle);
        if (emitter.handle == no_handle) end_sound(SoundEmitter::WantsStart);
    } else if (falls_silent) flags = (flags & ~SoundEmitter::WantsStart) | SoundEmitter::Parked;
    else if (flags & SoundEmitter::Grouped) contest.queue_start(emitter, heard);
    else start(emitter);
    // Ends here for emitters that are queued, parked, over or couldn't start: they have no sound
    // to adjust.
    if (emitter.handle == no_handle) return;

    if (flags & SoundEmitter::Grouped) contest.note_playing(emitter, heard.volume);
    if (falls_silent) {
        // The handle is cleared along with the key-off, so that later frames don't take the sound
        // for a playing one.
        handle_key_off(std::exchange(emitter.handle, no_handle));
        end_sound(SoundEmitter::Parked);
    } else heard.apply_to(emitter);
    // The gain rises after it was applied, so each step is heard a frame later. With a step of
    // 0.25, the gains from the start on are 0, 0, 0.25, 0.5, 0.75 and then full.
    if (flags & SoundEmitter::FadesIn && (emitter.fade_gain += emitter_rules->fade_step) >= 1) flags &= ~SoundEmitter::FadesIn;
}

GAME_ROUTINE(0x8001E0C0, void, sound3d_init)()
{
    // The records themselves stay untouched, as they belong to the callers.
    first_emitter = nullptr;
    first_listener = nullptr;
}

GAME_ROUTINE(0x8001E0D4, void, sound3d_shutdown)() {}

GAME_ROUTINE(0x8001D084, void, sound3d_unlink_emitter)(Ptr<SoundEmitter> emitter)
{
    unlink<SoundEmitter>(first_emitter, emitter);
    // Drops the library's own flags, among them Listed, so that the emitter no longer counts as
    // active. The caller's flags remain.
    emitter->flags &= SoundEmitter::CallersFlags;
    handle_key_off(emitter->handle);
}

// Right, down and forward form the columns of the way from listener to world, and the inverse
// leads from world to listener. Position, forward and down must be set before, and forward and
// down must not be parallel, or there is no inverse.
GAME_ROUTINE(0x8001D5C0, void, listener_build_view)(SoundListener& listener)
{
    const Vec3 &forward = listener.forward, &down = listener.down, right = listener.right = cross(down, forward);
    listener.view = invert_matrix_3x4(
        {{{right.x, down.x, forward.x}, {right.y, down.y, forward.y}, {right.z, down.z, forward.z}}, listener.position});
}

GAME_ROUTINE(0x8001DDE0, void, sound3d_frame_update)()
{
    Contest contest;
    // The step to the next emitter comes after a removal, which works because unlinking leaves the
    // removed record's next in place.
    for (Ptr<SoundEmitter> emitter = first_emitter; emitter; emitter = emitter->next)
        if (emitter->flags & SoundEmitter::WantsRemoval) sound3d_unlink_emitter(emitter);
        else update(*emitter, contest);
    // Only now are all playing volumes of a group known, so the order of the list doesn't favour
    // anyone.
    contest.decide();
}

}

namespace game {

using namespace synth;

GAME_ROUTINE(0x8001D1F4, s32, sound3d_add_emitter)
(Ptr<SoundEmitter> emitter, const Vec3& position, const Vec3& velocity, f32 range, f32 curve, u32 flags, u16 effect,
 u32 group_key, u8 near_volume, u8 far_volume)
{
    return when_running([&] {
        // A record that is added again is taken out first, or it would be linked twice. Its handle
        // is read only if it was listed, since that of a fresh record may hold anything.
        if (emitter && unlink<SoundEmitter>(first_emitter, emitter)) handle_key_off(emitter->handle);
        // Stands in for a record when the caller gives none, and lasts only for this call.
        const Local<SoundEmitter> once;
        SoundEmitter& added = emitter ? *emitter : *once;
        added.flags = flags | SoundEmitter::Listed | SoundEmitter::WantsStart;
        added.position = position;
        added.velocity = velocity;
        added.range = range;
        added.near_volume = share_of(near_volume);
        added.far_volume = share_of(far_volume);
        added.curve = curve;
        added.handle = no_handle;
        added.group_key = group_key;
        added.effect = effect;
        added.louder_frames = 0;

        // A listed emitter waits for the next frame. A single sound is worked out from the fields
        // above and starts only if it can be heard now.
        if (emitter) link<SoundEmitter>(first_emitter, emitter);
        else if (const Heard heard(added); heard.volume != 0 && start(added)) heard.apply_to(added);
        return added.handle;
    });
}

GAME_ROUTINE(0x8001D460, s32, sound3d_add_emitter_keyed)
(Ptr<SoundEmitter> emitter, const Vec3& position, const Vec3& velocity, f32 range, f32 curve, u32 flags, u16 effect,
 u32 group_key, u8 near_volume, u8 far_volume)
{
    // Only the lower half of the key counts: 0x12345 becomes 0x2345.
    return sound3d_add_emitter(emitter, position, velocity, range, curve, flags, effect, u16(group_key), near_volume,
                               far_volume);
}

GAME_ROUTINE(0x8001D3F0, s32, sound3d_add_emitter_by_fx)
(Ptr<SoundEmitter> emitter, const Vec3& position, const Vec3& velocity, f32 range, f32 curve, u32 flags, u16 effect,
 u8 near_volume, u8 far_volume)
{
    // The top bit keeps these groups apart from the 16-bit keys of sound3d_add_emitter_keyed.
    // Effect 5 has the key 0x80000005.
    constexpr u32 keys_of_effects = 0x80000000;
    return sound3d_add_emitter(emitter, position, velocity, range, curve, flags, effect, keys_of_effects | effect, near_volume,
                               far_volume);
}

GAME_ROUTINE(0x8001D1C0, s32, sound3d_emitter_active)(const SoundEmitter& emitter)
{
    return sound_library_running && emitter.flags & SoundEmitter::Listed;
}

GAME_ROUTINE(0x8001D518, s32, sound3d_emitter_handle)(const SoundEmitter& emitter)
{
    return sound3d_emitter_active(emitter) ? emitter.handle : no_handle;
}

GAME_ROUTINE(0x8001D0F0, s32, sound3d_update_emitter)
(SoundEmitter& emitter, const Vec3& position, const Vec3& velocity, u8 near_volume)
{
    return when_running([&] {
        emitter.position = position;
        emitter.velocity = velocity;
        emitter.near_volume = share_of(near_volume);
        // The far volume never exceeds the near one, and it doesn't rise again: with 0.5 far, a
        // near volume of 0.25 lowers it to 0.25, where it stays when the near one goes back to 1.
        emitter.far_volume = std::min(emitter.far_volume, emitter.near_volume);
    });
}

GAME_ROUTINE(0x8001D4CC, s32, sound3d_remove_emitter)(Ptr<SoundEmitter> emitter)
{
    return when_running(sound3d_unlink_emitter, emitter);
}

GAME_ROUTINE(0x8001D578, void, sound3d_remove_all)()
{
    // Each removal moves the head on. While the library is off a removal gives 0, which ends the
    // loop with emitters still listed.
    while (first_emitter && sound3d_remove_emitter(first_emitter)) {}
}

GAME_ROUTINE(0x8001D764, s32, sound3d_add_listener)
(Ptr<SoundListener> listener, const Vec3& position, const Vec3& velocity, const Vec3& forward, const Vec3& up,
 f32 front_distance, f32 rear_distance, f32 sound_speed, u32 flags, u8 gain)
{
    return when_running([&] {
        // A listener that is added again must leave the list first, or it would be linked twice.
        unlink<SoundListener>(first_listener, listener);
        link<SoundListener>(first_listener, listener);
        listener->front_distance = front_distance;
        listener->rear_distance = rear_distance;
        listener->sound_speed = sound_speed;
        listener->flags = flags;
        sound3d_update_listener(*listener, position, velocity, forward, up, gain);
    });
}

GAME_ROUTINE(0x8001D660, s32, sound3d_update_listener)
(SoundListener& listener, const Vec3& position, const Vec3& velocity, const Vec3& forward, const Vec3& up, u8 gain)
{
    return when_running([&] {
        listener.position = position;
        listener.velocity = velocity;
        listener.forward = forward;
        listener.gain = share_of(gain);
        listener.down = up * -1;
        // Comes last, since the view is built from the position, forward and down set above.
        listener_build_view(listener);
    });
}

GAME_ROUTINE(0x8001D8B0, s32, sound3d_remove_listener)(Ptr<SoundListener> listener)
{
    return when_running([&] { unlink<SoundListener>(first_listener, listener); });
}

}
