// Cars that stand on the demonstration's frame, with all that one sees of them. Nothing drives them: a test moves them by hand.
#pragma once

#include "cartridge/tracks/collision.h"
#include "game/core/clock.h"
#include "game/core/data/files.h"
#include "game/core/game_state.h"
#include "game/race/car_look/bursts.h"
#include "game/race/car_look/choice.h"
#include "game/race/car_look/objects.h"
#include "game/race/car_look/parts.h"
#include "game/race/car_look/stand_in/trails.h"
#include "game/race/course/objects.h"
#include "game/race/course/particles.h"
#include "game/scene/upwards.h"
#include "game/scene/views.h"
#include "game/vehicle/simulation.h"
#include "game/vehicle/slots.h"
#include "tests/game/loaded_game.h"

using namespace game;

class ParkedCars : public LoadedGame {
protected:
    void SetUp() override
    {
        LoadedGame::SetUp();
        resource_load(file::front_end, false, false, Storage::Fixed, nullptr);  // the first bank, where a handle can be 0
        resource_load(file::effects, false, false, Storage::Fixed, nullptr);
        model(build_scene_objects, nothing);
        model(view_icons_update, nothing);
        model(miravon::osStopThread, nothing);
        model(miravon::osStartThread, nothing);
        state_flags = state_race_runs;
        clock_frame_seconds = 1.0f / 60;
        clock_frame_ticks = 2;  // each counts as one of the console's
        build_track({});
    }

    // Beside a road that nobody needs.
    static void build_track(const std::vector<cartridge::Face>& faces)
    {
        track_geometry_file = Ptr<TrackGeometry>(free_memory);
        write_bytes(track_geometry_file, cartridge::collision_file(faces).bytes);
        setup_track_data();
    }

    // The first cars are the players', of these types.
    static void park(std::vector<s32> player_types, s32 computers = 0)
    {
        player_count = view_count = s32(player_types.size());
        for (s32 i = 0; i < player_count + computers; ++i) enter(i, i < player_count ? player_types[u32(i)] : -1);
        scene_reset();
        reset_game_object_pool();
        load_scene_model_handles();
        load_car_models(0);
        load_car_images(1);
        skid_marks_clear();
        init_race_sprite_pool();
        reset_burst_effects();
        for (s32 i = 0; i < player_count + computers; ++i) fit_out(i);
        install_race_callbacks();
        for (s32 i = 0; i < player_count + computers; ++i) set_car_body_kind(i, cars[i].type, 1);
    }

    // The road lies at a height of 0.
    static void put_car(s32 car, f32 x, f32 z, f32 height = 0)
    {
        PlayerRecord& player = players[car];
        player.position = {x, height + 1.2f, z};
        for (s32 wheel = 0; wheel < 4; ++wheel) {
            player.mount[wheel] = car_physics_params[cars[car].type]->mount[wheel];
            player.world_mount[wheel] = cars[car].world_mount[wheel] = player.position + player.mount[wheel];
            cars[car].compression[wheel] = 0.3f - height;
            cars[car].shown_height[wheel] = height - 0.3f;
        }
    }

    static void run_frames(s32 count = 1)
    {
        while (count--) {
            pacing->race_time = race_clock = race_clock + clock_frame_seconds;
            clock_timer_seconds = clock_timer_seconds + clock_frame_seconds;
            car_model_update();
            for (s32 car = 0; car < most_cars; ++car)
                if (cars[car].in_race) dispatch_car_updates(car);
            game_objects_update();
        }
    }

private:
    inline static const Routine<void()> nothing{Section::Added, Origin::Written,           0, "nothing",
                                                [] {},          [](u8*, zarn_context*) {}, {}};

    static void enter(s32 car, s32 player_type)
    {
        const bool is_player = player_type >= 0;
        cars[car].in_race = true;
        cars[car].index = car;
        cars[car].drone = !is_player;
        cars[car].driver = is_player ? Driver::Player : Driver::Computer;
        cars[car].scripted_step = cars[car].wing_sound = -1;
        car_slots[car].control = is_player ? Control::Player : Control::Computer;
        car_slots[car].type = player_type;
        players[car].view = is_player ? car : -1;
        players[car].camera_mode = CameraMode::Chase;
        clear_car_part_slots(players[car]);
    }

    static void fit_out(s32 car)
    {
        cars[car].type = car_slots[car].type;
        std::ranges::copy(car_slots[car].colours, cars[car].colours);
        for (CarWheelState& wheel : cars[car].wheel) wheel.radius = 1.1f;
        put_car(car, 10 * f32(car), 0);
    }
};
