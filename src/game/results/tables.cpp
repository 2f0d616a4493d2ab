/*
 * Draws the tables shown after a race, as coloured boxes with text on them. The two functions at
 * the end choose a table by race_mode. Each table is a set of sizes in a Table and two callbacks,
 * one that gives the colour of a cell's box and one that writes its text, and draw_table calls
 * them cell by cell. The summaries find the car of a row through standings, while the details give
 * each player a column. Scores, times and laps are only read here.
 */
#include "game/results/tables.h"

#include "game/core/display_list.h"
#include "game/core/profiles.h"
#include "game/core/race_rules.h"
#include "game/core/series.h"
#include "game/race/standings.h"
#include "game/race/tricks/combos.h"
#include "game/scene/flat.h"
#include "game/text/font.h"
#include "game/text/text_bank.h"
#include "game/text/text_style.h"
#include "game/text/times.h"
#include "game/vehicle/progress.h"

namespace game {

using namespace table_texts;

constexpr s32 cell_width = 60;
constexpr s32 table_time_font = 3;
// Marks the names of cars without a player, and the times a player has wrecked himself.
constexpr s32 warning_colour = 4;
constexpr s32 place_text = 22, lap_text = 205, best_lap_text = 210;
constexpr s32 best_combo_text = 213, no_time_text = 215;

constexpr u32 heading_box = 0x000000C0;
constexpr u32 team_boxes[] = {0x000080C0, 0x800000C0, 0x808000C0, 0x008000C0};
// Each colour part is half that of team_boxes, while the last byte stays the same.
constexpr u32 darker_team_boxes[] = {0x000040C0, 0x400000C0, 0x404000C0, 0x004000C0};

namespace {

// The first row and the first column hold the headings.
struct Table {
    s32 rows, columns, top, row_height;
    // Left at its default it lies past the last row, so no row is moved down and no band is drawn.
    s32 first_lower_row = rows;  // a band of half a row sets the lower rows apart

    // Centres the table on x = 160. Four columns of 60 start at 40 and end at 280; five start at
    // 10 and end at 310.
    s32 left_of(s32 column) const { return 160 + cell_width * column - cell_width * columns / 2; }
    // Rows from first_lower_row on move down by half a row, which leaves the gap that draw_table
    // fills with the band. With rows of 16 they move by 8.
    s32 top_of(s32 row) const { return top + row_height * row + (row >= first_lower_row ? row_height / 2 : 0); }
};

// What the callbacks get to work with. They tell headings from values by row and column, and
// needn't know where the table stands, as the texts are centred on x and y.
struct Cell {
    s32 row, column;
    s32 x, y;  // its middle

