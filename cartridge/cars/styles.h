// What tells the thirteen types of car apart at first glance. Heights count from a car's middle, 1.2 above the road.
#pragma once

#include "game/vehicle/car.h"

namespace cartridge {

// A car has just one of these, so they are plain choices and not bits like the extras.
enum class Lamps { Slits, Round, TwinRound, Blocks };

// Each is a bit of its own, so that a car can have several: the rally's Spoiler | Scoop |
// PaintedSills is 16 + 128 + 4 = 148. It is no enum class, as the combined values must turn into a
// u32 by themselves.
enum Extra : u32 {
    Stripes = 1 << 0,
    PaintedRoof = 1 << 1,
    PaintedSills = 1 << 2,
    Lip = 1 << 3,
    Spoiler = 1 << 4,
    RoofSpoiler = 1 << 5,
    Fins = 1 << 6,
    Scoop = 1 << 7,
    RoofLamps = 1 << 8,
    OpenSeats = 1 << 9,
    LoadBed = 1 << 10,
};

// The table below fills the fields by position, so a new field or another order means changing
// every row. A row's place is the number of its car type.
struct Style {
    const char* name;
    struct {
        f32 nose, fender, belt, tail;  // the height of its shoulder there
        // May be negative, and then the bonnet sinks between the shoulders, as the wedge's does by
        // 0.1.
        f32 crown;                     // of the bonnet over the shoulders
        f32 nose_width;                // half of it
    } body;
    struct {
        // Counted towards the nose, so they fall from first to last in each row. The coupe's
        // windscreen runs from 2.4 at its foot to 0.4 at the roof. The van's windows end at 0.2
        // but its roof only at -6.3, which leaves a long closed side.
        f32 front, roof_front, windows_rear, roof_rear, rear;  // along the car
        // The height counts from the car's middle, not from the belt: the coupe's roof at 3.00 is
        // 1.45 above its belt at 1.55.
        f32 height, half_width;                                // of the roof
    } cabin;
    Lamps lamps;
    u32 extras;
    // A 0 is a paint like the others, not a missing one: it is the estate's body. Numbers stand
    // there even where no extra needs them, as the rally's second, which has neither stripes nor a
    // painted roof.
    u8 paints[3];  // of the body, of stripes and roof, of sills and spoilers
};

// clang-format off
inline constexpr Style styles[game::car_types] = {
    {"coupe",     {0.75f, 1.55f, 1.55f, 1.55f, 0.10f, 2.3f}, {2.4f, 0.4f, -2.2f, -2.4f, -5.6f, 3.00f, 1.85f}, Lamps::Round,     Stripes | Lip,                           {5, 0, 3}},
    {"hatch",     {1.05f, 1.60f, 1.70f, 1.75f, 0.15f, 2.6f}, {3.2f, 1.3f, -4.3f, -5.0f, -6.4f, 3.45f, 2.10f}, Lamps::Blocks,    PaintedRoof | RoofSpoiler,               {26, 3, 3}},
    {"muscle",    {1.35f, 1.65f, 1.65f, 1.70f, 0.15f, 2.8f}, {1.7f, 0.2f, -2.4f, -2.8f, -4.9f, 3.05f, 2.05f}, Lamps::TwinRound, Stripes | Scoop | Lip,                   {30, 3, 3}},
    {"wedge",     {0.35f, 1.50f, 1.45f, 1.70f, -0.1f, 2.5f}, {3.7f, 0.9f, -1.1f, -1.3f, -5.2f, 2.60f, 1.65f}, Lamps::Slits,     Spoiler,                                 {23, 3, 3}},
    {"rally",     {1.05f, 1.60f, 1.65f, 1.80f, 0.15f, 2.6f}, {2.9f, 1.1f, -2.7f, -3.0f, -4.7f, 3.30f, 2.00f}, Lamps::Blocks,    Spoiler | Scoop | PaintedSills,          {11, 0, 26}},
    {"pickup",    {1.65f, 1.95f, 2.00f, 2.00f, 0.15f, 2.8f}, {3.0f, 1.7f, -1.1f, -1.4f, -1.8f, 3.80f, 2.20f}, Lamps::Blocks,    LoadBed | RoofLamps | PaintedSills,      {19, 0, 1}},
    {"roadster",  {0.70f, 1.55f, 1.45f, 1.35f, 0.05f, 2.2f}, {2.0f, 1.0f, 0.90f, 0.85f, 0.75f, 2.35f, 2.10f}, Lamps::Round,     OpenSeats | Stripes,                     {17, 27, 1}},
    {"cruiser",   {1.30f, 1.60f, 1.60f, 1.50f, 0.25f, 2.8f}, {2.2f, 1.0f, -2.2f, -2.5f, -3.8f, 3.10f, 2.10f}, Lamps::TwinRound, PaintedRoof | Fins | PaintedSills,       {7, 0, 1}},
    {"streak",    {0.45f, 1.55f, 1.40f, 1.10f, -0.2f, 1.9f}, {3.2f, 1.0f, -0.8f, -1.0f, -6.0f, 2.65f, 1.00f}, Lamps::Round,     Fins | PaintedSills,                     {1, 5, 5}},
    {"estate",    {1.15f, 1.62f, 1.68f, 1.70f, 0.15f, 2.7f}, {2.7f, 1.0f, -5.5f, -5.9f, -6.6f, 3.25f, 2.10f}, Lamps::TwinRound, Stripes | PaintedSills | RoofSpoiler,    {0, 12, 5}},
    {"van",       {1.55f, 1.95f, 2.10f, 2.10f, 0.15f, 2.8f}, {4.6f, 3.0f, 0.20f, -6.3f, -6.7f, 4.10f, 2.35f}, Lamps::Round,     PaintedRoof | PaintedSills | RoofSpoiler, {9, 0, 30}},
    {"tourer",    {0.65f, 1.55f, 1.55f, 1.65f, 0.20f, 2.4f}, {1.4f, -0.5f, -2.7f, -2.9f, -6.0f, 2.85f, 1.80f}, Lamps::Slits,    Stripes | Spoiler | Scoop,               {3, 28, 28}},
    {"prototype", {0.30f, 1.60f, 1.25f, 1.55f, -0.45f, 2.7f}, {3.3f, 1.3f, -0.5f, -0.7f, -5.0f, 2.50f, 1.10f}, Lamps::Slits,    Stripes | Spoiler | PaintedSills,        {14, 30, 30}},
};
// clang-format on

}
