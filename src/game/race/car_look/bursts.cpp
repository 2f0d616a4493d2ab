/*
 * Starts the fire and flash of a burst as game objects, each with a callback that updates it and a
 * node that draws it. A burst at a car may bring a flash, one at a point does not. The transforms
 * of the bursts come from a shared ring, and each car has one record for its flash. The reset
 * fills the ring, so it must run before the first burst.
 */
#include "game/race/car_look/bursts.h"

#include "game/core/race_rules.h"
#include "game/race/car_look/stand_in/bursts.h"
#include "game/race/small_memory.h"
#include "game/sound/positions.h"

namespace game {

namespace {

// What flies off a wreck where there is little memory. Only the cartridge's own code makes any, and looks for it.
struct Debris {
    struct Piece {
        NodeWord node;
        GAP(0x04, 0x54)
    } pieces[4];
    NodeWord smoke;
    GAP(0x154, 0x190)
};

}

constexpr Global<Debris[most_cars]> debris{0x80154660};

// Bursts take them in turn.
constexpr Global<Ptr<NodeTransform>[50]> burst_transforms{0x8013C238};
constexpr Global<s16> next_burst_transform{0x8013C094};

constexpr Global<u32> flash_colour{0x8011B554};
constexpr u32 burst_options = 0x40000;  // that only the cartridge's own drawing knows

// Without a free object there is no flash, and the car's record stays as it was.
static void spawn_flash(s16 car)
{
    const Ptr<GameObject> object = game_object_create();
    if (!object) return;
    object->update = burst_flash_callback;
    object->car = car;
    object->time = race_clock;

    BurstFlashRecord& flash = burst_flashes[car];
    flash.transform = {initial_rotation, players[car].position};
    // A car has one flash at a time. The node of an earlier one is freed before its number is
    // overwritten, or it could no longer be found.
    if (Node(flash.node)) node_free_recursive(flash.node, false, false);
    flash.node = node_alloc(model_handles[model::flash], address_of(flash.transform), {}, burst_options | node_coloured);
    Node(flash.node)->colour = flash_colour;
    flash.alpha = 0xF0;
    flash.step = 0;
    flash.seconds_left = flash_seconds;
    activate(*object);
}

static void sound_burst(Node burst)
{
    const Sound sound = burst->scale >= 1 ? large_burst_sound : burst->scale >= 0.5f ? middle_burst_sound : small_burst_sound;
    sound3d_start_at_position(burst->transform->position, zero_vector, usual_falloff, 0, 1, 0, sound, burst.number, 0,
                              distant_priority);
}

GAME_ROUTINE(0x800AF06C, void, spawn_burst_effect)(Ptr<void> target, s32 is_car, f32 scale, s32 with_sound)
{
    // The target may be read as a car's index only if the caller says so. A point goes on as car
    // -1.
    const s16 car = is_car ? s16(*target.as<s16>()) : s16(-1);
    // Where there is no room, a car gets an object of its own instead of the burst, and a point
    // gets nothing.
    if (!track_leaves_room()) {
        if (is_car) create_car_object(car);
        return;
    }
    // With four views the flash is left out and the burst still comes.
    if (is_car && view_count < 4) spawn_flash(car);

    const Ptr<GameObject> burst = start_burst(is_car ? players[car].position : *target.as<Vec3>(), car, scale);
    if (burst && with_sound && race_sounds_enabled) sound_burst(burst->node);
}

Ptr<GameObject> start_burst(const Vec3& place, s16 car, f32 scale)
{
    const Ptr<GameObject> burst = game_object_create();
    if (!burst) return nullptr;
    const Ptr<NodeTransform> transform = burst_transforms[next_burst_transform];
    // After transform 49 comes 0 again, so a 51st burst takes over the transform of the first,
    // even if that one still burns.
    next_burst_transform = (next_burst_transform + 1) % s32(burst_transforms.size());
    *transform = {initial_rotation, place};

    burst->update = burst_sprite_callback;
    burst->car = car;
    burst->detail = 0;
    burst->time = burst_step_seconds;
    burst->node = node_alloc(model_handles[model::burst], transform, {}, burst_options | node_scaled);
    burst->node->scale = scale;
    // Comes last, when the callback, the time and the node are all set.
    activate(*burst);
    return burst;
}

// Forgets the nodes without freeing them, so it belongs where the nodes of the old scene are
// already gone.
GAME_ROUTINE(0x800AF51C, void, reset_burst_effects)()
{
    for (Ptr<NodeTransform>& transform : burst_transforms) transform = transform_slot_alloc();
    for (s32 car = 0; car < most_cars; ++car) {
        burst_flashes[car].node = Node();
        for (Debris::Piece& piece : debris[car].pieces) piece.node = Node();
        debris[car].smoke = Node();
    }
    next_burst_transform = 0;
}

}
