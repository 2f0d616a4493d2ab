/*
 * Builds simple shapes from boxes, cones and balls and gathers them in one ModelFile under their
 * names. showroom() puts in the table and its pedestal, then calls one builder per kind of part,
 * once for each model that the car setup lists. Builders count models from 0, the names from 1.
 */
#include "cartridge/cars/showroom.h"

#include "cartridge/cars/frame.h"
#include "game/frontend/car_setup/parts.h"

#include <numbers>

namespace cartridge {

using game::frontend::car_setup::part_kinds;

constexpr Colour plain{};
// A quarter turn about the car's length: cones are built upright, and this lays their axis across
// the car as a wheel's.
constexpr Mat3 on_right_side{{0, -1, 0}, {1, 0, 0}, {0, 0, 1}};
constexpr f32 table_radius = 15.5f;  // longer than any car

constexpr s32 sides = 60;  // so many that it looks round

// Its spokes let it be seen to turn.
static Mesh turntable()
{
    constexpr s32 spokes = 12;
    Mesh mesh;
    mesh.cone({0, -0.5f, 0}, table_radius, table_radius, 0.5f, sides, rgb(0x3A3480));
    const Mesh spoke = Mesh().box({-0.25f, 0, table_radius - 3}, {0.25f, 0.125f, table_radius - 0.5f}, rgb(0xC8C0E0));
    for (s32 i = 0; i < spokes; ++i) mesh.add(spoke, {}, turned(2 * std::numbers::pi_v<f32> * f32(i) / spokes));
    return mesh;
}

// The parts stand out of the body, which would hide them. Each model is a little more than the one before.
static Mesh engine(s32 model)
{
    Mesh mesh = Mesh().box({-1.25f, 1, 2.75f}, {1.25f, 2.25f, 6}, plain);
    // Two rows of model + 2 cones share the block's length of 3.25 evenly. Model 0 has two a row,
    // at 3.5625 and 5.1875.
    for (s32 i = 0; i < model + 2; ++i)
        for (const f32 x : {-0.625f, 0.625f})
            mesh.cone({x, 2.25f, 2.75f + 3.25f * (f32(i) + 0.5f) / f32(model + 2)}, 0.1875f, 0.3125f, 0.5f, 6, plain);
    return mesh;
}

static Mesh chassis(s32 model)
{
    // Bars get thinner with the model: 0.5, 0.375, 0.25. A fifth model would have none left.
    const f32 thickness = 0.5f - 0.125f * f32(model);
    Mesh mesh;
    for (const f32 side : {-1.0f, 1.0f}) {
        mesh.box({3.375f * side - thickness / 2, -0.75f, -3}, {3.375f * side + thickness / 2, thickness - 0.75f, 3}, plain);
        mesh.box({-3, -0.5f, 7 * side - thickness / 2}, {3, thickness - 0.5f, 7 * side + thickness / 2}, plain);
    }
    return mesh;
}

static Mesh hub(s32 model)
{
    return Mesh().add(Mesh().cone({0, 0.625f, 0}, 0.625f, 0.25f, 0.5f, 3 + 2 * model, plain), {}, on_right_side);
}

static Mesh tyre(s32 model)
{
    const f32 radius = wheel_radius + 0.125f;
    return Mesh().add(Mesh().cone({0, -0.625f, 0}, radius, radius, 1.25f, 16 - 2 * model, plain), {}, on_right_side);
}

static Mesh gears(s32 by_hand)
{
    Mesh mesh = Mesh().box({-0.875f, 1.5f, -7}, {0.875f, 2.75f, -4.75f}, plain);
    if (by_hand) mesh.cone({0, 2.75f, -6}, 0.125f, 0.125f, 0.75f, 6, plain).ball({0, 3.625f, -6}, 0.375f, 8, plain);
    return mesh;
}

ModelFile showroom()
{
    ModelFile file;
    file.models[turntable_model] = {{turntable()}};
    // Its top lies at -0.5, just where the turntable's underside begins.
    file.models[pedestal_model] = {
        {Mesh().cone({0, -1.25f, 0}, table_radius + 1, table_radius + 0.5f, 0.75f, sides, rgb(0xFF9A40))}};
    // Stands in the order of part_names and part_kinds, as one index serves all three; reordering
    // one alone would give parts wrong names.
    constexpr Mesh (*make[])(s32){engine, chassis, hub, tyre, gears};
    for (std::size_t kind = 0; kind < std::size(part_kinds); ++kind)
        for (s32 model = 0; model < part_kinds[kind].models; ++model)
            file.models[part_names[kind] + std::to_string(model + 1)] = {{.mesh = make[kind](model), .lit = true}};
    return file;
}

}
