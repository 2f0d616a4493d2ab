// What the race screen is made of, in the order in which it is drawn, and the numbers and colours that its parts take.

#include "cartridge/elements.h"
#include "cartridge/hud/images.h"
#include "cartridge/lettering/fonts.h"
#include "game/hud/clocks.h"
#include "game/hud/drawing.h"
#include "game/hud/hints.h"
#include "game/hud/instruments.h"
#include "game/hud/map.h"
#include "game/hud/notices.h"
#include "game/hud/radar.h"
#include "game/hud/setup.h"
#include "game/hud/standing.h"
#include "game/scene/flat.h"
#include "game/vehicle/car.h"

namespace cartridge {

using namespace game;

constexpr s32 most_views = 4;
constexpr f32 radar_part_per_foot = 0.003f;  // which shows five lengths of a car ahead, and thirteen behind

namespace {

// Fills a table of descriptors from its start. Those that are left over stay empty boxes.
class Table {
    // The place of the next descriptor. Nothing here knows the table's length, so callers must not
    // add more than it holds.
    Ptr<ElementDescriptor> next;

public:
    template <class T> explicit Table(const Global<T>& variable) : next(room(variable)) {}

    ElementDescriptor& add(Text image, Ptr<UpdateElement> callback, s32 detail = 0)
    {
        // Hands out the current place and moves on. Describing sets the common fields afresh, so a
        // caller changes size, alpha or depth afterwards, through the reference.
        return describe(*std::exchange(next, next + 1), image, callback, detail);
    }

    void add_box(Ptr<UpdateElement> callback, s32 detail, s32 width, s32 height)
    {
        ElementDescriptor& box = add(box_element, callback, detail);
        box.width = width, box.height = height;
    }

