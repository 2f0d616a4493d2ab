// What nothing in the game calls, or only the cartridge's own code. Mods may.

#include "game/loop/game_loop.h"
#include "game/race/car_look/objects.h"
#include "game/scene/game_objects.h"
#include "game/scene/views.h"
#include "game/text/element_table.h"
#include "game/text/elements.h"
#include "game/text/font.h"

namespace game {

extern Routine<void(Ptr<u8> codes)> get_font_charset;
extern Routine<void()> reset_all_views;
extern Routine<void(s32 with_hud, s32 with_objects)> frame_update_and_draw;
extern Routine<void(ElementGroup group, s16 right, s16 down)> move_hud_element_chain;
extern Routine<void(s16 car)> clear_table_flag;
extern Routine<void(u32 first, u32 second)> store_two_arguments;

GAME_ROUTINE(0x800F68A4, void, get_font_charset)(Ptr<u8> codes)
{
    build_glyph_table(false);
    for (s32 i = 0; i < font->glyphs; ++i) codes[i] = glyphs[i].code;
    codes[font->glyphs] = 0;
}

GAME_ROUTINE(0x800EE88C, void, reset_all_views)() { views_reset_all(); }

GAME_ROUTINE(0x800F73FC, void, frame_update_and_draw)(s32 with_hud, s32 with_objects)
{
    if (with_hud) run_hud_element_callbacks();
    if (with_objects) game_objects_update();
    views_update();
    draw_scene_between_hooks();
}

GAME_ROUTINE(0x800FE520, void, move_hud_element_chain)(ElementGroup group, s16 right, s16 down)
{
    for (Ptr<HudElement> element = group; element; element = element->next) {
        element->x += right;
        element->y += down;
        register_2d_element(*element);
    }
}

GAME_ROUTINE(0x800CB718, void, clear_table_flag)(s16 car) { car_effect_flags[car] &= ~wreck_smokes; }

// It keeps them where a routine may keep its arguments, which its caller never reads.
GAME_ROUTINE(0x800FE790, void, store_two_arguments)(u32, u32) {}

}
