/*
 * Makes the key of a draw call and compares it with that of a preset. makeDrawCallKey gathers the
 * modes and texture hashes, and matches then asks only for what the preset's mask names.
 */
#include "renderer/tools/presets/presets.h"

#include "renderer/record/rdp/draw_calls.h"

namespace Vantor {

// As the game draws its textures they may stand in any order. Behind the first gap of the other key nothing is found.
bool DrawCallKey::texturesFoundIn(const DrawCallKey& other) const
{
    const auto gap = std::ranges::find(other.tmemHashes, 0u);
    // Gaps of this key are skipped, but not those of the other: B, A is not found in A, 0, B.
    // Repeats do not count, and one direction does not prove equality, so matches asks both ways.
    return std::ranges::all_of(tmemHashes,
                               [&](u64 hash) { return hash == 0 || std::find(other.tmemHashes.begin(), gap, hash) != gap; });
}

DrawCallKey makeDrawCallKey(const Workload& workload, const DrawCall& call)
{
    DrawCallKey key{.combineL = call.combine.w0,
                    .combineH = call.combine.w1,
                    .otherModeL = call.otherMode.low,
                    .otherModeH = call.otherMode.high,
                    .geometryMode = call.geometryMode};
    // Tiles beyond the eighth do not count.
    for (std::size_t i = 0; i < std::min<std::size_t>(call.tileCount, key.tmemHashes.size()); ++i) {
        const DrawCallTile& tile = workload.drawCallTiles[call.firstTile + i];
        if (!tile.usesTileCopy) key.tmemHashes[i] = tile.hash;
    }
    return key;
}

// Of the combiner, one equal word is enough.
bool PresetDrawCall::matches(const DrawCallKey& call) const
{
    // With no bit set nothing is compared, and every call matches.
    const auto compares = [this](DrawAttribute attribute) { return mask.attribute >> u32(attribute) & 1; };
    if (compares(DrawAttribute::Texture) && !(key.texturesFoundIn(call) && call.texturesFoundIn(key))) return false;
    if (compares(DrawAttribute::Combine) && key.combineL != call.combineL && key.combineH != call.combineH) return false;
    // Only differences inside the mask count: 1100 and 1010 differ in 0110, which a mask of 1000
    // ignores.
    if (compares(DrawAttribute::OtherMode) &&
        ((key.otherModeL ^ call.otherModeL) & mask.otherModeL || (key.otherModeH ^ call.otherModeH) & mask.otherModeH))
        return false;
    return !compares(DrawAttribute::GeometryMode) || !((key.geometryMode ^ call.geometryMode) & mask.geometryMode);
}

}
