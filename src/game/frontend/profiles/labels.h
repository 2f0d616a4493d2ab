// The words on the screen of profiles.
#pragma once

#include "game/frontend/profiles/scene.h"
#include "game/text/names.h"

namespace game::frontend::profiles {

// The same as those of other screens, in another order.
struct LabelBounds {
    // Lies at a fixed address in the game's memory, so order and types of the fields must stay.
    f32 pulsing, gone_upper, gone_lower;

    // Puts the fields into the order that begin_words takes.
    SlideBounds by_slide() const { return {gone_lower, gone_upper, pulsing}; }
};
inline constexpr Global<LabelBounds> menu_bounds{0x803B9848}, deleting_bounds{0x803B986C};

constexpr Text title_format{0x803B899C}, question_format{0x803B89A4};
constexpr Text wide_key_names[] = {Text{0x803B5EE4}, Text{0x803B5EDC}, Text{0x803B5EE0}};

struct Notice {
    // title_format takes the word for player and his number from 1; text is drawn as it is.
    Text title_format, text;
};
constexpr Notice first_notice{Text{0x803B89AC}, Text{0x803B89B4}}, second_notice{Text{0x803B89C0}, Text{0x803B89C8}};

constexpr s32 player_text = 29, controls_text = 51, guest_hint_text = 95, delete_title_text = 140;
constexpr s32 question_text = 141, question_end_text = 142, deleted_text = 145, no_profiles_text = 148;
constexpr s32 pak_full_text = 161;
// Indexed by the status minus NoController, so a new status needs its text at the same place.
constexpr s32 pak_status_texts[] = {165, 169, 166, 168, no_profiles_text};  // from NoController on
// Base number for grouped_text, to which the row is added as an index.
constexpr s32 row_texts = 21;

extern Routine<UpdateElement> draw_player_panels;

}