    void add_picture(const char* name, s32 x, s32 y)
    {
        ElementDescriptor& picture = add(free_text(name), nullptr);
        picture.x = x, picture.y = y;
    }
};

}

// A digit has an empty column on either side, and the game adds another.
constexpr s32 speed_box_width(const Display& display) { return 4 * (display.width + 2) + 4; }
// Seven digits with three empty columns each, and two marks that take one column more than a bar.
// Digits 6 wide with a bar of 1 would need 7 * 9 + 2 * 2 = 67 pixels.
constexpr s32 clock_box_width(const Display& display) { return 7 * (display.width + 3) + 2 * (display.bar + 1); }

static void add_instruments(Table& table)
{
    const Text gauge = free_text(image::gauge), odometer = free_text(image::odometer);
    // A panel comes before the gauges and digits of its view, so that it lies beneath them. The
    // detail tells a callback which element it serves, packed by shifts: view 2 and drum 3 make
    // 0x23.
    table.add_box(update_hud_speed_panel, for_one_view << 4, speed_box_width(large_display), 33);
    for (s32 view = 0; view < most_views; ++view) {
        table.add_box(update_hud_speed_panel, for_more_views << 4 | view, speed_box_width(middle_display), 23);
        for (s32 half = 0; half < 2; ++half) table.add(gauge, update_hud_gauge, view << 4 | half);
        for (s32 drum = 0; drum < 4; ++drum) table.add(odometer, draw_hud_odometer_digit, view << 4 | drum);
    }
    table.add(drawn_by_itself, draw_hud_speed);
    table.add(drawn_by_itself, draw_hud_gear);
}

static void add_radar_and_map(Table& table)
{
    const Text radar = free_text(image::radar), blips = free_text(image::blips), dots = free_text(image::dots);
    for (s32 view = 0; view < most_views; ++view) {
        table.add(radar, draw_hud_radar, view);
        // Counts down, so that blip 0 comes last and is drawn over the others. The view lies 8
        // bits up: view 1 and car 3 make 0x103.
        for (s32 car = most_cars; car-- > 0;) table.add(blips, draw_hud_radar_blip, view << 8 | car);
    }
    // The alpha replaces the 255 that describing has set, so that the race shows through the map.
    table.add(large_map, draw_hud_track_map, map_is_unpainted).alpha = 200;
    table.add(free_text(image::flag), draw_hud_track_map_finish);
    for (s32 dot = 0; dot < most_cars; ++dot) table.add(dots, draw_hud_track_map_car, dot);
}

static void add_times_and_standing(Table& table)
{
    const Text warning = free_text(image::warning);
    table.add_box(draw_hud_race_clock_box, for_one_view, clock_box_width(middle_display), middle_display.height + 6);
    table.add_box(draw_hud_race_clock_box, for_more_views, clock_box_width(small_display), small_display.height + 6);
    for (s32 view = 0; view < most_views; ++view) {
        table.add(box_element, draw_hud_lap_time_box, view);
        table.add(warning, draw_hud_view_image, view);
    }
    // These come after the boxes, so that the texts lie on them.
    for (const auto* const draw :
         {&draw_hud_race_clock, &draw_hud_lap_time, &draw_hud_race_position, &draw_hud_lap_counter, &draw_hud_wrong_way})
        table.add(drawn_by_itself, *draw);
}

static void put_tables()
{
    // One table goes by reference through all three functions, and each goes on where the one
    // before stopped. A copy would start again at the same place and overwrite what is there.
    Table items(race_hud_descriptors);
    add_instruments(items);
    add_radar_and_map(items);
    add_times_and_standing(items);

    Table common(race_hud_common_descriptors);
    common.add(box_element, draw_hud_map_slots);
    common.add(drawn_by_itself, draw_hud_time_remaining);
    common.add(drawn_by_itself, draw_race_over_panels).depth = drawn_last;
    common.add(box_element, draw_hud_rumble_notice);
    common.add(box_element, draw_hud_rumble_notice_panels);  // it takes those behind it along when it goes

    Table(race_hud_demo_descriptor).add(drawn_by_itself, draw_hud_demo_hint);
    // The side board is 80 by 220 pixels, so from 240 it reaches to 320. The corner board, 160 by
    // 110, ends at 320 across and 220 down.
    Table(race_hud_split2_descriptor).add_picture(image::side_board, 240, 0);
    Table(race_hud_split3_descriptor).add_picture(image::corner_board, 160, 110);
}

static void put_colours()
{
    const auto set = [](Rgba& place, const Colour& colour) { *address_of(place).as<u32>() = colour.word(); };
    const auto positions = room(position_colours), lap_boxes = room(lap_box_colours);
    const auto notices = room(notice_colours), results = room(result_colours);
    for (s32 view = 0; view < most_views; ++view) {
        set(positions[view], player_colours[view]);
        set(lap_boxes[view], player_colours[view] * 0.2f);
        set(notices[view].inside, rgb(0x0A0A20, 0.5f));
        set(notices[view].frame, rgb(0xC8C8F0, 0.4f));
        set(results[view].inside, rgb(0x0A0A20, 0.8f));
        set(results[view].frame, player_colours[view]);
    }
    // Numbers of colours in the texts' palette, one for each view: the fonts make 5 blue, 4 red
    // and 11 green.
    put(player_text_colours, 5, 4, bright_colour, 11);
    put(box_alpha, 170);
    put(hud_box_colour, 0x0A0A20FF);
}

static void put_numbers()
{
    constexpr f32 mile = 5280, kilometres = 1.609f;
    // Speeds are in feet a second: 88 * 3600 / 5280 is 60 miles an hour.
    put(miles_an_hour_per_speed, 3600 / mile);
    put(kilometres_per_mile, kilometres);
    put(miles_per_kilometre, 0.6f);  // as the records have it
    put(hundred_miles, 100 * mile);
    put(ten_miles_for_hundreds, 10 * mile);
    put(ten_miles, 10 * mile);
    put(gauge_factors, 1, 1 / 7000.0f);

    // The same scale for both, so a mirrored radar reaches as far. A distance of 100 feet takes up
    // 0.3 of the radar.
    put(radar_scale, radar_part_per_foot);
    put(mirrored_radar_scale, radar_part_per_foot);
    put(lowest_right_bearing, -1.8f);
    put(highest_right_bearing, 1.8f);
    put(time_warning_second, first_time_warning);
}

static const Subject elements("race screen", [] {
    put_tables();
    put_colours();
    put_numbers();

    // The kinds and order of the places in these formats must fit what the game passes to them.
    // %02d and %03d fill up with zeros: 1, 5 and 30 read 1:05.030.
    for (const Text format : {trick_result_format, battle_result_format}) put_text(format.address, "%s\n%d %s");
    put_text(obstacles_passed_format.address, "%s\n%s %d:%02d.%03d");
    put_text(obstacles_failed_format.address, "%s\n%s");
    put_text(race_result_format.address, "%s\n%s\n%s");
    put_text(race_time_format.address, "%s %d:%02d.%03d");
});

}
