// Puffs of dust, smoke and vapour. They grow, drift and thin out, and each camera sees them from the front.
#pragma once

#include "game/library/pools.h"
#include "game/library/vector.h"

namespace game {

// The cartridge's own code uses the same room, but fills it in its own way.
struct Particle {
    Ptr<Particle> next;
    Small<u16> image;
    Small<u16> life;  // its number among those that this record has held
    f32 age;          // from 0 to 1, by which it grows and drifts
    f32 seconds;      // that it lasts, unless it is crowded out
    Vec3 start, way;
    f32 radius, growth;
    f32 angle;
    u32 colour;    // as thick as it ever gets
    f32 thinness;  // from 0 to 1, with which it is gone
    GAP(0x3C, 0x58)
};
static_assert(sizeof(Particle) == 88);

inline constexpr Global<Pool> particles{0x8013F1E0};
inline constexpr Global<Particle[100]> particle_room{0x8013C378};

inline constexpr Global<u16[6]> particle_images{0x8013F380};
constexpr s32 smoke_puff = 0, dust_puff = 1;  // which has the colour of the track's loose ground

}
