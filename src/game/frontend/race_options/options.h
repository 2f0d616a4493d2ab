// What can be chosen for the coming race, and which of it the mode offers.
#pragma once

#include "game/core/race_rules.h"
#include "game/frontend/screens.h"

namespace game::frontend::race_options {

// clang-format off
enum Option : s32 {
    Track, FastestGhosts, Laps,
    GoalOfTricks, TrickVariant, TrickScore, TrickMinutes, TrickWrecks,
    GoalOfBattle, BattlePoints, BattleMinutes, OwnFaults,
    Backwards, Direction, Fog, Wind, DriverLevel, ComputerCars, CatchUp, Damage, FinalWrecks,
    option_count,
};
// clang-format on

inline constexpr Global<s32[7][option_count]> offered_in_mode{0x803B77D4};
inline constexpr Global<u8[track_count]> enabled_tracks{0x803B8314};

// The options that are offered, and the cursor's place among them.
inline constexpr Global<s16[option_count]> listed{0x803BA8B0};
inline constexpr Global<s16> listed_count{0x803BA898}, cursor{0x803BA85A}, first_shown{0x803BA878};
inline constexpr Global<u8> cursor_can_change{0x803BA908};
constexpr s32 shown_rows = 4;

inline Option chosen_option() { return Option(s32(listed[cursor])); }

extern Routine<s32(s32 option)> race_option_available;
extern Routine<s32(s32 track)> track_selectable;

// Those on which the mode is driven.
struct TrackRange {
    s32 first, end;

    bool contains(s32 track) const { return track >= first && track < end; }
};
TrackRange tracks_of_mode();

bool track_needs_more_memory();  // than the console has
void list_options();
bool can_change(Option option);
void change(Option option, s32 step);

// From the first player's profile, which keeps them for each kind of track.
void read_settings();
void store_settings(s32 player);

}
