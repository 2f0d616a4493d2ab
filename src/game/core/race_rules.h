// What is driven, by how many, and under which rules. setup_players makes the rules from the settings.
#pragma once

#include "guest/routine.h"

namespace game {

enum class RaceMode : s32 { Single, Practice, Ghost, Series, Tricks, Obstacles, Battle };
inline constexpr Global<RaceMode> race_mode{0x8014A110};
inline bool races_in_arena() { return race_mode == RaceMode::Tricks || race_mode == RaceMode::Battle; }

inline constexpr Global<s16> player_count{0x8014A108};
inline constexpr Global<s16> view_count{0x80151AD0};
inline constexpr Global<s16> car_count{0x801543CA};
inline s32 players_at_screen() { return race_mode == RaceMode::Ghost ? 1 : s32(player_count); }  // ghosts count as players
constexpr s32 car_types = 13;  // as many as the game's tables, its files and the players' profiles hold
inline constexpr Global<s16> computer_cars{0x80142724};

// The tracks by their numbers.
constexpr s32 circuits = 6, first_battle_track = 6, first_trick_track = 14, obstacle_track = 18, track_count = 19;
inline constexpr Global<u8> selected_track{0x8014978C};
inline constexpr Global<s8> track_variant{0x80152570};  // driven the other way round
inline constexpr Global<s8> track_mirror_flag{0x80140A04};
inline constexpr Global<u8> steering_mirrored{0x80151AD8}, steering_mirrored_again{0x8013F1D9};

inline constexpr Global<s16> race_laps{0x80152734};
inline constexpr Global<s8> fog_level{0x8013F1D8}, wind_strength{0x80142726};
inline constexpr Global<s8> driver_level{0x801543C8};  // players choose it as gravity, to which computer drivers adapt
inline constexpr Global<s8> catch_up_level{0x80152030}, damage_level{0x80150EFC};
inline constexpr Global<s8> race_damage_level{0x80150F14};  // as it was when the race began
inline constexpr Global<u8> wrecks_are_final{0x80142760};
inline constexpr Global<u8> ghosts_by_time{0x801426EC};

enum class TrickGoal : s32 { Time, Score, Wrecks };
inline constexpr Global<TrickGoal> trick_goal{0x801407BC};
inline constexpr Global<s32> trick_variant{0x801407DC};
inline constexpr Global<s32> trick_score_goal{0x80140A00}, trick_minutes{0x80140804}, trick_wreck_goal{0x80140AD8};

enum class BattleGoal : s32 { Points, Time };
inline constexpr Global<BattleGoal> battle_goal{0x80140B08};
inline constexpr Global<s32> battle_point_goal{0x80142510}, battle_minutes{0x80140BD8};

inline constexpr Global<f32> race_clock{0x801543CC};  // in seconds, below 0 before the start

}
