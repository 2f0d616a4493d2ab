// The drawing of what lies flat. Its twins write the screen's list too, which they begin in the slot's buffer.

#include "game/scene/flat.h"
#include "game/core/display_list.h"
#include "game/core/model_file.h"
#include "game/core/screen.h"
#include "os/library.h"

#include <algorithm>

namespace game {

namespace {

// How an image's pixels are told to the renderer.
struct Pixels {
    s32 format, size;  // a byte has two pixels of size 0, one of size 1; from there on they double
    s32 width, height;

    s32 line_bytes() const { return width << size >> 1; }
    s32 texture_line() const { return (line_bytes() + 7) & ~7; }
};

}

constexpr s32 palette_format = 2;
constexpr s32 texture_memory = 4096;
constexpr u16 nearest_depth = 16;

constexpr Global<u32> render_state{0x8014A248};
constexpr u32 unknown_state = 0xFFFFFFFF;  // after someone else has drawn

// One pixel after the other, without filters or perspective, blended by alpha.
constexpr u32 pixel_mode = 0xEF000000, palette_mode = 0x8000;
constexpr u32 blended = 0x00504240, compared_with_depth = 0x14;

static void set_primitive_colour(u32 colour) { screen_list.add(0xFA000000, colour); }

static void set_modes(bool has_palette)
{
    screen_list.sync();
    screen_list.add(pixel_mode | (has_palette ? palette_mode : 0),
                    blended | (render_state & UsesDepth ? compared_with_depth : 0));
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
    screen_list.add(0xEE000000, u32(depth) << 16);
    rdp_state_set_bits(UsesDepth);
}

// The alpha of texts and elements comes with their colours.
GAME_STAND_IN(0x8008A38C, void, draw2d_apply_alpha)(s32) { set_up_colour = nullptr; }

GAME_STAND_IN(0x8008A3E4, void, set_2d_scissor)(s16 left, s16 top, s16 right, s16 bottom)
{
    const auto corner = [](s32 x, s32 y) {
        return u32(std::clamp<s32>(x, 0, picture_width)) << 14 | u32(std::clamp<s32>(y, 0, picture_height)) << 2;
    };
    screen_list.add(0xED000000 | corner(left, top), corner(right + 1, bottom + 1));
}

GAME_STAND_IN(0x8008A148, void, rdp_set_combine_mode)(Ptr<u32> colour, s32 format, s32, s32)
{
    if (colour == set_up_colour) return;
    set_up_colour = colour;
    set_modes(format == palette_format);
    screen_list.add(0xFC119623, 0xFF2FFFFF);  // the texture in this colour
    set_primitive_colour(*colour);
}

static void describe_tile(s32 tile, const Pixels& pixels)
{
    constexpr u32 ends_at_its_edges = 2 << 18 | 2 << 8;
    const s32 line = pixels.size == 3 ? pixels.texture_line() / 2 : pixels.texture_line();  // 32 bits lie in both halves
    screen_list.add(0xF5000000 | u32(pixels.format) << 21 | u32(pixels.size) << 19 | u32(line / 8) << 9,
                    u32(tile) << 24 | ends_at_its_edges);
}

static u32 last_texel(const Pixels& pixels) { return u32(pixels.width - 1) << 14 | u32(pixels.height - 1) << 2; }

static void load(Ptr<void> data, const Pixels& pixels)
{
    constexpr s32 loading = 7, drawing = 0;  // tiles
    // Four bits can't be loaded, but two pixels of them at once.
    const Pixels loaded = pixels.size ? pixels : Pixels{pixels.format, 1, pixels.width / 2, pixels.height};
    screen_list.add(0xFD000000 | u32(loaded.format) << 21 | u32(loaded.size) << 19 | u32(loaded.width - 1),
                    osVirtualToPhysical(data.address));
    describe_tile(loading, loaded);
    screen_list.add(0xE6000000, 0);
    screen_list.add(0xF4000000, u32(loading) << 24 | last_texel(loaded));
    screen_list.sync();
    describe_tile(drawing, pixels);
    screen_list.add(0xF2000000, u32(drawing) << 24 | last_texel(pixels));
}

GAME_STAND_IN(0x80087A08, void, draw_sprite)
(Ptr<void> pixels, s32 format, s32 pixel_size, s32 width, s32 height, s32, s32, s32, s32, s32, s32)
{
    load(pixels, {format, pixel_size, width, height});
}

// Steps of 1 or -1 in the texture. What lies outside the screen is left out.
static void draw_texels(s32 left, s32 top, s32 right, s32 bottom, s32 s, s32 t, s32 step_s, s32 step_t)
{
    s -= std::min(left, 0) * step_s;
    t -= std::min(top, 0) * step_t;
    left = std::max(left, 0);
    top = std::max(top, 0);
    right = std::min(right, picture_width - 1);
    bottom = std::min(bottom, picture_height - 1);
    if (right < left || bottom < top) return;
    const auto pair = [](s32 high, s32 low) { return u32(high) << 16 | u16(low); };
    screen_list.add(0xE4000000 | u32(right + 1) << 14 | u32(bottom + 1) << 2, u32(left) << 14 | u32(top) << 2);
    screen_list.add(0xE1000000, pair(s * 32, t * 32));
    screen_list.add(0xF1000000, pair(step_s * 1024, step_t * 1024));
}

GAME_STAND_IN(0x80087110, void, draw_textured_rect)(s32 left, s32 top, s32 right, s32 bottom, s32 s, s32 t)
{
    draw_texels(left, top, right, bottom, s, t, 1, 1);
}

static void load_palette(Ptr<void> colours)
{
    screen_list.add(0xFD100000, osVirtualToPhysical(colours.address));
    screen_list.add(0xF5000100, 7 << 24);  // behind the texture
    screen_list.add(0xE6000000, 0);
    screen_list.add(0xF0000000, 7 << 24 | 255 << 14);
    screen_list.sync();
}

static void draw_rectangle(const FlatElement& element, u32 colour)
{
    screen_list.sync();
    screen_list.add(0xFCFFFFFF, 0xFFFDF6FB);  // this colour alone
    set_primitive_colour(colour);
    const s32 left = std::max<s32>(element.x, 0), top = std::max<s32>(element.y, 0);
    const s32 right = element.x + element.width, bottom = element.y + element.height;  // the first that don't belong to it
    if (left < right && top < bottom) screen_list.fill(left, top, right, bottom);
}

// A large image is drawn in strips that fit into the texture memory.
static void draw_image(const FlatElement& element, const TextureHeader& image, u32 colour)
{
    const Pixels pixels{image.format, image.pixel_size, image.width, image.height};
    const bool has_palette = pixels.format == palette_format;
    set_modes(has_palette);
    screen_list.add(0xFC119623, 0xFF2FFFFF);
    set_primitive_colour(colour);
    if (has_palette) load_palette(image.palette);

    const s32 room = has_palette ? texture_memory / 2 : texture_memory;
    const s32 lines = std::max(room / pixels.texture_line(), 1);
    const s32 width = element.right - element.left;
    const bool mirrored_x = element.flags & MirroredX, mirrored_y = element.flags & MirroredY;
    for (s32 first = element.top; first <= element.bottom; first += lines) {
        const s32 last = std::min(first + lines - 1, s32(element.bottom));
        load(image.image.as<u8>() + first * pixels.line_bytes(), {pixels.format, pixels.size, pixels.width, last - first + 1});
        const s32 y = element.y + (mirrored_y ? element.bottom - last : first - element.top);
        draw_texels(element.x, y, element.x + width, y + last - first, mirrored_x ? element.right : element.left,
                    mirrored_y ? last - first : 0, mirrored_x ? -1 : 1, mirrored_y ? -1 : 1);
    }
}

static u32 colour_of(const FlatElement& element)
{
    if (!element.colour) return 0xFFFFFFFF;
    return *(element.image ? element.colour.as<PaletteHeader>()->colours : Ptr<void>(element.colour)).as<u32>();
}

static void draw_element(const FlatElement& element)
{
    dl_set_prim_depth(element.depth ? s32(element.depth) : nearest_depth);
    const u32 colour = colour_of(element);
    const u32 faded = (colour & 0xFFFFFF00) | (colour & 0xFF) * element.alpha / 255;
    if (element.image) draw_image(element, *element.image.as<TextureHeader>(), faded);
    else draw_rectangle(element, faded);
    set_up_colour = nullptr;
}

// The scene itself is drawn by the cartridge's own code alone.
GAME_STAND_IN(0x800A04C4, void, draw_frame)(s32)
{
    set_2d_scissor(0, 0, picture_width - 1, picture_height - 1);
    for (s32 i = 0; i < flat_element_count; ++i) {
        const FlatElement& element = flat_elements[i];
        if (element.state != Drawn) continue;
        if (!(element.flags & DrawsItself)) draw_element(element);
        else if (element.image) call<void, Ptr<void>>(routine_at(element.image.address), element.colour);
    }
}

}
