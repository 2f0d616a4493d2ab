#include "game/hud/map.h"

#include "game/core/clock.h"
#include "game/core/data/model_file.h"
#include "game/core/game_state.h"
#include "game/core/settings.h"
#include "game/hooks.h"
#include "game/hud/drawing.h"
#include "game/library/memory.h"
#include "game/scene/flat.h"
#include "game/track/sections.h"
#include "game/vehicle/progress.h"
#include "game/vehicle/slots.h"

namespace game {

constexpr Global<s32> map_size{0x801161C4};
constexpr Global<s8[most_cars]> map_slot_table{0x80142DB4};  // cars; -1 for none
constexpr Global<u8[4][8]> time_digits{0x801439D8};          // by player

constexpr s32 map_border = 4;
constexpr u8 element_is_dot = 0x01;  // for the cartridge's drawing
constexpr u8 faint_dot = 64, flag_alpha = 128;
constexpr s32 flag_cell_milliseconds = 100;

namespace {

// How the track's extent along x or z lies on the map.
struct Axis {
    s32 lowest, span;    // in the world
    s32 extent, margin;  // in pixels

    Axis(s32 lowest, s32 span, s32 longest_span)
        : lowest(lowest),
          span(span),
          extent(span * (map_size - 2 * map_border) / longest_span),
          margin((map_size - extent - 2 * map_border) / 2 + map_border)
    {}
    s32 pixel(s32 place) const { return (place - lowest) * extent / span + margin; }
    f32 offset(f32 place) const { return (place - f32(lowest)) * f32(extent) / f32(span); }
};

// Unless the world is mirrored, x runs to the left.
struct Projection {
    Axis x, z;

