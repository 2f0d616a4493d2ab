// What stands on a course and does something: coins, weapons, things that move. A name tells an object's type.
#pragma once

#include "game/library/pools.h"
#include "game/scene/game_objects.h"

#include <vector>

namespace game {

struct SceneObject;

// Each kind has data of its own shape.
enum ObjectKind : s8 { kind_on_path = 4, kind_planted, kind_coin, kind_without_data, object_kinds };

struct ObjectType {
    static constexpr s16 moving = 4, untouchable = 6;  // among the handlers

    static constexpr u16 has_game_object = 0x2;
    static constexpr u16 starts_unarmed = 0x4;  // and, with a game object, by its routine
    static constexpr u16 has_own_data = 0x8;
    static constexpr u16 in_small_memory = 0x20;
    static constexpr u16 draws_bit_22 = 0x40, draws_bit_15 = 0x80;
    static constexpr u16 unseen_in_company = 0x100;
    static constexpr u16 follows_parent = 0x300;
    static constexpr u16 keeps_record = 0x400;
    static constexpr u16 has_no_parent = 0x800;
    static constexpr u16 is_set_up = 0x4000;
    static constexpr u16 needs_frame = 0x8000;

    Ptr<u8> prefix, model_name;
    Ptr<void(SceneObject&)> routine;  // sets an object up, and answers when it has fired
    Ptr<UpdateObject> update;
    Small<s16> handler;  // which decides whether a car fires it
    Small<u16> flags;
    Small<s16> model_slot;  // among the model handles; -1 keeps the named model
    Small<s8> kind, shared_data;
    f32 size;  // -1 for its model's
    s32 release_sound, loop_sound, trigger_sound;
    s32 sound_mode;
    f32 sound_distance;
};
static_assert(sizeof(ObjectType) == 48);
inline constexpr Global<ObjectType[122]> object_types{0x80117530};

// An item is known by the slot of its model. The weapons have the numbers that the others leave.
enum Item : s16 { first_item = 350, item_repair = 353, item_translucency, item_shield = 359, last_item };
constexpr bool is_weapon(s32 item) { return item != item_repair && item != item_translucency && item != item_shield; }
constexpr s32 weapon_of(s32 item)
{
    return item - first_item - (item > item_repair) - (item > item_translucency) - (item > item_shield);
}

enum class ObjectSound : s8 { Release, Loop, Trigger };

struct SceneObject {
    static constexpr u8 armed = 0x2, fired = 0x4, touchable = 0x8, stands_still = 0x10, spawn_point = 0x20, special_coin = 0x40;

    Ptr<SceneObject> next;
    Small<u8> state;
    GAP(0x05, 0x08)
    u32 key;
    s32 node_number;
    Small<s16> type_number;
    GAP(0x12, 0x14)
    NodeTransform transform;
    Vec3 world_position;
    Small<s16> item;
    GAP(0x52, 0x54)
    f32 size;
    Small<s16> model_slot, phase;
    Small<u8> fired_by;
    GAP(0x5D, 0x60)
    s32 sound;
    Small<ObjectSound> sound_state;
    Small<s8> slot;  // its path, its frame, or who planted it
    GAP(0x66, 0x68)
    f32 timer;
    Ptr<void> data;

    ObjectType& type() const { return object_types[type_number]; }
    Node node() const { return {s16(node_number)}; }
};
static_assert(sizeof(SceneObject) == 112);

// Where a moving object is, for the cars that meet it.
struct ObjectFrame {
    Ptr<void> box;
    Mat3 rotation;
    Vec3 position, velocity;
};
static_assert(sizeof(ObjectFrame) == 64);
inline constexpr Global<Ptr<ObjectFrame>> object_frames{0x80150F38};
inline constexpr Global<s32> object_frame_count{0x80150F80};

// What is planted during a battle stands in no leaf of the triggers' tree, but on this list.
struct PlantedEntry {
    Ptr<PlantedEntry> next;
    Ptr<SceneObject> object;
};
inline constexpr Global<Pool> scene_objects{0x80143FC8}, planted_objects{0x80151AA8};

// What the triggers' tree refers to. Its file has keys there.
inline constexpr Global<Ptr<Ptr<SceneObject>>> trigger_objects{0x801497C0};
inline constexpr Global<s32> trigger_object_count{0x801497EC};

extern Routine<void(s32 track)> reset_race_scene_state;

// Makes an object if the name is a type's, and tells whether it is. The name may begin a SceneRecord, which then has the place.
constexpr Node parent_by_place{-2};
extern Routine<s32(Ptr<u8> name, Node parent, Ptr<Vec3> position, s32 from_record, s8 slot, s32 with_node, s32 not_for_ghosts)>
    build_model_hierarchy;

// Adds the objects that follow paths, and sets all of them up.
extern Routine<void()> build_scene_objects;

std::vector<Ptr<void>> object_buffers();  // the blocks of the heap that the objects of this race have

// For each frame of a race: what objects and a track's images do by themselves.
extern Routine<void()> update_course;

// After all sounds were stopped: the next update starts an object's loop anew.
extern Routine<void(SceneObject& object)> reset_state_record;
extern Routine<void()> reset_state_record_list;  // of all objects

}
