// Which textures the GPU needs. Those of the same hash are decoded, or replaced, once.
#pragma once

#include "renderer/record/textures/texture_hash.h"

#include <unordered_map>
#include <unordered_set>
#include <vector>

namespace Vantor {

// What the texture cache needs to make a texture that it doesn't have yet.
struct TextureUpload {
    u64 hash = 0;
    u16 width = 0, height = 0;
    u32 tlut = NoPalette;
    TileDescriptor tile;
    bool decode = false;   // make colours of the tile; else keep the bytes as they are
    std::vector<u8> tmem;  // none for a texture that only a replacement can give
};

// Names one load, or one for each part, that wrote all that a tile reads; 0 if there were more. It is found much faster than
// the hash, and means the same as long as the loads keep their numbers.
u64 uniformLoadKey(const Tmem& tmem, const TileDescriptor& tile, u32 width, u32 height, u32 tlut);

class TextureManager {
    std::unordered_set<u64> queuedHashes;
    std::unordered_map<u64, u64> uniformKeyHashes;
    std::vector<TextureUpload>& uploads;

public:
    explicit TextureManager(std::vector<TextureUpload>& uploads) : uploads(uploads) {}

    void useHashedTexture(u64 hash, u16 width, u16 height);
    u64 useTMEMRange(const Tmem& tmem, u32 start, u32 size, u16 width, u16 height);
    u64 useTileTexture(const Tmem& tmem, const TileDescriptor& tile, u16 width, u16 height, u32 tlut);

    void forgetLoads() { uniformKeyHashes.clear(); }

    // The cache dropped them, so they must be uploaded anew when they are drawn again.
    void removeHashes(std::span<const u64> hashes);
};

}
