/*
 * Manages a fixed pool of 200 HudElements and the groups they form. element_pool is split at
 * elements_in_use: creating takes the pointer at the split, removing swaps it back behind. A group
 * is built from descriptors and chained through next, and its first element stands for the whole.
 * An element is set up from its image, adjusted by its descriptor and copied into the drawing
 * table; later run_hud_element_callbacks calls its update, and Remove takes it out with those
 * chained behind it.
 */
#include "game/text/elements.h"

#include "game/core/data/model_file.h"
#include "game/core/data/resources.h"
#include "game/library/memory.h"
#include "game/scene/models.h"
#include "game/scene/upwards.h"
#include "game/text/element_table.h"

#include <algorithm>

namespace game {

constexpr s32 element_count = 200;
constexpr Global<HudElement[element_count]> elements{0x80146210};
constexpr Global<Ptr<HudElement>[element_count]> element_pool { 0x80149450 };  // those in use come first
constexpr Global<s32> elements_in_use{0x80149788};
constexpr Global<u32> first_box_colour{0x80110664};

GAME_ROUTINE(0x800A5488, void, init_hud_element_pool)()
{
    for (s32 i = 0; i < element_count; ++i) element_pool[i] = address_of(elements[i]);
    elements_in_use = 0;
    idle_overlay = nullptr;
}

GAME_ROUTINE(0x800B24EC, Ptr<TextureHeader>, find_sprite_by_name)(Ptr<u8> name, u16& image, s8 first_bank, s8 last_bank)
{
    return find_named(model_texture_headers, name, image, first_bank, last_bank);
}

GAME_ROUTINE(0x800B362C, void, set_hud_element_image)(HudElement& element)
{
    // Cleared first, so a name that isn't found leaves size 0 and no picture.
    element.image = element.width = element.height = 0;
    element.picture = element.colour = nullptr;
    if (element.image_name == box_element) {
        element.colour = address_of(first_box_colour);
    } else if (element.image_name != drawn_by_itself) {
        if (const auto picture = find_sprite_by_name(element.image_name, element.image, 0, s8(resource_bank_count - 1))) {
            element.picture = picture;
            element.width = picture->width;
            element.height = picture->height;
        }
    }
    element.depth = 0;
    element.alpha = 255;
    element.top = element.bottom = element.left = element.right = element._24 = -1;
}

GAME_ROUTINE(0x800B3704, Ptr<HudElement>, create_hud_element)(Ptr<u8> image_name, s16 x, s16 y)
{
    if (elements_in_use == element_count) return nullptr;
    const Ptr<HudElement> element = element_pool[elements_in_use];
    element->image_name = image_name;
    element->x = x;
    element->y = y;
    element->hidden = element->mirrored = 0;
    element->_1b = 1;
    element->next = nullptr;
    element->update = nullptr;
    element->detail = element->owner = -1;
    element->_38 = 0;
    set_hud_element_image(*element);

    const s32 place =
        alloc_2d_element(element->image, element->picture, element->colour, x, y, element->width, element->height);
    if (place < 0) return nullptr;
    element->place = place;
    // Counted only once the table gave a place, so after a failure above the same pool entry is
    // used next time.
    elements_in_use += 1;
    register_2d_element(*element);
    return element;
}

static void apply(const ElementDescriptor& descriptor, HudElement& element)
{
    element.alpha = descriptor.alpha;
    element.depth = descriptor.depth;
    element.top = descriptor.top;
    element.bottom = descriptor.bottom;
    element.left = descriptor.left;
    element.right = descriptor.right;
    if (descriptor.width >= 0) element.width = s16(descriptor.width);
    if (descriptor.height >= 0) element.height = s16(descriptor.height);
    // The top bit is dropped: 0x80000005 is stored as 5. Without a callback detail stays -1.
    if (descriptor.callback) element.detail = descriptor.detail & 0x7FFFFFFF;

    const bool draws = descriptor.callback && element.image_name == drawn_by_itself;
    if (draws) {
        // The drawing routine takes the picture's field, and the element's own address goes into
        // colour. update stays null, so the routine isn't called as an update too.
        element.colour = address_of(element);
        element.picture = Ptr<void>(descriptor.callback.address);
    }
    register_2d_element(element);
    if (!draws) element.update = descriptor.callback;
}

// An element that doesn't want to stay ends the group.
GAME_ROUTINE(0x800B37E8, ElementGroup, start_hud_element_group)
(s16 x, s16 y, Ptr<ElementDescriptor> descriptors, s32 count)
{
    ElementGroup first, last;
    for (s32 i = 0; i < count; ++i) {
        const ElementDescriptor& descriptor = descriptors[i];
        const auto element = create_hud_element(descriptor.image_name, x + descriptor.x, y + descriptor.y);
        if (!element) return first;
        apply(descriptor, *element);
        // The first update runs before the element is linked, so Remove takes out only this one
        // and the earlier ones remain.
        if (element->update && element->update(*element) == HudResult::Remove) {
            unlink_hud_elements(element);
            return first;
        }
        if (last) last->next = element;
        else first = element;
        last = element;
    }
    return first;
}

// The elements in use stay together: the last one moves into the gap.
static void remove(s32 position)
{
    const Ptr<HudElement> element = element_pool[position];
    free_2d_element(element->place);
    // With 5 in use, removing position 1 lowers the count to 4, moves entry 4 to 1 and puts the
    // removed one at 4. No pointer is lost, and the removed element is the next to be handed out.
    elements_in_use -= 1;
    element_pool[position] = element_pool[elements_in_use];
    element_pool[elements_in_use] = element;
}

static s32 position_of(Ptr<HudElement> element)
{
    s32 position = 0;
    while (position < elements_in_use && element_pool[position] != element) ++position;
    return position;
}

GAME_ROUTINE(0x800B358C, void, unlink_hud_elements)(ElementGroup group)
{
    // Whoever holds the elements in front of these must not find them there later.
    for (s32 i = 0; i < elements_in_use; ++i)
        if (element_pool[i]->next == group) element_pool[i]->next = nullptr;

    for (Ptr<HudElement> element = group; element; element = element->next) {
        const s32 position = position_of(element);
        // An element that is no longer in use ends the walk. Reading next after remove works, as
        // remove leaves the element's own fields alone.
        if (position == elements_in_use) return;
        remove(position);
    }
}

void close_group(const Global<ElementGroup>& group)
{
    if (group) unlink_hud_elements(group);
    group = nullptr;
}

GAME_ROUTINE(0x800F733C, void, run_hud_element_callbacks)()
{
    for (s32 i = 0; i < elements_in_use;) {
        HudElement& element = *element_pool[i];
        const bool updates = element.update && element.image_name != drawn_by_itself;
        // After a removal i stays, since another element may have moved into this position.
        if (updates && element.update(element) == HudResult::Remove) unlink_hud_elements(address_of(element));
        else ++i;
    }
}

GAME_ROUTINE(0x800EF5B0, void, create_sprite_element)(HudElement& element, Ptr<u8> image_name, s32 picture_only)
{
    element.image_name = image_name;
    // Size and shown part stay as they were, so a cell chosen before is kept.
    if (picture_only) element.picture = find_sprite_by_name(image_name, element.image, 0, s8(resource_bank_count - 1));
    else set_hud_element_image(element);
    register_2d_element(element);
}

static s32 picture_width_of(const HudElement& element)
{
    return element.picture ? s32(element.picture.as<TextureHeader>()->width) : 0;
}

GAME_ROUTINE(0x800FE5B0, void, set_sprite_frame)(Ptr<HudElement> element, s32 cell, s32 width, s32 height)
{
    // A width below 1 can't serve as the divisor below, and a box has no picture to cut.
    if (!element || width < 1 || element->image_name == box_element) return;
    if (picture_width_of(*element) == 0) create_sprite_element(*element, element->image_name, 1);
    if (!element->picture) return;

    // With an image 64 wide and cells of 16 by 16 there are 4 columns. Cell 6 is column 2 of row
    // 1: top 16, bottom 31, left 32, right 47. A cell wider than the image still counts as one
    // column.
    const s32 whole_width = picture_width_of(*element), columns = std::max(whole_width / width, 1), column = cell % columns;
    element->top = cell / columns * height;
    element->bottom = element->top + height - 1;
    // Mirrored, the columns count from the other side: cell 6 above gets left 16. With an image 70
    // wide the 6 left over are added, giving 22.
    element->left = element->mirrored ? width * (columns - column - 1) + whole_width % width : width * column;
    element->right = element->left + width - 1;
    register_2d_element(*element);
}

}
