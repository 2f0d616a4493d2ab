// What a trick race shows of a combo: a marker and a count for each of its kinds, its points and its bonuses.
#pragma once

#include "game/battle/battle.h"
#include "game/hud/layout.h"
#include "game/race/tricks/combos.h"
#include "game/text/elements.h"
#include "game/text/panels.h"
#include "game/text/text.h"

namespace game::battle {

// The middles of the panels with the scores, and of the points of a combo, above which its markers pile up.
inline constexpr Global<ViewPlaces> trick_panel_places{0x80393F50}, combo_places{0x80393FD0};
inline constexpr Global<Rgba[most_fighters][2]> trick_panel_colours{0x80394250};  // inside and frame

inline constexpr Global<Ptr<u8>[trick_kinds]> trick_marker_names { 0x80393B40 };
inline constexpr Global<u32> trick_marker_colour{0x803942A0};

struct ComboRules {
    f32 scale_in_two_views, scale;     // of the markers
    f32 fading_seconds;                // of a combo that is lost
    f32 marker_seconds, text_seconds;  // for which it stays after its end
};
inline constexpr Global<ComboRules> combo_rules{0x80394F40};

constexpr Text widest_trick_score{0x80394A80}, trick_count_format{0x80394A88}, combo_format{0x80394A90};
constexpr Text rising_multiplier_format{0x80394A94}, multiplier_format{0x80394A9C};  // a word and a number
constexpr Text trick_score_format{0x80394AA4}, trick_marker_format{0x80394AA8};

constexpr s32 no_wings_text = 179, little_wings_text = 180, multiplier_text = 181;
constexpr s32 combo_bonus_texts = 38, first_combo_bonus = 3;  // a group

void open_trick_panels();
extern Routine<UpdateElement> draw_mode4_scores;

void forget_trick_markers(s32 player);  // for a new scene
void update_trick_markers();
void free_trick_markers(s32 player);

}
