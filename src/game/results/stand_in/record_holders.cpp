// The game's lists of best times are led by whoever drives. In the demonstration one must beat made-up drivers to stand there.

#include "game/results/best_times.h"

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

// Guests who beat none of the drivers enter no name, and would be taken for an empty place once they move up.
static void leave_out_nameless(ShownTimes& shown)
{
    for (s32 place = ranked_places - 1; place >= 0; --place) {
        if (shown.owners[place] != nobody || shown.setters[place] != nobody) continue;
        remove_at(shown.times, place, 0.0f);
        remove_at(shown.owners, place, nobody);
        remove_at(shown.setters, place, nobody);
    }
}

GAME_STAND_IN(0x800F1928, void, add_record_holders)(s32 list, ShownTimes& shown)
{
    leave_out_nameless(shown);
    for (s32 driver = 0; driver < ranked_places; ++driver) {
        const s32 place = insert_time(shown.times, made_up_time(list, driver));
        if (place == ranked_places) return;
        insert_at(shown.owners, place, most_names + (selected_course() + list + driver) % ranked_places);
        insert_at(shown.setters, place, nobody);
    }
}

}
