#include "renderer/tools/dumps/thumbnail.h"

namespace Vantor {

// The channels of a pixel that has 8 or 16 bits for each, with room beside them for the sum of a row.
template <class Pixel> static u64 spread(const u8* place)
{
    constexpr u64 channels = 0x00FF00FF00FF00FF;
    Pixel pixel;
    std::memcpy(&pixel, place, sizeof pixel);
    if constexpr (sizeof(Pixel) == 8) return pixel >> 8 & channels;
    const u64 pairs = (u64(pixel) << 16 | pixel) & 0x0000FFFF0000FFFF;
    return (pairs << 8 | pairs) & channels;
}

// Each pixel is the average of a square. A GPU's memory is slow to read, so each is read once, and all of it at once.
template <class Pixel> static void average(const ShownPixels& picture, u32 size, Thumbnail& result)
{
    u8* next = result.pixels.data();
    for (u32 row = 0; row < result.height; ++row)
        for (u32 column = 0; column < result.width; ++column) {
            std::array<u32, 3> sums{};
            for (u32 i = 0; i < size; ++i) {
                const u8* const place =
                    picture.pixels + std::size_t(row * size + i) * picture.rowBytes + column * size * sizeof(Pixel);
                u64 sum = 0;
                for (u32 k = 0; k < size; ++k) sum += spread<Pixel>(place + k * sizeof(Pixel));
                for (std::size_t channel = 0; channel < 3; ++channel) sums[channel] += u16(sum >> 16 * channel);
            }
            for (const u32 sum : sums) *next++ = u8(sum / (size * size));
        }
}

Thumbnail shrink(const ShownPixels& picture)
{
    constexpr u32 widest = 640;
    const u32 size = std::max((picture.width + widest - 1) / widest, 1u);
    Thumbnail result{picture.width / size, picture.height / size, {}};
    result.pixels.resize(std::size_t(result.width) * result.height * 3);
    if (picture.has16Bits) average<u64>(picture, size, result);
    else average<u32>(picture, size, result);
    return result;
}

}
