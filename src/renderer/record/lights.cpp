/*
 * Gathers lights by direction and reduces them to one light description. Calls of `add` pile up in
 * `sums`, and `dominantLight` reads these without changing them, so more lights may follow.
 */
#include "renderer/record/lights.h"

#include "renderer/record/limits.h"

#include <algorithm>
#include <cmath>
#include <span>

namespace Vantor {

static Float3 scale(const Float3& vector, f32 factor) { return {vector[0] * factor, vector[1] * factor, vector[2] * factor}; }

Float3 RawLight::color(u32 offset) const
{
    return {f32(byte(offset)) / 255, f32(byte(offset + 1)) / 255, f32(byte(offset + 2)) / 255};
}

// The bytes are signed: 0x81 is -127, which `add` turns into -1.
Float3 RawLight::direction() const { return {f32(s8(byte(8))), f32(s8(byte(9))), f32(s8(byte(10)))}; }

void GameLights::add(const LightSet& lights)
{
    for (const RawLight& light : std::span(lights.slots).first(lights.count)) {
        if (lights.havePoints && light.isPoint()) continue;
        const Float3 direction = scale(light.direction(), 1 / 127.0f), color = light.color();
        // Bright lights count more in the average. Greys of 1 and 0.5 weigh 3 and 0.75, which
        // gives (3 + 0.375) / 3.75 = 0.9.
        const f32 weight = color[0] * color[0] + color[1] * color[1] + color[2] * color[2];
        auto sum = std::find_if(sums.begin(), sums.end(), [&](const Sum& other) { return other.direction == direction; });
        // Once the list is full, new directions are dropped, while known ones still grow.
        if (sum == sums.end() && sums.size() == most_light_directions) continue;
        if (sum == sums.end()) sum = sums.insert(sum, {direction, {}, 0});
        for (std::size_t i = 0; i < 3; ++i) sum->color[i] += color[i] * weight;
        sum->weight += weight;
    }
}

LightDescription GameLights::dominantLight(f32 colorScale, f32 distance) const
{
    Float3 direction{0.5f, 1, 0}, color{0.8f, 0.7f, 0.6f};
    const auto brightest =
        std::max_element(sums.begin(), sums.end(), [](const Sum& a, const Sum& b) { return a.weight < b.weight; });
    // Without lights, or with black ones only, the defaults above stay and nothing is divided by a
    // weight of 0.
    if (brightest != sums.end() && brightest->weight > 0) {
        direction = brightest->direction;
        color = scale(brightest->color, 1 / brightest->weight);
    }
    LightDescription light;
    light.position = scale(direction, distance / std::hypot(direction[0], direction[1], direction[2]));
    light.direction = direction;
    light.diffuseColor = scale(color, colorScale);
    light.specularColor = scale(color, colorScale / 2);
    light.attenuationRadius = 1e11f;
    light.pointRadius = distance / 100;
    light.shadowOffset = 0;
    return light;
}

}
