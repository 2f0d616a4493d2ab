// Textures from files: PNG, and DDS with all its levels.
#pragma once

#include "rhi/device.h"

#include <optional>

namespace rhi {

struct Image {
    Format format = Format::Unknown;
    uint32_t width = 0, height = 0, mipLevels = 1;
    uint32_t blockTexels = 1, blockBytes = 4;  // compressed formats pack squares of texels
    std::vector<uint8_t> texels;               // level after level

    uint32_t rowBlocks(uint32_t level) const { return blocks(width, level); }
    uint32_t rows(uint32_t level) const { return blocks(height, level); }
    uint64_t levelBytes(uint32_t level) const { return uint64_t(rowBlocks(level)) * rows(level) * blockBytes; }

private:
    uint32_t blocks(uint32_t size, uint32_t level) const
    {
        return (std::max(size >> level, 1u) + blockTexels - 1) / blockTexels;
    }
};

// Nothing when the file is damaged, or holds what is no plain picture or no GPU can show.
std::optional<Image> readImage(std::span<const uint8_t> file);
inline std::optional<Image> readImage(std::span<const std::byte> file)
{
    return readImage({reinterpret_cast<const uint8_t*>(file.data()), file.size()});
}

// A picture with four bytes for each of its texels: red, green, blue and alpha.
std::vector<std::byte> encodePng(uint32_t width, uint32_t height, const uint8_t* texels);

// An image without its texels, in a format as DDS files number them. It has no more levels than its size allows.
std::optional<Image> describeImage(uint32_t formatNumber, uint32_t width, uint32_t height, uint32_t mipLevels);

// Records the upload, whose buffer must live until the list has run. Shaders may read the texture afterwards.
std::unique_ptr<RenderTexture> createTexture(RenderDevice& device, RenderCommandList& list, const Image& image,
                                             std::unique_ptr<RenderBuffer>& upload);

}
