/*
 * Keeps a record of each framebuffer by its address, and of the texture memory that was loaded
 * from one. Drawing acquires a record and stamps it with an operation number, so a load can find
 * the framebuffer last drawn at its source. The load cuts older ranges out of texture memory and
 * notes its own, if possible with a GPU copy of the pixels, which a tile looks up later by its
 * words. A new frame lets copies be reused and drops the least recently acquired records above the
 * memory limit. Hashes of the console's memory show what was written since the last look.
 */
#include "renderer/record/framebuffers/framebuffers.h"

#include "renderer/record/framebuffers/picture_sizes.h"
#include "renderer/record/hash.h"
#include "renderer/record/limits.h"
#include "renderer/record/textures/tmem.h"

#include <cmath>

namespace Vantor {

constexpr u32 tmem_words = Tmem::size / 8, half_words = tmem_words / 2;

u64 Reinterpretation::key() const
{
    const u32 formats = u32(sourceSiz << 24 | sourceFmt << 16 | siz << 8 | fmt);
    return hash(std::array<u64, 6>{sourceId, paletteHash, u64(formats) << 32 | tlut, scalesLeft,
                                   u64(texelShift[0]) << 32 | texelShift[1], u64(texelMask[0]) << 32 | texelMask[1]});
}

void Framebuffer::resetBounds()
{
    lastWriteType = Unwritten;
    dirtyRect = {};
}

bool Framebuffer::takeChanges()
{
    // A change is reported once: asking clears it.
    const bool changed = widthChanged || sizChanged || overwritten;
    widthChanged = sizChanged = overwritten = false;
    return changed;
}

void Framebuffer::addDitherPatterns(const std::array<u32, 4>& counts)
{
    for (std::size_t i = 0; i < counts.size(); ++i) ditherCounts[i] += counts[i];
}

u32 Framebuffer::bestDitherPattern() const
{
    return u32(std::max_element(ditherCounts.begin(), ditherCounts.end()) - ditherCounts.begin());
}

// Gives how many bytes of memory it had.
static u32 forgetOldest(auto& framebuffers)
{
    const auto lastUse = [](const auto& entry) { return entry.second.lastAcquired; };
    // Needs at least one entry. The entry is taken out whole, so its size can still be read.
    return framebuffers.extract(std::ranges::min_element(framebuffers, {}, lastUse)).mapped().ramBytes;
}

Framebuffer& FramebufferManager::acquire(u32 address, u8 siz, u32 width, u32 height)
{
    // Makes room before the entry is added, and not for a known address, which adds none.
    if (framebuffers.size() == most_framebuffers && !contains(address)) forgetOldest(framebuffers);
    Framebuffer& framebuffer = framebuffers[address];
    framebuffer.lastAcquired = ++acquireCount;
    // Compared before the new values go in below. A new shape starts its heights anew; otherwise
    // `frameHeight` grows within the frame and `maxHeight` beyond it.
    framebuffer.widthChanged = framebuffer.width != width;
    framebuffer.sizChanged = framebuffer.siz != siz;
    if (framebuffer.widthChanged || framebuffer.sizChanged)
        framebuffer.frameHeight = framebuffer.maxHeight = framebuffer.ramRowsLoaded = 0;
    framebuffer.frameHeight = std::max(framebuffer.frameHeight, height);
    framebuffer.maxHeight = std::max(framebuffer.maxHeight, height);
    framebuffer.height = framebuffer.frameHeight;
    framebuffer.siz = siz;
    framebuffer.width = width;
    framebuffer.addressStart = address;
    framebuffer.addressEnd = address + framebuffer.widthBytes(width) * framebuffer.height;
    return framebuffer;
}

Framebuffer* FramebufferManager::get(u32 address)
{
    const auto found = framebuffers.find(address);
    return found == framebuffers.end() ? nullptr : &found->second;
}

Framebuffer* FramebufferManager::findMatchingTile(u64 start, u64 end)
{
    Framebuffer* last = nullptr;
    for (auto& [address, framebuffer] : framebuffers)
        if (framebuffer.overlaps(start, end) && (!last || framebuffer.lastWriteOperationId >= last->lastWriteOperationId))
            last = &framebuffer;
    return last;
}

void FramebufferManager::markOverlapping(const Framebuffer& drawn, u64 start, u64 end)
{
    for (auto& [address, framebuffer] : framebuffers)
        if (&framebuffer != &drawn && framebuffer.overlaps(start, end)) framebuffer.overwritten = true;
}

void FramebufferManager::resetFrame()
{
    // Copies made before this have an older frame number: their cache entries are dropped at the
    // framebuffer's next copying load, and their targets may be handed out again.
    ++frame;
    reinterpretations.clear();
    u64 bytes = 0;
    for (auto& [address, framebuffer] : framebuffers) {
        framebuffer.frameHeight = 0;
        framebuffer.ditherCounts = {};
        bytes += framebuffer.ramBytes;
    }
    while (bytes > most_framebuffer_bytes) bytes -= forgetOldest(framebuffers);
}

u32 FramebufferManager::findBestVI(const VI& vi) const
{
    // The address from `fbAddress` wins if it has a record. The bare origin is taken when a
    // framebuffer of the interface's width and pixel size starts there.
    const u32 address = vi.fbAddress();
    const auto atOrigin = framebuffers.find(vi.origin);
    if (framebuffers.contains(address) || atOrigin == framebuffers.end()) return address;
    const bool fits = atOrigin->second.width == vi.resolution().width && atOrigin->second.siz == vi.pixelSizeShift();
    return fits ? vi.origin : address;
}

// The interface may show more lines than were drawn. On a television, a few at the edge lie behind its frame.
VI::Size FramebufferManager::clampedVIRect(VI vi) const
{
    vi.heightLimit = 0;
    VI::Size size = vi.resolution();
    const auto found = framebuffers.find(findBestVI(vi));
    if (!size.height || found == framebuffers.end()) return size;
    const Framebuffer& shown = found->second;
    if (shown.width != size.width || shown.siz != vi.pixelSizeShift() || !shown.maxHeight || size.height < shown.maxHeight)
        return size;
    const f32 lines = f32(vi.linesShown()) / (f32(size.width) / f32(vi.width) * 2 * vi.yScaleFactor());
    constexpr f32 hidden_part = 0.1f;
    // With 240 lines shown, 216 is the limit: a framebuffer 220 high is shown with its 220 lines,
    // while one 200 high keeps the requested height, up to 240.
    const bool are_few = f32(shown.maxHeight) >= lines * (1 - hidden_part);
    size.height = are_few ? shown.maxHeight : std::min(size.height, u32(std::ceil(lines)));
    return size;
}

static u64 hashRam(const Rdram& rdram, const Framebuffer& framebuffer)
{
    return hash(rdram.bytes(framebuffer.addressStart, framebuffer.ramBytes));
}

// Must run before resetFrame, which sets the heights to 0: a framebuffer without a height this
// frame keeps its old hash.
void FramebufferManager::hashTracking(const Rdram& rdram)
{
    for (auto& [address, framebuffer] : framebuffers)
        if (framebuffer.frameHeight && framebuffer.ramBytes) framebuffer.ramHash = hashRam(rdram, framebuffer);
}

void FramebufferManager::snapshotRam(const Rdram& rdram, RdramCopyBuffer& copies, u32 pair) const
{
    for (const auto& [address, framebuffer] : framebuffers)
        copies.append(pair, address, rdram.bytes(address, framebuffer.ramBytes));
}

std::vector<Framebuffer*> FramebufferManager::findChangedRam(const Rdram& rdram)
{
    std::vector<Framebuffer*> changed;
    for (auto& [address, framebuffer] : framebuffers) {
        const u64 hash = hashRam(rdram, framebuffer);
        if (hash == framebuffer.ramHash) continue;
        framebuffer.ramHash = hash;
        changed.push_back(&framebuffer);
    }
    return changed;
}

void FramebufferManager::discardFramebuffers(std::span<const u32> addresses)
{
    for (const u32 address : addresses) framebuffers.erase(address);
}

std::optional<TileCopyDescriptor> FramebufferManager::tileBounds(const Framebuffer& source, const LoadOperation& load) const
{
    const auto region = load.source();
    const u32 rowBytes = source.widthBytes(source.width);
    if (!rowBytes) return {};
    u64 start = region.start;
    // A load that starts earlier skips whole rows to keep its column: 100 bytes before, with rows
    // of 640, it goes on 540 bytes in.
    if (start < source.addressStart) start += (source.addressStart - start + rowBytes - 1) / rowBytes * rowBytes;
    if (start >= source.addressEnd || region.end <= start) return {};

    const u32 offset = u32(start) - source.addressStart, row = offset / rowBytes, column = offset % rowBytes;
    const int pixelShift = std::max(source.siz - 1, 0);
    if (offset % (1u << pixelShift)) return {};
    // Bytes to pixels: 20 bytes are 10 pixels of 16 bits, or 40 of 4 bits. A start within a pixel
    // was refused above.
    const auto pixels = [&](u32 bytes) { return bytes >> pixelShift << (source.siz == Bits4); };

    // A block has no rows of its own, so it must follow the framebuffer's.
    const bool block = load.type != LoadOperation::Tile;
    const u32 rows = block ? std::max(u32((region.end - start) / rowBytes), 1u) : region.rows;
    // A block that starts within a row and runs on for several is no rectangle.
    if (block && column && rows > 1) return {};
    const u32 left = pixels(column), width = block ? pixels(rowBytes) - left : load.tile.texelsPerLine();
    const u32 lastRow = u32((std::min<u64>(source.addressEnd, region.end) - source.addressStart + rowBytes - 1) / rowBytes);
    const u32 right = std::min(left + width, source.width), bottom = std::min({row + rows, source.height, lastRow});
    if (bottom <= row || right <= left) return {};
    // A tile keeps its full line as `width` even where the right edge cuts it, since fitWidth
    // compares lines.
    return TileCopyDescriptor{.address = source.addressStart,
                              .siz = source.siz,
                              .fmt = source.lastWriteFmt,
                              .left = left,
                              .top = row,
                              .right = right,
                              .bottom = bottom,
                              .width = block ? right - left : width,
                              .ditherPattern = source.bestDitherPattern()};
}

// Cuts the words out of what holds them.
void FramebufferManager::eraseTmemRange(u32 start, u32 end)
{
    std::vector<TmemRange> rests;
    for (TmemRange& range : tmemRanges) {
        if (!range.overlaps(start, end)) continue;
        // What is left is no whole copy, so no tile may take it; the id stays, which keeps the
        // copy's target from being handed out.
        range.descriptor = {};
        // Cutting 40 to 60 out of 0 to 100 leaves 0 to 40 here and 60 to 100 in `rest`. Cutting 0
        // to 40 leaves nothing in front, so the two change places.
        TmemRange rest = range;
        rest.tmemStart = end;
        range.tmemEnd = std::min(range.tmemEnd, start);
        if (range.tmemStart >= range.tmemEnd) std::swap(range, rest);
        if (rest.tmemStart < rest.tmemEnd) rests.push_back(rest);
    }
    std::erase_if(tmemRanges, [](const TmemRange& range) { return range.tmemStart >= range.tmemEnd; });
    // Added after the loop, which a growing vector would break.
    tmemRanges.insert(tmemRanges.end(), rests.begin(), rests.end());
}

void FramebufferManager::recordLoad(const LoadOperation& load, bool makesCopies, std::vector<FramebufferOperation>& operations)
{
    const auto region = load.source();
    const bool split = load.tile.isRGBA32(), palette = load.type == LoadOperation::Palette;
    const u32 size = split ? half_words : tmem_words, first = load.tile.tmem % size;
    // Rows before the last count with their line, the last with its words: 32 rows of 8 words and
    // a line of 8 are 64 + 1984 = 2048 bytes, or 256 words.
    const u32 bytes = region.words * (split ? 4 : 8) + load.tile.line * (palette ? 32 : 8) * (region.rows - 1);
    const u32 words = std::min(bytes / 8, tmem_words);

    // RGBA32 cuts both halves, other loads go once over the whole memory. What runs past the end
    // wraps: 20 words from 500 cut 500 to 512 and 0 to 8.
    for (u32 part = 0; part < (split ? tmem_words : half_words); part += half_words) {
        eraseTmemRange(part + first, part + std::min(first + words, size));
        if (first + words > size) eraseTmemRange(part, part + std::min(first + words - size, first));
    }

    Framebuffer* const source = findMatchingTile(region.start, region.end);
    if (!source || !makesCopies) return;
    // `frameHeight` is what this frame has drawn, so older rows don't raise the overlap flag.
    const u64 drawnEnd = source->addressStart + u64(source->widthBytes(source->width)) * source->frameHeight;
    TmemRange range{first, first + words, {}, 0, region.start < drawnEnd && source->addressStart < region.end};
    range.descriptor.address = source->addressStart;

    if (const auto bounds = palette ? std::nullopt : tileBounds(*source, load)) {
        // Equal loads share a copy while the framebuffer stays as it was; new drawing or a new
        // frame empties the cache.
        if (source->tileCopyCacheFrame != frame || source->tileCopyCacheOperation != source->lastWriteOperationId)
            source->tileCopyCache.clear();
        source->tileCopyCacheFrame = frame;
        source->tileCopyCacheOperation = source->lastWriteOperationId;
        u64& id = source->tileCopyCache[hash(*bounds)];
        // A new entry is 0, which also means that no copy was to be had; the range is then noted
        // without bounds, and a later load tries again.
        if (!id) {
            id = acquireTileCopyId(bounds->right - bounds->left, bounds->bottom - bounds->top);
            if (id) operations.push_back(TileCopy{id, *bounds});
        }
        if (id) range.descriptor = *bounds;
        range.copyId = id;
    }
    tmemRanges.push_back(range);
    if (split) {
        // The second half has the same id, 256 words on; findTmemTile asks for both.
        range.tmemStart += half_words;
        range.tmemEnd += half_words;
        tmemRanges.push_back(range);
    }
}

// Whether a tile can read a copy with other pixels: its rows must have the same bytes. The width becomes the tile's.
static bool fitWidth(const TileCopyDescriptor& copy, const TileDescriptor& tile, u32& width)
{
    const u32 texels = tile.texelsPerLine();
    if (texels == copy.width && tile.siz == copy.siz) return true;
    // A copy of 64 pixels of 16 bits fits a tile of 128 texels of 8 bits, and its width is
    // doubled; the other way round it is halved.
    if (tile.siz < copy.siz && texels == copy.width << (copy.siz - tile.siz)) {
        width <<= copy.siz - tile.siz;
        return true;
    }
    if (tile.siz > copy.siz && copy.width == texels << (tile.siz - copy.siz)) {
        width >>= tile.siz - copy.siz;
        return true;
    }
    return false;
}

static bool needsReinterpretation(const TileCopyDescriptor& copy, const TileDescriptor& tile)
{
    if (copy.siz != tile.siz || copy.siz == Bits8) return true;
    const bool colorAsDepth = (tile.fmt == RGBA && copy.fmt == Depth) || (tile.fmt == Depth && copy.fmt == RGBA);
    return tile.fmt != copy.fmt && !(copy.siz == Bits16 && colorAsDepth);
}

TmemTile FramebufferManager::findTmemTile(const TileDescriptor& tile, u32 start, u32 end, bool hasPalette) const
{
    TmemTile result;
    for (const TmemRange& range : tmemRanges) {
        result.framebufferOverlap |= range.overlapFlag && range.overlaps(start, end);
        const TileCopyDescriptor& copy = range.descriptor;
        // A copy must cover the tile's words in full; one that covers just a part can still set
        // the overlap above.
        if (!copy.isValid() || range.tmemStart > start || range.tmemEnd < end) continue;

        const auto isOtherHalf = [&](const TmemRange& other) {
            return other.copyId == range.copyId && other.tmemStart == range.tmemStart + half_words &&
                   other.tmemEnd == range.tmemEnd + half_words;
        };
        const bool complete = !tile.isRGBA32() || std::any_of(tmemRanges.begin(), tmemRanges.end(), isOtherHalf);
        u32 width = copy.right - copy.left;
        // A covering copy with other rows, or without its second half, ends the search, and the
        // tile gets no copy.
        if (!complete || !fitWidth(copy, tile, width)) break;
        return {.copyId = range.copyId,
                .width = width,
                .height = copy.bottom - copy.top,
                .siz = copy.siz,
                .fmt = copy.fmt,
                .needsReinterpretation = needsReinterpretation(copy, tile),
                .framebufferOverlap = result.framebufferOverlap};
    }

    if (!hasPalette || result.framebufferOverlap) return result;
    // The palette lies in the upper half, with 16 words for each palette of 4-bit tiles: number 3
    // is 304 to 320. RGBA32 looks at its own second half instead.
    u32 first = half_words, last = tmem_words;
    if (tile.isRGBA32()) {
        first = start + half_words;
        last = end + half_words;
    } else if (tile.siz == Bits4) {
        first = half_words + tile.palette * 16;
        last = first + 16;
    }
    for (const TmemRange& range : tmemRanges) result.framebufferOverlap |= range.overlapFlag && range.overlaps(first, last);
    return result;
}

u64 FramebufferManager::tileCopyHash(u64 copyId, u32 tmem) const
{
    // The id is left out, since ids are handed out again: the hash tells where the pixels come
    // from and how far into the copy the tile starts.
    const auto hashAt = [](const TmemRange& range, u32 offset) {
        const TileCopyDescriptor& copy = range.descriptor;
        return hash(std::array{copy.address, copy.left, copy.top, copy.right, copy.bottom, copy.width,
                               u32(copy.siz << 8 | copy.fmt), offset});
    };
    for (const u32 word : {tmem, tmem % half_words})
        for (const TmemRange& range : tmemRanges)
            if (range.copyId == copyId && range.overlaps(word, word + 1)) return hashAt(range, word - range.tmemStart);
    // Without a range at that word, the first one of the copy counts, from its start; 0 means that
    // there is none.
    for (const TmemRange& range : tmemRanges)
        if (range.copyId == copyId) return hashAt(range, 0);
    return 0;
}

void FramebufferManager::clearTmemFlags()
{
    for (TmemRange& range : tmemRanges) range.overlapFlag = false;
}

// One that this workload has not handed out, and that no texture memory still holds.
u64 FramebufferManager::acquireTileCopyId(u32 width, u32 height)
{
    // Ids are indexes plus one, so 0 can mean none. Rounded sizes let copies of nearly the same
    // size share targets.
    const CopyTarget wanted{roundUpTexture(width), roundUpTexture(height), frame};
    for (u64 id = 1; id <= copyTargets.size(); ++id) {
        CopyTarget& target = copyTargets[id - 1];
        if (target.lastUsedFrame == frame || target.width != wanted.width || target.height != wanted.height) continue;
        if (std::any_of(tmemRanges.begin(), tmemRanges.end(), [&](const TmemRange& range) { return range.copyId == id; }))
            continue;
        target.lastUsedFrame = frame;
        return id;
    }
    if (copyTargets.size() == most_tile_copies) return 0;
    copyTargets.push_back(wanted);
    return copyTargets.size();
}

}
