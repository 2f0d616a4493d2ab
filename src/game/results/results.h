// The pages that follow a race: what it has opened, the code of a series, names for new records, its ghost, the best times.
#pragma once

#include "game/core/race_rules.h"
#include "game/text/panels.h"
#include "game/text/text.h"

namespace game {

enum class ResultsPage : s32 { None, Unlocks, Code, Names, Ghost, BestTimes };
inline constexpr Global<ResultsPage> results_page{0x80140B20};
inline constexpr Global<ElementDescriptor> results_element{0x801148A8};

extern Routine<void()> update_results;                     // once a frame while its state lasts
extern Routine<void(ResultsPage page)> show_results_page;  // none leads to the race's menu

// On the pages of unlocks and of names, each player has a panel in his view.
struct ResultsArea {
    Small<s16> x, y, width, height, centre_x, centre_y;
};
inline constexpr Global<ResultsArea[4][4]> results_areas{0x801148E8};  // by the number of views, from 1
inline const ResultsArea& results_area(s32 player) { return results_areas[view_count - 1][player]; }
inline constexpr Global<Ptr<TextPanel>[4]> results_panels{0x80149418};

inline constexpr Global<f32> results_music_fade{0x80124600};  // in seconds

}
