/*
 * Puts repair, shield and translucency items out at the spawn points of the course, one of each at
 * a time. The points are counted first, then build_pickup_spawn_table gathers them from the
 * scene's objects and starts the timers. Each spawner either waits for its timer or has an item
 * out, and waits again once the object at its point is no longer armed. They share the table, so a
 * point in use by one is closed to the others.
 */
#include "game/battle/spawners.h"

#include "game/core/clock.h"
#include "game/core/data/heap.h"
#include "game/library/maths.h"
#include "game/race/course/objects.h"
#include "game/race/upwards.h"
#include "game/scene/model_handles.h"

namespace game::battle {

namespace {

struct PickupSpawnEntry {
    Ptr<SceneObject> object;
    Small<s16> last_user, user;  // the tags of spawners
};

struct PickupSpawnTable {
    Small<s8> count;
    Small<s8> repair_point, shield_point, translucency_point;
    f32 repair_timer, translucency_timer, shield_timer;
    Ptr<PickupSpawnEntry> entries;
};

struct Spawner {
    s16 tag;
    Item item;
    Small<s8> PickupSpawnTable::* point;
    f32 PickupSpawnTable::* timer;
    f32 least_wait, wait_range;
};

}

constexpr Global<PickupSpawnTable> spawn_table{0x80399AE0};

constexpr s16 nobody = 1;        // in place of a tag
// A waiting timer is not left below 0, as spawn sets it to 0 or to this, so the exact comparison
// in run holds.
constexpr f32 item_is_out = -2;  // in place of a time

constexpr Spawner repairs{4, item_repair, &PickupSpawnTable::repair_point, &PickupSpawnTable::repair_timer, 5, 10};
constexpr Spawner shields{3, item_shield, &PickupSpawnTable::shield_point, &PickupSpawnTable::shield_timer, 90, 60};
constexpr Spawner translucency{
    2, item_translucency, &PickupSpawnTable::translucency_point, &PickupSpawnTable::translucency_timer, 90, 60};

Ptr<void> pickup_spawn_entries() { return spawn_table->entries; }

GAME_ROUTINE(0x803914A8, void, clear_pickup_spawn_count)() { spawn_table->count = 0; }
GAME_ROUTINE(0x80391490, void, count_pickup_spawn_point)() { spawn_table->count += 1; }

GAME_ROUTINE(0x8039133C, void, build_pickup_spawn_table)(s32 again)
{
    constexpr f32 least_first_wait = 15, first_wait_range = 45, wait_of_later = 45;
    PickupSpawnTable& table = spawn_table;
    // A rebuild keeps the array, so the count must not exceed the one it was allocated for.
    if (!again) table.entries = heap_alloc(nullptr, table.count * sizeof(PickupSpawnEntry)).as<PickupSpawnEntry>();

    s32 found = 0;
    for (auto object = scene_objects->active.as<SceneObject>(); object && found < table.count; object = object->next) {
        if (!(object->state & SceneObject::spawn_point)) continue;
        PickupSpawnEntry& entry = table.entries[found++];
        entry.object = object;
        entry.last_user = entry.user = nobody;
    }
    // Points that were counted but not found are dropped, or spawn would read entries that were
    // not filled.
    table.count = found;

    table.repair_timer = repairs.least_wait + random_float(repairs.wait_range);
    // Both wait 15 to 60 seconds, and a coin toss then puts one of them off to between 60 and 105.
    table.translucency_timer = least_first_wait + random_float(first_wait_range);
    table.shield_timer = least_first_wait + random_float(first_wait_range);
    (random_float(1) > 0.5f ? table.shield_timer : table.translucency_timer) += wait_of_later;
}

static void put_out(const Spawner& spawner, PickupSpawnEntry& entry)
{
    // While user is set the point is closed to all; with this mark gone, the spawner that used it
    // before may return to it afterwards.
    entry.last_user = nobody;
    entry.user = spawner.tag;
    SceneObject& object = *entry.object;
    object.state |= SceneObject::armed;
    object.item = spawner.item;
    node_set_model(object.node(), model_handles[spawner.item]);
    node_clear_flags(object.node(), ClearFlags::Node, all_views);
}

// Never twice in a row on one point. Where no other is free, it tries again with the next frame.
static void spawn(const Spawner& spawner, PickupSpawnTable& table)
{
    table.*spawner.timer = 0;
    const s32 first = truncate(random_float(table.count));
    for (s32 i = 0; i < table.count; ++i) {
        // Starts at a random point and wraps round: of 5 points, from 3 on, it tries 3, 4, 0, 1,
        // 2. With no points the loop does not run.
        const s32 point = (first + i) % table.count;
        PickupSpawnEntry& entry = table.entries[point];
        if (entry.user != nobody || entry.last_user == spawner.tag) continue;
        table.*spawner.point = point;
        table.*spawner.timer = item_is_out;
        return put_out(spawner, entry);
    }
}

static void run(const Spawner& spawner)
{
    PickupSpawnTable& table = spawn_table;
    f32& timer = table.*spawner.timer;
    if (timer != item_is_out) {
        if ((timer -= clock_frame_seconds) < 0) spawn(spawner, table);
        return;
    }
    PickupSpawnEntry& used = table.entries[table.*spawner.point];
    if (used.object->state & SceneObject::armed) return;

    timer = spawner.least_wait + random_float(spawner.wait_range);
    // The old mark has to go before the new one is set, so that a spawner is barred from one point
    // at most, the one just emptied.
    for (s32 point = 0; point < table.count; ++point)
        if (table.entries[point].last_user == spawner.tag) table.entries[point].last_user = nobody;
    used.last_user = spawner.tag;
    used.user = nobody;
}

GAME_ROUTINE(0x80390D38, void, update_pickup_spawner_4)() { run(repairs); }
GAME_ROUTINE(0x80390B10, void, update_pickup_spawner_3)() { run(shields); }
void update_translucency_spawner() { run(translucency); }

}
