// The four series, and the characters of their codes.

#include "cartridge/data.h"
#include "game/saves/codes.h"
#include "game/saves/series_state.h"

namespace cartridge {

using namespace game;

static const Subject series("series", [] {
    put(series_points, 10, 6, 5, 3, 2, 0);  // nobody can have "1 Points"
    put(series_course_counts, 4, 5, 6, 6);
    put(series_fog_limits, 0, 6, 8, 9);
    put(series_wind_limits, 0, 0, 1, 2);
    put(series_first_stages, 0, 1, 2, 2);

    // The best rank comes first. Each driver is a little better on some courses than on others.
    const auto ratings = room(series_ratings);
    for (s32 rank = 0; rank < series_drivers; ++rank)
        for (s32 course = 0; course < 2 * series_courses; ++course)
            ratings[rank][course] = std::max(2 - (rank + course % 3) / 3, 0);

    put(code_alphabet, free_text("ABCDEFGHJKLMNPQRSTUVWXYZ23456789"));
    std::fill_n(&*room(code_values), code_values.size(), not_in_alphabet);
    put(code_values_missing, 1);
});

}
