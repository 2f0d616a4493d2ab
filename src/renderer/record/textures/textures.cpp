#include "renderer/record/textures/textures.h"

#include "renderer/record/hash.h"

#include <algorithm>
#include <array>
#include <cstring>

namespace Vantor {

u64 uniformLoadKey(const Tmem& tmem, const TileDescriptor& tile, u32 width, u32 height, u32 tlut)
{
    const u32 limit = tile.tmemSize(tlut), start = tile.tmem * 8 % limit;
    const u64 length = height ? (tile.tmemBytes(width, height) + 7) / 8 * 8 : 0;
    if (length == 0 || start + length > limit) return 0;

    struct {
        u32 load, otherHalf, palette, tlut;
        u16 width, height, line, tmem;
        u8 siz, fmt, paletteNumber, unused;
    } key{tmem.loadOf(start, u32(length)),
          0,
          0,
          tlut,
          u16(width),
          u16(height),
          tile.line,
          tile.tmem,
          tile.siz,
          tile.fmt,
          tile.palette,
          0};
    if (!key.load) return 0;
    if (tile.isRGBA32() && !(key.otherHalf = tmem.loadOf(start + Tmem::half, u32(length)))) return 0;
    const PaletteArea palette(tile);
    if (tlut && !(key.palette = tmem.loadOf(palette.start, palette.size))) return 0;
    return std::max<u64>(hash(key), 1);
}

void TextureManager::useHashedTexture(u64 hash, u16 width, u16 height)
{
    if (queuedHashes.insert(hash).second) uploads.push_back({hash, width, height, NoPalette, {}, false, {}});
}

u64 TextureManager::useTMEMRange(const Tmem& tmem, u32 start, u32 size, u16 width, u16 height)
{
    const auto& bytes = tmem.bytes();
    std::vector<u8> range(bytes.begin() + start, bytes.begin() + start + size);
    for (const u32 end : {start, size}) range.insert(range.end(), {u8(end), u8(end >> 8)});
    const u64 key = hash(range);  // packs name pictures by it
    if (queuedHashes.insert(key).second)
        uploads.push_back({key, width, height, NoPalette, {}, false, {bytes.begin(), bytes.end()}});
    return key;
}

u64 TextureManager::useTileTexture(const Tmem& tmem, const TileDescriptor& tile, u16 width, u16 height, u32 tlut)
{
    const u64 key = uniformLoadKey(tmem, tile, width, height, tlut);
    const auto known = key ? uniformKeyHashes.find(key) : uniformKeyHashes.end();
    if (known != uniformKeyHashes.end()) return known->second;

    const u64 hash = hashTmemTexture(tmem, tile, width, height, tlut);
    if (key) uniformKeyHashes.emplace(key, hash);
    if (queuedHashes.insert(hash).second) {
        const auto& bytes = tmem.bytes();
        uploads.push_back({hash, width, height, tlut, tile, true, {bytes.begin(), bytes.end()}});
    }
    return hash;
}

void TextureManager::removeHashes(std::span<const u64> hashes)
{
    for (const u64 hash : hashes) queuedHashes.erase(hash);
}

}
