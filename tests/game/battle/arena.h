// Four parked enemies, far apart. Each has a controller whose buttons the test presses.
#pragma once

#include "game/battle/shots/shots.h"
#include "game/core/data/overlays.h"
#include "game/race/upwards.h"
#include "game/vehicle/upwards.h"
#include "tests/game/race/parked_cars.h"

class Arena : public ParkedCars {
public:
    static constexpr u32 fire_button = 0x80, drop_button = 0x4000;

    // The overlay and the battle tracks are loaded before any battle code is called. The cars are
    // parked and entered while the state is still that of a start, and the race runs only after
    // that.
    static void start_battle()
    {
        mode_overlay_load();
        resource_load(file::battle_tracks, false, false, Storage::Fixed, nullptr);
        race_mode = RaceMode::Battle;
        state_flags = state_race_start;
        gravity = 32;
        car_count = battle::most_fighters;
        park({0, 0, 0, 0});
        for (s32 car = 0; car < battle::most_fighters; ++car) enter(car);
        battle::start_mode6_race();
        state_flags = state_race_runs;
    }

    static void run_battle(s32 frames = 1)
    {
        while (frames--) {
            battle::update_mode6_race();
            battle::update_mode6_pickups();
            run_frames();
            // A press lasts one frame, or fire would shoot again in the next.
            for (PlayerInputRecord& player : player_inputs) player.input.pressed = 0;
        }
    }

    // Part of a frame is cut off, not rounded.
    static void run_seconds(f32 seconds) { run_battle(s32(seconds / clock_frame_seconds)); }

    static void arm(s32 car, s8 kind, s8 ammunition = 3)
    {
        players[car].weapon = kind;
        players[car].ammunition = ammunition;
    }

    // Returns the newest shot.
    static Ptr<battle::ModeShot> fire(s32 car, s8 kind)
    {
        arm(car, kind);
        // Cleared, so that a shot fired just before does not hold this one back.
        players[car].cooldown = 0;
        player_inputs[car].input.pressed = fire_button;
        run_battle();
        return battle::shots->active.as<battle::ModeShot>();
    }

private:
    static void enter(s32 car)
    {
        PlayerRecord& player = players[car];
        player.car = car_teams[car] = car;
        player.collides = 1;
        player.health = full_health;
        player.orientation = initial_rotation;
        player.input = address_of(player_inputs[car]);
        // The car's own button settings have to name the masks that the tests press.
        player.input->air_steering = fire_button;
        player.input->reset = drop_button;
        cars[car].wrecked = 0;
        // The cars stand 1000 apart: car 3 is at 3000.
        put_car(car, 1000 * f32(car), 0);
        battle::reset_player_mode_fields(car);
    }
};
