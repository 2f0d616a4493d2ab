/*
 * Gives menu items their nodes in the scene and works out how they tilt, spin and glide from frame
 * to frame. A plate's slide is moved first and its pose is then built from it, afresh from
 * initial_rotation, so that turns do not add up. approach, hurry and follow build on one another
 * to move a number by the time of the frame.
 */
#include "game/menus/column.h"

#include "game/core/clock.h"
#include "game/library/maths.h"
#include "game/scene/models.h"
#include "game/text/elements.h"

#include <algorithm>
#include <cmath>

namespace game {

// Angles within these turn nothing.
constexpr Global<f32[2]> dead_band_x{0x80123DB4}, dead_band_z{0x80123DBC};

constexpr s32 no_node = -1;
constexpr u32 plate_flags = 1 << 18 | node_coloured;
constexpr f32 greatest_menu_speed = 540, speed_per_distance = 6;

static void rotate(Mat3& matrix, f32 Vec3::* from, f32 Vec3::* to, f32 angle, const Global<f32[2]>& dead_band)
{
    if (!(angle < dead_band[0] || angle > dead_band[1])) return;
    const f32 sine = game_sinf(angle), cosine = game_cosf(angle);
    for (Vec3* row : {&matrix.right, &matrix.up, &matrix.forward}) {
        // Both parts are read before either is written, since each new one needs both old ones. A
        // quarter turn takes (1, 0) to (0, 1).
        const f32 first = row->*from, second = row->*to;
        row->*from = cosine * first - sine * second;
        row->*to = sine * first + cosine * second;
    }
}

GAME_ROUTINE(0x800B5898, void, rotate_matrix_x)(f32 angle, Mat3& matrix)
{
    rotate(matrix, &Vec3::y, &Vec3::z, angle, dead_band_x);
}
GAME_ROUTINE(0x800B5940, void, rotate_matrix_z)(f32 angle, Mat3& matrix)
{
    rotate(matrix, &Vec3::x, &Vec3::y, angle, dead_band_z);
}

Node node_of(const MenuItem& item) { return Node(s16(item.node)); }

void create_item(MenuItem& item, const ItemModels& models)
{
    if (item.node != no_node) return;
    item.transform.rotation = initial_rotation;
    const Node node = node_alloc_short(find_model(models.names[item.model]), address_of(item.transform), Node(no_node),
                                       models.plates >> item.model & 1 ? plate_flags : 0);
    item.node = node.number;
    node_set_word3c(node, models.colour);
}

void free_item(MenuItem& item)
{
    if (item.node != no_node) node_free(node_of(item));
    item.node = no_node;
}

void show_item(const MenuItem& item, bool shown, u32 in_views)
{
    if (shown) node_clear_flags(node_of(item), ClearFlags::Node, in_views);
    else node_set_flags(node_of(item), SetFlags::Disable, in_views);
}

void set_item_image(const MenuItem& item, Text name)
{
    u16 handle = 0;
    node_set_param(node_of(item), find_sprite_by_name(name, handle, 0, resource_bank_count - 1), -1);
}

void tilt_item(MenuItem& item, f32 tilt, f32 scale)
{
    mat3_scale(initial_rotation, item.transform.rotation, scale);
    rotate_matrix_x(tilt, item.transform.rotation);
}

void place_item(MenuItem& item, const Vec3& position, f32 tilt, f32 scale)
{
    item.transform.position = position;
    tilt_item(item, tilt, scale);
}

void slide_plate(MenuItem& item, const PlateStyle& style, bool chosen, bool snap)
{
    const f32 target = chosen ? style.out : 0;
    if (snap) item.slide = target;
    else approach(item.slide, target, style.speed);
}

void pose_plate(MenuItem& item, const PlateStyle& style, f32 scale)
{
    // The angle is counted from the threshold, so the image changes just as the tilt passes
    // through 0.
    tilt_item(item, item.slide - style.threshold, scale);
    set_item_image(item, item.slide > style.threshold ? style.images.out : style.images.at_rest);
}

void spin_cursor(MenuItem& cursor, f32 period, f32 tilt, f32 scale)
{
    // The spin gains one period a second, so a round takes a second whatever the period. One
    // subtraction is enough while a frame is shorter than that.
    cursor.slide += clock_frame_seconds * period;
    if (cursor.slide > period) cursor.slide -= period;
    mat3_scale(initial_rotation, cursor.transform.rotation, scale);
    rotate_matrix_z(cursor.slide, cursor.transform.rotation);
    rotate_matrix_x(tilt, cursor.transform.rotation);
}

bool approach(f32& value, f32 target, f32 speed)
{
    // At a speed of 180 and a frame of 1/30 s the step is 6: from 0 towards 10 the value goes to
    // 6, then lands on 10 exactly instead of swinging past it.
    const f32 step = speed * clock_frame_seconds;
    const bool arrives = std::abs(target - value) <= step;
    value = arrives ? target : value + std::copysign(step, target - value);
    return arrives;
}

bool hurry(f32& value, f32 target, f32& speed, f32 scale)
{
    // The speed only rises here. From rest and at a scale of 1, a distance of 50 asks for 300, one
    // of 200 is held to 540, and one of 10 is lifted to 180. It stays up as the way shortens,
    // until follow resets it on arrival.
    if (const f32 wanted = speed_per_distance * std::abs(target - value); speed < wanted)
        speed = std::max(std::min(wanted, greatest_menu_speed * scale), least_menu_speed * scale);
    return approach(value, target, speed);
}

void follow(f32& value, f32 target, f32& speed, f32 scale, bool snap)
{
    if (snap) value = target;
    else if (hurry(value, target, speed, scale)) speed = least_menu_speed * scale;
}

f32 chosen_row_height(s32 row, s32 rows, f32 top, f32 bottom, f32 pitch)
{
    const f32 steps = f32(rows - 1);
    // Rows that fit stand a pitch apart from the top; in a longer list the chosen row's height
    // crosses the whole span in proportion. Between 100 and -100 with a pitch of 50, row 4 of 9 is
    // at 0 and row 8 at -100. A single row fits, so there is no division by 0 steps.
    return pitch * steps <= top - bottom ? top - pitch * f32(row) : top - (top - bottom) * f32(row) / steps;
}

u8 row_alpha(f32 y, f32 top, f32 bottom, f32 pitch)
{
    const f32 beyond = std::max({y - top, bottom - y, 0.0f});
    // The fade takes one pitch: 10 beyond the end with a pitch of 40 leaves 191.
    return beyond >= pitch ? 0 : u8(truncate(255 * (1 - beyond / pitch)));
}

}
