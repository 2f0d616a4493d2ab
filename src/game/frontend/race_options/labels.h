// The words and gauges of the race options.
#pragma once

#include "game/frontend/race_options/scene.h"
#include "game/menus/words.h"
#include "game/text/elements.h"

namespace game::frontend::race_options {

inline constexpr Global<ElementDescriptor[17]> elements{0x803B7A6C};
inline constexpr Global<SlideBounds> gauge_bounds{0x803B99D4}, name_bounds{0x803B99E0}, value_bounds{0x803B99EC};

// Of the laps, the three goals of tricks, the two of a battle, and the computer's cars.
inline constexpr Global<u8[7][4]> number_formats{0x803B9244};

constexpr s32 title_text = 45, memory_text = 232;
constexpr s32 name_texts = 1, direction_texts = 18, ghost_texts = 35, trick_variant_texts = 36;

// A gauge is two elements. Their image has four strips: the empty gauge and its filling, at rest and then slid out.
constexpr s32 gauge_detail(Option option, bool is_filling) { return option << 16 | is_filling; }

// Without the scene, marks at fixed places show the cursor and that there is more to the list.
enum Mark : s32 { LeftOfRow, RightOfRow, MoreAbove, MoreBelow };
constexpr s32 mark_detail(s32 image, s32 group, Mark mark, bool pulses)
{
    return image << 12 | group << 8 | mark << 4 | pulses;
}
inline constexpr Global<Text[16][2]> mark_images{0x803B8294};  // the second where the row can be changed
inline constexpr Global<ScreenPoint[2][4]> mark_places{0x803B9224};

extern Routine<UpdateElement> draw_race_settings_panel, update_setting_gauge_element, update_setting_cursor_element;

}
