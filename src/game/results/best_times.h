// The five best times of the course that was driven. Where there are fewer, made-up drivers fill the list.
#pragma once

#include "game/core/race_rules.h"
#include "game/saves/records.h"
#include "game/text/text.h"

namespace game {

inline constexpr Global<s8> shown_list{0x801148D0};

inline constexpr Global<Text[55]> made_up_drivers{0x801147C8};
inline constexpr Global<f32[track_count + circuits]> made_up_times{0x8002E870};  // by track, then the circuits backwards
inline constexpr Global<f32> made_up_seed_factor{0x801245B4};
constexpr Text made_up_time_format{0x8012060C}, driven_time_format{0x8012061C}, rank_format{0x80120674};

// A list of the course as it is shown after a race. Owners with numbers behind those of names are made-up drivers.
struct ShownTimes {
    f32 times[ranked_places];
    s32 owners[ranked_places], setters[ranked_places];
};
ShownTimes shown_times(s32 list);

// Adds the drivers whom one must beat in the demonstration. The cartridge has an empty routine there.
extern Routine<void(s32 list, ShownTimes& shown)> add_record_holders;

extern Routine<void()> build_standings_page;  // of the shown list

void open_best_times(s32 list);  // or turns to that list
void draw_best_times();
void close_best_times();

}
