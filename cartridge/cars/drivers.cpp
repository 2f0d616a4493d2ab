// How the computer drives, and how it keeps the field together.

#include "cartridge/data.h"

#include <numbers>

namespace cartridge {

constexpr f64 pi = std::numbers::pi;

// The tracks name speeds that any tyre holds. These cars hold more.
constexpr f64 daring = 1.2;

static void put_steering()
{
    put<f32>(0x80124408, 5, 1, 1);  // too slow to steer; slow for its point; how much it steers then
    put<f32>(0x80124414, 0.003, 40000,
             0.7);              // behind a car: what each unit nearer takes, from how near, the least that is left
    put<f32>(0x80124420, 0.8);  // below this it swerves in a bend too
    put<f32>(0x80124424, 0.5, 0.5, 0.5, 0.5, 0.5, 0.5);  // for points with a behaviour, which these tracks don't have
    put<f32>(0x80124464, 1);                             // the shortest segment to aim at
    put<f32>(0x80124470, 150, pi, 2 / pi);               // from the aim to the steering
    put_text(0x80120E50, "SHORT SEGMENT");
}

static void put_speeds()
{
    put<f32>(0x8012443C, 1e6, 25, 5000, 1, 0.1, daring);  // how it scores the lists
    put<f32>(0x80124454, daring);
    put<f32>(0x80124458, 20, 0.6, 6.25e-5);  // it slows down from this far beside its line, to so much, so steeply
    put<f32>(0x80124468, 1, 0.3);            // from the speed that it lacks to its throttle
    put<f32>(0x801161D4, 1, 1, 1, 1);        // by its level: its speed downhill
    put<f32>(0x801161E4, 30, 40, 50, 60);    // and the least one uphill
}

// Each rule has three formulas, in an order of its own. Their first numbers count with the catching up that the player has chosen.
static void put_paces()
{
    const auto usual_speed = [](u32 address) { return put<f32>(address, 0, 0.04, 0.02), address + 12; };
    const auto usual_time = [](u32 address) { return address + 8; };
    const auto waiting_speed = [](u32 address) { return put<f32>(address, -0.15, 0.93), address + 8; };
    const auto hurrying_time = [](u32 address) { return put<f32>(address, 0.1, 1, 0, 0), address + 16; };

    for (const u32 rule : {0x80124674, 0x801246C4, 0x801247C4}) usual_speed(waiting_speed(rule));
    for (const u32 rule : {0x80124704, 0x80124744, 0x80124784}) waiting_speed(usual_speed(rule));
    usual_speed(usual_time(hurrying_time(0x80124650)));
    for (const u32 rule : {0x801246A0, 0x801246E0, 0x80124720, 0x80124760, 0x801247A0})
        usual_speed(hurrying_time(usual_time(rule)));

    put<f32>(0x80124638, 1e-4);                 // the shortest ramp
    put<f32>(0x8012463C, 1, 0.004);             // the time of the last on the grid, and what each before it gains
    put<f32>(0x80124648, 10000);                // players are near each other within the root of this
    put<f32>(0x801247E0, 0.002, 0.002, 0.001);  // how fast paces change
}

static const Subject computer_drivers("computer drivers", [] {
    put_steering();
    put_speeds();
    put_paces();
});

}
