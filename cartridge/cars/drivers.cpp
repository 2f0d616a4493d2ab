// How the computer drives, and how it keeps the field together.

#include "cartridge/data.h"

#include <numbers>

namespace cartridge {

// The tracks name speeds that any tyre holds. These cars hold more.
constexpr f64 daring = 1.3;

static void put_steering()
{
    put<f32>(0x80124408, 5, 1, 1);                       // too slow to steer; slow for its point; how much it steers then
    put<f32>(0x80124424, 0.5, 0.5, 0.5, 0.5, 0.5, 0.5);  // for points with a behaviour, which these tracks don't have
    put<f32>(0x80124464, 1);                             // the shortest segment to aim at
    put<f32>(0x80124470, 700, std::numbers::pi, 2 / std::numbers::pi);  // from the aim to the steering
    put_text(0x80120E50, "SHORT SEGMENT");

    // What a car ahead takes of its speed for each unit nearer, the squared range of its sight, and the least that is left.
    // It swerves by eight times what is taken in each tick, so this little already takes it a lane aside.
    put<f32>(0x80124414, 0.0002, 40000, 0.984);
}

static void put_speeds()
{
    put<f32>(0x8012443C, 1e6, 25, 5000, 1, 0.1, daring);  // how it scores the lanes
    put<f32>(0x80124454, daring);
    put<f32>(0x80124458, 20, 0.6, 6.25e-5);     // it slows down from this far beside its line, to so much, so steeply
    put<f32>(0x80124468, 1, 0.3);               // from the speed that it lacks to its throttle
    put<f32>(0x801161D4, 0.94, 0.98, 1, 1.03);  // by its level: its speed downhill
    put<f32>(0x801161E4, 30, 40, 50, 60);       // and the least one uphill
}

// The formulas of a pace. Each returns the address behind its numbers. A car's usual time is the race's, which needs none.
static u32 usual_time(u32 address) { return address + 8; }

// The last of the field loses 2 %, and 4 % more with all catching up.
static u32 usual_speed(u32 address)
{
    put<f32>(address, 0, 0.04, 0.02);
    return address + 12;
}

// A car that waits drives at 93 %. Further back in the field the game takes much more, of which this gives some back.
static u32 waiting_speed(u32 address)
{
    put<f32>(address, -0.15, 0.93);
    return address + 8;
}

// A car that hurries gains up to 10 %.
static u32 hurrying_time(u32 address)
{
    put<f32>(address, 0.1, 1, 0, 0);
    return address + 16;
}

// Each rule has three formulas, in an order of its own.
static void put_paces()
{
    for (const u32 rule : {0x80124674, 0x801246C4, 0x801247C4}) usual_speed(waiting_speed(rule));
    for (const u32 rule : {0x80124704, 0x80124744, 0x80124784}) waiting_speed(usual_speed(rule));
    for (const u32 rule : {0x801246A0, 0x801246E0, 0x80124720, 0x80124760, 0x801247A0})
        usual_speed(hurrying_time(usual_time(rule)));
    usual_speed(usual_time(hurrying_time(0x80124650)));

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
