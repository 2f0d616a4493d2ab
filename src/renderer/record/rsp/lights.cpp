/*
 * Unpacks light records and sums the lights of many draw calls by direction, so that one dominant
 * light and an average ambient colour can stand for them. add feeds the sums; the two queries read
 * them without changing them.
 */
#include "renderer/record/rsp/lights.h"

#include "renderer/record/limits.h"

#include <algorithm>
#include <cmath>

namespace Vantor {

static Float3 scale(const Float3& vector, f32 factor) { return {vector[0] * factor, vector[1] * factor, vector[2] * factor}; }

static void increase(Float3& sum, const Float3& vector)
{
    for (std::size_t i = 0; i < sum.size(); ++i) sum[i] += vector[i];
}

Float3 RawLight::color(u32 offset) const
{
    return {f32(byte(offset)) / 255, f32(byte(offset + 1)) / 255, f32(byte(offset + 2)) / 255};
}

Float3 RawLight::direction() const { return {f32(s8(byte(8))), f32(s8(byte(9))), f32(s8(byte(10)))}; }

void GameLights::add(std::span<const RSPLight> lights)
{
    // The list must hold at least the ambient light, for size() - 1 would wrap on an empty one.
    for (const RSPLight& light : lights.first(lights.size() - 1)) accumulateLight(light);
    accumulateAmbient(lights.back());
}

void GameLights::accumulateLight(const RSPLight& light)
{
    const bool isPoint = light.kc != 0;
    if (isPoint) return;
    const Float3 direction = scale(light.posDir, 1 / 127.0f), &color = light.col;
    const f32 weight = color[0] * color[0] + color[1] * color[1] + color[2] * color[2];
    // Directions must match exactly to share a sum.
    auto sum = std::ranges::find(sums, direction, &Sum::direction);
    if (sum == sums.end()) {
        // A full table drops new directions, while known ones go on summing.
        if (sums.size() == most_light_directions) return;
        sum = sums.insert(sum, {direction, {}, 0});
    }
    // Brighter lights count for more. Reds of 1 and 0.5 weigh 1 and 0.25, so dominantLight gets
    // 1.125 / 1.25 = 0.9.
    increase(sum->color, scale(color, weight));
    sum->weight += weight;
}

void GameLights::accumulateAmbient(const RSPLight& light)
{
    increase(ambient, light.col);
    ++ambientCount;
}

// Without ambient lights the divisor is 1 and the result black.
Float3 GameLights::averageAmbient() const { return scale(ambient, 1 / f32(std::max(ambientCount, 1u))); }

LightDescription GameLights::dominantLight(f32 colorScale, f32 distance) const
{
    // Stands in when no light has any weight.
    Float3 direction{0.5f, 1, 0}, color{0.8f, 0.7f, 0.6f};
    const auto brightest = std::ranges::max_element(sums, {}, &Sum::weight);
    if (brightest != sums.end() && brightest->weight > 0) {
        direction = brightest->direction;
        color = scale(brightest->color, 1 / brightest->weight);
    }
    const f32 length = std::hypot(direction[0], direction[1], direction[2]);
    return {.position = length > 0 ? scale(direction, distance / length) : Float3{},
            .direction = direction,
            .diffuseColor = scale(color, colorScale),
            .attenuationRadius = 1e11f,
            .pointRadius = distance / 100,
            .specularColor = scale(color, colorScale / 2),
            .shadowOffset = 0};
}

}
