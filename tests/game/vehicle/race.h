// A race without threads, picture or sound, on a demonstration cartridge that is in the game's memory.
#pragma once

#include "cartridge/tracks/collision.h"
#include "cartridge/tracks/routes.h"
#include "game/core/clock.h"
#include "game/core/game_state.h"
#include "game/core/race_rules.h"
#include "game/track/queries.h"
#include "game/track/sections.h"
#include "game/vehicle/car_sounds.h"
#include "game/vehicle/placement.h"
#include "game/vehicle/progress.h"
#include "game/vehicle/simulation.h"
#include "game/vehicle/slots.h"
#include "game/vehicle/upwards.h"

#include <array>

namespace bare_race {

using namespace game;

constexpr s32 second = 60;  // ticks

// What it must do without.
inline const std::array<const RoutineBase*, 4> sounds{&start_car_sounds, &update_car_sounds, &reset_car_feedback_state,
                                                      &update_player_views};
inline void do_nothing(u8*, zarn_context*) {}

inline void build_track(const cartridge::File& collision, const cartridge::File& routes)
{
    track_geometry_file = Ptr<TrackGeometry>(0x80500000);
    track_section_file = Ptr<TrackSectionTable>(0x80600000);
    write_bytes(track_geometry_file, collision.bytes);
    write_bytes(track_section_file, routes.bytes);
    setup_track_data();
    load_track_sections();
    build_track_sections();
}

inline void build_track(const cartridge::Track& track, bool backwards = false)
{
    build_track(collision_file(faces_of(track)), route_file(backwards ? reversed(track.course) : track.course, track.layout));
}

// The cars stand on the grid, and the next tick is the race's first.
inline void line_up(s32 people, s32 computers, s32 first_type = 0, u32 state = state_race_runs)
{
    seconds_per_tick = 1.0f / second;
    gravity = 32.2f;
    race_laps = laps_left = 3;
    player_count = people;
    computer_cars = computers;
    state_flags = state;
    for (s32 i = 0; i < people; ++i) player_inputs[i].car = player_inputs[i].port = i;
    for (s32 i = 0; i < most_cars; ++i) car_slots[i].type = (first_type + i) % car_types;

    assign_car_slots();
    build_car_lists();
    reset_race_clock(0);
    init_car_records();
    for (s32 i = 0; i < car_count; ++i) car_track_step(Placement::Start, i);
}

// With what the frames would do for the cars: they see them through the gates.
inline void tick()
{
    sim_tick();
    for (s32 i = 0; i < car_count; ++i) {
        const TrackSection& gate = track_sections->sections[cars[i].next_section];
        const Vec3 offset = cars[i].world_position - gate.position;
        if (dot(offset, gate.direction) > 0 && dot(offset, offset) < f32(gate.capture_radius_sq))
            car_pass_section_gate(cars[i], cars[i].time);
    }
}

}
