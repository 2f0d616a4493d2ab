#include "rhi/image_files.h"

#include <cstring>

#define STB_IMAGE_IMPLEMENTATION
#define STB_IMAGE_STATIC
#define STBI_ONLY_PNG
#include <stb/stb_image.h>

#define STB_IMAGE_WRITE_IMPLEMENTATION
#define STB_IMAGE_WRITE_STATIC
#define STBI_WRITE_NO_STDIO
#include <stb/stb_image_write.h>

namespace rhi {

constexpr uint32_t largest_image = 16384;

static bool beginsWith(std::span<const uint8_t> file, std::string_view magic)
{
    return file.size() >= magic.size() && std::memcmp(file.data(), magic.data(), magic.size()) == 0;
}

static std::optional<Image> readPng(std::span<const uint8_t> file)
{
    int width, height, channels;
    const int size = int(std::min<std::size_t>(file.size(), INT32_MAX));
    if (!stbi_info_from_memory(file.data(), size, &width, &height, &channels)) return {};
    if (uint32_t(width) > largest_image || uint32_t(height) > largest_image) return {};
    stbi_uc* const pixels = stbi_load_from_memory(file.data(), size, &width, &height, &channels, 4);
    if (!pixels) return {};
    Image image{Format::R8G8B8A8_UNORM, uint32_t(width), uint32_t(height)};
    image.texels.assign(pixels, pixels + image.levelBytes(0));
    stbi_image_free(pixels);
    return image;
}

std::vector<std::byte> encodePng(uint32_t width, uint32_t height, const uint8_t* texels)
{
    constexpr int channels = 4;
    const auto append = [](void* file, void* data, int size) {
        const auto* const bytes = static_cast<const std::byte*>(data);
        static_cast<std::vector<std::byte>*>(file)->insert(static_cast<std::vector<std::byte>*>(file)->end(), bytes,
                                                           bytes + size);
    };
    std::vector<std::byte> file;
    stbi_write_png_to_func(append, &file, int(width), int(height), channels, texels, int(width) * channels);
    return file;
}

namespace {

// The numbers of the formats that DDS files name, as far as shaders can sample them. Those without a type hold what most do.
struct FormatNumber {
    uint32_t number;
    VkFormat format;
    uint32_t blockBytes, blockTexels = 1;
};
constexpr FormatNumber formats[] = {
    {2, VK_FORMAT_R32G32B32A32_SFLOAT, 16},
    {6, VK_FORMAT_R32G32B32_SFLOAT, 12},
    {10, VK_FORMAT_R16G16B16A16_SFLOAT, 8},
    {11, VK_FORMAT_R16G16B16A16_UNORM, 8},
    {13, VK_FORMAT_R16G16B16A16_SNORM, 8},
    {16, VK_FORMAT_R32G32_SFLOAT, 8},
    {27, VK_FORMAT_R8G8B8A8_UNORM, 4},
    {28, VK_FORMAT_R8G8B8A8_UNORM, 4},
    {31, VK_FORMAT_R8G8B8A8_SNORM, 4},
    {34, VK_FORMAT_R16G16_SFLOAT, 4},
    {35, VK_FORMAT_R16G16_UNORM, 4},
    {37, VK_FORMAT_R16G16_SNORM, 4},
    {41, VK_FORMAT_R32_SFLOAT, 4},
    {49, VK_FORMAT_R8G8_UNORM, 2},
    {51, VK_FORMAT_R8G8_SNORM, 2},
    {54, VK_FORMAT_R16_SFLOAT, 2},
    {56, VK_FORMAT_R16_UNORM, 2},
    {58, VK_FORMAT_R16_SNORM, 2},
    {61, VK_FORMAT_R8_UNORM, 1},
    {63, VK_FORMAT_R8_SNORM, 1},
    {70, VK_FORMAT_BC1_RGBA_UNORM_BLOCK, 8, 4},
    {71, VK_FORMAT_BC1_RGBA_UNORM_BLOCK, 8, 4},
    {72, VK_FORMAT_BC1_RGBA_SRGB_BLOCK, 8, 4},
    {73, VK_FORMAT_BC2_UNORM_BLOCK, 16, 4},
    {74, VK_FORMAT_BC2_UNORM_BLOCK, 16, 4},
    {75, VK_FORMAT_BC2_SRGB_BLOCK, 16, 4},
    {76, VK_FORMAT_BC3_UNORM_BLOCK, 16, 4},
    {77, VK_FORMAT_BC3_UNORM_BLOCK, 16, 4},
    {78, VK_FORMAT_BC3_SRGB_BLOCK, 16, 4},
    {79, VK_FORMAT_BC4_UNORM_BLOCK, 8, 4},
    {80, VK_FORMAT_BC4_UNORM_BLOCK, 8, 4},
    {81, VK_FORMAT_BC4_SNORM_BLOCK, 8, 4},
    {83, VK_FORMAT_BC5_UNORM_BLOCK, 16, 4},
    {84, VK_FORMAT_BC5_SNORM_BLOCK, 16, 4},
    {87, VK_FORMAT_B8G8R8A8_UNORM, 4},
    {95, VK_FORMAT_BC6H_UFLOAT_BLOCK, 16, 4},
    {96, VK_FORMAT_BC6H_SFLOAT_BLOCK, 16, 4},
    {98, VK_FORMAT_BC7_UNORM_BLOCK, 16, 4},
    {99, VK_FORMAT_BC7_SRGB_BLOCK, 16, 4},
};

constexpr uint32_t letters(const char (&code)[5])
{
    return uint32_t(code[0]) | uint32_t(code[1]) << 8 | uint32_t(code[2]) << 16 | uint32_t(code[3]) << 24;
}

// Older files describe their pixels: by a code, or by the bits of each channel.
enum PixelFlags : uint32_t { HasCode = 0x4, HasColors = 0x40, HasLuminance = 0x20000, HasSignedPair = 0x80000 };
struct PixelFormat {
    uint32_t flags, code, bits, red, green, blue, alpha;
};
constexpr struct {
    uint32_t number;
    PixelFormat pixels;
} olderFormats[] = {
    {71, {HasCode, letters("DXT1")}},
    {74, {HasCode, letters("DXT2")}},
    {74, {HasCode, letters("DXT3")}},
    {77, {HasCode, letters("DXT4")}},
    {77, {HasCode, letters("DXT5")}},
    {80, {HasCode, letters("ATI1")}},
    {80, {HasCode, letters("BC4U")}},
    {81, {HasCode, letters("BC4S")}},
    {83, {HasCode, letters("ATI2")}},
    {83, {HasCode, letters("BC5U")}},
    {84, {HasCode, letters("BC5S")}},
    {61, {HasCode, 28}},
    {11, {HasCode, 36}},
    {13, {HasCode, 110}},
    {54, {HasCode, 111}},
    {34, {HasCode, 112}},
    {10, {HasCode, 113}},
    {41, {HasCode, 114}},
    {16, {HasCode, 115}},
    {2, {HasCode, 116}},
    {28, {HasColors, 0, 32, 0xFF, 0xFF00, 0xFF0000, 0xFF000000}},
    {87, {HasColors, 0, 32, 0xFF0000, 0xFF00, 0xFF, 0xFF000000}},
    {35, {HasColors, 0, 32, 0xFFFF, 0xFFFF0000, 0, 0}},
    {41, {HasColors, 0, 32, 0xFFFFFFFF, 0, 0, 0}},
    {61, {HasLuminance, 0, 8, 0xFF, 0, 0, 0}},
    {56, {HasLuminance, 0, 16, 0xFFFF, 0, 0, 0}},
    {49, {HasLuminance, 0, 16, 0xFF, 0, 0, 0xFF00}},
    {49, {HasLuminance, 0, 8, 0xFF, 0, 0, 0xFF00}},  // only the grey's bits are counted
    {51, {HasSignedPair, 0, 16, 0xFF, 0xFF00, 0, 0}},
    {31, {HasSignedPair, 0, 32, 0xFF, 0xFF00, 0xFF0000, 0xFF000000}},
    {37, {HasSignedPair, 0, 32, 0xFFFF, 0xFFFF0000, 0, 0}},
};

struct DdsHeader {
    uint32_t magic, size, flags, height, width, pitch, depth, mipLevels, unused[11];
    uint32_t pixelSize;
    PixelFormat pixels;
    uint32_t caps, caps2, more[3];
};
static_assert(sizeof(DdsHeader) == 128);

struct NewerDdsHeader {
    uint32_t format, dimension, misc, arraySize, misc2;
};

}

static uint32_t findNumber(const PixelFormat& pixels)
{
    for (const auto& [number, known] : olderFormats) {
        if (!(pixels.flags & known.flags)) continue;
        if (known.flags == HasCode ? pixels.code == known.code
                                   : pixels.bits == known.bits && std::memcmp(&pixels.red, &known.red, 16) == 0)
            return number;
    }
    return 0;
}

std::optional<Image> describeImage(uint32_t formatNumber, uint32_t width, uint32_t height, uint32_t mipLevels)
{
    const auto format = std::ranges::find(formats, formatNumber, &FormatNumber::number);
    if (format == std::end(formats) || std::min({width, height, mipLevels}) == 0 || std::max(width, height) > largest_image)
        return {};
    const uint32_t levels = std::min(mipLevels, uint32_t(std::bit_width(std::max(width, height))));
    return Image{Format(format->format), width, height, levels, format->blockTexels, format->blockBytes, {}};
}

static std::optional<Image> readDds(std::span<const uint8_t> file)
{
    constexpr uint32_t cube = 0x200, volume = 0x200000, newer_cube = 4, line = 2, flat = 3;
    DdsHeader header;
    if (file.size() < sizeof(header)) return {};
    std::memcpy(&header, file.data(), sizeof(header));
    file = file.subspan(sizeof(header));
    uint32_t number = findNumber(header.pixels);
    if (header.pixels.flags & HasCode && header.pixels.code == letters("DX10")) {
        NewerDdsHeader newer;
        if (file.size() < sizeof(newer)) return {};
        std::memcpy(&newer, file.data(), sizeof(newer));
        file = file.subspan(sizeof(newer));
        if ((newer.dimension != line && newer.dimension != flat) || newer.misc & newer_cube) return {};
        if (newer.dimension == line) header.height = 1;
        number = newer.format;
    }

    std::optional<Image> image =
        describeImage(number, std::max(header.width, 1u), std::max(header.height, 1u), std::max(header.mipLevels, 1u));
    if (!image || header.caps2 & (cube | volume)) return {};
    uint64_t size = 0;
    for (uint32_t level = 0; level < image->mipLevels; ++level) size += image->levelBytes(level);
    if (size > file.size()) return {};
    image->texels.assign(file.begin(), file.begin() + std::ptrdiff_t(size));
    return image;
}

std::optional<Image> readImage(std::span<const uint8_t> file)
{
    if (beginsWith(file, "DDS ")) return readDds(file);
    if (beginsWith(file, "\x89PNG")) return readPng(file);
    return {};
}

// Hardly any GPU has textures with three numbers for a texel.
static Image addAlpha(const Image& image)
{
    constexpr float opaque = 1;
    Image result{Format::R32G32B32A32_FLOAT, image.width, image.height, image.mipLevels, 1, 16, {}};
    const auto* const alpha = reinterpret_cast<const uint8_t*>(&opaque);
    for (auto texel = image.texels.begin(); texel != image.texels.end(); texel += image.blockBytes) {
        result.texels.insert(result.texels.end(), texel, texel + image.blockBytes);
        result.texels.insert(result.texels.end(), alpha, alpha + sizeof(opaque));
    }
    return result;
}

// Pictures with one number for a texel are grey, and a second one is their alpha. The GPU would show them red and green.
static VkComponentMapping channelsOf(Format format)
{
    constexpr VkComponentSwizzle grey = VK_COMPONENT_SWIZZLE_R;
    switch (VkFormat(format)) {
    case VK_FORMAT_R8_UNORM:
    case VK_FORMAT_R16_UNORM:
    case VK_FORMAT_BC4_UNORM_BLOCK: return {grey, grey, grey, VK_COMPONENT_SWIZZLE_ONE};
    case VK_FORMAT_R8G8_UNORM: return {grey, grey, grey, VK_COMPONENT_SWIZZLE_G};
    default: return {};
    }
}

std::unique_ptr<RenderTexture> createTexture(RenderDevice& device, RenderCommandList& list, const Image& image,
                                             std::unique_ptr<RenderBuffer>& upload)
{
    if (VkFormat(image.format) == VK_FORMAT_R32G32B32_SFLOAT) return createTexture(device, list, addAlpha(image), upload);
    auto texture = device.createTexture({.width = image.width,
                                         .height = image.height,
                                         .format = image.format,
                                         .mipLevels = image.mipLevels,
                                         .channels = channelsOf(image.format)});
    upload = device.createBuffer({image.texels.size(), Heap::Upload});
    if (!texture || !upload) return nullptr;
    std::memcpy(upload->map(), image.texels.data(), image.texels.size());
    list.barrier(*texture, TextureLayout::CopyDestination, Copy);
    uint64_t offset = 0;
    for (uint32_t level = 0; level < image.mipLevels; ++level) {
        const uint32_t width = std::max(image.width >> level, 1u), height = std::max(image.height >> level, 1u);
        list.copyToTexture(*texture, {*upload, offset, width, height, image.rowBlocks(level) * image.blockTexels}, level);
        offset += image.levelBytes(level);
    }
    list.barrier(*texture, TextureLayout::ShaderRead, AllStages);
    return texture;
}

}
