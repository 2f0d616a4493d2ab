// Time and standing on the race screen: the clock, and for every view its lap and position.

#include "game/core/game_state.h"
#include "game/core/race_rules.h"
#include "game/core/settings.h"
#include "game/hooks.h"
#include "game/text/element_table.h"
#include "game/text/elements.h"
#include "game/text/font.h"
#include "game/text/text.h"
#include "game/text/text_bank.h"
#include "game/text/text_style.h"
#include "game/vehicle/car.h"
#include "game/vehicle/progress.h"

#include <algorithm>

namespace game {

namespace {

struct Point {
    s32 x, y;
};

struct Colour {
    Small<u8> red, green, blue, alpha;
};

struct ClockCells {
    s32 digit, mark;
};

}

// By the number of views, from 1.
constexpr Global<Point[4]> clock_places{0x80115C88};
constexpr Global<Point[4][4]> position_places{0x80115CA8};
constexpr Global<Point[4][4]> lap_places{0x80115DA8};
constexpr Global<Point[4][4]> image_places{0x801160C8};
constexpr Global<Colour[4]> position_colours{0x80116168};
constexpr Global<u8> box_alpha{0x80116187};

constexpr s32 lap_text = 206;

// Reached only by their addresses, from the tables that the race screen is made from.
extern Routine<UpdateElement> draw_hud_race_clock, draw_hud_race_clock_box, draw_hud_race_position, draw_hud_lap_counter,
    draw_hud_view_image;
extern Routine<void()> hud_routine_noop_1, hud_routine_noop_2, hud_routine_noop_3, hud_routine_noop_4, hud_routine_noop_5;

// Between these two, texts are drawn at once and not with the text layer.
static void begin_texts()
{
    set_text_depth(0.0f);
    text_align_h = AlignH::Centre;
    text_align_v = AlignV::Top;
}

static void end_texts()
{
    text_align_h = AlignH::Left;
    set_text_depth(-1.0f);
}

static void draw_character(s32 x, s32 y, char character)
{
    const Local<u8> text(2);
    text[0] = character;
    draw_text(x, y, text);
}

static bool clock_runs() { return !(state_flags & state_demo_race) && state_flags & state_race_runs && clock_shown; }

static ClockCells select_clock_font()
{
    select_font_locked(view_count == 1 ? 1 : 2);
    const s32 digit = get_char_width('8') + 1;
    const s32 fixed = set_font_fixed_width(0);
    const s32 mark = get_char_width(':') + 1;
    set_font_fixed_width(fixed);
    return {digit, mark};
}

GAME_ROUTINE(0x8010761C, HudResult, draw_hud_race_clock)(HudElement&)
{
    dravik::split_screen_state_hook();
    if (!clock_runs()) return HudResult::Keep;

    const u32 time = u32(std::max(truncate(race_clock * 1000.0f), 0));
    const auto digit = [=](u32 unit, u32 base) { return char('0' + time / unit % base); };
    const char clock[] = {digit(600000, 6), digit(60000, 10), ':', digit(10000, 6), digit(1000, 10), '.',
                          digit(100, 10),   digit(10, 10),    0};

    begin_texts();
    const ClockCells cells = select_clock_font();
    const Point place = clock_places[view_count - 1];
    s32 x = place.x - (5 * cells.digit + 2 * cells.mark) / 2;
    for (const char* character = clock; *character; ++character) {
        const bool is_mark = *character < '0' || *character > '9';
        if (!is_mark) {
            set_text_color(shadow_colour);  // the unlit parts of the digit
            draw_character(x, place.y, '8');
        }
        set_text_color(normal_colour);
        draw_character(x, place.y, *character);
        const bool beside_mark = is_mark || character[1] == ':' || character[1] == '.';
        x += beside_mark ? (cells.digit + cells.mark) / 2 : cells.digit;
    }
    end_texts();
    return HudResult::Keep;
}

// There is a box for one view and another for more; the one that is not wanted retires.
GAME_ROUTINE(0x801073D8, HudResult, draw_hud_race_clock_box)(HudElement& element)
{
    const bool unwanted = element.detail == (view_count < 2 ? 2 : 1);
    if (element.hidden != unwanted) {
        element.hidden = unwanted;
        register_2d_element(element);
    }
    if (unwanted) {
        element.update = nullptr;
        return HudResult::Keep;
    }

    if (clock_runs()) {
        const ClockCells cells = select_clock_font();
        const Point place = clock_places[view_count - 1];
        element.x = place.x - (7 * cells.digit + 2 * cells.mark) / 2;
        element.y = place.y - 1;
        element.depth = 100;
        element.alpha = box_alpha;
    } else {
        element.hidden = 1;
    }
    register_2d_element(element);
    return HudResult::Keep;
}

GAME_ROUTINE(0x80107AF4, HudResult, draw_hud_race_position)(HudElement&)
{
    if (state_flags & state_demo_race || car_count <= 1 || race_mode == RaceMode::Practice || !standing_shown)
        return HudResult::Keep;

    const bool alone = view_count == 1;
    const s32 fonts[] = {alone ? 8 : 5, alone ? 8 : 5, alone ? 5 : 6};
    begin_texts();
    select_font_locked(fonts[0]);
    const s32 width = get_char_width('8');

    for (s32 view = 0; view < view_count; ++view) {
        const PlayerRecord& player = players[view];
        if (!dravik::race_position_hook(car_is_in_play(view)) || player.finished == 1) continue;

        const Point place = position_places[view_count - 1][view];
        const Colour& colour = position_colours[view];
        const char standing[] = {char('1' + player.race_position), '/', char('0' + car_count)};
        for (s32 i = 0; i < 3; ++i) {
            const s32 x = place.x + (i - 1) * width;
            select_font_locked(fonts[i]);
            set_text_color(shadow_colour);
            draw_character(x + 1, place.y + 1, standing[i]);
            if (i == 0) set_text_rgba(colour.red, colour.green, colour.blue, 255);
            else set_text_color(normal_colour);
            draw_character(x, place.y, standing[i]);
        }
    }
    end_texts();
    return HudResult::Keep;
}

GAME_ROUTINE(0x80107EDC, HudResult, draw_hud_lap_counter)(HudElement&)
{
    const bool races = !(state_flags & state_demo_race) && state_flags & state_race_runs;
    if (!races || race_mode == RaceMode::Practice || race_mode == RaceMode::Obstacles || !standing_shown)
        return HudResult::Keep;

    begin_texts();
    select_font_locked(view_count == 1 ? 11 : 12);
    for (s32 view = 0; view < view_count; ++view) {
        const s32 laps = cars[view].laps_done;
        if (laps == race_laps || players[view].finished == 1) continue;

        const Point place = lap_places[view_count - 1][view];
        for (s32 colour : {shadow_colour, normal_colour}) {
            const s32 offset = colour == shadow_colour;
            set_text_color(colour);
            draw_text_formatted(place.x + offset, place.y + offset, text_bank_strings[lap_text], laps + 1, s32(race_laps));
        }
    }
    end_texts();
    return HudResult::Keep;
}

// As the game does: an image that was hidden once stays hidden for the rest of the race.
GAME_ROUTINE(0x80105DA8, HudResult, draw_hud_view_image)(HudElement& element)
{
    const s32 view = element.detail;
    if (wrecks_are_final && view < view_count && !players[cars[view].index].finished) {
        const Point place = image_places[view_count - 1][view];
        element.x = place.x - element.width / 2;
        element.y = place.y;
    } else if (element.hidden != 1) {
        element.hidden = 1;
    } else {
        return HudResult::Keep;
    }
    register_2d_element(element);
    return HudResult::Keep;
}

GAME_ROUTINE(0x80103D18, void, hud_routine_noop_1)() {}
GAME_ROUTINE(0x80103D20, void, hud_routine_noop_2)() {}
GAME_ROUTINE(0x801046FC, void, hud_routine_noop_3)() {}
GAME_ROUTINE(0x80105478, void, hud_routine_noop_4)() {}
GAME_ROUTINE(0x80107AEC, void, hud_routine_noop_5)() {}

}
