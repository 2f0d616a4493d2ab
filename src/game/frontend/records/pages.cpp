/*
 * Draws the page chosen for the current subject, with draw_page as the way in: it sets the plain
 * font and the colour that the pages start from, then calls the page's routine. Pages of numbers
 * read either the chosen profile's records or the sums of everybody through record_of, and lay
 * them out with Table. Pages of earned things first have begin_awards work out the award tables
 * for the profile, then list the open entries with Lines. A page sizes the shared box last,
 * because its height is known only when the rows are placed.
 */
#include "game/frontend/records/pages.h"

#include "game/core/settings.h"
#include "game/frontend/lines.h"
#include "game/frontend/race_options/options.h"
#include "game/saves/awards.h"
#include "game/saves/coins.h"
#include "game/saves/records.h"
#include "game/text/font.h"
#include "game/text/names.h"
#include "game/text/text_bank.h"
#include "game/text/text_style.h"
#include "game/text/times.h"

#include <algorithm>

namespace game::frontend::records {

constexpr Global<f32> formatted_seconds{0x803BA90C};

// The box begins one margin above the first line: 90 - 4 = 86.
constexpr s32 box_top = 86, first_line = 90, margin = 4;
constexpr s32 left_column = 80, right_column = 240, widest_box = 148;
constexpr s32 miles_row = 11, kilometres_row = 14;  // among the texts of a course
constexpr s32 coins_of_a_colour = 8;                // on each track

extern Routine<void()> draw_stats_page_track, draw_stats_page_counts, draw_stats_page_counters, draw_stats_page_best,
    draw_stats_page_entry, draw_stats_page_totals, draw_stats_page_tracks, draw_stats_page_cars, draw_stats_page_extras;
extern Routine<void(s32 list)> draw_stats_page_times;

// A time of 0 stands for no time and gets a text of its own. The result goes into the caller's
// buffer, and a real time is also left in formatted_seconds.
GAME_ROUTINE(0x803AC330, void, format_race_time, a0, f12)(Text text, f32 seconds)
{
    if (seconds == 0) {
        copy_text(text, no_time);
        return;
    }
    formatted_seconds = seconds;
    copy_text(text, TimeText(time_format, seconds));
}

namespace {

// Names end before its middle, and values begin behind it.
struct Table {
    s32 names, x, y = first_line;
    s32 row = 0;

    // The font applies to the value alone. The plain font is selected again before the line height
    // is read, so a row in the time font takes up as much height as the others.
    void add(Text name, Text value, s32 font = plain_font)
    {
        draw_text(right_align_text_x(name, x - margin), y, name);
        select_font_locked(font);
        draw_text(x + margin, y, value);
        select_font_locked(plain_font);
        y += get_line_height();
        row += 1;
    }
    // The row number picks the name, so rows must be added in the order of their texts, or row
    // must be set by hand to skip some.
    void add(Text value) { add(grouped_text(names, row), value); }

    // Formats are used up in step with the numbers, so there must be at least as many formats as
    // numbers.
    void add_numbers(std::span<const Text> formats, std::initializer_list<u32> numbers)
    {
        for (u32 i = 0; const u32 number : numbers) add(Formatted(formats[i++], number));
    }

    void add_time(f32 seconds)
    {
        const Formatted time;
        format_race_time(time, seconds);
        add(grouped_text(names, row), time, time_font);
    }

