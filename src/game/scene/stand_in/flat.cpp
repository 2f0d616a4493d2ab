// The drawing of what lies flat. Its twins write the screen's list too, which they begin in the slot's buffer.

#include "game/scene/flat.h"
#include "game/core/data/model_file.h"
#include "game/core/devices/screen.h"
#include "game/core/display_list.h"
#include "game/core/game_state.h"
#include "game/scene/stand_in/drawing.h"
#include "game/scene/stand_in/textures.h"

#include <algorithm>
#include <cmath>

namespace game {

// Writes the graphics commands for what lies flat on the screen: texts, sprites, boxes and images.
// draw_frame lets draw_scene go first and then passes the flat elements to draw_element, which
// ends in draw_image or draw_rectangle, and these add to screen_list. frame_dl_begin must have
// opened that list, and frame_dl_end closes it and gives its start. render_state and set_up_colour
// remember what was set last to save commands, so code that sets a colour by another way must
// clear set_up_colour.
constexpr GraphicsCommand image_in_colour = gfx::set_combiner({gfx::Texel, gfx::Colour});

// One pixel after the other, without filters or perspective, blended by alpha.
static void set_modes(bool has_palette)
{
    const u32 depth = render_state & UsesDepth ? gfx::FixedDepth | gfx::TestsDepth : 0;
    screen_list.add(gfx::sync, gfx::set_modes(has_palette ? u32(gfx::WithPalette) : 0, gfx::Blended | depth));
}

static void set_state(u32 state)
{
    if (state == render_state) return;
    render_state = state;
    set_modes(false);
}

GAME_STAND_IN(0x800A4934, void, frame_dl_begin)()
{
    screen_list.start(screen_list_start());
    set_up_colour = nullptr;
    // The remembered state may already be this one, and set_state would then write nothing into
    // the new list, so the modes are written outright.
    render_state = UsesDepth;
    set_modes(false);
}

GAME_STAND_IN(0x800A48C8, Ptr<GraphicsCommand>, frame_dl_end)()
{
    if (!screen_list.is_open()) return nullptr;
    screen_list.end();
    screen_list.start(nullptr);
    return screen_list_start();
}

static u32 known_state() { return render_state == unknown_state ? 0 : u32(render_state); }

GAME_STAND_IN(0x800878E0, void, rdp_state_set_bits)(u32 bits) { set_state(known_state() | bits); }
GAME_STAND_IN(0x8008705C, void, rdp_state_clear_bits)(u32 bits) { set_state(known_state() & ~bits); }

GAME_STAND_IN(0x8008A644, void, dl_set_prim_depth)(u16 depth)
{
    screen_list.add(gfx::set_depth(depth));
    rdp_state_set_bits(UsesDepth);
}

// The alpha of texts and elements comes with their colours.
GAME_STAND_IN(0x8008A38C, void, draw2d_apply_alpha)(s32) { set_up_colour = nullptr; }

GAME_STAND_IN(0x8008A3E4, void, set_2d_scissor)(s16 left, s16 top, s16 right, s16 bottom)
{
    const auto x = [](s32 column) { return std::clamp<s32>(column, 0, picture_width); };
    const auto y = [](s32 line) { return std::clamp<s32>(line, 0, picture_height); };
    // The given right and bottom still belong to the area, while the command takes the first that
    // don't: a right of 99 becomes 100. The 1 is added before clamping, so the full width can be
    // reached.
    screen_list.add(gfx::set_scissor(x(left), y(top), x(right + 1), y(bottom + 1)));
}

// Words that fade are lost before a road much sooner than before a menu, so there they are drawn more strongly.
static u32 strengthened(u32 colour)
{
    if (!(known_state() & UsesAlpha) || state_flags & front_end_states) return colour;
    // The root lifts what lies between the ends and leaves the ends alone: 64 becomes 127, while 0
    // and 255 stay.
    return (colour & 0xFFFFFF00) | u32(truncate(std::sqrt(f32(colour & 0xFF) * 255)));
}

GAME_STAND_IN(0x8008A148, void, rdp_set_combine_mode)(Ptr<u32> colour, s32 format, s32, s32)
{
    // The address is compared, not the colour behind it. Whoever changes the colour in place must
    // clear set_up_colour, as draw2d_apply_alpha does, or the old one stays in force.
    if (colour == set_up_colour) return;
    set_up_colour = colour;
    set_modes(PixelFormat(format) == PixelFormat::Palette);
    screen_list.add(image_in_colour, gfx::set_colour(strengthened(*colour)));
}

GAME_STAND_IN(0x80087A08, void, draw_sprite)
(Ptr<void> pixels, s32 format, s32 pixel_size, s32 width, s32 height, s32, s32, s32, s32, s32, s32)
{
    // This loads the pixels and draws nothing yet; draw_textured_rect then takes its texels from
    // them.
    load_pixels(screen_list, pixels, {PixelFormat(format), PixelSize(pixel_size), width, height});
}

// Steps of 1 or -1 in the texture. What lies outside the screen is left out.
static void draw_texels(s32 left, s32 top, s32 right, s32 bottom, s32 s, s32 t, s32 step_s, s32 step_t)
{
    // What is cut off at the left and top must be skipped in the texture too, in the direction of
    // the step. A left of -5 turns an s of 0 into 5 at a step of 1, and an s of 31 into 26 at a
    // step of -1.
    s -= std::min(left, 0) * step_s;
    t -= std::min(top, 0) * step_t;
    left = std::max(left, 0);
    top = std::max(top, 0);
    right = std::min(right, picture_width - 1);
    bottom = std::min(bottom, picture_height - 1);
    if (right < left || bottom < top) return;
    screen_list.add(gfx::textured_rectangle(left, top, right + 1, bottom + 1, s, t, step_s, step_t));
}

GAME_STAND_IN(0x80087110, void, draw_textured_rect)(s32 left, s32 top, s32 right, s32 bottom, s32 s, s32 t)
{
    draw_texels(left, top, right, bottom, s, t, 1, 1);
}

static void draw_rectangle(const FlatElement& element, u32 colour)
{
    screen_list.add(gfx::sync, gfx::set_combiner(gfx::Colour), gfx::set_colour(colour));
    const s32 left = std::max<s32>(element.x, 0), top = std::max<s32>(element.y, 0);
    const s32 right = element.x + element.width, bottom = element.y + element.height;  // the first that don't belong to it
    // Right and bottom may lie beyond the screen here; the scissor that draw_frame sets cuts them.
    // An element without width or height adds no fill.
    if (left < right && top < bottom) screen_list.add(gfx::fill(left, top, right, bottom));
}

// A large image is drawn in strips that fit into the texture memory.
static void draw_image(const FlatElement& element, const TextureHeader& image, u32 colour)
{
    const Pixels pixels{image.format, image.pixel_size, image.width, image.height};
    const bool has_palette = pixels.format == PixelFormat::Palette;
    set_modes(has_palette);
    screen_list.add(image_in_colour, gfx::set_colour(colour));
    if (has_palette) load_palette(screen_list, image.palette);

    // A strip has at least one line, or the loop below would not advance.
    const s32 lines = std::max(pixels.lines_that_fit(), 1);
    const s32 width = element.right - element.left;
    const bool mirrored_x = element.flags & MirroredX, mirrored_y = bool(element.flags & MirroredY) != bool(image.bottom_up);
    for (s32 first = element.top; first <= element.bottom; first += lines) {
        const s32 last = std::min(first + lines - 1, s32(element.bottom));
        load_pixels(screen_list, image.image.as<u8>() + first * pixels.line_bytes(),
                    {pixels.format, pixels.size, pixels.width, last - first + 1});
        const s32 y = element.y + (mirrored_y ? element.bottom - last : first - element.top);
        draw_texels(element.x, y, element.x + width, y + last - first, mirrored_x ? element.right : element.left,
                    mirrored_y ? last - first : 0, mirrored_x ? -1 : 1, mirrored_y ? -1 : 1);
    }
}

// A box's colour may lie at any address, and has the element's alpha in place of its own.
static u32 colour_of(const FlatElement& element)
{
    if (!element.colour) return 0xFFFFFFFF;
    // Beside an image, colour leads to a palette header, and the first colour there counts with
    // its own alpha.
    if (element.image) return *element.colour.as<PaletteHeader>()->colours.as<u32>();
    const Ptr<u8> bytes = element.colour.as<u8>();
    return u32(bytes[0]) << 24 | u32(bytes[1]) << 16 | u32(bytes[2]) << 8 | 0xFF;
}

static void draw_element(const FlatElement& element)
{
    dl_set_prim_depth(element.depth ? s32(element.depth) : nearest_flat_depth);
    const u32 colour = colour_of(element);
    // The two alphas multiply: 128 in the colour and 128 in the element give 64.
    const u32 faded = (colour & 0xFFFFFF00) | (colour & 0xFF) * element.alpha / 255;
    if (element.image) draw_image(element, *element.image.as<TextureHeader>(), faded);
    else draw_rectangle(element, faded);
    // The element has set a colour of its own, so the next text must set up again, even from the
    // same address.
    set_up_colour = nullptr;
}

GAME_STAND_IN(0x800A04C4, void, draw_frame)(s32)
{
    draw_scene();
    set_2d_scissor(0, 0, picture_width - 1, picture_height - 1);
    for (const bool last : {false, true}) {
        if (last && open_menu_number != 0) return;  // it lies over the panels of such texts
        for (s32 i = 0; i < flat_element_count; ++i) {
            const FlatElement& element = flat_elements[i];
            if (element.state != Drawn || (element.depth == drawn_last) != last) continue;
            // An element that draws itself holds the address of a routine in image, and the
            // routine is given its colour pointer.
            if (!(element.flags & DrawsItself)) draw_element(element);
            else if (element.image) call<void, Ptr<void>>(routine_at(element.image.address), element.colour);
        }
    }
}

}
