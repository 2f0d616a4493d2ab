// Their twins rely on the object's step, car and time, and on the flash's record.

#include "game/race/car_look/stand_in/bursts.h"

#include "game/core/clock.h"
#include "game/core/race_rules.h"
#include "game/race/car_look/bursts.h"
#include "game/race/car_look/shadows.h"
#include "game/race/upwards.h"

namespace game {

constexpr s32 scorching_step = 3;

GAME_STAND_IN(0x800908A0, void, burst_sprite_callback)(GameObject& burst, s16 active)
{
    if (!active) {
        node_free(burst.node);
        burst.node = Node();
        return;
    }
    for (burst.time -= clock_frame_seconds; burst.time <= 0; burst.time += burst_step_seconds) {
        burst.detail += 1;
        if (burst.detail == burst_steps) return game_object_destroy(burst, true);
        // Only battles scorch the ground: on a clean road the mark looks like the shadow of something that isn't there.
        if (burst.detail == scorching_step && burst.car >= 0 && race_mode == RaceMode::Battle)
            battle::place_ground_mark(burst.node->transform->position, burst.car);
    }
    node_set_model(burst.node, model_handles[model::burst + burst.detail]);
}

// Its twin lets pieces fly off the car.
GAME_STAND_IN(0x80090308, void, create_car_object, stack)(s32 car) { start_burst(players[car].position, s16(car), 0.5f); }

// A second flash of a car takes over the record, and both objects end together.
GAME_STAND_IN(0x80090B68, void, burst_flash_callback)(GameObject& object, s16 active)
{
    BurstFlashRecord& flash = burst_flashes[object.car];
    const Node node = flash.node;
    if (!active) {
        if (node) node_free(node);
        flash.node = Node();
        return;
    }
    flash.seconds_left -= clock_frame_seconds;
    if (!node || flash.seconds_left <= 0) return game_object_destroy(object, true);

    const f32 share = flash.seconds_left / flash_seconds;
    flash.transform.position = players[object.car].position;
    mat3_scale(initial_rotation, flash.transform.rotation, share);
    node->colour = with_alpha(node->colour, u8(truncate(flash.alpha * share / 3)));  // one looks through both its sides
}

}
