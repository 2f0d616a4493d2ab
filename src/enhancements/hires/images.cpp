/*
 * Lists the images that are to be drawn finer, with their addresses, sizes and groups.
 * find_hires_images builds the list anew from what the game has loaded at that moment, as far as
 * the settings ask for it. Fonts, track map and title each have a function that walks the game's
 * own structures, and all of them add entries through add_image.
 */
#include "enhancements/hires/images.h"

#include "game/core/data/model_file.h"
#include "game/core/game_state.h"
#include "game/frontend/start_screen.h"
#include "game/hud/map.h"
#include "game/hud/setup.h"
#include "game/race/course/textures.h"
#include "game/text/font.h"
#include "settings/settings.h"

namespace dravik {

using namespace game;
using Vantor::WantedImage;
using Vantor::WantedImages;

// What is larger than any screen of the console is no image.
static void add_image(WantedImages& images, const TextureHeader& image, Ptr<void> pixels, HiresGroup group)
{
    constexpr u32 largest = 640;
    const u32 width = image.width, height = image.height;
    // One that is too large still gets an entry, with a size of zero. add_font finds pages by
    // their position in the list, so leaving one out would shift the glyphs of those behind it.
    const bool is_image = width <= largest && height <= largest;
    images.push_back(
        {.address = gfx::physical(pixels), .width = is_image ? width : 0, .height = is_image ? height : 0, .group = group});
}

// Glyphs stand close together on their pages, but each is shown by itself.
static void add_font(WantedImages& images, s32 number)
{
    const Resource pages = resource_find(u8(file::font_pages + number), Storage::Any);
    const Resource glyphs = resource_find(u8(file::font_glyphs + number), Storage::Any);
    if (!pages || !glyphs || !pages->ready || !glyphs->ready) return;

    // A glyph counts pages from the first of its own font, but the list may hold other fonts
    // already.
    const std::size_t first_page = images.size();
    const Ptr<Font> header = glyphs->address().as<Font>();
    for (const TextureHeader& page : model_texture_headers[pages.number]) {
        add_image(images, page, page.image, HiresFont);
        WantedImage& image = images.back();
        // With four bits, two texels share a byte: a page of 64 by 32 takes 1024 bytes, otherwise
        // 2048.
        image.bytes = image.width * image.height / (header->page_format == page_of_four_bits ? 2 : 1);
        image.parts.reserve(header->glyphs);  // this happens in each frame
    }
    const Ptr<Glyph> first = (header + 1).as<Glyph>();
    for (s32 i = 0; i < header->glyphs; ++i) {
        const Glyph& glyph = first[i];
        const std::size_t page = first_page + glyph.page;
        const bool has_shape = glyph.left <= glyph.right && glyph.top <= glyph.bottom;
        // The edges are inclusive, so a glyph with left equal to right is one texel wide. A page
        // number beyond the list is passed over.
        if (has_shape && page < images.size()) images[page].parts.push_back({glyph.left, glyph.top, glyph.right, glyph.bottom});
    }
}

// The game paints it anew for each track.
static void add_track_map(WantedImages& images)
{
    for (Ptr<HudElement> element = race_hud_item_group; element; element = element->next) {
        // The map is known by its update function. It is left out while it is marked as unpainted
        // or has no picture.
        if (element->update.address != draw_hud_track_map.address || element->detail & map_is_unpainted || !element->picture)
            continue;
        const TextureHeader& image = *element->picture.as<TextureHeader>();
        add_image(images, image, image.image, HiresFont);
        WantedImage& map = images.back();
        map.bytes = map.width * map.height / 2;
        // upscale_image takes other steps for such an image.
        map.isCurved = true;
    }
}

static void add_title(WantedImages& images)
{
    if (!(state_flags & state_start_screen)) return;
    for (Ptr<HudElement> element = frontend::start_screen_group; element; element = element->next) {
        if (element->image_name == box_element || element->image_name == drawn_by_itself || !element->picture) continue;
        const TextureHeader& image = *element->picture.as<TextureHeader>();
        add_image(images, image, pixels_of(image), HiresTitle);
    }
}

std::shared_ptr<const WantedImages> find_hires_images()
{
    WantedImages images;
    for (s32 font = 0; hires_font && font < font_count; ++font) add_font(images, font);
    if (hires_font) add_track_map(images);
    if (hires_title) add_title(images);
    return images.empty() ? nullptr : std::make_shared<const WantedImages>(std::move(images));
}

}
