/*
 * Turns the names of models and images into the handles that the rest of the game draws with. The
 * cars' pieces are sought only in the resource of their own car, and the other names in all banks
 * loaded so far. The types and resources of the cars must therefore be settled first. Handles lie
 * in one table, where a place is worked out by counting, so the order of the lookups matters.
 */
#include "game/race/car_look/handles.h"

#include "game/core/extras.h"
#include "game/core/game_state.h"
#include "game/library/format.h"
#include "game/library/memory.h"
#include "game/race/car_look/choice.h"
#include "game/race/car_look/models.h"
#include "game/race/car_look/paint.h"
#include "game/race/course/objects.h"
#include "game/race/upwards.h"
#include "game/text/elements.h"
#include "game/vehicle/slots.h"

namespace game {

using Name = Ptr<u8>;
constexpr Global<Name[car_types]> car_model_names{0x80110D3C};
constexpr Global<Name[car_pieces]> car_piece_names{0x8011B42C};
constexpr Name car_piece_format{0x801233B8};
constexpr Global<Name> wheel_name{0x8011B400};
constexpr Global<Name[rim_images.size()]> rim_names{0x8011B3A0};
constexpr Global<Name[effect_images.size()]> effect_image_names{0x8011B404};
constexpr Global<Name[11]> decal_names{0x8011B438};

constexpr Global<Name[229]> scene_model_names{0x8011AFDC};
constexpr Name extra_model_name{0x8012325C};

static s8 last_bank() { return s8(resource_bank_count - 1); }

static Ptr<TextureHeader> find_image(Name name)
{
    const Local<u16> handle;
    return find_sprite_by_name(name, *handle, 0, last_bank());
}

// Each car has a run of handles, one for each piece. Were there 10 pieces, piece 3 of car 2 would
// be 23 places after the first. The bank is both first and last in the search, so the lookup stays
// within that one resource.
GAME_ROUTINE(0x800B2828, void, lookup_car_models)(s16 car, s16 type, s8 bank)
{
    // The finished name must fit in 28 bytes with its closing zero.
    const Local<u8> name(28);
    for (s32 piece = 0; piece < car_pieces; ++piece) {
        game_sprintf(name, car_piece_format, car_model_names[type], car_piece_names[piece]);
        model_handles[model::cars + car_pieces * car + piece] = find_model_by_name(name, bank, bank, 1);
    }
}

static void mix_paints()
{
    for (u32 i = 0; i < paints.size(); ++i) paints[i] = rgba5551(paint_colours[i]);
    s32 team = 0;
    for (const u8 paint : {u8(11), u8(5), u8(26), u8(16)}) team_paints[team++] = paint;
}

static void find_car_models()
{
    game_memset(address_of(car_models), 0, sizeof(CarModelRecord) * car_places);
    // In the car setup no models are looked up here. The handles are set to 0 so that none from an
    // earlier scene remains.
    if (state_flags & state_car_setup) {
        frontend::reset_frontend_car_slots();
        for (s32 i = 0; i < car_pieces * car_places; ++i) model_handles[model::cars + i] = 0;
        return;
    }
    for (s32 car = 0; car < car_types; ++car) {
        lookup_car_models(car, car_slots[car].type, Resource(car_resources[car]).number);
        car_painted[car] = 0;
    }
}

GAME_ROUTINE(0x800B2928, void, load_car_images)(s32 with_models)
{
    mix_paints();
    // Without models only the paints are mixed, which needs no loaded resource.
    if (!with_models) return;

    find_car_models();
    for (u32 i = 0; i < rim_images.size(); ++i) rim_images[i] = find_image(rim_names[i]);
    model_handles[model::wheel] = find_model(wheel_name);
    for (u32 i = 0; i < effect_images.size(); ++i) find_sprite_by_name(effect_image_names[i], effect_images[i], 0, last_bank());
}

// Fills the handles from the wreck on, one after another. Names 20 to 78 come first, then 0 to 19,
// then the rest. So name 20 gets the first place and name 0 the one 59 places further on.
GAME_ROUTINE(0x800B338C, void, load_scene_model_handles)()
{
    constexpr s32 first_effect = 20, first_item = 79;  // weapons and wings have the names before them
    s32 next = model::wreck;
    const auto find = [&](Name name) { model_handles[next++] = find_model_by_name(name, 0, last_bank(), 0); };
    const auto find_all = [&](s32 first, s32 end) {
        for (s32 i = first; i < end; ++i) find(scene_model_names[i]);
    };

    find_all(first_effect, first_item);
    find_all(0, first_effect);
    // The extra model takes a place of its own and moves all later ones up: name 79 is 79 places
    // after the wreck without it, and 80 with it.
    if (first_model_option || second_model_option) find(extra_model_name);
    find_all(first_item, scene_model_names.size());
    // Comes after the lookups, when the handles are filled.
    build_scene_objects();
}

// Shows a decal on a car's skin, or hides the skin for a decal of -1. Other numbers outside the
// table change nothing.
GAME_ROUTINE(0x800B2658, void, set_object_part_image)(s16 type, s16 view, s16 decal)
{
    if (decal < -1 || decal >= s32(decal_names.size())) return;
    const Node skin = car_models[view * car_types + type].skin;
    // Each view has its own bit, so view 2 sets the bit of value 4 and leaves the other bits
    // alone.
    if (decal < 0) return node_set_flags(skin, SetFlags::Disable, 1u << view);
    node_set_param(skin, find_image(decal_names[decal]), all_slots);
    // Cleared only after the new image is set, so the skin does not come back with its old one.
    node_clear_flags(skin, ClearFlags::Node, 1u << view);
}

}
