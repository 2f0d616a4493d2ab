// What holds for every car: how it drives, crashes and touches the track.

#include "cartridge/data.h"

#include <numbers>

namespace cartridge {

static void put_ticks()
{
    // Every drone moves in every tick, however many players there are. In ticks three times as long, walls would throw them up.
    constexpr s32 rows = 12, columns = 3, split_screen_rows = 7;
    const auto schedule = room<s16[columns]>(0x80120E74, rows);
    for (s32 row = 0; row < rows; ++row) {
        schedule[row][0] = row % split_screen_rows;
        schedule[row][1] = schedule[row][2] = -1;
    }
    put<f32>(0x80124480, 2);                     // seconds until a car settles, where it does so quickly
    put<f32>(0x80124490, 1.0f / 50, 1.0f / 60);  // the ticks that a ghost may have

    // Driving and turning are not felt; landings and blows are.
    constexpr s32 rumble_levels = 36;
    const Ptr<s32> rumble = room<s32>(0x801163F8, rumble_levels);
    for (s32 level = 0; level < rumble_levels; ++level) rumble[level] = 10000 + 1500 * level;
}

static void put_drivetrain()
{
    constexpr f64 turns_a_minute = 60 / (2 * std::numbers::pi);
    put<f32>(0x80124484, 0.1, 0.5, 0.001);  // the clutch opens below this throttle and above this brake, by the engine's speed
    put<f32>(0x801243D8, 90, 0.8);          // the idle speed; where the clutch bites
    put<f32>(0x801243E0, turns_a_minute, 2.4 * turns_a_minute, turns_a_minute);  // a wreck's, in reverse, forwards
    put<f32>(0x801243EC, 1);                                                     // an automatic gearbox loses nothing
    put<f32>(0x801243F0, 0.7, 0.7);   // the brake after the finish, and after the race
    put<f32>(0x801243F8, 0.95, 0.1);  // what is a full brake; how it lets go of slow wheels
    put<f32>(0x80124400, 60, 1 / (2 * std::numbers::pi));
}

static void put_body()
{
    put<f32>(0x80114160, -14, -22, -0.2);    // drag for each unit of speed: on two kinds of loose ground, on the road
    put<f32>(0x8011416C, 1, 0.8, 0.5);       // drag of a car that is steered in the air, by its wings
    put<f32>(0x80114178, 1, 0.8, 0.6);       // and its gravity
    put<f32>(0x80114184, 0.002, 0.005);      // how a spin fades in the air, and a wreck's
    put<f32>(0x801243B4, 0.05, 0.3, 0.12);   // below this throttle and this speed a car stands; how a blow calms its spin
    put<f32>(0x801243C0, 12000);             // the steering assist of fast cars
    put<f32>(0x801243C4, 2, 1);              // the speeds of streams and belts
    put<f32>(0x801243CC, 1500, 0.15, 0.15);  // a wreck's drag; what all-terrain tyres leave of loose ground's
}

static void put_crashes()
{
    put<f32>(0x80124394, 0.8, 1.0, 1.2);  // the spring travels of a light, a medium and a hard impact
    put<f32>(0x801243A0, 0.3, 1, 1);      // what is a landing, and how much of it is forgiven on four and on three wheels
    put<f32>(0x801243AC, 0.3, 0.3);       // less upright than this a car has rolled over
}

static void put_contacts()
{
    put<f32>(0x80123F54, 8700);                  // a car's mass squared, so that a gain of 1 stops its middle in a tick
    put<f32>(0x80123F58, 0.03, 0.02);            // friction of walls, which must not pay, and of other faces
    put<f32>(0x80123F60, 0.35, 0.4, 0.35, 0.4);  // the gain against a face head-on and always, for the computer and for players
    put<f32>(0x80123F80, 0.001);                 // a frame that points up or down more exactly has no heading
    put<f32>(0x80123F84, std::numbers::pi, 1e9);  // half a turn; beyond any squared distance
    put<f32>(0x80123F8C, 0.3);                    // on what lies more level than this under it, a car stands on its wheels

    // A box: the wheel of each corner, then both ends of its edges, four around its top and four down from there.
    put<u8>(0x801174C4, 0, 1, 2, 3, 0, 1, 2, 3);
    put<u8>(0x801174CC, 0, 1, 3, 2, 0, 1, 2, 3);
    put<u8>(0x801174D4, 1, 3, 2, 0, 4, 5, 6, 7);
}

static const Subject car_physics("car physics", [] {
    put_ticks();
    put_drivetrain();
    put_body();
    put_crashes();
    put_contacts();
});

}
