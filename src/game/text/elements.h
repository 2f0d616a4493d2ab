// What lies flat on the screen: images, boxes, and elements that draw themselves. Each has its place in the table from which
// they are drawn, and changes there only when it is registered again.
#pragma once

#include "guest/routine.h"

namespace game {

struct HudElement;
enum class HudResult : s32 { Remove, Keep };
using UpdateElement = HudResult(HudElement& element);

// In place of an image's name.
constexpr Ptr<u8> box_element{nullptr}, drawn_by_itself{0xFFFFFFFF};

struct HudElement {
    Ptr<u8> image_name;
    Ptr<void> colour;   // of a box; an element that draws itself has its own address here
    Ptr<void> picture;  // the image's header; the routine of an element that draws itself
    Small<u16> image;
    Small<s16> x, y, depth, width, height;
    Small<u8> alpha, mirrored, hidden, _1b;
    Small<s16> top, bottom, left, right;  // of the part that is shown; -1 for the image's own
    Small<s16> _24;
    GAP(0x26, 0x28)
    Ptr<UpdateElement> update;
    s32 detail;  // tells apart the elements that share an update
    s32 owner;
    Small<u16> place;  // in the table
    GAP(0x36, 0x38)
    u32 _38;
    Ptr<HudElement> next;  // of its group
};
static_assert(sizeof(HudElement) == 64);

struct ElementDescriptor {
    Ptr<u8> image_name;
    Small<s16> x, y, width, height;  // a size below 0 is the image's
    Small<s16> top, bottom, left, right;
    s32 depth, alpha;
    Ptr<UpdateElement> callback;  // updates the element, or draws it
    s32 detail;
};
static_assert(sizeof(ElementDescriptor) == 36);

// Elements that are made and removed together. Null when there are none.
using ElementGroup = Ptr<HudElement>;
extern Routine<ElementGroup(s16 x, s16 y, Ptr<ElementDescriptor> descriptors, s32 count)> start_hud_element_group;
extern Routine<void(ElementGroup group)> unlink_hud_elements;

// Most groups are kept in a variable of their screen.
inline void open_group(const Global<ElementGroup>& group, const Global<ElementDescriptor>& descriptor)
{
    group = start_hud_element_group(0, 0, address_of(descriptor), 1);
}
template <std::size_t count>
void open_group(const Global<ElementGroup>& group, const Global<ElementDescriptor[count]>& descriptors)
{
    group = start_hud_element_group(0, 0, descriptors, count);
}
void close_group(const Global<ElementGroup>& group);  // if it is open; it is null afterwards

extern Routine<Ptr<HudElement>(Ptr<u8> image_name, s16 x, s16 y)> create_hud_element;  // null when there are too many
extern Routine<void(HudElement& element)> set_hud_element_image;                       // after a new name
extern Routine<void()> run_hud_element_callbacks;
inline constexpr Global<ElementGroup> idle_overlay{0x801146E8};

// Gives an element another image. Unless only its picture is wanted, it also gets the image's size and is shown whole.
extern Routine<void(HudElement& element, Ptr<u8> image_name, s32 picture_only)> create_sprite_element;

// Shows one cell of an element's image. They are counted row by row.
extern Routine<void(Ptr<HudElement> element, s32 cell, s32 width, s32 height)> set_sprite_frame;

// Handles name an image by its bank and its number there; 0 is none.
struct TextureHeader;
extern Routine<Ptr<TextureHeader>(Ptr<u8> name, u16& image, s8 first_bank, s8 last_bank)> find_sprite_by_name;

}
