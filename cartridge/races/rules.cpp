// How races start, how the cars are followed around the track, and what counts as a trick.

#include "cartridge/elements.h"
#include "game/loop/demo_race.h"
#include "game/menus/help_texts.h"
#include "game/vehicle/drivers/recording.h"

#include <numbers>

namespace cartridge {

using namespace game;

static const Subject rules("races", [] {
    put<f32>(0x801247EC, 0.5);               // seconds in which the sounds fade before a race
    put<f32>(0x801247F0, 32.2, 32.2);        // gravity
    put<f32>(0x801202F8, 0.7, 1, 1.4, 1.8);  // times one of these, by choice; without one it is the second
    put<f32>(0x801247F8, 0.99);              // rounds the countdown up
    put(ghost_race_seconds, 300, 300, 300, 300, 300, 300);

    // Squared distances from a car to the points of a route.
    put<f32>(0x80124570, 1e9, 60 * 60, 60 * 60, 1e9, 120 * 120, 1000 * 1000);

    describe(*room(demo_overlay), drawn_by_itself, draw_controls_menu_help);
});

static const Subject tricks("tricks", [] {
    constexpr f32 turn = 2 * std::numbers::pi_v<f32>, beside_axis = 1.5;
    put<f32>(0x80123EE4, 1, 1);  // seconds for each event with an end of the car in the air
    for (const u32 angles : {0x80123EF0, 0x80123F08, 0x80123F24}) put<f32>(angles, 6.2, 6.9, 5, -turn, turn);
    for (const u32 limit : {0x80123EEC, 0x80123F04, 0x80123F1C, 0x80123F20}) put<f32>(limit, beside_axis);
    put<f32>(0x80123F38, 2);        // seconds without a trick until the race may end
    put<f32>(0x80123F3C, 1);        // for each event on two wheels
    put<f32>(0x80123F40, 3, 3, 9);  // the angles of a twist
    put<f32>(0x80123F50, 1);
});

}
