/*
 * Gives each car a palette in memory and fills it. init_car_palette_slot has to provide the room
 * first; load_car_palette then copies the palette of the car's type, lays shades of the chosen
 * paints over it and points the car's nodes at the slot. The lights are places in the same
 * palette. Painting overwrites them with the copy, so they must be set after it.
 */
#include "game/race/car_look/paint.h"

#include "game/core/data/heap.h"
#include "game/core/race_rules.h"
#include "game/library/format.h"
#include "game/library/memory.h"
#include "game/race/car_look/models.h"
#include "game/vehicle/slots.h"

namespace game {

constexpr Ptr<u8> palette_name_format{0x80123498};

using Lights = Global<u16[8]>;
constexpr Lights tail_lights_off{0x8011B57C}, tail_lights_on{0x8011B58C}, tail_lights_bright{0x8011B59C};
constexpr Lights headlights_on{0x8011B5AC};

constexpr u16 black = 0x0001, white = 0xFFFF;

// The exits at 0 and 255 matter because the shift divides by 256: white blended with white at
// weight 128 gives 30 of 31 in each part. In between, starting from 0x0001 keeps the result
// opaque.
GAME_ROUTINE(0x800B0EA0, u16, blend_rgba5551)(s32 weight, u16 from, u16 to)
{
    if (weight == 0) return from;
    if (weight >= 255) return to;
    s32 colour = black;
    for (const s32 part : {0xF800, 0x07C0, 0x003E})
        colour |= ((to & part) * weight + (from & part) * (255 - weight)) >> 8 & part;
    return u16(colour);
}

GAME_ROUTINE(0x800B0F68, Ptr<PaletteHeader>, find_palette_by_name)(Ptr<u8> name, u16& handle, s8 first_bank, s8 last_bank)
{
    return find_named(model_palette_headers, name, handle, first_bank, last_bank);
}

// Where not even a palette fits into the heap, two cars of a type look alike.
static void share_palette(s32 car, s32 type)
{
    // Only lower numbers are searched, so a car never takes the palette from itself. If none has
    // the type, the pointer stays as it was.
    for (s32 other = 0; other < std::min(car, car_types); ++other) {
        if (car_slots[other].type != type) continue;
        car_palettes[car].colours = car_palettes[other].colours;
        if (car < car_types) std::ranges::copy(car_slots[other].colours, car_slots[car].colours);
        return;
    }
}

GAME_ROUTINE(0x800BB02C, void, init_car_palette_slot)(s32 car, s32 type, Ptr<CarPalette> room)
{
    CarPaletteSlot& slot = car_palettes[car];
    slot.name[0] = slot.first = 0;
    // The last place of the palette: 512 bytes hold 256 colours.
    slot.last = 255;
    slot.flags = 0x8000;
    if (room) slot.colours = room;
    else if (heap_free_total(nullptr) >= sizeof(CarPalette))
        slot.colours = heap_alloc(nullptr, sizeof(CarPalette)).as<CarPalette>();
    else share_palette(car, type);
}

static void fill_with_shades(std::span<Small<u16>> places, u16 colour)
{
    places[0] = colour;
    // Places 0 and 1 both hold the pure colour. Then the weight rises by 8 a place, to 240 at
    // place 31, where a red of 31 has come down to 1.
    for (u32 i = 1; i < places.size(); ++i) places[i] = blend_rgba5551(8 * (i - 1), colour, black);
}

static void copy_palette_of_type(CarPalette& palette, s32 type)
{
    const Local<u8> name(32);
    const Local<u16> handle;
    game_sprintf(name, palette_name_format, type + 1);
    if (const auto found = find_palette_by_name(name, *handle, 0, resource_bank_count - 1)) {
        game_memcpy(address_of(palette), found->colours, sizeof(CarPalette));
    } else {
        // Without a palette of that name all places turn opaque black and the trim gets shades of
        // white, so there is still something to paint on.
        for (u32 i = 0; i < sizeof(CarPalette) / sizeof(u16); ++i) address_of(palette).as<u16>()[i] = black;
        fill_with_shades(palette.trim, white);
    }
}

static u16 grey_from_red(u16 colour)
{
    // For 0x8000 red is 128, times 1.25 is 160, and the result 0xA529 has 20 of 31 in all three
    // parts. The cap at 255 keeps a bright red from spilling into the next byte when the level is
    // spread.
    const u32 level = u32(std::min(truncate(f32(colour >> 8 & 0xF8) * 1.25f), 255));
    return rgba5551(level * 0x01010100);
}

GAME_ROUTINE(0x800B10D4, void, load_car_palette)(s16 car, s16 type, u8 first, u8 second, u8 third)
{
    car_painted[car] = 1;
    const CarPaletteSlot& slot = car_palettes[car];
    if (!slot.colours) return;

    CarPalette& palette = *slot.colours;
    copy_palette_of_type(palette, type);
    // Works on the copy just made, so painting again does not brighten the trim twice.
    if (first == 0)
        for (s32 i = 1; i < shades; ++i) palette.trim[i] = grey_from_red(palette.trim[i]);

    // A choice past the table wraps round: 35 is paint 3.
    const auto paint = [](u8 choice) { return u16(paints[choice % paints.size()]); };
    fill_with_shades(palette.paint[0], paint(first));
    fill_with_shades(palette.paint[1], paint(second));
    fill_with_shades({palette.paint[2], shades - 1}, paint(third));  // As the game does: its last place is not painted.

    const CarModelRecord& model = car_models[car];
    for (const Node node : {model.body, model.bonnet}) node->palette = address_of(car_palettes[car]).as<PaletteHeader>();
}

static bool is_night() { return selected_track == 3 || selected_track == 5; }

void switch_lights_on_at_night(s32 car)
{
    const Ptr<CarPalette> palette = car_palettes[car].colours;
    if (!palette || !is_night()) return;
    std::ranges::copy(tail_lights_on, palette->tail_lights);
    std::ranges::copy(headlights_on, palette->headlights);
}

GAME_ROUTINE(0x8008BEA4, void, car_light_colour_callback)(GameObject& lights, s16 active)
{
    const bool brakes = active && (players[lights.car].state & (car_brakes | car_is_wreck)) == car_brakes;
    // Night and braking each move one step up. Either alone gives the second entry, both together
    // the bright one; a wreck never counts as braking.
    const Lights* const steps[] = {&tail_lights_off, &tail_lights_on, &tail_lights_bright};
    if (const Ptr<CarPalette> palette = car_palettes[lights.car].colours)
        std::ranges::copy(*steps[brakes + is_night()], palette->tail_lights);
}

GAME_ROUTINE(0x800FE4AC, void, free_car_palette_block)(s32 car) { heap_free(car_palettes[car].colours); }

}
