// How each player has done, in tables of coloured cells. A practice has none.
#pragma once

#include "game/text/text.h"

namespace game {

void draw_race_summary();  // a row for each player, the winner first
void draw_race_details();  // a column for each player

// Each table has formats of its own, and each summary its own name for a car without a player.
namespace table_texts {
constexpr Text race_computer{0x8012031C}, race_total{0x80120324}, race_best_lap{0x80120334};
constexpr Text tricks_computer{0x80120344}, tricks_score{0x8012034C}, tricks_combo{0x80120350};
constexpr Text battle_computer{0x80120354}, battle_number{0x8012035C};
constexpr Text laps_total{0x80120360}, laps_best{0x80120370}, laps_lap{0x80120380};
constexpr Text counts_score{0x80120390}, counts_combo{0x80120394}, counts_trick{0x80120398};
constexpr Text kills_score{0x8012039C}, kills_count{0x801203A0};
}

}
