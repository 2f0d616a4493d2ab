// The game's lists of best times begin empty, so whoever drives first leads them. Those of the demonstration begin with its
// made-up drivers, whom one must beat to stand there.

#include "game/results/best_times.h"
#include "game/results/names.h"
#include "game/saves/records.h"
#include "game/vehicle/upwards.h"

#include <algorithm>

namespace game {

constexpr f32 lead = 0.045f;  // of each over the next, as a share of the first one's lap
constexpr s32 laps_of_race = 3;
constexpr f32 seconds_to_speed_up = 3.5f;

static f32 made_up_time(s32 list, s32 place)
{
    const f32 lap = made_up_times[selected_track + (track_variant ? track_count : 0)] * (1 + lead * f32(place));
    switch (list) {
    case best_laps: return lap;
    case best_average_laps: return lap + seconds_to_speed_up / laps_of_race;
    default: return lap * laps_of_race + seconds_to_speed_up;
    }
}

static void fill_list(s32 list)
{
    const std::span times(course_record_ram[selected_course()].times[list]);
    const std::span owners(record_tables[selected_course()][list]);
    for (s32 driver = 0; driver < ranked_places && times.back() == 0; ++driver) {
        const s32 name = store_name_in_table(made_up_drivers[(selected_course() + list + driver) % ranked_places]);
        if (std::ranges::count(owners, name) > 0) continue;
        const f32 time = made_up_time(list, driver);
        const auto place = std::ranges::find_if(times, [=](f32 other) { return other == 0 || other > time; }) - times.begin();
        std::shift_right(times.begin() + place, times.end(), 1);
        std::shift_right(owners.begin() + place, owners.end(), 1);
        times[u64(place)] = time, owners[u64(place)] = name;
    }
}

void meet_record_holders()
{
    if (selected_track >= circuits) return;
    for (s32 list = 0; list < ranked_lists; ++list) fill_list(list);
}

}
