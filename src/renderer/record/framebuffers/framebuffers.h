// Which pictures in the console's memory were drawn, and which textures were loaded from them. The GPU holds them finer than
// memory does, so a texture that comes from one is a copy on the GPU.
#pragma once

#include "renderer/record/framebuffers/ram_copies.h"
#include "renderer/record/framebuffers/vi.h"
#include "renderer/record/textures/images.h"

#include <array>
#include <memory>
#include <optional>
#include <span>
#include <unordered_map>
#include <variant>
#include <vector>

namespace Vantor {

// A part of a framebuffer that became a texture.
struct TileCopyDescriptor {
    u32 address = 0;
    u8 siz = 0, fmt = 0;
    u16 unused = 0;
    u32 left = 0, top = 0, right = 0, bottom = 0;
    u32 width = 0;  // of a row as the tile sees it
    u32 ditherPattern = 0;

    bool isValid() const { return left < right && top < bottom; }
};

// What the GPU has to do between draws.
struct RamChanges {  // merge what the game's processor wrote
    u32 address;
    u64 textureId;
};
struct TileCopy {
    u64 id;
    TileCopyDescriptor source;
};
struct Reinterpretation {  // read a copy's bytes as another format
    u64 sourceId = 0;
    u8 sourceSiz = 0, sourceFmt = 0;
    u64 id = 0;
    u8 siz = 0, fmt = 0;
    bool scalesLeft = true;  // the tile's left edge moves with the copy's scale
    std::array<u32, 2> texelShift{0, 0}, texelMask{~0u, ~0u};
    u64 paletteHash = 0;  // 0 without a palette
    u32 tlut = 0;

    u64 key() const;  // the same for those that give the same
};
using FramebufferOperation = std::variant<RamChanges, TileCopy, Reinterpretation>;

// A picture in the console's memory that was drawn.
struct Framebuffer {
    enum WriteType : u8 { Unwritten, WrittenAsColor, WrittenAsDepth };

    u32 addressStart = 0, addressEnd = 0;
    u8 siz = 0;
    u32 width = 0, height = 0;
    u32 frameHeight = 0;    // the most that this workload drew
    u32 maxHeight = 0;      // the most since the width or the pixel size changed
    u32 ramRowsLoaded = 0;  // how many rows the render target has from memory

    FixedRect dirtyRect;  // what was drawn since its content last moved elsewhere
    u8 lastWriteFmt = 0;
    WriteType lastWriteType = Unwritten;
    u64 lastWriteOperationId = 0, lastAcquired = 0;

    u32 ramBytes = 0;  // what was drawn of it, and so is hashed to find what the game's processor wrote
    u32 cpuModifiedBytes = 0;
    u64 ramHash = 0;

    std::array<u32, 4> ditherCounts{};
    bool widthChanged = false, sizChanged = false;
    bool overwritten = false;  // another one was drawn over it

    // The copies made since it was last drawn, by what they copy.
    std::unordered_map<u64, u64> tileCopyCache;
    u64 tileCopyCacheFrame = 0, tileCopyCacheOperation = 0;

    u32 widthBytes(u32 pixels) const { return (pixels << siz) >> 1; }
    bool overlaps(u64 start, u64 end) const { return start < addressEnd && addressStart < end; }
    void resetBounds();
    bool isLastWriteDifferent(WriteType type) const { return lastWriteType != Unwritten && lastWriteType != type; }
    bool takeChanges();  // whether its content is no longer what was drawn last
    void addDitherPatterns(const std::array<u32, 4>& counts);
    u32 bestDitherPattern() const;
};

// What a part of texture memory holds of a framebuffer. Addresses are in words of 64 bits.
struct TmemRange {
    u32 tmemStart = 0, tmemEnd = 0;
    TileCopyDescriptor descriptor;  // only its address when no copy could be made
    u64 copyId = 0;
    bool overlapFlag = false;  // it was loaded from what this workload draws

    bool overlaps(u32 start, u32 end) const { return start < tmemEnd && tmemStart < end; }
};

// The copy that a tile reads.
struct TmemTile {
    u64 copyId = 0;
    u32 width = 0, height = 0;
    u8 siz = 0, fmt = 0;
    bool needsReinterpretation = false;
    bool framebufferOverlap = false;  // also without a copy
};

class FramebufferManager {
    struct CopyTarget {
        u32 width, height;  // rounded up, so that copies of nearly the same size can take turns
        u64 lastUsedFrame;
    };

    std::unordered_map<u32, Framebuffer> framebuffers;
    std::vector<TmemRange> tmemRanges;
    std::vector<CopyTarget> copyTargets;  // the first has id 1
    std::unordered_map<u64, u64> reinterpretations;
    u64 frame = 0, operationCounter = 0, acquireCount = 0;

    void eraseTmemRange(u32 start, u32 end);

public:
    Framebuffer& acquire(u32 address, u8 siz, u32 width, u32 height);  // of too many, the oldest is forgotten
    Framebuffer* get(u32 address);
    bool contains(u32 address) const { return framebuffers.contains(address); }
    Framebuffer* findMatchingTile(u64 start, u64 end);  // the last drawn one that reaches into a part of memory
    void markOverlapping(const Framebuffer& drawn, u64 start, u64 end);
    u64 nextOperationId() { return ++operationCounter; }
    void resetFrame();

    // What the video interface shows.
    u32 findBestVI(const VI& vi) const;
    VI::Size clampedVIRect(VI vi) const;

    // What the game's processor wrote into pictures since they were drawn.
    void hashTracking(const Rdram& rdram);
    void snapshotRam(const Rdram& rdram, RdramCopyBuffer& copies, u32 pair) const;
    std::vector<Framebuffer*> findChangedRam(const Rdram& rdram);
    void discardFramebuffers(std::span<const u32> addresses);

    // Notes what a load puts into texture memory. When that comes from a framebuffer, the copy it needs joins the operations.
    void recordLoad(const LoadOperation& load, bool makesCopies, std::vector<FramebufferOperation>& operations);
    std::optional<TileCopyDescriptor> tileBounds(const Framebuffer& source, const LoadOperation& load) const;
    TmemTile findTmemTile(const TileDescriptor& tile, u32 start, u32 end, bool hasPalette) const;
    u64 tileCopyHash(u64 copyId, u32 tmem) const;
    void clearTmemFlags();

    u64 acquireTileCopyId(u32 width, u32 height);                      // 0 when there are too many
    u64& reinterpretation(u64 key) { return reinterpretations[key]; }  // 0 until this workload has made it
};

}