    void write(Text text, s32 font = plain_font, s32 colour = normal_colour) const
    {
        select_font_locked(font);
        draw_text_in_color(x, y, colour, text);
    }
    void write_label(s32 text, s32 font = plain_font) const { write(text_bank_strings[text], font); }
    void write_number(Text format, s32 number, s32 colour = normal_colour) const
    {
        write(Formatted(format, number), plain_font, colour);
    }
    // The caller decides by the laps driven whether there is a time. If not, seconds is ignored
    // and a label in the plain font takes its place.
    void write_time(Text format, f32 seconds, bool was_driven) const
    {
        was_driven ? write(TimeText(format, seconds), table_time_font) : write_label(no_time_text);
    }
    // A number from player_count on is a car without a player, which gets the text in computer.
    // The detail tables can leave that out, because their columns and rows of names run over
    // players only.
    void write_name(s32 player, s32 team, Text computer = nullptr) const
    {
        if (player >= player_count) return write(computer, plain_font, warning_colour);
        select_font_locked(plain_font);
        // The mask keeps the index between 0 and 3, whatever the team.
        set_text_color(player_text_colours[team & 3]);
        draw_text_fitted(x, y, cell_width, PlayerName(player));
    }
};

}

extern Routine<void(s32 x, s32 width, s32 y, s32 height, const u32& colour)> draw_filled_box;
extern Routine<void()> draw_results_summary, draw_results_summary_mode4, draw_results_summary_mode6;
extern Routine<void()> draw_results_table_mode4, draw_results_table_mode6;

// Takes each start with its size, x and width before y and height, while gfx::fill wants two
// corners.
GAME_ROUTINE(0x80100D5C, void, draw_filled_box, t1, t2, t3, t4, a2)(s32 x, s32 width, s32 y, s32 height, const u32& colour)
{
    screen_list.add(gfx::sync, gfx::set_depth(nearest_flat_depth), gfx::set_colour(colour), gfx::set_combiner(gfx::Colour),
                    gfx::fill(x, y, x + width, y + height));
    // The commands above changed depth, colour and combiner directly, so whatever state was noted
    // before no longer holds.
    render_state = unknown_state;
}

static u32 box_of(s32 team, bool darker = false)
{
    // As unsigned, a negative team becomes a huge number, so it gets the colour of the headings
    // just like a team from 4 up.
    return u32(team) >= std::size(team_boxes) ? heading_box : darker ? darker_team_boxes[team] : team_boxes[team];
}

// Goes over the cells twice, first for all boxes and then for all texts. So the text setup is done
// once, between begin_texts and end_texts, and no box is drawn over a text.
static void draw_table(const Table& table, const auto& box_colour, const auto& write)
{
    const auto for_each_cell = [&](const auto& work) {
        for (s32 row = 0; row < table.rows; ++row)
            for (s32 column = row == 0; column < table.columns; ++column)
                work(Cell{row, column, table.left_of(column) + cell_width / 2, table.top_of(row) + table.row_height / 2});
    };
    for_each_cell([&](const Cell& cell) {
        const s32 left = table.left_of(cell.column), top = table.top_of(cell.row), band = table.row_height / 2;
        // The band is as wide as the table, so it is drawn just once, with the first cell of the
        // first lower row. It ends where that row starts.
        if (cell.row == table.first_lower_row && cell.column == 0)
            draw_filled_box(left, cell_width * table.columns, top - band, band, heading_box);
        // box_colour is asked only for cells outside the headings, so it may subtract 1 from row
        // and column without going below 0.
        draw_filled_box(left, cell_width, top, table.row_height, cell.row && cell.column ? box_colour(cell) : heading_box);
    });
    begin_texts(AlignH::Centre, AlignV::Middle);
    for_each_cell(write);
    end_texts();
}

// Ghosts have a place too, though they count as players no more.
static Table summary_table(s32 columns)
{
    return {1 + (race_mode == RaceMode::Ghost ? car_count : player_count), columns, 36, 14};
}

static Table centred_table(s32 rows, s32 first_lower_row)
{
    // The top rises by half a row for each row, which centres the rows on y = 110. Six rows run
    // from 62 to 158; a band then adds 8 below.
    return {rows, player_count + 1, 110 - 8 * rows, 16, first_lower_row};
}

// Row 1 is the first of the standings. Row 0 holds the headings and must not be passed.
static s32 car_in_row(const Cell& cell) { return standings[cell.row - 1]; }
static u32 box_of_row(const Cell& cell) { return box_of(car_in_row(cell)); }
static u32 box_of_column(const Cell& cell) { return box_of(cell.column - 1); }
// The scores are kept by car, so the player's car is looked up first.
static s32 battle_score(s32 player) { return players[player_inputs[player].car].score; }

GAME_ROUTINE(0x80100E58, void, draw_results_summary)()
{
    // Places mean nothing for a lone car, and in a series they wait until series_player has
    // finished. The flag counts as 0 or 1 in the number of columns, so the fourth is there only
    // when it is set.
    const bool has_places = car_count != 1 && (race_mode != RaceMode::Series || players[series_player].finished);
    draw_table(summary_table(3 + has_places), box_of_row, [](const Cell& cell) {
        if (cell.row == 0)
            return cell.write_label(cell.column == 1 ? time_text : cell.column == 2 ? best_lap_text : place_text);
        // A total time needs all laps of the race, a best lap just one. A car that stopped after
        // two of three laps shows its best lap but no total.
        const s32 car = car_in_row(cell);
        if (cell.column == 0) cell.write_name(car, car, race_computer);
        else if (cell.column == 1) cell.write_time(race_total, players[car].finish_time, result_laps[car] == race_laps);
        else if (cell.column == 2) cell.write_time(race_best_lap, best_lap_times[car], result_laps[car] > 0);
        else cell.write(grouped_text(place_names, players[cars[car].index].race_position));
    });
}

GAME_ROUTINE(0x80101D84, void, draw_results_summary_mode4)()
{
    draw_table(summary_table(3), box_of_row, [](const Cell& cell) {
        if (cell.row == 0) return cell.write_label(cell.column == 1 ? points_text : best_combo_text, small_font);
        const s32 car = car_in_row(cell);
        if (cell.column == 0) cell.write_name(car, car, tricks_computer);
        else if (cell.column == 1) cell.write_number(tricks_score, trick_scores[car].total);
        else cell.write_number(tricks_combo, trick_scores[car].best_combo);
    });
}

static s32 deaths_of(s32 player)
{
    s32 deaths = 0;
    // Goes down the player's column of the matrix, where each row belongs to the one who did the
    // wrecking. His own row is part of the sum, and a negative entry counts by its size.
    for (s32 other = 0; other < player_count; ++other) deaths += std::abs(score_matrix[other][player]);
    return deaths;
}

GAME_ROUTINE(0x80101904, void, draw_results_summary_mode6)()
{
    // Colours go by team here, so cars of one team share a colour wherever they stand in the list.
    const auto box_colour = [](const Cell& cell) { return box_of(car_teams[car_in_row(cell)]); };
    draw_table(summary_table(3), box_colour, [](const Cell& cell) {
        if (cell.row == 0) return cell.write_label(cell.column == 1 ? points_text : wrecks_text);
        const s32 car = car_in_row(cell);
        if (cell.column == 0) cell.write_name(car, car_teams[car], battle_computer);
        else cell.write_number(battle_number, cell.column == 1 ? battle_score(car) : deaths_of(car));
    });
}

constexpr s32 first_listed_row = 3;  // below the sum and the best one

static void draw_lap_times()
{
    // Bounds the number of rows: laps beyond most_laps are not listed, and a negative number gives
    // none.
    const s32 laps = std::clamp<s32>(race_laps, 0, most_laps);
    draw_table(centred_table(first_listed_row + laps, first_listed_row), box_of_column, [](const Cell& cell) {
        // Rows 1 and 2 give a negative lap, which marks the sum and the best one. Row 3 is lap 0,
        // written as 1.
        const s32 player = cell.column - 1, lap = cell.row - first_listed_row;
        if (cell.row == 0) return cell.write_name(player, player);
        if (cell.column == 0 && lap < 0) return cell.write_label(cell.row == 1 ? time_text : best_lap_text);
        if (cell.column == 0) return cell.write(Formatted(text_bank_strings[lap_text], lap + 1));

        // A lap has a time once more laps are driven than its index: after two laps, laps 0 and 1
        // show times and lap 2 the text for none.
        const s32 car = player_inputs[player].car, driven = result_laps[car];
        if (cell.row == 1) cell.write_time(laps_total, players[car].finish_time, driven == race_laps);
        else if (cell.row == 2) cell.write_time(laps_best, best_lap_times[player], driven > 0);
        else cell.write_time(laps_lap, lap_times[player][lap], driven > lap);
    });
}

GAME_ROUTINE(0x80102448, void, draw_results_table_mode4)()
{
    draw_table({first_listed_row + trick_kinds, player_count + 1, 19, 14, first_listed_row}, box_of_column,
               [](const Cell& cell) {
                   // A negative kind means the two rows above the band; from 0 on it is the index
                   // into trick_names and race_counts.
                   const s32 player = cell.column - 1, kind = cell.row - first_listed_row;
                   if (cell.row == 0) return cell.write_name(player, player);
                   if (cell.column == 0 && kind < 0)
                       return cell.write_label(cell.row == 1 ? points_text : best_combo_text, small_font);
                   if (cell.column == 0) return cell.write(grouped_text(trick_names, kind), small_font);

                   const TrickScore& score = trick_scores[player];
                   if (cell.row == 1) cell.write_number(counts_score, score.total);
                   else if (cell.row == 2) cell.write_number(counts_combo, score.best_combo);
                   else cell.write_number(counts_trick, score.race_counts[kind]);
               });
}

// Whom each player has wrecked, and how often.
GAME_ROUTINE(0x80102980, void, draw_results_table_mode6)()
{
    constexpr s32 first_victim_row = 2;
    const auto box_colour = [](const Cell& cell) {
        // Darkens the cells where a player meets himself. The row of scores gives a victim of -1,
        // which matches no column.
        return box_of(car_teams[cell.column - 1], cell.row - first_victim_row == cell.column - 1);
    };
    draw_table(centred_table(first_victim_row + player_count, first_victim_row), box_colour, [](const Cell& cell) {
        // The column is the one who wrecks, the row his victim. Row 1, above the band, holds the
        // score instead.
        const s32 player = cell.column - 1, victim = cell.row - first_victim_row;
        if (cell.row == 0) cell.write_name(player, car_teams[player]);
        else if (cell.column == 0) victim < 0 ? cell.write_label(points_text) : cell.write_name(victim, car_teams[victim]);
        else if (victim < 0) cell.write_number(kills_score, battle_score(player));
        else cell.write_number(kills_count, score_matrix[player][victim], victim == player ? warning_colour : normal_colour);
    });
}

void draw_race_summary()
{
    // Modes not named here fall through to the table of times, so a new mode would get that one
    // too.
    if (race_mode == RaceMode::Tricks) draw_results_summary_mode4();
    else if (race_mode == RaceMode::Battle) draw_results_summary_mode6();
    else if (race_mode != RaceMode::Practice) draw_results_summary();
}

void draw_race_details()
{
    if (race_mode == RaceMode::Tricks) draw_results_table_mode4();
    else if (race_mode == RaceMode::Battle) draw_results_table_mode6();
    else if (race_mode != RaceMode::Practice) draw_lap_times();
}

}
