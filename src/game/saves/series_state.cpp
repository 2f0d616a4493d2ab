#include "game/saves/series_state.h"

#include "game/core/clock.h"
#include "game/core/data/heap.h"
#include "game/core/settings.h"
#include "game/library/maths.h"
#include "game/library/memory.h"
#include "game/saves/codes.h"
#include "game/saves/profiles/profile_block.h"
#include "game/saves/records.h"

#include <algorithm>
#include <numeric>

namespace game {

namespace {

// The fields of a code, in their order.
enum Field { Kind, WrecksAreFinal, RacesRun, Seed, Stage, Points, field_count = Points + series_drivers };
using Fields = std::array<u32, field_count>;

}

constexpr Global<u32> series_seed{0x80154658};
constexpr Global<u8[series_courses]> course_uses{0x80154FD0};

// What a code has brought, by port.
const Live<u8[port_count]> restored_races{0x80155140};
const Live<u16[port_count][series_drivers]> restored_points{0x80155148};

constexpr s32 drawn_kind = 3;  // its races are drawn, each track in all four ways; the others go through the tracks in order
constexpr s32 ways_to_drive = 4, courses_in_small_memory = 5;
constexpr u32 driver_names = 55, place_bits = 3, last_stage = 5;

constexpr Fields field_bits{3, 1, 5, 20, 3, 9, 9, 9, 9, 9, 9};
constexpr u32 series_code_data_bits = std::accumulate(field_bits.begin(), field_bits.end(), 0u), series_code_checksum_bits = 14;

extern Routine<void()> update_series_result_record;

static ProfileReference series_profile() { return profile_of(player_inputs[series_player]); }
static s32 series_port() { return player_inputs[series_player].port % port_count; }
s32 ranked_drivers() { return player_count == 1 ? series_drivers : 4; }
static s32 rounds_of(s32 kind) { return kind == drawn_kind ? ways_to_drive : 2; }

static s32 courses_of(s32 kind)
{
    return std::clamp(s32(series_course_counts[kind]), 1, expansion_memory_flag ? series_courses : courses_in_small_memory);
}

s32 races_in_series(s32 kind) { return rounds_of(kind) * courses_of(kind); }

Ptr<SeriesRecord> current_series()
{
    const Ptr<ProfileRecords> records = records_of(series_profile());
    return records ? address_of(records->series) : nullptr;
}

// Codes are made again from a seed, so the order of all draws must never change.
static s32 draw(u32 range) { return s32(u32(random_next(series_seed)) % range); }

static s32 draw_other_than(s32 taken, s32 range)
{
    for (;;)
        if (const s32 drawn = draw(u32(range)); drawn != taken) return drawn;
}

static void draw_drivers()
{
    const std::span drivers(series_entries.begin() + std::clamp<s32>(player_count, 0, port_count), series_entries.end());
    const s32 count = s32(drivers.size());
    for (auto driver = drivers.begin(); driver != drivers.end(); ++driver) {
        const auto has_the_same = [&](const SeriesEntry& other) { return other.car_choice == driver->car_choice; };
        do driver->car_choice = draw(driver_names);
        while (std::any_of(drivers.begin(), driver, has_the_same));
    }

    u32 by_rank[series_drivers]{0, 1, 2, 3, 4, 5};
    for (s32 rank = 0; rank < count; ++rank) std::swap(by_rank[rank], by_rank[draw_other_than(rank, count)]);
    for (s32 rank = 0; rank < count; ++rank) std::ranges::copy(series_ratings[rank], drivers[by_rank[rank]].rating);

    for (s32 course = 0; course < 2 * series_courses; ++course) {
        const s32 other = draw_other_than(course, 2 * series_courses);
        for (SeriesEntry& driver : drivers) std::swap<s16>(driver.rating[course], driver.rating[other]);
    }
}

static void draw_race(s32 number, s32 courses)
{
    const auto way_of = [](const SeriesRace& race) { return race.variant + 2 * race.mirrored; };
    s32 track = draw(u32(courses));
    s32 way = draw(2);
    way += 2 * draw(2);

    const auto repeats = [&](s32 steps) { return number > 0 && track == series_races[number - 1].track && steps < courses; };
    for (s32 steps = 0; repeats(steps) || course_uses[track] >= ways_to_drive; ++steps) track = (track + 1) % courses;
    const auto is_the_same = [&](const SeriesRace& race) { return race.track == track && way_of(race) == way; };
    while (std::any_of(series_races.begin(), series_races.begin() + number, is_the_same)) way = (way + 1) % ways_to_drive;

    SeriesRace& race = series_races[number];
    race.track = track, race.variant = way % 2, race.mirrored = way / 2;
    course_uses[track] += 1;
}

static void draw_races(s32 kind)
{
    const s32 courses = courses_of(kind);
    std::ranges::fill(course_uses, 0);
    for (s32 number = 0; number <= series_race_number; ++number) {
        SeriesRace& race = series_races[number];
        if (kind == drawn_kind) draw_race(number, courses);
        else race.track = number % courses, race.variant = number >= courses, race.mirrored = 0;

        const s32 weather = draw(u16(series_fog_limits[kind]) + 1u);
        race.fog = (weather >= 4) + (weather >= 7) + (weather >= 9);
        race.wind = draw(u16(series_wind_limits[kind]) + 1u);
    }
}

static u8 place_in(const SeriesRecord& series, s32 driver, u32 race)
{
    u32 place = 0;
    for (u32 i = 0, bit = place_bits * race; i < place_bits; ++i, ++bit)
        place |= u32(series.places[driver][bit / 8] >> bit % 8 & 1) << i;
    return std::min(u8(place), no_series_place);
}

static void set_place(SeriesRecord& series, s32 driver, u32 race, u32 place)
{
    for (u32 i = 0, bit = place_bits * race; i < place_bits; ++i, ++bit) {
        Small<u8>& byte = series.places[driver][bit / 8];
        byte = (byte & ~(1u << bit % 8)) | (place >> i & 1) << bit % 8;
    }
}

// A console keeps no places of the last two drivers when two players race, so that both seem to have won.
static bool keeps_place(const SeriesRecord& series, s32 driver, u32 race)
{
    constexpr s32 last = series_drivers - 1;
    return driver < last - 1 || place_in(series, last - 1, race) != place_in(series, last, race);
}

static void count_points(const SeriesRecord& series)
{
    const s32 first_known = series.restored ? restored_races[series_port()] : 0;
    for (s32 driver = 0; driver < series_drivers; ++driver) {
        SeriesEntry& entry = series_entries[driver];
        const bool ranked = driver < ranked_drivers();
        entry.points = ranked && series.restored ? restored_points[series_port()][driver] : 0;
        for (s32 race = 0; race < series_length; ++race) {
            const bool known =
                ranked && race >= first_known && race < series.races_run && keeps_place(series, driver, u32(race));
            const u8 place = known ? place_in(series, driver, u32(race)) : no_series_place;
            entry.places[race] = place;
            entry.points_won[race] = place == no_series_place ? 0 : series_points[place];
            entry.points += entry.points_won[race];
        }
    }
}

static std::array<s32, series_drivers> drivers_by_points()
{
    std::array order{0, 1, 2, 3, 4, 5};
    std::ranges::stable_sort(order, std::greater(), [](s32 driver) { return u16(series_entries[driver].points); });
    return order;
}

// A pak may come from anybody.
static bool is_possible(const SeriesRecord& series)
{
    return u8(series.kind) < series_kinds && series.stage <= last_stage &&
           u8(series.races_run) <= rounds_of(series.kind) * s32(series_course_counts[series.kind]);
}

GAME_ROUTINE(0x800F34D8, void, rebuild_series)()
{
    const Ptr<SeriesRecord> series = current_series();
    if (!series) return;
    if (!is_possible(*series)) {
        game_memset(series, 0, sizeof *series);
        store_profile_entry76(series_profile());
    }
    series_seed = series->seed;
    series_length = races_in_series(series->kind);
    series_race_number = std::min<s32>(series->races_run, series_length - 1);
    draw_drivers();
    draw_races(series->kind);
    count_points(*series);
    for (s32 standing = 0; const s32 driver : drivers_by_points()) series_entries[driver].standing = standing++;
}

static void add_result(SeriesResultRecord& record, const SeriesRecord& series)
{
    const SeriesEntry& entry = series_entries[0];
    const bool on_podium = entry.standing < podium_places;
    record.completed += 1;
    if (on_podium) record.podiums[entry.standing] += 1;
    if (wrecks_are_final) record.deadly_series += 1, record.deadly_podiums += on_podium;
    record.points += entry.points;
    record.best_points = std::max<s32>(record.best_points, entry.points);
    // A code doesn't know how long the races before it took.
    if (!series.restored && (record.best_time == 0 || record.best_time > series.seconds)) record.best_time = series.seconds;
}

GAME_ROUTINE(0x800F43B8, void, update_series_result_record)()
{
    const Ptr<ProfileRecords> records = records_of(series_profile());
    if (!records) return;
    const SeriesRecord& series = records->series;
    add_result(records->series_results[series.kind], series);
    add_result(series_record_ram[series.kind], series);
    store_profile_entry28(series_profile(), series.kind);
}

// The better the players stand, the harder the computer's drivers try.
static bool earns_next_stage(s32 stage)
{
    const s32 standing = std::min(u8(series_entries[0].standing), u8(series_entries[player_count > 1].standing));
    const auto order = drivers_by_points();
    const s32 lead = series_entries[order[0]].points - series_entries[order[1]].points;
    if (stage <= 2) return stage + standing <= 3;
    return standing == 0 && ((stage == 3 && lead >= 6) || (stage == 4 && lead >= 20));
}

GAME_ROUTINE(0x800F45F8, void, record_series_race)(Ptr<u8> places, f32 seconds)
{
    const Ptr<SeriesRecord> series = current_series();
    if (!series) return;
    if (series_player) std::swap<u8>(places[0], places[1]);  // the first entry is that of the series player
    for (s32 driver = 0; driver < series_drivers; ++driver) set_place(*series, driver, u8(series_race_number), places[driver]);
    series->seconds += seconds;
    series->races_run += 1;
    rebuild_series();
    series_race_number -= 1;

    if (series->races_run >= series_length) update_series_result_record();
    if (series->kind == drawn_kind) series->stage += earns_next_stage(series->stage);
    store_profile_entry76(series_profile());
}

GAME_ROUTINE(0x800FDF88, void, reset_profile_record)(s32 kind)
{
    const Ptr<SeriesRecord> series = current_series();
    if (!series) return;
    game_memset(series, 0, sizeof *series);
    series->kind = kind;
    series->seed = std::bit_cast<u32>(f32(clock_timer_seconds)) % (1u << field_bits[Seed]);
    series->in_progress = 1;
    series->final_wrecks = setting(Setting::FinalWrecks) != 0;
    series->stage = series_first_stages[kind];
    store_profile_entry76(series_profile());
}

GAME_ROUTINE(0x800F42C8, void, make_series_code)(Text code)
{
    const Ptr<SeriesRecord> series = current_series();
    if (!series) return;
    rebuild_series();
    series_race_number -= 1;

    Fields fields{u8(series->kind), series->final_wrecks, u8(series->races_run), series->seed, series->stage};
    std::ranges::transform(series_entries, fields.begin() + Points, [](const SeriesEntry& entry) { return u16(entry.points); });
    begin_record_code(series_code_data_bits, series_code_checksum_bits);
    for (u32 i = 0; i < field_count; ++i) put_code_bits(fields[i], field_bits[i]);
    write_record_code(code);
}

// Whether an unfinished series can stand like this.
static bool is_possible(const Fields& fields)
{
    const s32 kind = s32(fields[Kind]);
    const u32 races = fields[RacesRun];
    if (kind >= series_kinds || races == 0 || s32(races) >= races_in_series(kind)) return false;
    const auto points = std::span(fields).subspan(Points);
    const auto sum = [](const auto& numbers) { return std::accumulate(numbers.begin(), numbers.end(), 0u); };
    const u32 kept = sum(points), won = races * sum(series_points);
    // Who has driven a race with a second player has no points of the last drivers from it.
    return kept <= won && fields[Stage] <= last_stage && std::ranges::max(points) <= races * series_points[0];
}

GAME_ROUTINE(0x800FE080, s32, decode_record_code)(Text code)
{
    const Ptr<SeriesRecord> series = current_series();
    begin_record_code(series_code_data_bits, series_code_checksum_bits);
    if (!series || !read_record_code(code)) return false;
    Fields fields{};
    for (u32 i = 0; i < field_count; ++i) get_code_bits(fields[i], field_bits[i]);
    if (!is_possible(fields)) return false;

    reset_profile_record(fields[Kind]);
    series->restored = 1;
    series->final_wrecks = fields[WrecksAreFinal];
    series->races_run = fields[RacesRun];
    series->seed = fields[Seed];
    series->stage = fields[Stage];
    store_profile_entry76(series_profile());
    restored_races[series_port()] = fields[RacesRun];
    std::copy(fields.begin() + Points, fields.end(), restored_points[series_port()]);
    rebuild_series();
    return true;
}

}
