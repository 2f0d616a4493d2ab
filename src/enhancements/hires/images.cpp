#include "enhancements/hires/images.h"

#include "game/core/game_state.h"
#include "game/core/model_file.h"
#include "game/frontend/start_screen.h"
#include "game/text/font.h"
#include "os/library.h"
#include "settings/settings.h"

namespace dravik {

using namespace game;
using Vantor::WantedImage;
using Vantor::WantedImages;

static WantedImage describe_image(const TextureHeader& image, HiresGroup group)
{
    return {miravon::virtual_to_physical(image.image.address), image.width, image.height, {}, group};
}

// Glyphs stand close together on their pages, but each is shown by itself.
static void add_font(WantedImages& images, s32 number)
{
    const Resource pages = resource_find(u8(file::font_pages + number), Storage::Any);
    const Resource glyphs = resource_find(u8(file::font_glyphs + number), Storage::Any);
    if (!pages || !glyphs || !pages->ready || !glyphs->ready) return;

    const std::size_t first_page = images.size();
    for (const TextureHeader& page : model_texture_headers[pages.number]) images.push_back(describe_image(page, HiresFont));
    const Ptr<Font> header = glyphs->address().as<Font>();
    const Ptr<Glyph> first = (header + 1).as<Glyph>();
    for (s32 i = 0; i < header->glyphs; ++i) {
        const Glyph& glyph = first[i];
        const std::size_t page = first_page + glyph.page;
        if (page < images.size()) images[page].parts.push_back({glyph.left, glyph.top, glyph.right, glyph.bottom});
    }
}

static void add_title(WantedImages& images)
{
    if (!(state_flags & state_start_screen)) return;
    for (Ptr<HudElement> element = frontend::start_screen_group; element; element = element->next)
        if (element->image_name != box_element && element->image_name != drawn_by_itself && element->picture)
            images.push_back(describe_image(*element->picture.as<TextureHeader>(), HiresTitle));
}

std::shared_ptr<const WantedImages> find_hires_images()
{
    WantedImages images;
    for (s32 font = 0; hires_font && font < font_count; ++font) add_font(images, font);
    if (hires_title) add_title(images);
    return images.empty() ? nullptr : std::make_shared<const WantedImages>(std::move(images));
}

}
