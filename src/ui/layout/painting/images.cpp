#include "ui/layout/painting/images.h"

#include "base/log.h"
#include "ui/layout/assets.h"

#include <librsvg/rsvg.h>

namespace zarnui {

constexpr uint32_t bytes_per_pixel = 4;

void Images::queue_image_from_bytes(const std::string& name, std::span<const uint8_t> file)
{
    add(name, {{file.begin(), file.end()}, nullptr});
}

void Images::queue_image_from_bytes_rgba32(const std::string& name, std::span<const uint8_t> pixels, uint32_t width,
                                           uint32_t height)
{
    const uint64_t count = uint64_t(width) * height;
    if (count == 0 || count > pixels.size() / bytes_per_pixel) return add(name, {});
    const auto texture =
        std::make_shared<Texture>(Texture{{rhi::Format::R8G8B8A8_UNORM, width, height, 1, 1, bytes_per_pixel, {}}});
    texture->image.texels.assign(pixels.data(), pixels.data() + count * bytes_per_pixel);
    add(name, {{}, texture});
}

void Images::add(const std::string& name, Named image)
{
    const std::lock_guard lock(mutex);
    if (named.try_emplace(name, std::move(image)).second) ++changes;
}

bool Images::release_image(const std::string& name)
{
    const std::lock_guard lock(mutex);
    const auto entry = named.extract(name);
    if (entry) ++changes;
    return entry && entry.mapped().was_shown;
}

SharedTexture Images::find(const std::string& name)
{
    const std::lock_guard lock(mutex);
    const auto entry = named.find(name);
    if (entry == named.end()) return nullptr;
    Named& image = entry->second;
    if (auto read = rhi::readImage(std::exchange(image.file, {})))
        image.texture = std::make_shared<Texture>(Texture{std::move(*read)});
    image.was_shown = image.texture != nullptr;
    return image.texture;
}

static Point natural_size(RsvgHandle* handle)
{
    double width = 0, height = 0;
    if (rsvg_handle_get_intrinsic_size_in_pixels(handle, &width, &height)) return {float(width), float(height)};
    gboolean has_view = false;
    RsvgRectangle view{};
    rsvg_handle_get_intrinsic_dimensions(handle, nullptr, nullptr, nullptr, nullptr, &has_view, &view);
    return has_view ? Point{float(view.width), float(view.height)} : Point{};
}

Images::Svg& Images::load_svg(const std::string& asset)
{
    const auto [entry, is_new] = svgs.try_emplace(asset);
    Svg& svg = entry->second;
    if (!is_new || asset.empty()) return svg;

    // Read from memory, it can name no further files.
    const std::string text = base::read_file(get_asset_path(asset)).value_or("");
    if (RsvgHandle* const handle =
            rsvg_handle_new_from_data(reinterpret_cast<const guint8*>(text.data()), text.size(), nullptr)) {
        svg.handle = {handle, g_object_unref};
        svg.size = natural_size(handle);
    } else {
        base::log("[dravik] the picture %s can't be read", asset.c_str());
    }
    return svg;
}

Point Images::svg_size(const std::string& asset) { return load_svg(asset).size; }

static SharedTexture render(RsvgHandle* handle, Point size)
{
    const auto width = uint32_t(size.x), height = uint32_t(size.y);
    const auto texture = std::make_shared<Texture>(
        Texture{{rhi::Format::B8G8R8A8_UNORM, width, height, 1, 1, bytes_per_pixel, {}}, Texture::Premultiplied});
    texture->image.texels.resize(texture->image.levelBytes(0));
    cairo_surface_t* const surface = cairo_image_surface_create_for_data(texture->image.texels.data(), CAIRO_FORMAT_ARGB32,
                                                                         int(width), int(height), int(width * bytes_per_pixel));
    cairo_t* const pen = cairo_create(surface);
    const RsvgRectangle area{0, 0, size.x, size.y};
    rsvg_handle_render_document(handle, pen, &area, nullptr);
    cairo_destroy(pen);
    cairo_surface_destroy(surface);
    return texture;
}

SharedTexture Images::draw_svg(const std::string& asset, Point size)
{
    constexpr float largest_side = 4096;  // every GPU has such textures
    size = size * std::min(1.f, largest_side / std::max({size.x, size.y, 1.f}));
    size = {nearest(size.x), nearest(size.y)};
    Svg& svg = load_svg(asset);
    if (!svg.handle || size.x < 1 || size.y < 1) return nullptr;

    std::erase_if(svg.drawn, [](const auto& texture) { return texture.expired(); });
    for (const auto& drawn : svg.drawn)
        if (const SharedTexture texture = drawn.lock(); texture && texture->size() == size) return texture;
    const SharedTexture texture = render(svg.handle.get(), size);
    svg.drawn.push_back(texture);
    return texture;
}

}
