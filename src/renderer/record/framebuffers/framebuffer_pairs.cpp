/*
 * Keeps at most one framebuffer pair open and, when it ends, books its drawing with the
 * framebuffer records: what size they have, which bytes the processor's writes still hold and
 * which other framebuffers were drawn over. Operations and uploads gather between pairs, from
 * loads and from the check of memory, and go to the next pair that ends. `open` starts a new pair
 * without asking whether the images differ; `drawsInto` tells beforehand whether the open one will
 * do.
 */
#include "renderer/record/framebuffers/framebuffer_pairs.h"

#include "renderer/record/framebuffers/picture_sizes.h"

#include <utility>

namespace Vantor {

void PairTracker::beginDisplayList(u32 address)
{
    displayListAddress = address;
    ++displayListCount;
}

void PairTracker::checkRam(const Rdram& rdram, WorkloadSink& sink)
{
    // The size of the list is the index that the next pair will get, so the copies are filed under
    // it.
    framebuffers.snapshotRam(rdram, workload.ramCopies, u32(workload.framebufferPairs.size()));
    for (Framebuffer* const framebuffer : framebuffers.findChangedRam(rdram)) {
        const auto upload = sink.uploadRam(workload, *framebuffer);
        // Adds up over the checks until drawing takes it off again. Of 153600 bytes, 38400 are
        // enough to forget the framebuffer and note its address for upload; fewer become an
        // operation on its picture.
        framebuffer->cpuModifiedBytes += framebuffer->widthBytes(upload.changedPixels);
        // One that was mostly drawn anew is better forgotten.
        if (framebuffer->cpuModifiedBytes >= framebuffer->ramBytes / 4) ramUploads.push_back(framebuffer->addressStart);
        else pendingOperations.push_back(RamChanges{framebuffer->addressStart, upload.textureId});
    }
    // After the loop, which still uses pointers to them.
    framebuffers.discardFramebuffers(ramUploads);
}

bool PairTracker::drawsInto(const Image& colorImage, u32 depthImage) const
{
    return isOpen && workload.pair().colorImage == colorImage && workload.pair().depthImage == depthImage;
}

void PairTracker::open(const Image& colorImage, u32 depthImage)
{
    using enum FramebufferPair::FlushReason;
    if (isOpen) endFramebufferPair(workload.pair().colorImage == colorImage ? DepthChanged : ColorChanged);
    workload.addFramebufferPair(colorImage, depthImage);
    isOpen = true;
}

// The GPU gets its operations also when nothing was drawn.
void PairTracker::endLast(const Image& colorImage, u32 depthImage)
{
    endFramebufferPair(FramebufferPair::FlushReason::ListsEnded);
    // Something is left here when no pair was open to take it. Then it goes to the last pair, or
    // to a new one without drawing if there is none.
    if (pendingOperations.empty() && ramUploads.empty()) return;
    if (workload.framebufferPairs.empty()) workload.addFramebufferPair(colorImage, depthImage);
    handOverOperations(workload.pair());
}

// Notes that a framebuffer was drawn, and gives whether others had changed it since the last time.
bool PairTracker::trackFramebuffer(Framebuffer& framebuffer, u8 fmt, const FixedRect& area)
{
    // Taken before the early return, so a pair that drew nothing in this area clears the marks
    // too.
    const bool changed = framebuffer.takeChanges();
    if (!area.hasArea()) return changed;
    const u32 width = area.ceilBottom() > 1 ? framebuffer.width : std::min(framebuffer.width, u32(area.ceilRight()));
    const u32 bytes = framebuffer.widthBytes(width) * framebuffer.height;
    framebuffer.ramBytes = std::max(framebuffer.ramBytes, bytes);
    framebuffer.cpuModifiedBytes -= std::min(framebuffer.cpuModifiedBytes, bytes);
    framebuffer.lastWriteFmt = fmt;
    framebuffer.lastWriteOperationId = framebuffers.nextOperationId();
    // Added in 64 bits, so that an end at the top of the address range doesn't wrap to 0.
    framebuffers.markOverlapping(framebuffer, framebuffer.addressStart, u64(framebuffer.addressStart) + bytes);
    return changed;
}

void PairTracker::endFramebufferPair(FramebufferPair::FlushReason reason)
{
    // Closed first, so a repeated end does nothing.
    if (!std::exchange(isOpen, false)) return;
    FramebufferPair& pair = workload.pair();
    pair.flushReason = reason;
    pair.displayListAddress = displayListAddress;
    pair.displayListCount = displayListCount;
    handOverOperations(pair);
    if (!pair.drawColorArea.hasArea()) return;

    const u32 width = pair.colorImage.width, height = u32(std::clamp(pair.drawColorArea.ceilBottom(), 0, s32(largest_picture)));
    Framebuffer& color = framebuffers.acquire(pair.colorImage.address, pair.colorImage.siz, width, height);
    color.addDitherPatterns(pair.ditherCounts);
    pair.colorOverwritten = trackFramebuffer(color, pair.colorImage.fmt, pair.drawColorArea);

    if (pair.readsDepth || pair.writesDepth) {
        Framebuffer& depth = framebuffers.acquire(pair.depthImage, Bits16, width, height);
        pair.depthOverwritten = trackFramebuffer(depth, Depth, pair.drawDepthArea);
        if (workload.framebufferPairs.size() > 1) {
            FramebufferPair& previous = workload.framebufferPairs[workload.framebufferPairs.size() - 2];
            previous.clearsDepth |=
                previous.fillOnly && previous.colorImage.address == pair.depthImage && previous.colorImage.siz == Bits16;
        }
    }
    // If others changed the picture's memory, or its shape is new, the pair needs a sync, and
    // loads from before then no longer count as overlapping a framebuffer.
    pair.needsSync |= pair.colorOverwritten || pair.depthOverwritten;
    if (pair.needsSync) framebuffers.clearTmemFlags();
}

// What the GPU has to do before the pair is drawn.
void PairTracker::handOverOperations(FramebufferPair& pair)
{
    pair.startOperations.insert(pair.startOperations.end(), pendingOperations.begin(), pendingOperations.end());
    pair.ramUploads.insert(pair.ramUploads.end(), ramUploads.begin(), ramUploads.end());
    pendingOperations.clear();
    ramUploads.clear();
}

// A texture that comes from what this pair drew needs the pair to be drawn first.
void PairTracker::endBeforeReading(u64 start, u64 end)
{
    if (!isOpen) return;
    const FramebufferPair& pair = workload.pair();
    const auto isRead = [&](s64 address, s64 rowBytes, const FixedRect& area) {
        return area.hasArea() && s64(end) > address + rowBytes * area.floorTop() &&
               s64(start) < address + rowBytes * area.ceilBottom();
    };
    // One hit is enough: ending the pair for its color ends its depth too.
    if (isRead(pair.colorImage.address, pair.colorImage.rowBytes(), pair.drawColorArea))
        endFramebufferPair(FramebufferPair::FlushReason::ColorIsSampled);
    else if ((pair.readsDepth || pair.writesDepth) && isRead(pair.depthImage, pair.colorImage.width * 2, pair.drawDepthArea))
        endFramebufferPair(FramebufferPair::FlushReason::DepthIsSampled);
}

}
