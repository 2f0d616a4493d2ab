// The file that every race loads, with what cars share and what they leave behind, and the names by which the game finds it.

#include "cartridge/battle/arms.h"
#include "cartridge/cars/bodies.h"
#include "cartridge/cars/looks.h"
#include "cartridge/effects/fire.h"
#include "cartridge/tracks/scenery/shapes.h"
#include "game/core/data/files.h"
#include "game/race/car_look/bursts.h"
#include "game/race/car_look/markers.h"
#include "game/race/car_look/shadows.h"
#include "game/race/car_look/stand_in/bursts.h"
#include "game/scene/particles.h"

#include <cmath>
#include <numbers>

namespace cartridge {

using namespace game;

// White, so that a quad's colour shows. The painter's places run from -1 to 1, rightwards and downwards.
static Image mask(u16 width, u16 height, const Painter& colour_at)
{
    const auto in_pixels = [&](f32 x, f32 y) { return colour_at(2 * x / width - 1, 2 * y / height - 1); };
    Image image = paint(width, height, PixelFormat::IntensityAlpha, PixelSize::Bits16, in_pixels, 3);
    image.flags = image_ends_in_s | image_ends_in_t;
    return image;
}

// 1 up to the first distance, 0 from the second on.
static f32 fading(f32 distance, f32 from, f32 to)
{
    const f32 part = std::clamp((to - distance) / (to - from), 0.0f, 1.0f);
    return part * part * (3 - 2 * part);
}

static Colour shadow_at(f32 x, f32 y)
{
    return rgb(0xFFFFFF, fading(std::abs(x), 0.66f, 0.97f) * fading(std::abs(y), 0.8f, 0.99f));
}

// It has a dark edge, to be seen against the sky.
static Colour arrow_at(f32 x, f32 y)
{
    const f32 inside = std::min(y + 0.75f, (0.9f - y - 1.9f * std::abs(x)) / 2.15f);
    return rgb(inside > 0.12f ? 0xFFFFFF : 0x202020, inside > 0);
}

static Colour skid_mark_at(f32 x, f32)
{
    return rgb(0xFFFFFF, fading(std::abs(x), 0.45f, 0.8f) * (0.7f + 0.15f * std::cos(14 * x)));
}

static Colour scorch_at(f32 x, f32 y)
{
    const f32 turn = std::atan2(y, x) / f32(std::numbers::pi) + 1, rays = noise(20 * turn, 0, 40);
    return rgb(0xFFFFFF,
               fading(std::hypot(x, y), 0.1f, 0.35f + 0.6f * rays * rays) * (0.6f + 0.4f * noise(6 * x + 8, 6 * y + 8)));
}

// Along the shoulders, and in broad slanting bands.
static Colour sheen_at(f32 x, f32 y)
{
    const f32 bands = 0.5f + 0.5f * std::sin(9 * y + 1.5f * x);
    return rgb(0xFFFFFF, 0.1f * bands * bands + 0.3f * fading(std::abs(std::abs(x) - 0.82f), 0, 0.12f));
}

static std::string sparks_name(s32 step) { return "sparks " + std::to_string(step); }
static std::string burst_name(s32 step) { return "burst " + std::to_string(step); }

static File effects_file()
{
    ModelFile file{
        .models = {{"nothing", {}}, {"flash", flash_model()}, {"sparks", sparks_model()}},
        .images = {{"shadow", mask(32, 64, shadow_at)},
                   {"marker", mask(32, 32, arrow_at)},
                   {"skid mark", mask(32, 4, skid_mark_at)},
                   {"scorch", mask(32, 32, scorch_at)},
                   {puff_image_name, puff_image()},
                   {"sheen", mask(skin_width, skin_length, sheen_at)}},
    };
    for (s32 step = 0; step < shadow_image; ++step) file.images[sparks_name(step)] = sparks_image(step);
    for (s32 step = 0; step < burst_steps; ++step) file.models[burst_name(step)] = burst_model(step);
    add_shared_car_models(file);

    // A battle finds its own first.
    for (s32 i = 0; i < weapon_models; ++i) file.models[weapon_model_name(i)] = {};
    for (s32 i = 0; i < item_models; ++i) file.models[item_model_name(i)] = {};
    return file.write();
}

static void put_image_names()
{
    const auto names = room<Ptr<u8>>(0x8011B404, effect_images.size());
    for (s32 step = 0; step < shadow_image; ++step) names[step] = free_text(sparks_name(step));
    names[shadow_image] = free_text("shadow");
    names[marker_image] = free_text("marker");
    names[skid_mark_image] = free_text("skid mark");
    names[sheen_image] = free_text("sheen");
}

// The game asks for many more than the demonstration has. Those all mean one that is empty.
static void put_model_names()
{
    constexpr u32 name_count = 229;
    constexpr s32 wings = 8, wreck = 20, flash = 26, bursts = 27, sparks = 57, items = 193;
    const auto names = room<Ptr<u8>>(0x8011AFDC, name_count);
    std::fill_n(&names[0], name_count, free_text("nothing"));
    put_text(0x8012325C, "nothing");

    for (s32 i = 0; i < wing_model_count; ++i) names[wings + i] = free_text(wing_model_name(i));
    for (s32 i = 0; i < weapon_models; ++i) names[i] = free_text(weapon_model_name(i));
    for (s32 i = 0; i < item_models; ++i) names[items + i] = free_text(item_model_name(i));
    names[wreck] = free_text("wreck");
    names[flash] = free_text("flash");
    for (s32 step = 0; step < burst_steps; ++step) names[bursts + step] = free_text(burst_name(step));
    names[sparks] = free_text("sparks");
}

static void put_particle_images()
{
    const auto names = room<Ptr<u8>>(0x80117480, particle_images.size());
    names[smoke_puff] = free_text(puff_image_name);
    names[dust_puff] = free_text(dust_image_name);
}

static void put_markers()
{
    put(marker_corners, Vec3{-1, -1, 0}, Vec3{1, -1, 0}, Vec3{1, 1, 0}, Vec3{-1, 1, 0});
    put(marker_colours, 0x3878F8FF, 0xF02820FF, 0xF8D820FF, 0x20C840FF, 0xC8D0D8FF);
    put<u32>(0x8011B578, 0xFFFFFFE0);                     // only its alpha counts
    put<u8>(0x8011B56C, 16, 48, 88, 128, 168, 208, 240);  // of a translucent car, by the frames that its shot still flashes

    constexpr f32 half_turn = std::numbers::pi_v<f32>, corner = 3 * half_turn / 4, scale = 2 / half_turn;
    *room(edge_rules) = {.depth_by_angle = f32(10 * std::numbers::pi),
                         .middle_of_wide_view = 0.75f,
                         .share_in_sight = 0.5f,
                         .one_side_until = -corner,
                         .one_side_scale = scale,
                         .behind_below = -corner,
                         .turn_below = half_turn,
                         .behind_above = corner,
                         .turn_above = half_turn,
                         .behind_scale = scale,
                         .other_side_until = corner,
                         .other_side_scale = scale,
                         .corner_angle = corner};
}

static void put_traces()
{
    put(car_shadow_colour, 0x080810C0);
    put<f32>(0x80123938, 0.05);                    // a shadow's lift for each unit that the car is above it
    put<f32>(0x80123890, -0.5, -0.5, -0.5, -0.5);  // sparks fly outside the wheels

    // Whatever skids, both rear wheels draw marks. Those of the front ones would come out beside a car that turns.
    constexpr u32 any_skid = 0xF << 21;
    put<u32>(0x8011743C, 0, 0, any_skid, any_skid);  // in a car's state, by wheel
    put<u32>(0x80117438, 0x483018FF);                // the marks beside the road
    put<f32>(0x80123C08, 0.6);                       // how high those lie over a wheel that hangs free
    put<f32>(0x80123C0C, 4);                         // the square of the length that gives them their line

    put(flash_seconds, 0.3f);
    put(burst_step_seconds, 0.07f);
    put<u32>(0x8011B554, 0xFFF0B0F0);           // the flash
    put<f32>(0x80123C10, 20000, 16000, 16000);  // microseconds of a picture that leave time for thick smoke
}

static const Subject effects("effects", [] {
    static const File models = effects_file();  // once: every test asks for a cartridge
    put_resource(file::effects, models, cartridge::Bank::Models);
    put_image_names();
    put_particle_images();
    put_model_names();
    put_markers();
    put_traces();
});

}
