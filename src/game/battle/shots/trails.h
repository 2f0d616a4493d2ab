// The ribbons of smoke behind what flies. An emitter follows its shot and lays segments, which fade by themselves.
#pragma once

#include "game/battle/battle.h"
#include "game/scene/quads.h"

namespace game::battle {

enum class TrailKind : s32 { Missile, Grenade, Rocket, Unused };

struct TrailEmitter {
    static constexpr u32 kinds = 0xF;  // a bit for each
    static constexpr u32 moved = 0x10, detached = 0x1000, has_laid = 0x2000;

    Ptr<TrailEmitter> next;
    GAP(0x04, 0x08)
    u32 flags;
    f32 timer;  // until the next segment
    Vec3 position, last_position;
    Vec3 lower_end, upper_end;  // of the last edge

    TrailKind kind() const { return TrailKind(std::countr_zero(flags & kinds)); }
};
static_assert(sizeof(TrailEmitter) == 64);

struct TrailSegment {
    Ptr<TrailSegment> next;
    GAP(0x04, 0x08)
    Ptr<SpriteQuad> quad;
    f32 life, fade_timer;
    u32 colour;
    Ptr<TrailEmitter> emitter;  // only for its flags: it may have gone on to another shot
};
static_assert(sizeof(TrailSegment) == 28);

inline constexpr Global<Pool> trail_emitters{0x80395EE8}, trail_segments{0x80396B80};

// In seconds, but for half the heights of the ribbons.
struct TrailRules {
    f32 fade_step, fading_life;
    f32 interval;
    f32 unused_half_height, rocket_half_height;
    f32 interval_among_many;
    f32 unused_life;
    f32 first_interval;
    f32 first_rocket_half_height, first_unused_half_height;
};
inline constexpr Global<TrailRules> trail_rules{0x80394D90};
inline constexpr Global<u32[4]> trail_colours{0x80394394};

extern Routine<void()> setup_effect_pools, update_mode6_trails;
extern Routine<Ptr<TrailEmitter>(TrailKind kind, const Vec3& start)> create_trail_emitter;  // null when none is free

}
