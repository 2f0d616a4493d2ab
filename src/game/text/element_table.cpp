/*
 * Keeps the entries of flat_elements, each found by its index, the place. alloc_2d_element takes a
 * free entry, register_2d_element copies a HudElement into the entry it owns, and free_2d_element
 * gives an entry back. Registering goes through the same small setters that can be called alone,
 * and their order matters: the clip falls back on the entry's size, so the fields are written
 * first. The two hud_ routines are updates that show or hide their element through set_hidden.
 */
#include "game/text/element_table.h"

#include "game/core/devices/rumble.h"
#include "game/core/game_state.h"
#include "game/core/race_rules.h"
#include "game/scene/flat.h"
#include "game/text/elements.h"

#include <algorithm>

namespace game {

constexpr Global<s32> most_flat_elements{0x8013C234};
constexpr u16 same_depth = 0xFFFF;

extern Routine<void(s32 place, s16 top, s16 bottom, s16 left, s16 right)> set_2d_element_clip;
extern Routine<void(s32 place, s32 hidden, s32 alpha, u16 depth)> set_2d_element_state;
extern Routine<void(s32 place, s32 on)> set_2d_element_alt_mode, set_2d_element_blank;
extern Routine<void(s32 place, u16 image, Ptr<void> picture, Ptr<void> colour, s16 x, s16 y, s16 width, s16 height)>
    set_2d_element_fields;
extern Routine<UpdateElement> hud_show_on_state_bit25;

GAME_ROUTINE(0x800A79F4, s32, alloc_2d_element)
(u16 image, Ptr<void> picture, Ptr<void> colour, s16 x, s16 y, s16 width, s16 height)
{
    s32 place = 0;
    while (place < flat_element_count && flat_elements[place].state != Free) ++place;
    // The search ends at flat_element_count or at a free entry below it. With 3 entries counted
    // and entry 1 free, place is 1 and the count stays 3; with none free, place is 3 and the count
    // becomes 4.
    if (place == s32(flat_elements.size())) return -1;
    flat_element_count = std::max<s32>(flat_element_count, place + 1);
    most_flat_elements = std::max<s32>(most_flat_elements, flat_element_count);

    FlatElement& element = flat_elements[place];
    set_2d_element_fields(place, image, picture, colour, x, y, width, height);
    element.depth = element.flags = 0;
    element.alpha = 255;
    element.state = Drawn;
    set_2d_element_clip(place, -1, -1, -1, -1);
    return place;
}

// flat_element_count isn't lowered; the entry is found again by its state.
GAME_ROUTINE(0x800A79DC, void, free_2d_element)(s32 place) { flat_elements[place].state = Free; }

GAME_ROUTINE(0x80094E88, void, set_2d_element_fields)
(s32 place, u16 image, Ptr<void> picture, Ptr<void> colour, s16 x, s16 y, s16 width, s16 height)
{
    FlatElement& element = flat_elements[place];
    element.colour = colour;
    element.image = picture;
    element.image_handle = image;
    element.x = x;
    element.y = y;
    element.width = width;
    element.height = height;
}

GAME_ROUTINE(0x80094E00, void, set_2d_element_clip)(s32 place, s16 top, s16 bottom, s16 left, s16 right)
{
    FlatElement& element = flat_elements[place];
    element.top = std::max<s32>(top, 0);
    element.left = std::max<s32>(left, 0);
    // The edges are inclusive: a height of 32 with bottom -1 gives 31.
    element.bottom = bottom < 0 ? element.height - 1 : bottom;
    element.right = right < 0 ? element.width - 1 : right;
}

GAME_ROUTINE(0x80094DB0, void, set_2d_element_state)(s32 place, s32 hidden, s32 alpha, u16 depth)
{
    FlatElement& element = flat_elements[place];
    // Keeps a freed entry from being shown again.
    if (element.state == Free) return;
    element.state = hidden ? Hidden : Drawn;
    if (alpha >= 0) element.alpha = alpha;
    if (depth != same_depth) element.depth = depth;
}

static void set_flag(s32 place, u8 flag, s32 on)
{
    FlatElement& element = flat_elements[place];
    element.flags = on ? element.flags | flag : element.flags & ~flag;
}

GAME_ROUTINE(0x80094D68, void, set_2d_element_alt_mode)(s32 place, s32 on) { set_flag(place, MirroredX, on); }
GAME_ROUTINE(0x80094D20, void, set_2d_element_blank)(s32 place, s32 on) { set_flag(place, DrawsItself, on); }

GAME_ROUTINE(0x80094EC8, void, register_2d_element)(HudElement& element)
{
    const s32 place = element.place;
    set_2d_element_fields(place, element.image, element.picture, element.colour, element.x, element.y, element.width,
                          element.height);
    set_2d_element_clip(place, element.top, element.bottom, element.left, element.right);
    // A depth of -1 becomes 0xFFFF, which is same_depth, so the entry keeps the depth it had.
    set_2d_element_state(place, element.hidden, element.alpha, u16(element.depth));
    set_2d_element_alt_mode(place, element.mirrored);
    // A box has no picture either, so it is excepted. An element that draws itself may have a
    // routine as its picture, hence the second test.
    const bool has_nothing = element.image_name != box_element && !element.picture;
    set_2d_element_blank(place, has_nothing || element.image_name == drawn_by_itself);
}

GAME_ROUTINE(0x80094F88, s32, set_2d_element_variant)(HudElement& element, s8 hidden)
{
    if (s8(element.hidden) != hidden) {
        element.hidden = hidden;
        register_2d_element(element);
    }
    return s8(element.hidden);
}

GAME_ROUTINE(0x80094FE8, HudResult, hud_check_rumble_paks)(HudElement& element)
{
    bool all_rumble = true;
    // With view_count 0 the result stays true and the element is hidden.
    for (s32 player = 0; player < view_count; ++player) all_rumble &= player_has_rumble_pak(player);
    set_hidden(element, all_rumble);
    return HudResult::Keep;
}

GAME_ROUTINE(0x80095154, HudResult, hud_show_on_state_bit25)(HudElement& element)
{
    // Only shows; nothing here hides the element again.
    if (state_flags & state_results) set_hidden(element, false);
    return HudResult::Keep;
}

}
