// A car's image holds places in a palette of the car's own, so that paints and lights change without another image.
#pragma once

#include "game/race/car_look/handles.h"

namespace game {

constexpr s32 paints_of_a_car = 3;
constexpr s32 shades = 32;  // of a paint, from itself down to black

// Colours of 16 bits.
struct CarPalette {
    Small<u16> trim[shades];
    Small<u16> paint[paints_of_a_car][shades];
    Small<u16> details[shades];
    Small<u16> tail_lights[8], headlights[8];
    Small<u16> more_details[80];
};
static_assert(sizeof(CarPalette) == 512);

// Laid out like the palettes in a model file, since the drawing takes it for one.
struct CarPaletteSlot {
    Small<u8> name[16];
    Small<u8> first, last;
    Small<u16> flags;
    Ptr<CarPalette> colours;
};
inline constexpr Global<CarPaletteSlot[car_places]> car_palettes{0x8013FEE0};
inline constexpr Global<u8[car_places]> car_painted{0x8013FE90};

constexpr const CarChoices* car_paint_choices[paints_of_a_car] = {&first_paints, &second_paints, &third_paints};

// From red, green, blue in the upper three bytes; it is opaque.
constexpr u16 rgba5551(u32 colour)
{
    return u16((colour >> 16 & 0xF800) | (colour >> 13 & 0x07C0) | (colour >> 10 & 0x3E) | 1);
}

extern Routine<u16(s32 weight, u16 from, u16 to)> blend_rgba5551;  // 255 gives the second
extern Routine<Ptr<PaletteHeader>(Ptr<u8> name, u16& handle, s8 first_bank, s8 last_bank)> find_palette_by_name;

extern Routine<void(s32 car, s32 type, Ptr<CarPalette> room)> init_car_palette_slot;  // without room it finds some
extern Routine<void(s32 car)> free_car_palette_block;
extern Routine<void(s16 car, s16 type, u8 first, u8 second, u8 third)> load_car_palette;

void switch_lights_on_at_night(s32 car);
extern Routine<void(GameObject& lights, s16 active)> car_light_colour_callback;

}
