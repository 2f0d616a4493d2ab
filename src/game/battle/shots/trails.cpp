/*
 * Draws ribbons of smoke as chains of quads, each reaching from the emitter's last edge to where
 * the emitter is now. The shot writes the position and the moved flag; update_mode6_trails then
 * fades the segments and lets the emitters lay new ones. When a shot lets go of its emitter, the
 * segments see the flag in their pass and begin to fade, and the emitter's own pass clears it and
 * frees the entry. Hence the segments go first.
 */
#include "game/battle/shots/trails.h"

#include "game/core/clock.h"
#include "game/race/car_look/shadows.h"

#include <array>

namespace game::battle {

constexpr Global<TrailEmitter[50]> emitter_room{0x80395F00};
constexpr Global<TrailSegment[150]> segment_room{0x80396B98};

constexpr f32 missile_half_height = 0.75f, grenade_half_height = 0.5f;

static f32 half_height_of(TrailKind kind)
{
    const TrailRules& rules = trail_rules;
    return std::array{missile_half_height, grenade_half_height, rules.rocket_half_height, rules.unused_half_height}[u32(kind)];
}

static f32 first_half_height_of(TrailKind kind)
{
    if (kind == TrailKind::Rocket) return trail_rules->first_rocket_half_height;
    return kind == TrailKind::Unused ? trail_rules->first_unused_half_height : half_height_of(kind);
}

static f32 life_of(TrailKind kind) { return std::array{0.75f, 0.5f, 0.25f, trail_rules->unused_life}[u32(kind)]; }

// The console has less time for trails then.
static bool among_many() { return player_count >= 3; }

static void set_edge(TrailEmitter& emitter, f32 half_height)
{
    emitter.lower_end = emitter.upper_end = emitter.position;
    emitter.lower_end.y -= half_height;
    emitter.upper_end.y += half_height;
}

GAME_ROUTINE(0x8038D1A8, void, setup_effect_pools)()
{
    set_up_pool(trail_emitters, emitter_room);
    set_up_pool(trail_segments, segment_room);
}

GAME_ROUTINE(0x8038D054, Ptr<TrailEmitter>, create_trail_emitter)(TrailKind kind, const Vec3& start)
{
    const Ptr<TrailEmitter> emitter = pool_alloc_entry(trail_emitters).as<TrailEmitter>();
    if (!emitter) return nullptr;
    // This also wipes the flags left by the emitter's former shot. Rocket is 2 and gives the value
    // 4, from which kind() counts back to 2.
    emitter->flags = 1u << u32(kind);
    emitter->timer = kind == TrailKind::Unused ? 0 : trail_rules->first_interval;
    emitter->position = emitter->last_position = start;
    set_edge(*emitter, first_half_height_of(kind));
    return emitter;
}

static void remove(TrailSegment& segment)
{
    sprite_quad_free(*segment.quad);
    pool_release_entry(trail_segments, address_of(segment));
}

static void update_segment(TrailSegment& segment)
{
    constexpr u8 alpha_step = 23;
    segment.life -= clock_frame_seconds;
    if (segment.life <= 0) return remove(segment);
    // The flag lasts for one pass, since update_emitter clears it. Emitters live in a fixed room,
    // so the pointer can be read even after the entry has been freed.
    if (segment.emitter->flags & TrailEmitter::detached) segment.life = trail_rules->fading_life;
    // The fade timer does not run until life is down to fading_life.
    if (segment.life > trail_rules->fading_life || (segment.fade_timer -= clock_frame_seconds) > 0) return;

    segment.fade_timer = segment.emitter->kind() == TrailKind::Unused ? 0 : trail_rules->fade_step;
    // Alpha is the low byte, and taking the step from the whole word is right only while no borrow
    // reaches the colour: 60 goes to 37, then 14, and then the segment is removed.
    if (u8(segment.colour) < alpha_step) return remove(segment);
    segment.colour -= alpha_step;
    sprite_quad_update(*segment.quad, 0, nullptr, 0, address_of(segment.colour), 0, false);
}

static void lay_segment(TrailEmitter& emitter)
{
    const Ptr<TrailSegment> segment = pool_alloc_entry(trail_segments).as<TrailSegment>();
    // The edge is left where it was, so the next segment spans the gap.
    if (!segment) return;
    const TrailKind kind = emitter.kind();
    segment->life = among_many() ? life_of(kind) / 2 : life_of(kind);
    segment->colour = trail_colours[u32(kind)];
    segment->fade_timer = kind == TrailKind::Unused ? 0 : trail_rules->interval;
    segment->emitter = address_of(emitter);

    const Vec3 rise{0, half_height_of(kind), 0};
    const Local<Vec3> corners(4);
    std::ranges::copy(std::array{emitter.lower_end, emitter.upper_end, emitter.position + rise, emitter.position - rise},
                      &*corners);
    segment->quad = sprite_quad_alloc(4, corners, 0, address_of(segment->colour), quad_options | all_views, false);
    if (!segment->quad) return pool_release_entry(trail_segments, segment);
    set_edge(emitter, rise.y);
    emitter.last_position = emitter.position;
}

static void update_emitter(TrailEmitter& emitter)
{
    const bool moved = emitter.flags & TrailEmitter::moved;
    if (emitter.flags & TrailEmitter::detached) {
        emitter.flags &= ~TrailEmitter::detached;
        pool_release_entry(trail_emitters, address_of(emitter));
    } else if (emitter.timer >= 0) {
        emitter.timer -= clock_frame_seconds;
        // Until something is laid the edge travels with the shot, so the ribbon starts where the
        // first interval ran out and not where the emitter was created.
        if (moved && !(emitter.flags & TrailEmitter::has_laid)) set_edge(emitter, half_height_of(emitter.kind()));
    } else if (moved) {
        // A shot that no longer flies does not set moved again, so its emitter lays nothing more.
        emitter.flags = (emitter.flags & ~TrailEmitter::moved) | TrailEmitter::has_laid;
        emitter.timer = among_many() ? trail_rules->interval_among_many : trail_rules->interval;
        lay_segment(emitter);
    }
}

GAME_ROUTINE(0x8038CB20, void, update_mode6_trails)()
{
    for_each_in(trail_segments, update_segment);
    for_each_in(trail_emitters, update_emitter);
}

}
