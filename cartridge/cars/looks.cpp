// The cars' files, the names by which the game finds what is in them, and how cars look unless a player changes it.

#include "cartridge/cars/looks.h"

#include "cartridge/cars/bodies.h"
#include "cartridge/cars/wheels.h"
#include "cartridge/cars/wings.h"
#include "game/core/data/files.h"
#include "game/race/car_look/paint.h"
#include "game/race/car_look/shadows.h"
#include "game/race/car_look/wings.h"
#include "game/text/names.h"

#include <cmath>

namespace cartridge {

using namespace game;

constexpr f32 near_distance = 52, middle_distance = 150;
constexpr s32 spoke_counts[] = {5, 8, 3};

// Stripes over the paint: between which distances from the middle they lie, and how many dashes they have.
// Ghosts are shown with the first, which has none.
constexpr struct {
    f32 inside, outside, dashes;
} decals[] = {{0, 0, 0}, {1, 4, 0},  {0, 7, 0}, {6, 8, 0},  {11, 14, 0}, {3, 5, 0},
              {0, 3, 8}, {6, 9, 12}, {0, 9, 4}, {0, 16, 6}, {9, 16, 16}};

static std::string rim_name(s32 spokes) { return "rim " + std::to_string(spokes); }
static std::string decal_name(u32 number) { return "decal " + std::to_string(number); }
std::string wing_model_name(s32 number) { return "wing " + std::to_string(number); }

static Image decal_image(u32 number)
{
    const auto colour_at = [stripe = decals[number]](f32 x, f32 y) {
        const f32 aside = std::abs(x - skin_width / 2);
        const bool is_gap = std::fmod(y / skin_length * stripe.dashes, 1.0f) > 0.6f;
        return rgb(0xFFFFFF, aside >= stripe.inside && aside < stripe.outside && !is_gap);
    };
    return paint(skin_width, skin_length, PixelFormat::IntensityAlpha, PixelSize::Bits8, colour_at, 2);
}

void add_shared_car_models(ModelFile& file)
{
    file.images["finishes"] = finish_image();
    file.models["wreck"] = {{car_wreck(), "finishes"}};
    file.models["wheel"] = wheel_model();
    file.images[rim_name(0)] = rim_image(0);
    for (const s32 spokes : spoke_counts) file.images[rim_name(spokes)] = rim_image(spokes);
    for (u32 i = 0; i < std::size(decals); ++i) file.images[decal_name(i)] = decal_image(i);

    for (s32 i = 0; i < wing_model_count; ++i) {
        const Mesh right = (i % 4 < 2 ? wing : wing_tip)(i / 4);
        file.models[wing_model_name(i)] = {{i % 2 == Right ? right : Mesh().add(right, {}, mirrored)}};
    }
}

static File car_file(u32 type)
{
    const Style& style = styles[type];
    const std::string name = style.name;
    ModelFile file;
    file.images["finishes"] = finish_image();
    file.palettes["car " + std::to_string(type + 1)] = unpainted_palette();
    file.models[name + " body"] = {{car_body(style, Distance::Near), "finishes", near_distance},
                                   {car_body(style, Distance::Middle), "finishes", middle_distance},
                                   {car_body(style, Distance::Far), "finishes"}};
    file.models[name + " hood"] = {{car_bonnet(style), "finishes"}};
    file.models[name + " skin"] = {{car_skin(style), "", near_distance}};
    return file.write();
}

static void put_files()
{
    static std::vector<File> files;  // built once: every test asks for a cartridge
    for (u32 type = 0; type < car_types; ++type) {
        if (files.size() == type) files.push_back(car_file(type));
        put_resource(file::car_model + type, files[type], cartridge::Bank::Models);
    }
}

static void put_names()
{
    put_text(0x801233B8, "%s %s");
    put_text(0x80120E68, "nothing");  // for who names no model
    put_text(0x80123498, "car %d");
    put<Ptr<u8>>(0x8011B42C, free_text("body"), free_text("hood"), free_text("skin"));
    put<Ptr<u8>>(0x8011B400, free_text("wheel"));

    const auto types = room<Ptr<u8>>(0x80110D3C, car_types);
    const auto shown_names = room(car_names);
    for (s32 i = 0; i < car_types; ++i) {
        const std::string name = styles[i].name;
        types[i] = free_text(name);
        shown_names[i] = free_text(char(std::toupper(name[0])) + name.substr(1));
    }
    const auto rims = room<Ptr<u8>>(0x8011B3A0, rim_images.size());
    for (u32 i = 0; i < rim_images.size(); ++i)
        rims[i] = free_text(rim_name(i < blurred_rims ? 0 : spoke_counts[i % std::size(spoke_counts)]));
    const auto decal_names = room<Ptr<u8>>(0x8011B438, std::size(decals));
    for (u32 i = 0; i < std::size(decals); ++i) decal_names[i] = free_text(decal_name(i));
}

// Greys, then once around the rainbow. The teams have 11, 5, 26 and 16.
static void put_paints()
{
    constexpr u32 colours[] = {0xF8F8F8, 0xC8D0D8, 0x788088, 0x303038, 0x981820, 0xF02820, 0xF84090, 0xF8A0B8,
                               0xC030B0, 0x8838D0, 0x6858E8, 0x2860F0, 0x183898, 0x3898F8, 0x88C8F8, 0x30D8F0,
                               0x20B840, 0x187848, 0x106878, 0x18B0A0, 0x88E8C0, 0x506838, 0x60C060, 0x90E020,
                               0xC8E830, 0xF8F060, 0xF8D820, 0xF0E0B0, 0xE0B050, 0x885028, 0xF88818, 0xF85830};
    const auto places = room(paint_colours);
    for (u32 i = 0; i < std::size(colours); ++i) places[i] = rgb(colours[i]).word();
}

static void put_lights()
{
    const auto put_lamp = [](u32 address, u32 middle, u32 rim) {
        Ptr<u16> place = room<u16>(address, LampColours().size());
        for (const Colour& colour : lamp_colours(rgb(middle), rgb(rim))) *place = colour.pixel(), ++place;
    };
    put_lamp(0x8011B57C, 0xC02018, 0x701010);  // tail lights: off, on, and braking at night
    put_lamp(0x8011B58C, 0xFF9070, 0xF81808);
    put_lamp(0x8011B59C, 0xFFF0D0, 0xFF3818);
    put_lamp(0x8011B5AC, 0xFFFFFF, 0xFFF0A0);  // headlights at night
}

// The same for the computer and for each player.
template <class T, u32 rows> static void put_choice(const Global<T[rows][car_types]>& table, const auto& choice_of)
{
    const auto places = room(table);
    for (u32 row = 0; row < rows; ++row)
        for (u32 type = 0; type < car_types; ++type) places[row][type] = T(choice_of(type));
}

static void put_choices()
{
    for (s32 i = 0; i < paints_of_a_car; ++i)
        put_choice(*car_paint_choices[i], [=](u32 type) { return styles[type].paints[i]; });
    put<u32>(0x8011AE58, Colour().word());  // the light on a car in the front end
    put_choice(car_rims, [](u32 type) { return type % std::size(spoke_counts); });
    put_choice(front_wheel_sizes, [](u32) { return 1; });
    put_choice(rear_wheel_sizes, [](u32) { return 1; });
}

static void put_parts()
{
    put<f32>(0x8012393C, 0.25, 0.01, 0.003);      // the highest bump on rough ground; bump and shake for each unit of speed
    put<f32>(0x80123948, 0.55);                   // the turn of a blurred wheel in a frame
    put<f32>(0x801239F0, 0.02, 0.03, 0.03, 0.4);  // seconds of a wing's first step, of those out and in; its tilt

    const auto wings = room(wing_places);
    for (s32 type = 0; type < car_types; ++type) wings[type] = {wing_span * 1.15f, 0.375f, 0};
    const auto shadows = room(shadow_shapes);
    for (u32 kind = 0; kind < shadow_shapes.size(); ++kind) shadows[kind] = {0.24f, 0.24f, 0.36f, 0.38f};
}

static const Subject car_looks("car looks", [] {
    put_files();
    put_names();
    put_paints();
    put_lights();
    put_choices();
    put_parts();
});

}