    void put(HudElement& element, const Vec3& point, s32 left, s32 top) const
    {
        const f32 across = track_mirror_flag ? x.offset(point.x) : f32(x.extent - 1) - x.offset(point.x);
        element.x = truncate(across + f32(left + x.margin));
        element.y = truncate(z.offset(point.z) + f32(top + z.margin));
    }
};

}

// None without a map, or for a track without an area.
static std::optional<Projection> find_projection()
{
    const s32 across = track_bounds_max->x - track_bounds_min->x, along = track_bounds_max->z - track_bounds_min->z;
    if (across <= 0 || along <= 0 || map_size <= 0) return {};
    const s32 longest = std::max(across, along);
    return Projection{{track_bounds_min->x, across, longest}, {track_bounds_min->z, along, longest}};
}

static bool shows_map() { return view_count <= 4 && map_shown; }

static void paint_point(Ptr<u8> pixels, s32 middle_x, s32 middle_z)
{
    const s32 last = map_size - 1;
    for (s32 z = std::max(middle_z - 2, 0); z <= std::min(middle_z + 2, last); ++z)
        for (s32 x = std::max(middle_x - 2, 0); x <= std::min(middle_x + 2, last); ++x) {
            const s32 column = track_mirror_flag ? x : last - x, shift = column % 2 ? 0 : 4;
            Small<u8>& pair = pixels[(last - z) * (map_size / 2) + column / 2];
            const bool on_road =
                (std::abs(x - middle_x) < 2 && std::abs(z - middle_z) < 2) || (pair >> shift & 0xF) == map_road_colour;
            pair = (pair & ~(0xF << shift)) | (on_road ? map_road_colour : map_edge_colour) << shift;
        }
}

// How many points the branch has that a point belongs to, if it is closed.
static s32 closed_points(s32 number)
{
    const Ptr<RoutePoint> point = main_route_points + number;
    for (s32 i = 0; i < track_routes->branch_count; ++i) {
        const TrackBranch& branch = track_routes->branches[i];
        if (point >= branch.points && point < branch.points + branch.point_count)
            return branch.kind == TrackBranch::Closed ? s32(branch.point_count) : 0;
    }
    return 0;
}

static void paint_track(Ptr<u8> pixels)
{
    game_memset(pixels, 0, map_size * (map_size / 2));
    const std::optional<Projection> projection = find_projection();
    for (s32 i = 0; projection && i < track_routes->main_point_count;) {
        const s32 skipped = closed_points(i);
        const RoutePoint& point = track_routes->main_points[i];
        if (!skipped) paint_point(pixels, projection->x.pixel(point.x), projection->z.pixel(point.z));
        i += std::max(skipped, 1);
    }
}

GAME_ROUTINE(0x80109468, HudResult, draw_hud_track_map)(HudElement& element)
{
    const Ptr<u8> image = view_count == 4 ? Text(dravik::split_screen_map_hook(small_map.address)) : element.image_name;
    const bool is_painted = !(element.detail & map_is_unpainted) && element.image_name == image;
    if (set_hidden(element, !shows_map()) || is_painted) return HudResult::Keep;
    if (view_count == 4) create_sprite_element(element, image, 0);
    map_size = element.width;
    element.detail &= map_is_unpainted - 1;

    const HudPlace middle = place_in(map_places);
    element.x = middle.x - map_size / 2;
    element.y = middle.y - map_size / 2;
    register_2d_element(element);
    if (element.picture) paint_track(element.picture.as<TextureHeader>()->image.as<u8>());
    return HudResult::Keep;
}

static s32 car_at(s32 position)
{
    s32 car = 0;
    while (car < active_car_count - 1 && players[cars[car].index].race_position != position) ++car;
    return cars[car].index;
}

GAME_ROUTINE(0x80105B74, HudResult, draw_hud_map_slots)(HudElement&)
{
    for (u32 i = 0; i < time_digits.size(); ++i)
        split_time_digits(players[i].finished ? players[i].finish_time : race_clock, address_of(time_digits[i]), 'f');

    for (Small<s8>& slot : map_slot_table) slot = -1;
    s32 free = std::min<s32>(active_car_count, most_cars);
    for (s32 player = 0; player < player_car_count && free > 0; ++player) map_slot_table[--free] = player_inputs[player].car;
    for (s32 position = 0; position < active_car_count && free > 0; ++position)
        if (const s32 car = car_at(position); cars[car].driver == Driver::Computer) map_slot_table[--free] = car;
    track_map_slots_ready = 1;
    return HudResult::Keep;
}

GAME_ROUTINE(0x80109A60, HudResult, draw_hud_track_map_car)(HudElement& element)
{
    const s32 car = map_slot_table[element.detail & 0xF], size = element.height;
    const std::optional<Projection> projection = find_projection();
    if (set_hidden(element, !shows_map() || car < 0 || car >= car_count || !projection)) return HudResult::Keep;

    const HudPlace middle = place_in(map_places);
    projection->put(element, players[car].position, middle.x - (map_size + size) / 2, middle.y - (map_size + size) / 2);
    flat_elements[element.place].flags |= element_is_dot;

    const bool blinks = !car_is_in_play(car) && players[car].race_state <= RaceState::Races;
    element.alpha = blinks && blinks_off() ? faint_dot : 255;
    if (cars[car].driver == Driver::Player) set_sprite_frame(address_of(element), car, size, size);
    if (cars[car].driver == Driver::Computer) set_sprite_frame(address_of(element), computer_dot, size, size);
    register_2d_element(element);
    return HudResult::Keep;
}

// The flag has no owner, and counts its cell's time there.
static void wave(HudElement& flag)
{
    s32& milliseconds = flag.owner;
    if (open_menu_number == 0) milliseconds = truncate(f32(milliseconds) - clock_frame_seconds * 1000.0f);
    if (milliseconds > 0) return;
    milliseconds = flag_cell_milliseconds;
    flag.detail = (flag.detail + 1) % finish_flag_cells;
}

GAME_ROUTINE(0x80109F54, HudResult, draw_hud_track_map_finish)(HudElement& element)
{
    const bool has_finish = race_mode != RaceMode::Practice && race_mode < RaceMode::Tricks && !is_demo_race();
    const std::optional<Projection> projection = find_projection();
    if (set_hidden(element, !shows_map() || laps_left > 1 || !has_finish || !projection)) return HudResult::Keep;

    const HudPlace middle = place_in(map_places);
    const s32 size = element.width, to_corner = map_size / 2 + size / 2;
    const TrackSection& finish = track_sections->sections[track_sections->finish_section];
    projection->put(element, finish.position, middle.x - to_corner, middle.y - to_corner);
    element.alpha = flag_alpha;
    if (track_mirror_flag) element.mirrored = 1;
    wave(element);
    set_sprite_frame(address_of(element), element.detail, size, size);
    return HudResult::Keep;
}

}
