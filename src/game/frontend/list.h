// What the screens with a moving list have around it, and the words on its plates.
#pragma once

#include "game/core/devices/controllers.h"
#include "game/frontend/furniture.h"
#include "game/menus/moving_list.h"

namespace game::frontend {

// What follows the plates among the items of such a screen.
enum Fixture : s32 { TitlePlate, CursorItem, FirstButtonItem, FirstWordItem, SecondButtonItem, SecondWordItem, fixture_count };

struct FixtureImages {
    Text title, cursor, first_button, second_button;
};

void place_fixtures(Ptr<MenuRow> fixtures, const FixtureImages& images, const FixturePlaces& at);

// A plate's words are gone while its slide lies between the first two.
struct SlideBounds {
    f32 gone_lower, gone_upper, pulsing;
};

// Whether the plate's words are seen. Then the text's colour and alpha are set for them.
bool begin_words(const MenuRow& plate, const SlideBounds& bounds);
LabelPlace words_place(const MenuItem& plate, f32 pixels_to_the_left);
void draw_title(const MenuItem& plate, Text title);  // texts stay centred on their line afterwards

inline s32 vertical_step(u32 buttons) { return buttons & button_up ? -1 : buttons & button_down ? 1 : 0; }
inline s32 sideways_step(u32 buttons) { return buttons & button_left ? -1 : buttons & button_right ? 1 : 0; }

}
