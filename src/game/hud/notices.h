// What a view is told on a panel: before the start that it has no rumble pak, after the finish how it has done.
#pragma once

#include "game/text/panels.h"
#include "game/text/text.h"

namespace game {

extern Routine<UpdateElement> draw_hud_rumble_notice_panels, draw_hud_rumble_notice, draw_race_over_panels;

// One for each view, then the winner's.
inline constexpr Global<Ptr<TextPanel>[5]> hud_panel_slots{0x80154350};
constexpr s32 winner_panel = 4;

// By view.
struct PanelColours {
    Rgba inside, frame;
};
inline constexpr Global<PanelColours[4]> notice_colours{0x80116198}, result_colours{0x80116148};

// Each begins with the player's name, and goes on with these values.
constexpr Text trick_result_format{0x80120DBC}, battle_result_format{0x80120DE4};  // a score and its unit
constexpr Text obstacles_passed_format{0x80120DD0};                                // a label, minutes, seconds and thousandths
constexpr Text obstacles_failed_format{0x80120DC8};                                // a text
constexpr Text race_result_format{0x80120E00};                                     // the texts of a position and a time

constexpr Text race_time_format{0x80120DF0};  // a label, minutes, seconds and thousandths

}
