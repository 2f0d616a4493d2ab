#include "game/hud/clocks.h"

#include "game/core/clock.h"
#include "game/core/game_state.h"
#include "game/core/settings.h"
#include "game/hooks.h"
#include "game/hud/drawing.h"
#include "game/sound/system.h"
#include "game/text/font.h"
#include "game/text/text_layer.h"
#include "game/text/times.h"
#include "game/vehicle/progress.h"

#include <cmath>
#include <string>

namespace game {

namespace {

// How far the middles of a time's characters are apart. Marks are narrower than digits.
struct Cells {
    s32 digit, mark;

    s32 width(s32 digits) const { return digits * digit + 2 * mark; }
    s32 step(const char* from) const { return is_mark(from[0]) || is_mark(from[1]) ? (digit + mark) / 2 : digit; }
    static bool is_mark(char character) { return character == ':' || character == '.'; }
};

}

constexpr Global<s32> time_remaining_seconds{0x80124F74};
constexpr s32 last_seconds = 5;  // each has its warning

constexpr f32 fading_seconds = 3.0f;
constexpr f32 lap_box_alpha = 192.0f, opaque = 255.0f, no_alpha = -1.0f;

static Cells select_clock_font()
{
    select_font_locked(view_count == 1 ? 1 : 2);
    const s32 digit = get_char_width('8') + 1;
    const s32 fixed = set_font_fixed_width(0);
    const s32 mark = get_char_width(':') + 1;
    set_font_fixed_width(fixed);
    return {digit, mark};
}

static char digit_of(s32 value) { return char('0' + value % 10); }

static std::string minutes_and_seconds(const TimeParts& time)
{
    return {digit_of(time.minutes / 10), digit_of(time.minutes), ':', digit_of(time.seconds / 10), digit_of(time.seconds)};
}

static std::string exact_time(const TimeParts& time)
{
    return minutes_and_seconds(time) + '.' + digit_of(time.thousandths / 100) + digit_of(time.thousandths / 10) +
           digit_of(time.thousandths);
}

static void draw_time(s32 x, s32 y, s32 colour, const std::string& time, const Cells& cells)
{
    for (const char* character = time.c_str(); *character; x += cells.step(character++)) {
        if (Cells::is_mark(*character)) {
            set_text_color(colour);
            draw_character(x, y, *character);
        } else {
            draw_lit(x, y, colour, *character);
        }
    }
}

static bool clock_runs() { return !is_demo_race() && state_flags & state_race_runs && clock_shown; }

GAME_ROUTINE(0x8010761C, HudResult, draw_hud_race_clock)(HudElement&)
{
    dravik::split_screen_state_hook();
    if (!clock_runs()) return HudResult::Keep;

    constexpr f32 hour = 3600;
    std::string time = exact_time(TimeParts(std::fmod(race_clock, hour)));
    time.pop_back();

    begin_texts();
    const Cells cells = select_clock_font();
    const HudPlace place = place_in(clock_places);
    draw_time(place.x - cells.width(5) / 2, place.y, normal_colour, time, cells);
    end_texts();
    return HudResult::Keep;
}

GAME_ROUTINE(0x801073D8, HudResult, draw_hud_race_clock_box)(HudElement& element)
{
    if (!suits_views(element, element.detail) || set_hidden(element, !clock_runs())) return HudResult::Keep;
    const HudPlace place = place_in(clock_places);
    element.x = place.x - select_clock_font().width(7) / 2;
    element.y = place.y - 1;
    element.depth = box_depth;
    element.alpha = box_alpha;
    register_2d_element(element);
    return HudResult::Keep;
}

static bool shows_lap_time(s32 view) { return lap_flash_timer[view] > 0.0f && !has_finished(view); }

GAME_ROUTINE(0x80108154, HudResult, draw_hud_lap_time_box)(HudElement& element)
{
    const s32 view = element.detail;
    if (view >= view_count) return retire(element);
    if (set_hidden(element, is_demo_race() || !clock_shown || !shows_lap_time(view))) return HudResult::Keep;

    const HudPlace place = place_in(lap_time_places, view);
    element.width = select_clock_font().width(7);
    element.height = get_line_height();
    element.x = place.x - element.width / 2;
    element.y = place.y;
    element.depth = box_depth;
    element.colour = address_of(lap_box_colours[view]);
    element.alpha = lap_box_colours[view].alpha =
        truncate(std::min(lap_flash_timer[view], fading_seconds) * lap_box_alpha / fading_seconds);
    register_2d_element(element);
    return HudResult::Keep;
}

GAME_ROUTINE(0x801084D4, HudResult, draw_hud_lap_time)(HudElement&)
{
    if (is_demo_race() || !clock_shown) return HudResult::Keep;
    begin_texts();
    const Cells cells = select_clock_font();
    for (s32 view = 0; view < view_count; ++view) {
        f32& seconds = lap_flash_timer[view];
        if (open_menu_number == 0) seconds -= clock_frame_seconds;
        if (!shows_lap_time(view)) {
            seconds = 0.0f;
            continue;
        }
        const HudPlace place = place_in(lap_time_places, view);
        if (seconds < fading_seconds) set_2d_alpha(f32(truncate(seconds * opaque / fading_seconds)));
        draw_time(place.x - cells.width(6) / 2, place.y, pulsing_colour, exact_time(TimeParts(lap_flash_time[view])), cells);
        set_2d_alpha(no_alpha);
    }
    end_texts();
    return HudResult::Keep;
}

static bool time_is_limited()
{
    switch (race_mode) {
    case RaceMode::Single:
    case RaceMode::Practice:
    case RaceMode::Series: return false;
    case RaceMode::Tricks: return trick_goal != TrickGoal::Score;
    case RaceMode::Battle: return battle_goal != BattleGoal::Points;
    default: return true;
    }
}

static void warn(s32 seconds)
{
    if (seconds > first_time_warning) time_warning_second = first_time_warning;
    if (seconds > time_warning_second) return;
    time_warning_second = time_warning_second > last_seconds ? last_seconds : time_warning_second - 1;
    if (race_sounds_enabled) start_sound(warning_sound, 0, 2, 0);
}

GAME_ROUTINE(0x800EEDB0, HudResult, draw_hud_time_remaining)(HudElement&)
{
    if (!(state_flags & state_race_runs) || !time_left_shown || !time_is_limited()) return HudResult::Keep;
    const s32 seconds = time_remaining_seconds = std::max(truncate(game_clock_remaining()), 0);
    warn(seconds);
    if (seconds <= last_seconds && blinks_off()) return HudResult::Keep;

    const bool in_place_of_map = race_mode == RaceMode::Tricks && view_count > 1;
    const HudPlace place = place_in(in_place_of_map ? map_places : time_left_places);
    begin_texts(AlignH::Centre, in_place_of_map ? AlignV::Middle : AlignV::Top);
    select_font_locked(view_count == 1 ? 9 : view_count < 4 ? 8 : 5);
    const Cells cells{get_char_width('8') + 1, get_char_width(':') + 1};
    const std::string time = minutes_and_seconds(TimeParts(f32(seconds)));
    s32 x = place.x - (3 * cells.digit + cells.mark) / 2;
    for (const char* character = time.c_str(); *character; x += cells.step(character++))
        if (character != time.c_str() || *character != '0') draw_shadowed(x, place.y, bright_colour, *character);
    end_texts();
    return HudResult::Keep;
}

}
