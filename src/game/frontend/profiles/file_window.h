// The column of a screen in which some rows are a window onto the profiles of a pak.
#pragma once

#include "game/core/profiles.h"

#include <functional>

namespace game::frontend::profiles {

constexpr s32 first_file_row = 3, last_file_row = 10;
constexpr bool is_file_row(s32 row) { return row >= first_file_row && row <= last_file_row; }

// The cursor takes along the profile on which it stands.
struct FileWindow {
    using CanRest = const std::function<bool(s32 row)>&;

    s32 port, files;  // how many are there
    s32 row;
    ProfileReference& file;

    // At the window's ends the files move instead of the cursor, as long as there are more.
    void move(s32 direction, s32 row_count, CanRest can_rest);

    // To the next row on which the cursor can rest. Where there is none, it comes round.
    void search(s32 direction, s32 row_count, CanRest can_rest);
};

ProfileReference first_profile();

// The nearest profile on a port after one (direction 1) or before it (-1). Without one the search starts at the list's end.
ProfileReference neighbour_on_port(ProfileReference profile, s32 direction, s32 port);

bool is_open(ProfileReference profile);

}
