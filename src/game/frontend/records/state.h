// The screen of records. The player first chooses whose they shall be, and then turns their pages.
#pragma once

#include "game/frontend/profiles/state.h"

namespace game::frontend::records {

enum class Step : s32 { Source, Pages };
inline constexpr Global<Step> step{0x803BA804};
inline constexpr Global<Ptr<TextPanel>> box{0x803B6530};

enum SourceRow : s32 { Everybody, Port, PakMessage, FirstFile = profiles::first_file_row, source_rows = 11 };
using profiles::is_file_row;

inline constexpr Global<s32> source_cursor{0x803BA808};
inline constexpr Global<u8[source_rows]> source_shown{0x803BA7F0};
inline constexpr Global<u8> port{0x803B65A4};
inline constexpr Global<s32[port_count]> pak_status{0x803BA830};  // or the number of its profiles
inline constexpr Global<ProfileReference> source{0x803BA800};     // null for everybody

inline constexpr Global<u8> erasing{0x803BA80C}, asking{0x803BA84D}, answer_is_yes{0x803BA850}, erased{0x803BA854};
inline constexpr Global<u8[longest_name + 1]> erased_name{0x803BA840};
constexpr s32 guests_text = 177;  // their name

// What the records are about. The circuits come in pairs: forwards, then backwards.
enum Subject : s32 {
    FirstCircuit,
    FirstBattle = 12,
    FirstTricks = 20,
    Obstacles = 24,
    FirstSeries,
    Totals = 29,
    subject_count
};
constexpr Subject first_of_kind[] = {FirstCircuit, FirstBattle, FirstTricks, Obstacles, FirstSeries, Totals};
constexpr s32 kind_count = std::size(first_of_kind);

// clang-format off
enum Page : s32 {
    CoursePage, FirstTimesPage, BattlePage = 4, TricksPage, TrickKindsPage, ObstaclesPage, SeriesPage,
    TotalsPage, TracksPage, CarsPage, PartsPage,
    page_count,
};
// clang-format on

enum PageRow : s32 { SubjectRow, ChosenPageRow, page_rows };
inline constexpr Global<s32> page_cursor{0x803BA810};
inline constexpr Global<s8> subject{0x803BA858}, series_kind{0x803BA860};
inline constexpr Global<s32> kind{0x803BA880};  // of the subject
inline constexpr Global<Page[kind_count]> pages{0x803BA818};
inline constexpr Global<u8[subject_count]> offered_subjects{0x803B6534};
inline constexpr Global<u8[kind_count][page_count]> offered_pages{0x803B6554};

}
