#include "game/hud/drawing.h"

#include "game/core/clock.h"
#include "game/vehicle/player.h"

namespace game {

constexpr u32 blink_ticks = 8;

void draw_character(s32 x, s32 y, char character) { draw_text(x, y, OneCharacter(u8(character))); }

void draw_shadowed(s32 x, s32 y, s32 colour, Text text)
{
    draw_text_in_color(x + 1, y + 1, shadow_colour, text);
    draw_text_in_color(x, y, colour, text);
}

void draw_shadowed(s32 x, s32 y, s32 colour, char character) { draw_shadowed(x, y, colour, OneCharacter(u8(character))); }

void draw_lit(s32 x, s32 y, s32 colour, char digit)
{
    set_text_color(shadow_colour);
    draw_character(x, y, '8');
    set_text_color(colour);
    draw_character(x, y, digit);
}

HudResult retire(HudElement& element)
{
    element.update = nullptr;
    set_hidden(element, true);
    return HudResult::Keep;
}

bool suits_views(HudElement& element, s32 kind)
{
    const bool suits = kind != (view_count < 2 ? for_more_views : for_one_view);
    if (!suits) retire(element);
    return suits;
}

bool has_finished(s32 player) { return players[player].finished == 1; }
bool blinks_off() { return retrace_count & blink_ticks; }

}
