/*
 * Writes the words on the plates of the series' menu and fills the panel below them.
 * draw_series_screen_panel is the way in: it draws the rows, then lets draw_box pick one content
 * by the flags of the screen and the row of the cursor. The sentences about races, places and
 * points are first pieced together in buffers by the format routines, which measuring and drawing
 * share. The standings are read from series_entries and the count of races from record, so both
 * must be up to date.
 */
#include "game/frontend/series/labels.h"

#include "game/core/data/heap.h"
#include "game/frontend/lines.h"
#include "game/frontend/profiles/labels.h"
#include "game/frontend/series/code_entry.h"
#include "game/results/best_times.h"
#include "game/saves/series_state.h"
#include "game/text/composed.h"
#include "game/text/font.h"
#include "game/text/text_bank.h"
#include "game/text/text_layer.h"
#include "game/text/text_style.h"

#include <algorithm>

namespace game::frontend::series {

// Nothing here draws by them.
constexpr Global<s16> panel_width{0x803B9A86}, panel_height{0x803B9A88}, panel_top{0x803B9A8A}, panel_margin{0x803B9A8C};

// Buffers handed to the format routines must have this room, since the copies are bounded by it
// and not by the size of the caller's buffer.
constexpr u32 line_room = 256;
constexpr s32 box_top = 125, margin = 4, place_font = 5, player_colour = 17;
constexpr f32 words_x = -35;

extern Routine<void(Text line, s32 driver)> format_points_line, format_place_line;
extern Routine<void(Text line)> format_races_left_line, format_races_run_line;
extern Routine<void()> draw_series_standings;

static Text text(s32 number) { return text_bank_strings[number]; }

// The number stands between the words before it and the noun. The singular is taken for exactly 1,
// so 0 races get the plural just as 2 do.
static void tell_races(Text line, s32 before, Text format, s32 races, s32 behind)
{
    copy_within(line_room, line,
                Joined{text(before), Formatted(format, races), text(races == 1 ? one_race_text : races_text), text(behind)});
}

static void tell_place(Text line, s32 before, s32 driver, Text gap)
{
    copy_within(line_room, line,
                Joined{text(before), grouped_text(place_names, series_entries[driver].standing), gap, text(place_text)});
}

GAME_ROUTINE(0x8039B908, void, format_points_line, s0, s1)(Text line, s32 driver)
{
    copy_within(line_room, line,
                Joined{text(before_points), Formatted(points_format, s32(series_entries[driver].points)), text(points_text)});
}

GAME_ROUTINE(0x8039B988, void, format_place_line, s0, s2)(Text line, s32 driver)
{
    tell_place(line, before_place, driver, behind_place);
}

GAME_ROUTINE(0x8039BA28, void, format_races_left_line, s0)(Text line)
{
    tell_races(line, before_races_left, races_left_format, series_length - record->races_run, behind_races_left);
}

GAME_ROUTINE(0x8039BAE0, void, format_races_run_line, s0)(Text line)
{
    tell_races(line, before_races_run, races_run_format, record->races_run, behind_races_run);
}

static s32 width_of(Text line) { return measure_text_width(line, whole_text); }

// Takes the widest of name, place and points. The font has to be selected beforehand, as the
// measured width depends on it.
static s32 width_of_player(s32 player)
{
    const Local<u8> place(line_room), points(line_room);
    format_place_line(place, player);
    format_points_line(points, player);
    return std::max({width_of(PlayerName(player)), width_of(place), width_of(points)});
}

// Reads has_standings, can_continue and the entries, so rebuild_series and update_series_items
// have to run first. Without standings the width is just the 20 added at the end, and the height
// is 0.
GAME_ROUTINE(0x8039BB80, void, measure_series_panel)()
{
    constexpr s32 screen_height = 220;
    s32 width = 0, height = 0;
    if (has_standings) {
        select_font_locked(plain_font);
        const Local<u8> run(line_room), left(line_room);
        format_races_run_line(run);
        format_races_left_line(left);
        width =
            can_continue ? std::max({width_of(text(running_text)), width_of(run), width_of(left)}) : width_of(text(over_text));
        // With a font 10 high, a series that can go on gives 35 + 10 + 30 = 75, and one that
        // cannot gives 55.
        height = (can_continue ? 35 : 15) + get_font_height() + 30;
        const s32 own = width_of_player(series_player);
        // series_player ^ 1 is the other of players 0 and 1. With more than one player the wider
        // of these two counts, and the width of the words about races is dropped.
        width = player_count == 1 ? std::max(width, own) : std::max(own, width_of_player(series_player ^ 1)) + screen_middle;
    }
    panel_width = width + 20;
    panel_height = height;
    // Centres the panel in what the margin leaves of the height: a margin of 20 and a panel of 100
    // give 20 + (220 - 20 - 100) / 2 = 70.
    panel_top = panel_margin + (screen_height - panel_margin - height) / 2;
}

// The first three places stand on the left.
GAME_ROUTINE(0x803A5658, void, draw_series_standings)()
{
    constexpr s32 rows = 3, row_height = 24, name_width = 120;
    // shown_race runs from 0 to races_run, and the value past the last race run stands for the
    // totals.
    const bool totals = shown_race == record->races_run;
    // Entry 0 answers for the whole race: if it has no place there, the message replaces the list.
    if (!totals && series_entries[0].places[shown_race] == no_series_place) {
        select_font_locked(large_font);
        return draw_centred(screen_middle, 165, text(no_places_text));
    }
    for (s32 driver = 0; driver < ranked_drivers(); ++driver) {
        const SeriesEntry& entry = series_entries[driver];
        const s32 place = totals ? entry.standing : entry.places[shown_race];
        if (place >= no_series_place) continue;
        // Places count from zero. Place 4 goes to the right column at y 130 + 24 * (4 % 3) = 154
        // and is written as 5.
        const s32 x = place < rows ? 16 : screen_middle, y = 130 + row_height * (place % rows);
        set_text_color(driver < player_count ? player_colour : normal_colour);
        select_font_locked(place_font);
        draw_centred(x + 6, y, Formatted(place_format, place + 1));
        select_font_locked(plain_font);
        if (driver < player_count) draw_text_fitted(x + 15, y + 1, name_width, PlayerName(driver));
        else draw_text_fitted(x + 15, y + 1, name_width, made_up_drivers[entry.car_choice]);
        const s32 points = totals ? s32(entry.points) : entry.points_won[shown_race];
        draw_text(x + 15, y + 10, Joined{Formatted(score_format, points), text(points_text)});
    }
}

static void draw_rows()
{
    for (s32 row = 0; row < row_count; ++row) {
        if (!begin_words(items[row], label_bounds)) continue;
        const auto draw_on = [](s32 item, Text words) {
            const auto [x, y] = label_place(items[item].transform.position, 0, words_x * layout->scale);
            draw_text(x, y, words);
        };
        draw_on(row, grouped_text(row_texts, row));
        // The plates beside the rows are numbered past row_count, so the loop does not reach them.
        // They are written together with their row, and left out when it is.
        if (row == NewSeries) draw_on(KindPlate, grouped_text(series_names, new_kind));
        if (row != Standings) continue;
        if (shown_race == record->races_run) draw_on(RacePlate, text(totals_text));
        else draw_on(RacePlate, Formatted(race_format, text(race_text), shown_race + 1));
    }
    set_2d_alpha(-1);
}

static void draw_new_series()
{
    Lines lines{screen_middle, box_top + margin};
    lines.add(Formatted(new_series_format, grouped_text(series_names, new_kind), text(series_text)));
    lines.add(Formatted(length_format, races_in_series(new_kind), text(races_text)));
    lines.frame(box, box_top, margin);
}

static void draw_progress()
{
    const s32 top = shows_trophy ? 149 : box_top;
    Lines lines{screen_middle, top + margin};
    // One buffer serves for the lines in turn, so each has to be added before the next is
    // formatted over it.
    const Local<u8> line(line_room);
    const Text name = grouped_text(series_names, record->kind);
    if (can_continue) {
        lines.add(Formatted(running_format, name, text(running_text)));
        format_races_run_line(line);
        lines.add(line);
        format_races_left_line(line);
        lines.add(line);
    } else {
        lines.add(Formatted(shows_trophy ? trophy_format : over_format, name, text(over_text)));
    }
    lines.skip();
    if (shows_trophy) tell_place(line, before_final_place, 0, behind_final_place);
    else format_place_line(line, 0);
    lines.add(line);
    format_points_line(line, 0);
    lines.add(line);
    lines.frame(box, top, margin);
}

static void draw_question()
{
    constexpr s32 top = 59;
    const s32 line = get_line_height(), answers_y = top + 5 * line;
    set_text_alignment(AlignH::Centre, AlignV::Top);
    draw_text_wrapped(screen_middle, top, 140, 78, -1, 0, text(question_text));
    set_text_alignment(AlignH::Left, AlignV::Top);
    draw_answers(screen_middle, 15, answers_y, answer_is_yes);
    update_hud_element_group(box, 60, top - margin, 260, std::max(130, answers_y + line + margin));
}

// The order of the tests decides what is seen. NewSeries comes before has_standings, because a new
// series can be described while none is in progress. Each branch frames or hides the box itself,
// so a new branch must do so too, or the frame of the former content remains.
static void draw_box()
{
    if (entering_code) return draw_code_entry();
    if (asking) return draw_question();
    if (shows_trophy) return draw_progress();
    if (cursor == NewSeries) return draw_new_series();
    if (!has_standings) return hide_panel(box);
    if (cursor != Standings) return draw_progress();
    draw_series_standings();
    update_hud_element_group(box, 12, box_top, 308, 205);
}

GAME_ROUTINE(0x803A5948, HudResult, draw_series_screen_panel)(HudElement&)
{
    // Until the scene is built nothing is drawn, but the element is kept so that it can draw
    // later.
    if (state->is_built != 1) return HudResult::Keep;
    set_text_depth(0);
    draw_title(scene[TitlePlate], text(series_text));
    select_font_locked(plain_font);
    draw_rows();
    set_text_alignment(AlignH::Left, AlignV::Top);
    set_text_color(normal_colour);
    draw_box();
    end_labels();
    return HudResult::Keep;
}

}
