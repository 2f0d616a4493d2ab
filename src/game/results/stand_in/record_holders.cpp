// The game's lists of best times begin empty, so whoever drives first leads them. Those of the demonstration begin with its
// made-up drivers, whom one must beat to stand there.

#include "game/results/best_times.h"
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

// Players' times may have come before theirs, from a pak.
static void fill_list(s32 list)
{
    const s32 course = selected_course();
    for (s32 driver = 0; driver < ranked_places; ++driver) {
        const s32 owner = most_names + (course + list + driver) % ranked_places;
        if (std::ranges::count(record_tables[course][list], owner) == 0)
            insert_best_time(course, list, made_up_time(list, driver), owner);
    }
}

void meet_record_holders()
{
    if (selected_track >= circuits) return;
    for (s32 list = 0; list < ranked_lists; ++list) fill_list(list);
}

}