    void add_distance(Text format, u32 tenths_of_miles)
    {
        const bool metric = setting(Setting::Kilometres);
        // Multiplying before dividing keeps the fraction: 25 tenths of a mile give 250 / 6 = 41,
        // drawn as 4 and 1.
        const u32 tenths = metric ? tenths_of_miles * 10 / 6 : tenths_of_miles;
        // The name for kilometres comes from the course texts whichever table this is. The row
        // still moves on by one, so the names that follow are the same in both units.
        add(metric ? grouped_text(course_texts, kilometres_row) : grouped_text(names, row),
            Formatted(format, tenths / 10, tenths % 10));
    }
};

}

// Counts in lines of the font selected at the moment of the call.
static s32 below(s32 lines) { return first_line + lines * get_line_height(); }

static void frame(s32 half_width, s32 y)
{
    update_hud_element_group(box, screen_middle - half_width, box_top, screen_middle + half_width, y + margin);
}

// The low byte has a bit for each silver coin and the high byte one for each gold coin: 0x0307 is
// three silver and two gold.
static u32 silver(u16 coins) { return u32(count_set_bits(coins & 0xFF, 16)); }
static u32 gold(u16 coins) { return u32(count_set_bits(coins & 0xFF00, 16)); }

// The chosen profile's record, or else that of everybody.
template <class Record> static const Record& record_of(auto ProfileRecords::* own, Ptr<Record> sums, s32 number)
{
    // Without records of its own the source falls back on the sums, which are filled before
    // everybody's pages open. The result is a reference into the profile's records, not a copy, so
    // it must not be kept beyond the drawing.
    const Ptr<ProfileRecords> records = records_of(source);
    return (records ? address_of((*records).*own) : sums)[number];
}

// Courses driven backwards are stored behind all the forward ones: subject 6 is course 3, and
// subject 7 is course 3 + circuits.
static s32 number_of_course() { return subject / 2 + subject % 2 * circuits; }
static const CourseRecord& chosen_course()
{
    return record_of(&ProfileRecords::courses, address_of(course_record_ram), number_of_course());
}
static const TrickRecord& chosen_tricks()
{
    return record_of(&ProfileRecords::tricks, address_of(trick_record_ram), subject - FirstTricks);
}

GAME_ROUTINE(0x803AD0D4, void, draw_stats_page_track)()
{
    const CourseRecord& record = chosen_course();
    const std::span formats(course_formats);
    Table times{course_texts, 100};
    times.add_time(record.seconds);
    times.add_numbers(formats, {record.laps});
    // Average time of a lap. With no laps it passes 0, which avoids the division and shows the
    // text for no time.
    times.add_time(record.laps ? record.seconds / f32(record.laps) : 0);
    // Each of these tables takes over the row number where the last one stopped, so the names run
    // on from 3 to 6 and then from 7 to 9. The subspans move through the formats in the same way,
    // and below(4) leaves one line empty under the three times.
    Table places{course_texts, 110, below(4), times.row};
    places.add_numbers(formats.subspan(1), {record.races, record.podiums[0], record.podiums[1], record.podiums[2]});
    Table wrecks{course_texts, 270, below(4), places.row};
    wrecks.add_numbers(formats.subspan(5), {record.resets, record.deadly_races, record.deadly_races_survived});
    Table ways{course_texts, 260, first_line, miles_row};
    ways.add_distance(distance_format, record.distance);
    if (source) ways.add_numbers(formats.subspan(8), {silver(record.coins), gold(record.coins)});
    // The places have four rows and the wrecks three, so the places decide the height.
    frame(widest_box, places.y);
}

GAME_ROUTINE(0x803ACF5C, void, draw_stats_page_times, s4)(s32 list)
{
    // Read before the time font is selected, so the times keep the line distance of the plain
    // font.
    const s32 line = get_line_height();
    Lines lines{screen_middle, first_line};
    lines.add(grouped_text(list_names, list));
    select_font_locked(time_font);
    const Formatted time;
    for (const f32 seconds : chosen_course().times[list]) {
        format_race_time(time, seconds);
        draw_centred(screen_middle, lines.y, time);
        lines.y += line;
    }
    frame(60, lines.y);
}

GAME_ROUTINE(0x803ACD5C, void, draw_stats_page_counts)()
{
    const BattleRecord& record = record_of(&ProfileRecords::battles, address_of(battle_record_ram), subject - FirstBattle);
    Table table{battle_texts, 190};
    table.add_numbers(battle_formats, {record.battles, record.wins, record.kills});
    frame(80, table.y);
}

GAME_ROUTINE(0x803ACA94, void, draw_stats_page_counters)()
{
    constexpr s32 first_coin_row = 6;
    const TrickRecord& record = chosen_tricks();
    Table table{trick_texts, 190};
    table.add_numbers(trick_formats, {record.best_combo, record.best_score_per_minute, record.score, record.minutes});
    // The four numbers above used rows 0 to 3, but the names of the coins are texts 6 and 7. Only
    // the name jumps; y runs on without a gap.
    table.row = first_coin_row;
    if (source) table.add_numbers(std::span(trick_formats).last(2), {silver(record.coins), gold(record.coins)});
    frame(80, table.y);
}

static void draw_trick_kinds()
{
    constexpr s32 rows = 5;
    // Tricks 0 to 4 go into the left column and 5 to 9 into the right. An eleventh would index
    // past the two tables.
    Table columns[] = {{trick_names, 110}, {trick_names, 250}};
    for (s32 trick = 0; const u32 count : chosen_tricks().tricks) {
        columns[trick / rows].add(Formatted(trick_name_format, grouped_text(trick_names, trick)),
                                  Formatted(trick_count_format, count));
        ++trick;
    }
    frame(140, below(rows));
}

GAME_ROUTINE(0x803AC7F4, void, draw_stats_page_best)()
{
    const ObstacleRecord& record = record_of(&ProfileRecords::obstacles, address_of(obstacle_record_ram), 0);
    Table table{obstacle_texts, 190};
    table.add_time(record.best_time);
    table.add_time(record.seconds);
    table.add_numbers(obstacle_formats, {record.races, record.finishes});
    frame(120, table.y);
}

GAME_ROUTINE(0x803AC54C, void, draw_stats_page_entry)()
{
    const SeriesResultRecord& record = record_of(&ProfileRecords::series_results, address_of(series_record_ram), series_kind);
    Table table{series_texts, 180};
    table.add_numbers(series_formats, {record.completed, record.podiums[0], record.podiums[1], record.podiums[2],
                                       record.deadly_series, record.deadly_podiums, u16(record.best_points)});
    table.add_time(record.best_time);
    frame(110, table.y);
}

// Gold comes first, then silver, each with the number found and the number there is. Four records
// give 4 * 8 = 32 of a colour. The two formats must stand in that order.
static void add_coins(Table& table, std::span<const Text> formats, const auto& records)
{
    u32 found[2] = {};
    for (const auto& record : records) found[0] += gold(record.coins), found[1] += silver(record.coins);
    for (u32 i = 0; i < 2; ++i) table.add(Formatted(formats[i], found[i], u32(coins_of_a_colour * std::size(records))));
}

GAME_ROUTINE(0x803ABEC8, void, draw_stats_page_totals)()
{
    const Ptr<ProfileRecords> records = records_of(source);
    // The totals exist for a profile alone. Without one nothing is drawn and the box keeps its
    // size.
    if (!records) return;
    u32 distance = 0, score = 0, kills = 0;
    for (const CourseRecord& course : records->courses) distance += course.distance;
    for (const TrickRecord& tricks : records->tricks) score += tricks.score;
    for (const BattleRecord& battle : records->battles) kills += battle.kills;
    Table table{total_texts, 180};
    table.add_distance(setting(Setting::Kilometres) ? all_kilometres_format : all_miles_format, distance);
    table.add_numbers(score_formats, {score, u16(kills)});
    // The forward courses alone count towards the coins, while the distance above is summed over
    // both directions.
    add_coins(table, coin_formats, std::span(records->courses).first(circuits));
    add_coins(table, std::span(coin_formats).last(2), records->tricks);
    frame(widest_box, table.y);
}

// As the game does: the first player keeps what this profile has earned, until the players choose their own.
static bool begin_awards()
{
    if (!source) return false;
    // The award tables are worked out for the players, so the profile briefly becomes the save of
    // a single first player. Both values are put back straight after the update, while the tables
    // keep the profile's result in the entries of player 0, which the pages read.
    const s16 players = std::exchange<s16>(player_count, 1);
    const ProfileReference first = std::exchange(player_inputs[0].save_profile, source);
    update_award_tables();
    player_count = players;
    player_inputs[0].save_profile = first;
    // The pages of earned things rely on this font when they add their lines or measure them.
    select_font_locked(small_font);
    return true;
}

GAME_ROUTINE(0x803AB848, void, draw_stats_page_tracks)()
{
    constexpr s32 on_the_left[] = {4, 5, 10, 11, 12, 13}, on_the_right[] = {15, 16, 17, 18}, later_series[] = {1, 2, 3};
    if (!begin_awards()) return;
    const auto is_open = [](s32 track) { return race_options::enabled_tracks[track] && open_tracks[0][track]; };
    const auto series_is_open = [](s32 series) { return open_series[0][series] != 0; };
    const bool has_left = std::ranges::any_of(on_the_left, is_open);
    const bool has_right = std::ranges::any_of(on_the_right, is_open) || std::ranges::any_of(later_series, series_is_open);
    // Two filled columns stand at 80 and 240. If one is empty, both move to the middle, so the
    // other stands centred.
    const bool has_both = has_left && has_right;

    Lines left{has_both ? left_column : screen_middle, first_line}, right{has_both ? right_column : screen_middle, first_line};
    for (const s32 track : on_the_left)
        if (is_open(track)) left.add(track_names[track]);
    for (const s32 track : on_the_right)
        if (is_open(track)) right.add(track_names[track]);
    for (const s32 series : later_series)
        if (series_is_open(series))
            right.add(Formatted(earned_series_format, grouped_text(series_names, series), text_bank_strings[series_text]));
    // With nothing open the texts 57 to 60 are drawn as lines of one message; 61 already belongs
    // to the cars.
    for (s32 text = first_no_tracks_text; !has_left && !has_right && text < no_cars_text; ++text)
        left.add(text_bank_strings[text]);
    // With a widest line of 100, two columns give (100 + 160) / 2 + 8 = 138, and one centred
    // column gives 50 + 8 = 58.
    frame((std::max(left.width, right.width) + right.x - left.x) / 2 + 2 * margin, std::max(left.y, right.y));
}

GAME_ROUTINE(0x803AB5FC, void, draw_stats_page_cars)()
{
    constexpr u32 first_earned = 6;
    if (!begin_awards()) return;
    Lines lines{screen_middle, first_line};
    for (u32 car = first_earned; car < car_names.size(); ++car)
        if (open_cars[0][car]) lines.add(car_names[car]);
    // An unmoved y means that no car was added.
    if (lines.y == first_line) lines.add(text_bank_strings[no_cars_text]);
    lines.frame(box, box_top, 2 * margin);
}

// Returns whether there are any. Everybody has those before the first.
static bool add_parts(Lines& lines, s32 heading, std::span<const Small<s8>> open, u32 first, s32 names)
{
    select_font_locked(plain_font);
    lines.add(grouped_text(part_headings, heading));
    select_font_locked(small_font);
    // Taken below the heading, so that y differs from it only if a part was listed.
    const s32 top = lines.y;
    for (u32 part = first; part < open.size(); ++part)
        if (open[part]) lines.add(grouped_text(names, s32(part)));
    const bool has_any = lines.y != top;
    if (!has_any) lines.add(grouped_text(none_texts, 0));
    return has_any;
}

// With large letters the longest column would leave the screen.
static s32 squeeze_of_parts()
{
    // Reckons with a column of two headings and ten parts, whatever is really open. The small font
    // must be selected on entry, as begin_awards leaves it. Small lines of 11 and plain ones of 14
    // make 138, which is over 126, so (138 - 112 + 11) / 12 = 3 for each line, rounded up. Lines
    // of 10 in both fonts make 120 and need no squeeze.
    constexpr s32 headings = 2, others = 10, lines = headings + others, room_on_screen = 126, room_above_hints = 112;
    const s32 small_line = get_line_height();
    select_font_locked(plain_font);
    const s32 height = headings * get_line_height() + others * small_line;
    return height <= room_on_screen ? 0 : (height - room_above_hints + lines - 1) / lines;
}

GAME_ROUTINE(0x803AAF0C, void, draw_stats_page_extras)()
{
    if (!begin_awards()) return;
    const s32 squeeze = squeeze_of_parts();
    Lines left{left_column, first_line, squeeze}, right{right_column, first_line, squeeze};
    bool has_any = add_parts(left, 0, open_engines[0], 3, engine_names);
    left.skip();
    // The |= calls add_parts whatever was found before. A short-circuiting || would leave out the
    // groups after the first one with parts.
    has_any |= add_parts(left, 1, open_chassis[0], 3, chassis_names);
    has_any |= add_parts(right, 2, open_transmissions[0], 2, transmission_names);
    right.skip();
    has_any |= add_parts(right, 3, open_tyres[0], 1, tyre_names);
    if (!has_any) {
        right.x = screen_middle;
        right.skip();
        right.add(text_bank_strings[no_parts_text]);
    }
    frame(widest_box, std::max(left.y, right.y));
}

void draw_page(Page page)
{
    select_font_locked(plain_font);
    set_text_color(normal_colour);
    switch (page) {
    case CoursePage: return draw_stats_page_track();
    case BattlePage: return draw_stats_page_counts();
    case TricksPage: return draw_stats_page_counters();
    case TrickKindsPage: return draw_trick_kinds();
    case ObstaclesPage: return draw_stats_page_best();
    case SeriesPage: return draw_stats_page_entry();
    case TotalsPage: return draw_stats_page_totals();
    case TracksPage: return draw_stats_page_tracks();
    case CarsPage: return draw_stats_page_cars();
    case PartsPage: return draw_stats_page_extras();
    default:
        // As an unsigned number a page before FirstTimesPage becomes huge, so one comparison
        // checks both ends. A page outside the range draws nothing.
        if (u32(page - FirstTimesPage) < ranked_lists) draw_stats_page_times(page - FirstTimesPage);
    }
}

}
