/* Lets the paint of the cars run through the colours of the rainbow. */
#include "zarn.h"

enum { PAINTS = 3, SHADES = 32, MOST_CARS = 6 };

/* As far as this mod needs them; src/game/race/car_look/paint.h has the whole. */
struct CarPalette {
    u16 trim[SHADES];
    u16 paint[PAINTS][SHADES];
};
struct CarPaletteSlot {
    u8 header[20];
    struct CarPalette* colours;
};

#define car_palettes ((struct CarPaletteSlot*)0x8013FEE0)
#define player_count (*(s16*)0x8014A108)
#define frame_seconds (*(f32*)0x8002EB94)

u16 blend_rgba5551(s32 weight, u16 from, u16 to) GAME(MAIN, 0x800B0EA0);

/* Every palette makes textures of its own, so the colours go in steps. */
enum { BLACK = 0x0001, HUES = 6, STEPS_OF_A_HUE = 8, STEPS = HUES * STEPS_OF_A_HUE };
static const u16 hues[HUES] = {0xF801, 0xFFC1, 0x07C1, 0x07FF, 0x003F, 0xF83F};

static u16 colour_at(u32 step)
{
    const u32 hue = step / STEPS_OF_A_HUE;
    return blend_rgba5551(step % STEPS_OF_A_HUE * 256 / STEPS_OF_A_HUE, hues[hue % HUES], hues[(hue + 1) % HUES]);
}

enum { ALL_CARS, PLAYERS_CARS }; /* the choices of the option "cars" */

/* The game calls dispatch_car_updates for each car in each frame of a race. */
HOOK(MAIN, 0x800B0180) void paint_car(s16 car)
{
    static f32 steps[MOST_CARS];
    struct CarPalette* const palette = car_palettes[car].colours;
    if (!palette || car >= MOST_CARS) return;
    if (zarn_get_config_u32("cars") == PLAYERS_CARS && car >= player_count) return;

    steps[car] += frame_seconds * STEPS / (f32)zarn_get_config_double("seconds");
    if (steps[car] >= STEPS) steps[car] -= STEPS;
    for (s32 paint = 0; paint < PAINTS; ++paint) {
        const u16 colour = colour_at((u32)steps[car] + (car + 2 * paint) * STEPS_OF_A_HUE);
        for (s32 shade = 0; shade < SHADES; ++shade)
            palette->paint[paint][shade] = blend_rgba5551(shade * 256 / SHADES, colour, BLACK);
    }
}
