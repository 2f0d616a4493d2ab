/*
 * Gives a car its two wings and the model each one carries, and brings them in and out while the
 * race runs. The two setup routines fill the car's object slots, wings first, because a carried
 * model hangs on its wing's node. From then on car_part_callback works each wing: choose_direction
 * turns the wish into flags in wing.data, take_step moves the wing when its time has come, and the
 * callback tilts and shows it. Both wings of a car share one motor sound, kept in the car's
 * record.
 */
#include "game/race/car_look/wings.h"

#include "game/core/game_state.h"
#include "game/core/race_rules.h"
#include "game/library/rotations.h"
#include "game/race/car_look/models.h"
#include "game/race/car_look/objects.h"
#include "game/race/car_look/parts.h"
#include "game/race/car_look/stand_in/body.h"
#include "game/race/car_look/stand_in/trails.h"
#include "game/sound/effects.h"

namespace game {

// In the data of a wing's object.
constexpr u32 on_the_right = 0x1, out = 0x10, extends = 0x100, retracts = 0x200, moves = 0x1000;

constexpr s32 last_step = 6;
constexpr Global<f32> first_step_delay{0x801239F0}, extending_step_seconds{0x801239F4}, retracting_step_seconds{0x801239F8};
constexpr Global<f32> tilt_by_stick{0x801239FC};
constexpr Global<f32> carried_height{0x80123C1C};

// The handles lie in groups of four for each flight class: left wing, right wing, left carried,
// right carried. With class 2 the right carried model is 2 + 4 * 2 + 1 = 11 places after
// model::wings.
constexpr s32 models_of_a_class = 4, carried_models = 2;

extern Routine<void(GameObject& wing, s16 active)> car_part_callback;
extern Routine<void(s16 car, s16 side)> clear_car_part_flag;

GAME_ROUTINE(0x80092484, void, clear_car_part_flag)(s16 car, s16 side)
{
    car_effect_flags[car] &= ~(side ? right_wing_trails : left_wing_trails);
}

// Both wings share it.
static void start_motor(CarRecord& car)
{
    if (car.wing_sound != no_sound) return;
    car.wing_sound = start_sound(wing_motor_sound, car.index, 2, 2);
    {
        const Lock lock(sound_command_lock);
        set_sound_params(car.wing_sound, unchanged, unchanged, unchanged, 0.75f);
    }
    set_sound_volume_locked(car.wing_sound, 0.5f);
}

void stop_wing_motor(CarRecord& car)
{
    if (car.wing_sound == no_sound) return;
    stop_sound(car.wing_sound);
    car.wing_sound = no_sound;
}

static void choose_direction(GameObject& wing, bool wanted)
{
    // The order to retract may come while the wing still extends. Its detail stays as it is, so
    // the way back begins from the step it had reached.
    if (!wanted && wing.data & out) {
        wing.data = (wing.data & ~extends) | moves | retracts;
        start_motor(cars[wing.car]);
    } else if (wanted && !(wing.data & out)) {
        node_clear_flags(wing.node, ClearFlags::Node, all_views);
        wing.data |= out | extends | moves;
        wing.detail = 0;
        wing.time = race_clock + first_step_delay;
        start_motor(cars[wing.car]);
    } else if (wanted && wing.data & retracts) {
        wing.data = (wing.data & ~retracts) | extends;
    }
}

static void take_step(GameObject& wing, Vec3& place)
{
    const bool outwards = wing.data & extends;
    // Extending places the wing at 0/6 to 5/6 of x and ends when detail reaches 6. From there
    // retracting goes from 6/6 down to 0/6 and ends at -1. The scaled x also reaches the caller,
    // since place is a reference.
    place.x = place.x * wing.detail / last_step;
    wing.node->transform->position = place;
    // A wing called out again before its first retracting step still has detail 6. The limit holds
    // it there, so the end is recognised.
    wing.detail = std::min(wing.detail + (outwards ? 1 : -1), last_step);
    wing.time = race_clock + (outwards ? extending_step_seconds : retracting_step_seconds);
    if (wing.detail != (outwards ? last_step : -1)) return;
    wing.data &= ~(outwards ? moves | extends : moves | retracts | out);
    stop_wing_motor(cars[wing.car]);
}

static void tilt(const GameObject& wing)
{
    const Ptr<PlayerInputRecord> input = players[wing.car].input;  // the computer takes over behind the finish
    Mat3& rotation = wing.node->transform->rotation;
    // Starting afresh keeps the tilts of earlier calls from adding up. Without input the wing
    // keeps this rotation.
    rotation = initial_rotation;
    if (input) mat3_rotate_x(tilt_by_stick * input->input.stick.y, rotation);
}

GAME_ROUTINE(0x800924F4, void, car_part_callback)(GameObject& wing, s16 active)
{
    if (!active) return retire_car_part(wing, SetFlags::Disable);

    const CarRecord& car = cars[wing.car];
    const Side side = wing.data & on_the_right ? Right : Left;
    const bool wanted = car.steered_in_air && !race_finished;
    // Here the wing is fully in and at rest. One that is still out goes on, so that it can retract
    // before it is disabled.
    if (!wanted && !(wing.data & (out | moves))) {
        clear_car_part_flag(wing.car, side);
        return node_set_flags(wing.node, SetFlags::Disable, all_views);
    }

    choose_direction(wing, wanted);
    const Local<Vec3> place;
    *place = {wing_places[car.type].x * (side == Right ? 1.0f : -1.0f), wing_places[car.type].y, 0};
    if (wing.data & moves && race_clock > wing.time) take_step(wing, *place);
    if (wing.data & out) {
        tilt(wing);
        if (player_count == 1) car_state_step(wing.car, WingTrails + s32(side), false, place);
    }
    show_car_part(wing);
}

static Node add_to_wings(s16 car, s32 slot, s32 side, Ptr<UpdateObject> routine, s32 first_model, Node parent)
{
    // A car without wings loses the slot's routine, and the empty node tells both callers to stop.
    if (race_mode == RaceMode::Ghost || race_mode == RaceMode::Battle || cars[car].drone) {
        players[car].objects[slot + side].update = nullptr;
        return {};
    }
    const s32 flight_class = car_flight_classes[car + 1][cars[car].type];
    const s16 handle = model_handles[first_model + models_of_a_class * flight_class + side];
    GameObject& object = give_object(car, slot + side, routine);
    object.data = u32(side);
    object.node = node_alloc_with_transform(handle, all_views, parent, 0, car, shared_transform, true);
    node_set_flags(object.node, SetFlags::Node, all_views);
    return object.node;
}

GAME_ROUTINE(0x800B0A88, void, setup_car_effect_slots, s1, s2)(s16 car, s32 side)
{
    const Node wing = add_to_wings(car, WingObjects, side, car_part_callback, model::wings, car_models[car].body);
    if (!wing) return;
    wing->transform->position.y = wing_places[cars[car].type].y;
    clear_car_part_flag(car, side);
}

GAME_ROUTINE(0x800B08FC, void, setup_car_effect_child_slots, t0, t3)(s16 car, s32 side)
{
    // This node is there only after setup_car_effect_slots ran for the same car and side. For a
    // car without wings, add_to_wings returns before it uses the parent.
    const Node wing = players[car].objects[WingObjects + side].node;
    const Node carried = add_to_wings(car, CarriedObjects, side, car_part_child_callback, model::wings + carried_models, wing);
    if (carried) carried->transform->position.y = carried_height;
}

}
