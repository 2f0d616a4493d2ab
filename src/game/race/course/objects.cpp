/*
 * Makes the objects of a course and gives them their data, frames and nodes.
 * reset_race_scene_state empties the pool and the counts; build_model_hierarchy then takes an
 * object from the pool for a fitting record or path and counts what it will need.
 * build_scene_objects comes last: it allocates by those counts, and setup_scene_object hands each
 * object its share. An object made while the race runs doesn't wait for this and is set up at
 * once.
 */
#include "game/race/course/objects.h"

#include "game/core/data/heap.h"
#include "game/core/game_state.h"
#include "game/core/race_rules.h"
#include "game/library/memory.h"
#include "game/race/course/hierarchy.h"
#include "game/race/course/paths.h"
#include "game/race/small_memory.h"
#include "game/race/upwards.h"
#include "game/scene/model_handles.h"
#include "game/scene/models.h"

namespace game {

extern Routine<void(SceneObject& object)> setup_scene_object;
extern Routine<void(s32 number, const Vec3& velocity, const Vec3& position, const Mat3& rotation)> set_object_frame;
extern Routine<void()> clear_scene_slots;

namespace {

// An entry is free when in_use is 0 and all three nodes are -1, the state in which
// clear_planted_data leaves it.
struct PlantedData {
    s32 nodes[3];
    GAP(0x0C, 0x86)
    Small<s16> in_use;
};

struct ObjectBox {
    GAP(0x00, 0x20)
};

}

constexpr Global<SceneObject[130]> scene_object_room{0x8014D280};
constexpr Global<Ptr<PlantedEntry>> planted_entry_room{0x80151A70};
constexpr s32 planted_entries = 15, planted_data = 16;
constexpr Global<u8> scene_is_rebuilt{0x80150DD0};  // and keeps what it has of the heap

// The data of each kind: in the heap for objects that have their own, else among the game's.
constexpr Global<s8[object_kinds]> own_data_counts{0x80150E28};
constexpr Global<u8[object_kinds]> data_sizes{0x80117510};
// own_data keeps the start of each kind's block, and next_own_data moves through it as objects
// take their parts.
constexpr Global<Ptr<u8>[object_kinds]> own_data { 0x80150E68 }, next_own_data{0x80150E98}, shared_data{0x80118DDC};

constexpr Global<s32> frames_needed{0x80150F78};
constexpr Global<ObjectBox[]> object_boxes{0x80118C10};
constexpr Global<Vec3> velocity_at_rest{0x80118DFC};
constexpr Global<s32> plain_coins{0x80151688}, special_coins{0x801515F0};

// What a name may hold behind its type's prefix.
constexpr Global<u8[4]> backwards_only{0x80121D40}, forwards_only{0x80121D44}, special_coin_mark{0x80121D48};

// Only the routines of the cartridge's objects know these.
constexpr Global<u32[30]> scene_slots{0x8013C300};
constexpr Global<u32> scene_slot_count{0x8013F1DC};
constexpr Global<u32> object_word_a{0x80150B64}, object_word_b{0x80151408}, object_word_c{0x80151964},
    object_word_d{0x80151610};
constexpr Global<u32[20]> player_object_words{0x80151528};

GAME_ROUTINE(0x800BB7F4, void, clear_scene_slots)()
{
    std::ranges::fill(scene_slots, 0);
    scene_slot_count = 0;
}

GAME_ROUTINE(0x800BB834, void, reset_race_scene_state)(s32)
{
    pool_setup(scene_objects, address_of(scene_object_room), sizeof(SceneObject), scene_object_room.size(), false);
    // Noted before anything is allocated, because the heap_alloc calls for objects depend on it.
    scene_is_rebuilt = race_restart_flag;
    clear_scene_slots();
    for (Small<s8>& count : own_data_counts) count = 0;
    std::ranges::fill(player_object_words, 0);
    object_word_a = 0, object_word_b = 0, object_word_c = 0, object_word_d = 0;
    frames_needed = 0, plain_coins = 0, special_coins = 0;
    if (race_mode != RaceMode::Battle) return;

    if (!scene_is_rebuilt) planted_entry_room = heap_alloc(nullptr, planted_entries * sizeof(PlantedEntry)).as<PlantedEntry>();
    // Objects can be planted during the race, when nothing is allocated any more, so 16 parts are
    // counted in advance.
    own_data_counts[kind_planted] = planted_data;
    battle::clear_pickup_spawn_count();
    pool_setup(planted_objects, planted_entry_room, sizeof(PlantedEntry), planted_entries, false);
}

static std::optional<s32> type_of(Ptr<u8> name)
{
    for (s32 number = 0; const ObjectType& type : object_types) {
        // The first prefix that fits wins, so a longer prefix must stand in the table before a
        // shorter one that begins it: "AB" ahead of "ABC" would catch the names of both.
        if (game_strncmp(name, type.prefix, game_strlen(type.prefix)) == 0) return number;
        ++number;
    }
    return std::nullopt;
}

static bool is_in_this_race(Ptr<u8> name, const ObjectType& type, bool not_for_ghosts)
{
    if (race_mode == RaceMode::Ghost && type.handler == ObjectType::moving && not_for_ghosts) return false;
    if (!course_has_objects() || (!expansion_memory_flag && !(type.flags & ObjectType::in_small_memory))) return false;
    // A type with no flag, or with starts_unarmed alone, makes no object.
    if ((type.flags & ~ObjectType::starts_unarmed) == 0) return false;
    if (game_strstr(name, forwards_only)) return !track_variant;
    return track_variant || !game_strstr(name, backwards_only);
}

static u8 first_state(Ptr<u8> name, const ObjectType& type, bool from_record)
{
    u8 state = type.flags & ObjectType::starts_unarmed || type.kind == kind_planted ? 0 : SceneObject::armed;
    if (type.handler != ObjectType::untouchable) state |= SceneObject::touchable;
    // Only an object that was made for a path moves along it; one of this kind that comes from a
    // record stands still.
    if (type.kind == kind_on_path && from_record) state |= SceneObject::stands_still;
    if (type.kind == kind_coin && game_strstr(name, special_coin_mark)) state |= SceneObject::special_coin;
    return state;
}

static void give_node(SceneObject& object, u16 model, Node parent, u32 flags)
{
    constexpr u32 option_15 = 0x8000, option_22 = 0x400000, parentless = 0x40000, small_model = 0x20;
    constexpr f32 small_size = 50;
    const ObjectType& type = object.type();
    if (type.flags & ObjectType::draws_bit_15) flags |= option_15;
    if (type.flags & ObjectType::draws_bit_22) flags |= option_22;
    if (type.flags & ObjectType::has_no_parent) parent = {}, flags |= parentless;
    // has_no_parent was applied before, so this search runs only for objects that still ask for a
    // parent. The rule for coins below overrides its result.
    if (parent == parent_by_place) parent = find_zone_node(object.transform.position);
    if (type.kind == kind_coin) {
        parent = {}, flags |= parentless | node_scaled | node_coloured;
        mat3_copy(initial_rotation, object.transform.rotation);
    }
    object.world_position = object.transform.position;  // also if there is no node to tell it
    if (players_at_screen() >= 2 && type.flags & ObjectType::unseen_in_company) return;

    const Node node = node_alloc(model, address_of(object.transform), parent, flags);
    if (!node) return;
    object.node_number = node.number;
    // With a parent at x 100 that has no parent itself, an object at 130 is left with 30.
    // node_world_position then adds the 100 again and arrives at 130.
    if (type.flags & ObjectType::follows_parent && parent) object.transform.position -= parent->transform->position;
    if (type.kind == kind_on_path && get_model_size(model) < small_size) node->flags |= small_model;
    node_world_position(object.world_position, node);
}

static void count_object(const SceneObject& object)
{
    const ObjectType& type = object.type();
    // prepare_once sizes its blocks by these counts, so what is built before the race must be
    // counted by then.
    if (type.flags & ObjectType::has_own_data) own_data_counts[type.kind] += 1;
    if (type.flags & ObjectType::needs_frame) frames_needed += 1;
    if (type.kind == kind_coin) (object.state & SceneObject::special_coin ? special_coins : plain_coins) += 1;
}

static void join_running_race(SceneObject& object)
{
    if (race_mode == RaceMode::Battle)
        if (const auto entry = pool_alloc_entry(planted_objects).as<PlantedEntry>()) entry->object = address_of(object);
    setup_scene_object(object);
}

GAME_ROUTINE(0x800ABCC8, s32, build_model_hierarchy)
(Ptr<u8> name, Node parent, Ptr<Vec3> position, s32 from_record, s8 slot, s32 with_node, s32 not_for_ghosts)
{
    constexpr u8 nobody = 255;
    const std::optional<s32> type_number = type_of(name);
    // Only this answer is false; it tells the caller that the name isn't an object's. An object
    // that is left out of the race, or finds no room in the pool, gives true.
    if (!type_number) return false;
    const ObjectType& type = object_types[*type_number];
    if (!is_in_this_race(name, type, not_for_ghosts)) return true;
    const Ptr<SceneObject> object = pool_alloc_entry(scene_objects).as<SceneObject>();
    if (!object) return true;

    const u16 model = find_model(type.model_name);
    // The name is a record's first field, so both have the same address. The record's other fields
    // may be read only with from_record.
    const Ptr<SceneRecord> record = name.as<SceneRecord>();
    object->type_number = *type_number;
    object->state = first_state(name, type, from_record);
    object->item = object->model_slot = type.model_slot;
    object->phase = 0, object->timer = 0;
    object->fired_by = nobody;
    object->sound = -1;
    object->slot = slot;
    object->size = type.size == -1 ? get_model_size(model) : type.size;
    // The key comes from the record, else from the path whose number is in slot, else it is the
    // model's number.
    object->key = from_record ? record->key : type.kind == kind_on_path ? path_headers->headers[slot].key : model;
    if (type.flags & ObjectType::keeps_record) object->data = record;
    count_object(*object);

    if (with_node) {
        // position is read only without a record, so a caller that has one may pass null.
        object->transform = from_record ? record->transform : NodeTransform{initial_rotation, *position};
        give_node(*object, model, parent, from_record ? record->flags : 0);
    }
    if (state_flags & state_race_runs) join_running_race(*object);
    return true;
}

GAME_ROUTINE(0x800AB750, void, set_object_frame)(s32 number, const Vec3& velocity, const Vec3& position, const Mat3& rotation)
{
    ObjectFrame& frame = object_frames[number];
    mat3_copy(rotation, frame.rotation);
    frame.position = position;
    frame.velocity = velocity;
}

// When all are in use, the last one is shared.
static void give_planted_data(SceneObject& object)
{
    const Ptr<PlantedData> all = own_data[kind_planted].as<PlantedData>();
    const auto is_free = [](const PlantedData& data) { return !data.in_use && std::ranges::count(data.nodes, -1) == 3; };
    // Numbers 0 to 14 are tested; when none of them is free, the search ends at 15 without a test.
    s32 number = 0;
    while (number < planted_data - 1 && !is_free(all[number])) ++number;
    all[number].in_use = true;
    object.data = next_own_data[kind_planted] + data_sizes[kind_planted] * number;
}

static void give_data(SceneObject& object)
{
    const ObjectType& type = object.type();
    if (!(type.flags & ObjectType::has_own_data)) {
        // The type picks the entry, so objects of one type share the same data.
        if (type.kind != kind_without_data) object.data = shared_data[type.kind] + data_sizes[type.kind] * type.shared_data;
        return;
    }
    // Takes the current part and moves on: with a size of 24, two objects get the offsets 0 and
    // 24.
    object.data = std::exchange(next_own_data[type.kind], next_own_data[type.kind] + data_sizes[type.kind]);
    if (type.kind != kind_on_path || object.state & SceneObject::stands_still) return;
    // slot is still the path's number here. The path's address becomes the first word of the data.
    const Ptr<PathHeader> path = path_headers->headers + object.slot;
    *object.data.as<Ptr<PathHeader>>() = path;
    if (path->flags & path_is_scenery) object.state &= ~SceneObject::touchable;
}

static void give_frame(SceneObject& object)
{
    // From here on slot means the frame and no longer the path, so give_data must have run before.
    object.slot = object_frame_count;
    object_frame_count += 1;
    object_frames[object.slot] = {address_of(object_boxes) + truncate(object.type().size), initial_rotation, {}, {}};
}

static void give_game_object(SceneObject& object)
{
    const ObjectType& type = object.type();
    const Ptr<GameObject> actor = game_object_create();
    if (!actor) return;
    actor->data = address_of(object).address;
    actor->update = type.update;
    activate(*actor);
    if (type.flags & ObjectType::starts_unarmed && type.routine) type.routine(object);
}

// An object that got no node has the number of whatever stood in its place before.
static bool has_node(SceneObject& object)
{
    // As u32 a negative number becomes huge, so one comparison checks both ends before the node is
    // read.
    return u32(object.node_number) < nodes.size() && object.node()->transform == address_of(object.transform);
}

GAME_ROUTINE(0x800AB7D8, void, setup_scene_object, s1)(SceneObject& object)
{
    const ObjectType& type = object.type();
    // Before the race each object gets its data; during it only planted objects look for a free
    // part.
    if (!(state_flags & state_race_runs)) {
        give_data(object);
        if (type.handler == ObjectType::moving) give_frame(object);
    } else if (type.kind == kind_planted && type.flags & ObjectType::has_own_data) {
        give_planted_data(object);
    }

    if (object.model_slot != -1 && has_node(object)) object.node()->model_handle = model_handles[object.model_slot];
    if (type.flags & ObjectType::has_game_object) give_game_object(object);
    if (!(type.flags & ObjectType::is_set_up)) return;
    // An object that stands still gets a frame with velocity_at_rest instead of a call of its
    // routine.
    if (object.state & SceneObject::stands_still)
        set_object_frame(object.slot, velocity_at_rest, object.world_position, object.transform.rotation);
    else type.routine(object);
}

static Ptr<SceneObject> first_object() { return scene_objects->active.as<SceneObject>(); }

static Ptr<SceneObject> touchable_object(u32 key)
{
    Ptr<SceneObject> object = first_object();
    while (object && !(object->state & SceneObject::touchable && object->key == key)) object = object->next;
    return object;
}

// A scene that is built again has the same objects in the same places.
static void prepare_once()
{
    for (s32 kind = 0; kind < object_kinds; ++kind)
        if (own_data_counts[kind]) own_data[kind] = heap_alloc(nullptr, own_data_counts[kind] * data_sizes[kind]).as<u8>();
    if (frames_needed) object_frames = heap_alloc(nullptr, frames_needed * sizeof(ObjectFrame)).as<ObjectFrame>();
    // Each entry holds a key from the world file and is overwritten with a pointer, null if no
    // touchable object has that key. A second run would take the pointers for keys.
    for (s32 i = 0; i < trigger_object_count; ++i) trigger_objects[i] = touchable_object(trigger_objects[i].address);
}

// A pointer that this race doesn't need still leads to a block of an earlier one, which is somebody else's by now.
std::vector<Ptr<void>> object_buffers()
{
    std::vector<Ptr<void>> buffers;
    for (s32 kind = 0; kind < object_kinds; ++kind)
        if (own_data_counts[kind]) buffers.push_back(own_data[kind]);
    if (frames_needed) buffers.push_back(object_frames);
    if (race_mode == RaceMode::Battle) buffers.push_back(planted_entry_room);
    return buffers;
}

static void clear_planted_data()
{
    for (PlantedData& data : std::span(&*own_data[kind_planted].as<PlantedData>(), planted_data)) {
        // After a restart the block still holds what the last race left, which would make is_free
        // refuse it.
        data.in_use = false;
        std::ranges::fill(data.nodes, -1);
    }
}

GAME_ROUTINE(0x800B2DF8, void, build_scene_objects)()
{
    object_frame_count = 0;
    if (!course_has_objects()) return;
    // Objects on paths must exist before prepare_once, which allocates by the counts and looks
    // objects up by key.
    build_objects_on_paths(scene_is_rebuilt);
    if (!scene_is_rebuilt) prepare_once();
    if (race_mode == RaceMode::Battle) clear_planted_data();

    // Handing out begins at the start of each block, also when the scene is built again.
    for (s32 kind = 0; kind < object_kinds; ++kind)
        if (own_data_counts[kind]) next_own_data[kind] = own_data[kind];
    for (Ptr<SceneObject> object = first_object(); object; object = object->next) setup_scene_object(*object);
    if (race_mode == RaceMode::Battle) battle::build_pickup_spawn_table(scene_is_rebuilt);
}

GAME_ROUTINE(0x800BEA58, void, reset_state_record)(SceneObject& object)
{
    // Trigger without a sound makes the next update_object_sound play the release sound, from
    // which it goes on to the loop.
    object.sound_state = ObjectSound::Trigger;
    object.sound = -1;
}

GAME_ROUTINE(0x800BEA6C, void, reset_state_record_list)()
{
    for (Ptr<SceneObject> object = first_object(); object; object = object->next) reset_state_record(*object);
}

}
