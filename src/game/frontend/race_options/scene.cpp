#include "game/frontend/race_options/scene.h"

#include "game/core/clock.h"

#include <cmath>

namespace game::frontend::race_options {

namespace {

struct RingSlot {
    Small<u8> track;
    GAP(0x01, 0x04)
    Vec3 position;
    f32 target_x;
    Small<u8> distance;  // from the chosen one
    GAP(0x15, 0x18)
};

}

constexpr Global<f32> cursor_speed{0x803BA85C}, row_speed{0x803BA87C};

constexpr Global<RingSlot[track_count]> ring{0x803BA918};
constexpr Global<s16> ring_length{0x803BA852}, ring_place{0x803BA856};
constexpr Global<f32[track_count]> track_heights{0x803B7A20};
constexpr Global<f32> ring_height{0x803B9A94};
constexpr Global<Vec3> ring_centre{0x803BAE10};

constexpr f32 row_x = -155, value_x = 50, cursor_x = -180;
constexpr f32 ring_pitch = 100, ring_width = ring_pitch * track_count, ring_y = -5, ring_speed = 3;

extern Routine<void()> update_option_rows;

GAME_ROUTINE(0x8038C93C, void, build_race_options_objects)() { scene.build(fixture_places); }

GAME_ROUTINE(0x8038BBB4, void, update_option_rows)()
{
    if (!state->is_built) return;
    const bool snap = std::exchange(state->snaps, 0);
    MovingList list(layout, row_colour, snap, layout->height_of_chosen(cursor, listed_count), cursor);
    for (s32 option = 0; option < option_count; ++option) {
        const bool chosen = option == chosen_option();
        PlateStyle style{chosen ? motion->speed_out : motion->speed_back, motion->threshold, motion->out, row_images};
        MenuRow &row = items[option], &value = items[first_value + option];
        slide_plate(row, style, chosen, snap);
        list.add_row(row, style, row_x, race_option_available(option), row_speed);
        value.slide = can_change(Option(option)) ? row.slide : 0;
        style.images = value_images;
        list.add_beside(value, row, style, value_x);
    }
    list.end_rows(row_speed);
    list.lead_cursor(scene[CursorItem], cursor_x, cursor_speed, motion);
}

static s32 around_ring(s32 place) { return (place + track_count) % track_count; }
static f32 chosen_height() { return track_heights[ring[ring_place].track] + ring_y; }

void build_ring()
{
    s32 count = 0;
    for (s32 track = 0; track < track_count; ++track) {
        if (!track_selectable(track)) continue;
        if (track == selected_track) ring_place = count;
        ring[count++].track = track;
    }
    ring_length = track_count;
    const s32 chosen = ring_place;
    const f32 shift = ring_pitch * f32(chosen < track_count / 2 ? chosen : chosen - track_count);
    for (s32 place = 0; place < count; ++place) {
        RingSlot& slot = ring[place];
        slot.distance = around_ring(place - chosen);
        slot.target_x = place == chosen ? 0 : std::remainder(-ring_pitch * f32(place), ring_width) + shift;
        slot.position = {slot.target_x, ring_y, 0};
    }
    ring_centre = Vec3{0, chosen_height(), 0};
}

void turn_ring(s32 step) { ring_place = around_ring(ring_place + step); }

static void move_ring()
{
    const f32 part = ring_speed * clock_frame_seconds;
    const f32 way = (ring[ring_place].target_x - ring[ring_place].position.x) * part;
    for (s32 place = 0; place < track_count; ++place) {
        RingSlot& slot = ring[place];
        if (const s32 distance = around_ring(place - ring_place); distance != slot.distance) {
            slot.target_x += distance == around_ring(slot.distance + 1) ? -ring_pitch : ring_pitch;
            slot.distance = distance;
        }
        slot.position.x += way;
        if (way == 0 || std::abs(slot.position.x) <= ring_width / 2) continue;
        const f32 beyond = std::copysign(ring_width, slot.position.x);
        slot.position.x -= beyond, slot.target_x -= beyond;
    }
    ring_height = ring_height + (chosen_height() - ring_height) * part;
}

GAME_ROUTINE(0x8038C5EC, void, update_race_options_scene)()
{
    update_option_rows();
    list_options();
    move_ring();
}

}
