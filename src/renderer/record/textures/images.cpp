#include "renderer/record/textures/images.h"

#include "renderer/record/hash.h"

#include <array>
#include <cmath>

namespace Vantor {

f32 TileAxis::scale() const { return std::exp2(f32(shift > 10 ? 16 - shift : -shift)); }

u16 TileAxis::sampleSize() const
{
    const u32 clampSize = clamps() ? u32(std::max((end - start + 4) >> 2, 1)) : 0xFFFF;
    return u16(std::min(period(), clampSize));
}

u32 TileAxis::samplerMode() const { return clamps() ? 2 : mode & addressMirror; }

// The GPU clamps at a texture's edge, the console anywhere.
bool TileAxis::hasSampler() const { return mask == 0 || !clamps() || (end + 4) / 4 - start / 4 == 1 << mask; }

s32 TileAxis::reachableSize(s32 lowest, s32 highest) const
{
    const s32 first = start >> 2;
    s32 size = std::numeric_limits<s32>::max(), offset = std::numeric_limits<s32>::min();
    if (lowest <= highest) {
        size = guest::truncate(std::ceil(f32(highest) * scale())) - first;
        offset = guest::truncate(f32(lowest) * scale()) - first;
    }
    if (clamps()) {
        offset = std::max(offset, 0);
        size = std::min(size, (end - start + 3) >> 2);
    }
    if (mask) size = offset < 0 ? 1 << mask : std::min(1 << mask, size);
    return size;
}

constexpr u32 longest_block = 2048;

bool LoadOperation::isSound() const
{
    if (type == Block) return tile.uls <= tile.lrs && tile.lrs < longest_block;
    return tile.uls <= tile.lrs && tile.ult <= tile.lrt;
}

LoadOperation::Source LoadOperation::source() const
{
    const int fraction = type == Block ? 0 : 2;
    const u32 left = tile.uls >> fraction, top = tile.ult >> fraction, right = tile.lrs >> fraction;
    Source source;
    source.stride = image.rowBytes();
    source.start = image.address + (left << image.siz >> 1) + source.stride * top;
    source.rows = type == Block ? 1 : (tile.lrt >> fraction) - top + 1;
    source.words = type == Palette ? right - left + 1 : ((right - left) >> (4 - tile.siz)) + 1;
    source.rowBytes = source.words * (type == Palette ? 2 : 8);
    source.end = source.start + u64(source.stride) * (source.rows - 1) + source.rowBytes;
    return source;
}

u64 LoadOperation::key() const
{
    const u16 numbers[] = {tile.line,
                           tile.tmem,
                           tile.uls,
                           tile.ult,
                           tile.lrs,
                           tile.lrt,
                           u16(image.address >> 16),
                           u16(image.address),
                           image.width,
                           u16(type << 8 | tile.palette),
                           u16(tile.fmt << 8 | tile.siz),
                           u16(image.fmt << 8 | image.siz)};
    return hash(std::to_array(numbers));
}

}
