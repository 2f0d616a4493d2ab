#include "game/hud/instruments.h"

#include "game/core/settings.h"
#include "game/hud/drawing.h"
#include "game/text/font.h"
#include "game/text/text_bank.h"
#include "game/vehicle/player.h"

#include <cmath>

namespace game {

constexpr s32 miles_text = 202, kilometres_text = 203, gear_text = 204;
constexpr u8 barely_blended = 254;
constexpr f32 mile = 5280.0f, tenth_of_a_mile = 528.0f;

static s32 lower_half(const HudElement& element) { return element.detail & 0xF; }
static s32 upper_half(const HudElement& element) { return element.detail >> 4 & 0xF; }

static bool drives(s32 view) { return !has_finished(cars[view].index); }
static bool shifts_by_hand(s32 view) { return !cars[view].automatic && drives(view); }
static s32 last_digit(f32 value) { return truncate(value) % 10; }

// Returns how wide its digits are.
static s32 select_speed_font()
{
    select_font_locked(view_count == 1 ? 4 : 1);
    return get_char_width('8');
}

static void draw_speed(s32 view)
{
    f32 speed = f32(players[view].speed >> 2) * miles_an_hour_per_speed;
    if (speed_in_kilometres) speed *= kilometres_per_mile;
    speed = std::abs(speed);

    const HudPlace place = place_in(speed_places, view);
    const s32 step = select_speed_font() + 1;
    s32 x = place.x - step;
    for (const f32 unit : {100.0f, 10.0f, 1.0f}) {
        draw_lit(x, place.y, bright_colour, char('0' + last_digit(speed / unit)));
        x += step;
    }

    const s32 below = place.y + get_font_line_advance() - 4;
    select_font_locked(small_font);
    draw_shadowed(place.x, below, normal_colour, text_bank_strings[speed_in_kilometres ? kilometres_text : miles_text]);
}

GAME_ROUTINE(0x800EF8F4, HudResult, draw_hud_speed)(HudElement&)
{
    if (!speed_shown) return HudResult::Keep;
    begin_texts();
    for (s32 view = 0; view < view_count; ++view)
        if (drives(view)) draw_speed(view);
    end_texts();
    return HudResult::Keep;
}

GAME_ROUTINE(0x800EFEA8, HudResult, update_hud_speed_panel)(HudElement& element)
{
    const s32 view = lower_half(element);
    if (view >= view_count) return retire(element);
    if (!suits_views(element, upper_half(element)) || set_hidden(element, !speed_shown || !drives(view)))
        return HudResult::Keep;

    const HudPlace place = place_in(speed_places, view);
    element.x = place.x - 2 * select_speed_font() - 2;
    element.y = place.y + (view_count == 1);
    element.depth = box_depth;
    element.alpha = box_alpha;
    register_2d_element(element);
    return HudResult::Keep;
}

GAME_ROUTINE(0x800EF288, HudResult, draw_hud_gear)(HudElement&)
{
    set_text_depth(0.0f);
    select_font_locked(view_count == 1 ? large_font : view_count == 2 ? plain_font : small_font);
    for (s32 view = 0; view < view_count; ++view) {
        if (!gear_shown || !shifts_by_hand(view)) continue;
        const HudPlace place = place_in(gear_places, view);
        const Text label = text_bank_strings[gear_text];
        const s32 gear = cars[view].wanted_gear;
        draw_shadowed(right_align_text_x(label, place.x - 4), place.y, normal_colour, label);
        draw_shadowed(place.x + 4, place.y, bright_colour,
                      gear == reverse_gear   ? 'R'
                      : gear == neutral_gear ? 'N'
                                             : char('0' + gear));
    }
    set_text_depth(-1.0f);
    return HudResult::Keep;
}

// The upper half of its image is the frame, the lower half what fills it.
GAME_ROUTINE(0x800EF62C, HudResult, update_hud_gauge)(HudElement& element)
{
    const s32 view = upper_half(element);
    if (view >= view_count && view >= player_count) return retire(element);
    if (set_hidden(element, view >= view_count || !gauge_shown || !shifts_by_hand(view))) return HudResult::Keep;

    if (view_count > 1) create_sprite_element(element, view_count == 2 ? gauge_for_two_views : gauge_for_more_views, 0);
    const HudPlace place = place_in(gauge_places, view);
    element.x = place.x - element.width / 2;
    element.y = place.y;
    if (lower_half(element) == 0) {
        element.bottom = element.height / 2 - 1;
    } else if (lower_half(element) == 1) {
        const f32 part = std::min(std::abs(f32(cars[view].shown_engine_speed) * gauge_factors[0] * gauge_factors[1]), 1.0f);
        element.top = element.height / 2;
        element.bottom = element.height - 1;
        element.right = truncate(part * f32(element.width - 1));
    }
    element.alpha = barely_blended;
    register_2d_element(element);
    return HudResult::Keep;
}

// The row of its image that a drum shows first. It turns along while all the drums to its right leave their 9.
static s32 drum_row(s32 drum, f32 distance, s32 cell)
{
    const f32 in_tenths = distance / tenth_of_a_mile, turn = in_tenths - f32(truncate(in_tenths));
    const s32 tenths = last_digit(in_tenths), units = last_digit(distance / mile);
    if (drum == 3) return truncate((f32(tenths) + turn) * f32(cell));

    const s32 digits[] = {last_digit(distance / hundred_miles), last_digit(distance / ten_miles), units};
    const bool turns =
        tenths == 9 && (drum > 1 || units == 9) && (drum > 0 || last_digit(distance / ten_miles_for_hundreds) == 9);
    const s32 row = cell * digits[drum];
    return turns ? truncate(f32(cell) * turn + f32(row)) : row;
}

// Its image has two columns of square digits; the right one is for the tenths.
GAME_ROUTINE(0x80106D94, HudResult, draw_hud_odometer_digit)(HudElement& element)
{
    const s32 drum = lower_half(element), view = upper_half(element);
    if (view >= view_count || race_mode == RaceMode::Obstacles) return retire(element);
    if (set_hidden(element, !odometer_shown || players[cars[view].index].finished)) return HudResult::Keep;

    const s32 cell = element.width / 2;
    if (drum < 4) {
        f32 distance = players[view].trip_distance;
        if (setting(Setting::Kilometres)) distance /= miles_per_kilometre;
        const HudPlace place = place_in(odometer_places, view);
        element.x = place.x + (drum - 2) * cell;
        element.y = place.y;
        element.left = drum == 3 ? cell : 0;
        element.top = drum_row(drum, distance, cell);
    }
    element.bottom = element.top + cell - 1;
    element.right = element.left + cell - 1;
    register_2d_element(element);
    return HudResult::Keep;
}

}
