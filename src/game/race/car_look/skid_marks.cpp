/*
 * Lays a strip on the ground behind each sliding wheel and lets it fade afterwards.
 * update_skid_marks runs per car: a wheel's WheelSkidRecord points at the one mark that still
 * grows, which is extended, closed or opened there. A closed mark belongs to no wheel, and
 * skid_marks_update thins it out until its quad and entry are given back. Both share a pool of 100
 * marks, so a new mark may cost an old one its place. skid_marks_clear sets up that pool and
 * empties the wheels' records with it.
 */
#include "game/race/car_look/skid_marks.h"

#include "game/core/clock.h"
#include "game/core/race_rules.h"
#include "game/library/memory.h"
#include "game/library/pools.h"
#include "game/race/car_look/handles.h"
#include "game/race/car_look/shadows.h"
#include "game/scene/views.h"

#include <cmath>

namespace game {

namespace {

struct SkidMarkEntry {
    Ptr<SkidMarkEntry> next, previous;
    f32 time;  // when it last grew
    Ptr<SpriteQuad> quad;
    Vec3 centre;
    u32 colour;
    s32 closed;
};
static_assert(sizeof(SkidMarkEntry) == 36);

struct WheelSkidRecord {
    Ptr<SkidMarkEntry> mark;  // the one that grows
    Vec3 start, end;
    f32 fixed_length;  // its square when the direction was taken; 0 before
    Vec3 direction;
    Vec3 corners[4];  // two at the start, then two at the end
};
static_assert(sizeof(WheelSkidRecord) == 92);

}

constexpr Global<Pool> mark_pool{0x80155220};
constexpr Global<SkidMarkEntry[100]> marks{0x80155B30};
constexpr Global<WheelSkidRecord[most_cars][4]> wheel_skids{0x80155290};

constexpr Global<u32[4]> wheel_skids_bits{0x8011743C};  // in a car's state
constexpr Global<u32> colour_off_road{0x80117438};
constexpr Global<f32> mark_height{0x80123C08};
constexpr Global<f32> squared_length_for_direction{0x80123C0C};
constexpr f32 half_width = 0.75f;
constexpr u8 fresh_alpha = 192;

extern Routine<Ptr<SkidMarkEntry>(s16 car, s32 wheel, const u32& colour, WheelSkidRecord& skid)> skid_mark_open;
extern Routine<void(WheelSkidRecord& skid, s32 wheel, const u32& colour, s16 car)> skid_mark_extend;
extern Routine<void(WheelSkidRecord& skid)> skid_mark_close;

static Ptr<SkidMarkEntry> newest_mark() { return mark_pool->active.as<SkidMarkEntry>(); }

// The quad goes first, while the entry still holds its pointer. It may be null: skid_mark_open
// comes here when it got none.
static void remove_mark(Ptr<SkidMarkEntry> mark)
{
    if (mark->quad) sprite_quad_free(*mark->quad);
    pool_release_entry(mark_pool, mark);
}

// Called when the pool has no free entry. The search starts from the first active mark, so there
// must be one. Only the first view's camera counts, even when there are two views.
static void remove_farthest_mark()
{
    // Squared distances give the same order as true ones, without a root.
    const auto distance = [](Ptr<SkidMarkEntry> mark) {
        const Vec3 away = mark->centre - views[0].camera.position;
        return dot(away, away);
    };
    Ptr<SkidMarkEntry> farthest = newest_mark();
    for (Ptr<SkidMarkEntry> mark = farthest->next; mark; mark = mark->next)
        if (distance(mark) > distance(farthest)) farthest = mark;

    // It may still be growing, and its wheel must not draw on what is somebody else's now.
    for (auto& skids : wheel_skids)
        for (WheelSkidRecord& skid : skids)
            if (skid.mark == farthest) skid.mark = nullptr;
    remove_mark(farthest);
}

// Moves only the end pair of corners to the wheel's present place, so the quad stretches from its
// unchanged start. skid.mark must be set.
GAME_ROUTINE(0x800AF8C0, void, skid_mark_extend, s0, s4, s5, t1)(WheelSkidRecord& skid, s32 wheel, const u32& colour, s16 car)
{
    const auto& points = players[car].world_mount;
    // The two ends of the wheel's own axle: wheels 0 and 1 give left 0 and right 1, wheels 2 and 3
    // give left 2 and right 3.
    const s32 right = wheel | 1, left = wheel & 2;
    Vec3 across = points[right] - points[left];
    across.y += cars[car].shown_compression[right] - cars[car].shown_compression[left];
    vec3_normalize(across, across);

    skid.end = points[wheel];
    skid.corners[2] = skid.end - across * half_width;
    skid.corners[3] = skid.end + across * half_width;
    skid.corners[2].y += mark_height;
    skid.corners[3].y += mark_height;

    SkidMarkEntry& mark = *skid.mark;
    mark.time = clock_timer_seconds;
    mark.colour = with_alpha(colour, fresh_alpha);
    sprite_quad_update(*mark.quad, 4, address_of(skid.corners), 0, address_of(mark.colour), 0, false);
}

// Returns null when no quad can be had. skid.mark then stays null, so update_skid_marks tries
// again on its next call.
GAME_ROUTINE(0x800AFB38, Ptr<SkidMarkEntry>, skid_mark_open, s3, s4, s5, s6)
(s16 car, s32 wheel, const u32& colour, WheelSkidRecord& skid)
{
    if (!mark_pool->free) remove_farthest_mark();
    const auto mark = pool_alloc_entry(mark_pool).as<SkidMarkEntry>();
    const u32 flags = ground_quad_views() | quad_options;
    mark->closed = false;
    mark->quad = sprite_quad_alloc(4, marker_corners, effect_images[skid_mark_image], nullptr, flags, true);
    if (!mark->quad) {
        remove_mark(mark);
        return nullptr;
    }

    // Must come before skid_mark_extend, which writes through skid.mark.
    skid.mark = mark;
    skid.fixed_length = 0;
    skid_mark_extend(skid, wheel, colour, car);
    skid.start = skid.end;
    // The extension filled only the end pair, so the start is copied from it and the mark begins
    // with no length. The pair is swapped so that the corners run around the strip: right, left,
    // left, right.
    skid.corners[0] = skid.corners[3];
    skid.corners[1] = skid.corners[2];
    sprite_quad_update(*mark->quad, 4, address_of(skid.corners), 0, nullptr, 0, false);
    return mark;
}

GAME_ROUTINE(0x800AF844, void, skid_mark_close)(WheelSkidRecord& skid)
{
    skid.mark->centre = (skid.start + skid.end) * 0.5f;
    skid.mark->closed = true;
    skid.mark = nullptr;
}

// The line is taken from the first few feet of a mark.
static bool keeps_line(WheelSkidRecord& skid)
{
    const Vec3 drawn = skid.end - skid.start;
    const f32 square = dot(drawn, drawn);
    // The end may lie at most 1 from the point equally far along the fixed line: at a length of 10
    // that allows a turn of about 5.7 degrees, at 20 about 2.9. Coming back nearer to the start
    // than when the line was taken also ends the mark.
    if (skid.fixed_length > 0) {
        const Vec3 aside = drawn - skid.direction * std::sqrt(square);
        return dot(aside, aside) <= 1 && skid.fixed_length <= square;
    }
    // Until this length is passed, every movement counts as keeping the line.
    if (square > squared_length_for_direction) {
        vec3_normalize(drawn, skid.direction);
        skid.fixed_length = square;
    }
    return true;
}

static bool leaves_mark(s32 index, s32 wheel)
{
    const CarRecord& car = cars[index];
    if (!(players[index].state & wheel_skids_bits[wheel]) || car.scripted_step != -1) return false;
    return car.ground_look[wheel] != ground_none &&
           !(track_polygons[car.ground_polygon[wheel]].push & (push_strongly | push_with_object));
}

GAME_ROUTINE(0x800AFD5C, void, update_skid_marks)(s16 car)
{
    if (view_count >= 3) return;
    for (s32 wheel = 0; wheel < 4; ++wheel) {
        WheelSkidRecord& skid = wheel_skids[car][wheel];
        const bool marks = leaves_mark(car, wheel);
        const u32& colour = cars[car].ground_look[wheel] == ground_plain ? car_shadow_colour : colour_off_road;
        // The order leaves no gap. A mark that strays is first drawn up to the wheel, then closed,
        // and its successor opens at that same place in the same call.
        if (skid.mark && marks) skid_mark_extend(skid, wheel, colour, car);
        if (skid.mark && !(marks && keeps_line(skid))) skid_mark_close(skid);
        if (!skid.mark && marks) skid_mark_open(car, wheel, colour, skid);
    }
}

// They fade sooner when few are left.
GAME_ROUTINE(0x800B066C, void, skid_marks_update)()
{
    s32 unused = 0;
    for (auto mark = mark_pool->free.as<SkidMarkEntry>(); mark; mark = mark->next) ++unused;
    // Between 2 and 4 seconds for a full fade of 255 steps. With 50 entries free it is 3.
    const f32 seconds = f32(2 * unused) / marks.size() + 2;

    for (Ptr<SkidMarkEntry> mark = newest_mark(), next; mark; mark = next) {
        next = mark->next;
        if (!mark->closed) continue;
        // Starts at 63, which gives the fresh alpha of 192. With 3 seconds, 1.5 after the last
        // growth make 190, so alpha 65, and the mark goes after about 2.3.
        const u32 faded = u32(truncate((clock_timer_seconds - mark->time) / seconds * 255 + (255 - fresh_alpha)));
        if (faded >= 255) {
            remove_mark(mark);
            continue;
        }
        mark->colour = with_alpha(mark->colour, std::min(u8(255 - faded), fresh_alpha));
        sprite_quad_update(*mark->quad, 4, nullptr, 0, address_of(mark->colour), 0, false);
    }
}

GAME_ROUTINE(0x800B0580, void, skid_marks_clear)()
{
    while (newest_mark()) remove_mark(newest_mark());
    pool_setup(mark_pool, address_of(marks), sizeof(SkidMarkEntry), marks.size(), true);
    // Otherwise a wheel could go on writing to an entry that the pool now counts as free.
    game_memset(address_of(wheel_skids), 0, most_cars * sizeof(wheel_skids[0]));
}

}
