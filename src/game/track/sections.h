// The gates that divide a track into sections: where each route passes them, how far apart they are, and the time allowed.
#pragma once

#include "game/track/routes.h"

namespace game {

struct TrackSection {
    static constexpr u16 finish = 1, start = 2, loop_entry = 4;
    static constexpr s32 most_branches = 15;

    Vec3 position, direction;
    s32 capture_radius_sq;
    Small<u16> flags;
    Small<s16> time_first, time_lap;  // seconds for this section, the first time and later
    Small<s16> main_point, list_point[lane_count], branch_point[most_branches];
    GAP(0x4A, 0x4C)
    f32 length_to_next;
};
static_assert(sizeof(TrackSection) == 80);

// The sections before the loop's entry are a lead-in, the others the lap.
struct TrackSectionTable {
    static constexpr s32 most_sections = 10;

    Small<s16> start_time;
    Small<s16> loop_entry_section, finish_section, start_section;
    Small<s16> section_count;
    GAP(0x0A, 0x0C)
    TrackSection sections[most_sections];

    TrackSection& loop_entry() { return sections[loop_entry_section]; }
    s32 next(s32 section) const { return section + 1 < section_count ? section + 1 : s32(loop_entry_section); }
};
static_assert(sizeof(TrackSectionTable) == 812);

inline constexpr Global<Ptr<TrackSectionTable>> track_section_file{0x80153F20};  // the routes follow its table
inline constexpr Global<TrackSectionTable> track_sections{0x80151CE8};
inline constexpr Global<f32> lead_in_distance{0x80152800}, lap_length{0x801543AC};

// The first takes the gates from `track_section_file`, the second adds the routes and all that follows from them.
extern Routine<void()> load_track_sections, build_track_sections;

extern Routine<s16(s16 section)> section_main_point_index;

}
