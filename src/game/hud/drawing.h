// What the parts of the race screen have in common.
#pragma once

#include "game/hud/layout.h"
#include "game/text/composed.h"
#include "game/text/element_table.h"
#include "game/text/text_style.h"

namespace game {

void draw_character(s32 x, s32 y, char character);
void draw_shadowed(s32 x, s32 y, s32 colour, Text text);
void draw_shadowed(s32 x, s32 y, s32 colour, char character);
void draw_lit(s32 x, s32 y, s32 colour, char digit);  // over the unlit parts of its display

// Boxes lie behind their digits.
constexpr s32 box_depth = 100;
inline constexpr Global<u8> box_alpha{0x80116187};

// Hides an element for the rest of the race.
HudResult retire(HudElement& element);

// Of a box for one view and another for more, the one that is not wanted retires. Returns whether this one goes on.
bool suits_views(HudElement& element, s32 kind);
constexpr s32 for_one_view = 1, for_more_views = 2;

bool has_finished(s32 player);
bool blinks_off();  // for eight ticks in sixteen

}
