// The game's lights, as lists give them, and what they come to for who lights a scene anew.
#pragma once

#include "renderer/shaders/parts/records.h"

#include <span>
#include <vector>

namespace Vantor {

struct RawLight {
    std::array<u32, 4> words{};

    u8 byte(u32 offset) const { return u8(words[offset / 4] >> (24 - offset % 4 * 8)); }
    s16 half(u32 offset) const { return s16(words[offset / 4] >> (16 - offset % 4 * 8)); }
    Float3 color(u32 offset = 0) const;
    Float3 direction() const;
    bool isPoint() const { return byte(3) != 0; }  // where the microcode has such
};
static_assert(sizeof(RawLight) == 16);

// Those that light the next vertices.
struct LightSet {
    static constexpr u32 slot_count = 8;

    std::array<RawLight, slot_count> slots{};
    u32 count = 0;  // the ambient light follows them
};

struct LightDescription {
    Float3 position{}, direction{0, -10, 0}, diffuseColor{1, 1, 1};
    f32 attenuationRadius = 500, pointRadius = 5, spotFalloffCosine = 1, spotMaxCosine = 1;
    Float3 specularColor{0.5f, 0.5f, 0.5f};
    f32 shadowOffset = 5, attenuationExponent = 1, flickerIntensity = 0;
    u32 groupBits = 1;
};

// Those of a projection, summed over its draw calls.
class GameLights {
    struct Sum {
        Float3 direction, color;
        f32 weight;
    };
    std::vector<Sum> sums;
    Float3 ambient{};
    u32 ambientCount = 0;

    void accumulateLight(const RSPLight& light);
    void accumulateAmbient(const RSPLight& light);

public:
    void add(std::span<const RSPLight> lights);  // of one draw call; the last is the ambient light

    Float3 averageAmbient() const;

    // The brightest one as a light that stands far away.
    LightDescription dominantLight(f32 colorScale, f32 distance) const;
};

}
