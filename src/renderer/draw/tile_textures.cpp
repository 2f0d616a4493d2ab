/*
 * Chooses a texture for each tile of a workload and gathers the textures of a draw call into a
 * descriptor set. prepare must run first: it fills sources and gpuTiles, which have the same
 * indices as the workload's drawCallTiles. findSet then looks up a call's tiles in sources, and
 * makes a set only when no earlier call had the same textures and samplers. A source without a
 * texture passes through prepare unnoticed, and makes findSet return null for the calls that need
 * it.
 */
#include "renderer/draw/tile_textures.h"

namespace Vantor {

void TileTextures::prepare(RenderWorker& worker, const Workload& workload, TextureCache& cache, const FramebufferCopies& copies)
{
    constexpr u64 patience = 60;
    ++frame;
    // A set last used in frame 10 is still there in frame 70 and goes in frame 71.
    std::erase_if(sets, [&](const auto& entry) { return entry.second.lastUsed + patience < frame; });
    // If this failed before, it is tried again with each workload.
    if (!blank) createBlank(*worker.list);

    held.clear();
    sources.clear();
    tmemPool.clear();
    gpuTiles.assign(workload.drawCallTiles.size(), {{1, 1}, {1, 1}, {0, 0}, {~0u, ~0u}, {1, 1, 1}, 0, 0, 0, {}});
    for (std::size_t i = 0; i < gpuTiles.size(); ++i) {
        const DrawCallTile& tile = workload.drawCallTiles[i];
        const FramebufferCopy* const copy = tile.usesTileCopy ? copies.find(tile.hash) : nullptr;
        // An unused tile gets the blank texture rather than null, which would keep the whole call
        // from being drawn.
        if (!tile.used) sources.push_back({blank.get(), 0});
        else if (copy) sources.push_back(useCopy(tile, *copy, gpuTiles[i]));
        else if (tile.usesTileCopy) sources.push_back({nullptr, 0});
        else sources.push_back(useTexture(tile, cache, gpuTiles[i]));
    }
}

// The game may well draw with it, when it has loaded no texture.
void TileTextures::createBlank(rhi::RenderCommandList& list)
{
    blank = device.createTexture({.width = 1, .format = rhi::Format::R8G8B8A8_UNORM, .usage = rhi::RenderTarget});
    if (!blank) return;
    list.barrier(*blank, rhi::TextureLayout::ColorWrite, rhi::Graphics);
    list.setFramebuffer({blank.get()});
    list.clearColor({0, 0, 0, 0});
    list.barrier(*blank, rhi::TextureLayout::ShaderRead, rhi::Graphics);
}

TileTextures::Source TileTextures::useCopy(const DrawCallTile& tile, const FramebufferCopy& copy, GPUTile& gpuTile) const
{
    const auto [width, height] = copy.texture->size();
    // A copy 640 pixels wide, for a tile whose copy has a width of 320, gives a scale of 2.
    gpuTile.tcScale = {float(copy.width) / float(tile.copy.width), float(copy.height) / float(tile.copy.height)};
    gpuTile.ulScale = {copy.scalesLeft ? gpuTile.tcScale[0] : 1, gpuTile.tcScale[1]};
    gpuTile.texelShift = copy.texelShift;
    gpuTile.texelMask = copy.texelMask;
    gpuTile.textureDimensions = {float(width), float(height), 1};
    gpuTile.flags = tileHighResolution | (tile.reinterpret ? 0 : tileAlphaIsCoverage);
    return {copy.texture.get(), copy.textureId};
}

TileTextures::Source TileTextures::useReplacement(const DrawCallTile& tile, const Replacement& replacement, GPUTile& gpuTile)
{
    // Holding a share keeps the texture alive until the next prepare, even if the cache evicts it.
    // The same goes for useTexture.
    const Texture& texture = *held.emplace_back(replacement.texture);
    const float width = float(texture.colors->width), height = float(texture.colors->height);
    // A replacement 256 pixels wide for a tile that samples 64 gives a scale of 4.
    gpuTile.ulScale = gpuTile.tcScale = {width / tile.sampleWidth, height / tile.sampleHeight};
    gpuTile.textureDimensions = {width, height, float(texture.mipmaps)};
    gpuTile.flags =
        tileHighResolution | (texture.mipmaps > 1 ? tileHasMipmaps : 0) | (replacement.halfShift ? tileHalfShift : 0);
    return {texture.colors.get(), texture.id};
}

TileTextures::Source TileTextures::useTexture(const DrawCallTile& tile, TextureCache& cache, GPUTile& gpuTile)
{
    const Replacement replacement = cache.replacements.find(tile.hash);
    if (replacement.texture) return useReplacement(tile, replacement, gpuTile);

    const std::shared_ptr<const Texture> texture = cache.find(tile.hash);
    if (!texture) return {nullptr, 0};
    held.push_back(texture);
    // The size must match exactly, since an element of tmemPool has room for just that many bytes.
    if (tile.rawTmem && texture->bytes.size() == Tmem::size) {
        gpuTile.flags = tileRawTmem;
        gpuTile.textureIndex = u32(tmemPool.size());
        std::ranges::copy(texture->bytes, tmemPool.emplace_back().begin());
        // The shader takes the texels from tmemPool at textureIndex, so the blank texture merely
        // fills the binding. With the id 0 for all such tiles, their calls can share sets.
        return {blank.get(), 0};
    }
    // Without colors, as after a failed decode, the source's texture is null and findSet refuses
    // the call.
    if (texture->colors) gpuTile.textureDimensions = {float(texture->colors->width), float(texture->colors->height), 1};
    return {texture->colors.get(), texture->id};
}

// Without one of its own, a tile is addressed by the shader.
const rhi::RenderSampler& TileTextures::samplerOf(u32 number) const
{
    constexpr std::size_t clamps = 8;
    // Numbers 1 to 8 take samplers 0 to 7. The rest, 0 and 9 to 15, take sampler 8.
    return *library.linear.samplers[number > 0 && number <= clamps ? number - 1 : clamps];
}

const rhi::RenderDescriptorSet* TileTextures::findSet(const Workload& workload, const DrawCall& call)
{
    const u32 flags = workload.renderParams[call.callIndex].flags;
    const std::size_t count = std::min<std::size_t>(call.tileCount, tilesPerCall);
    // Slots beyond the call's tiles stay 0, which stands for the blank texture and sampler 8.
    Key key{};
    for (std::size_t i = 0; i < count; ++i) {
        const std::size_t tile = call.firstTile + i;
        if (!sources[tile].texture) return nullptr;
        // With dynamic tiles each tile has its own sampler number. Otherwise the flags hold two:
        // one for the first tile, and one that all later tiles share.
        const u32 sampler = flags & renderDynamicTiles
                                ? workload.rdpTiles[tile].nativeSampler
                                : flags >> (i ? renderTile1NativeSampler : renderTile0NativeSampler) & 15;
        // The sampler must fit into four bits, or it would change the id. Texture 5 with sampler 3
        // gives 83, and 83 & 15 is 3 again below.
        key[i] = sources[tile].id << 4 | sampler;
    }

    Set& found = sets[key];
    found.lastUsed = frame;
    // A set that couldn't be made leaves a null here, so the next call with this key tries again.
    if (found.set || !blank) return found.set.get();
    found.set = device.createDescriptorSet(tileTextureSet);
    // Fills all slots, also those that the call doesn't use, so that the set has no empty binding.
    for (u32 i = 0; found.set && i < tilesPerCall; ++i) {
        found.set->setTexture(bindTileTextures + i, i < count ? *sources[call.firstTile + i].texture : *blank);
        found.set->setSampler(bindTileSamplers + i, samplerOf(key[i] & 15));
    }
    return found.set.get();
}

}
