/*
 * Keeps the pictures that the game draws in GPU targets and carries them over between colour,
 * depth and the console's memory. For each pair, find picks the framebuffers and targets, makeRoom
 * sizes them, load brings in older contents and noteDrawn records the result. That order matters:
 * resizing marks rows as not loaded, so load must follow it, and load sets changesDepth, which
 * noteDrawn reads. Later conversions rely on the write type and dirty area that noteDrawn leaves
 * in the framebuffer.
 */
#include "renderer/draw/targets/drawn_images.h"

#include "renderer/record/framebuffers/picture_sizes.h"

namespace Vantor {

DrawnImages::DrawnImages(RenderResources& resources) : resources(resources)
{
    targets.multisampling = resources.multisampling;
    targets.usesHDR = resources.library.usesHDR;
}

// Targets only grow, so they all go when the player wants another resolution.
void DrawnImages::beginWorkload(const DrawSettings& settings)
{
    constexpr std::size_t most_targets = 512;  // no game has so many, but a broken list might
    framebuffers.resetFrame();
    const bool isOutdated = settings.resolutionScale != scale || settings.downsampleFactor != downsampleFactor;
    if (isOutdated || targets.count() > most_targets) targets.destroyAll();
    scale = settings.resolutionScale;
    downsampleFactor = settings.downsampleFactor;
}

// The height isn't part of the key, so a picture keeps its target when it gets more rows. A
// framebuffer can have a colour and a depth target at once, and its last write type tells which is
// current.
RenderTarget& DrawnImages::targetOf(const Framebuffer& framebuffer, RenderTarget::Kind kind)
{
    return targets.get({framebuffer.addressStart, framebuffer.width, framebuffer.siz, kind});
}

// Tall pictures are several screens in one. They would take too much of the GPU.
static bool isTall(u32 height, const DrawSettings& settings)
{
    constexpr u32 usual_height = 240;
    // Without a known screen height the limit is 240 × 3 / 2 = 360 rows.
    return height >= (settings.screenHeight ? settings.screenHeight : usual_height) * 3 / 2;
}

static PictureShape shapePicture(u32 width, u32 height, const DrawSettings& settings, u32 limit)
{
    PictureShape shape{settings.resolutionScale, settings.downsampleFactor, {}};
    // A tall picture gets half the resolution: scale {4, 4} and downsampling by 4 become {2, 2}
    // and 2. Starting at 2 keeps the halved vertical scale from falling below 1; the other two
    // values are held at 1 by max.
    if (shape.scale[1] >= 2 && isTall(height, settings)) {
        shape.scale = {std::max(shape.scale[0] / 2, 1.0f), shape.scale[1] / 2};
        shape.downsampleFactor = std::max(shape.downsampleFactor / 2, 1u);
    }
    // The horizontal scale is adjusted first because the size has to be computed from its final
    // value.
    shape.scale[0] = evenWidthScale(width, shape.scale[0], limit);
    shape.size = computeScaledSize(width, height, shape.scale, limit);
    return shape;
}

void PictureShape::giveTo(RenderTarget& target) const
{
    target.resolutionScale = scale;
    target.downsampleFactor = downsampleFactor;
    target.misalignment = size.misalignment;
}

// Views can reach below what was drawn, so the lower of both bottoms counts. The clamp comes
// before the conversion to unsigned, where a negative bottom would turn into a huge height.
static u32 countRows(const FramebufferPair& pair)
{
    s32 rows = pair.drawColorArea.ceilBottom();
    if (!pair.viewportArea.isEmpty()) rows = std::max(rows, pair.viewportArea.ceilBottom());
    return u32(std::clamp<s32>(rows, 1, s32(largest_picture)));
}

// It counts rows as find does, so with the device's texture limit it gives the same shape.
PictureShape shapePicture(const FramebufferPair& pair, const DrawSettings& settings, u32 limit)
{
    return shapePicture(pair.colorImage.width, countRows(pair), settings, limit);
}

PictureShape DrawnImages::shapeOf(u32 width, u32 height, const DrawSettings& settings) const
{
    return shapePicture(width, height, settings, resources.device.capabilities().maxTextureSize);
}

DrawnImages::Pair DrawnImages::find(const FramebufferPair& pair, const DrawSettings& settings)
{
    Pair images;
    // A pair that draws nothing gets no framebuffers or targets, so look at the result before
    // using its pointers.
    if (!pair.drawColorArea.hasArea()) return images;
    const u32 width = pair.colorImage.width;
    const u32 height = countRows(pair);
    const PictureShape shape = shapeOf(width, height, settings);
    images.picture = shape.place(width, settings);
    images.scaledWidth = shape.size.width;

    images.depthTarget = &targets.get({.usage = RenderTarget::Depth});  // all pairs without a depth image share it
    if (pair.readsDepth || pair.writesDepth || pair.clearsDepth) {
        // When a pair clears depth, its colour image is really the depth picture. It is then
        // looked up by the colour image's address, and the pair gets no colour framebuffer below.
        images.depth =
            &framebuffers.acquire(pair.clearsDepth ? pair.colorImage.address : pair.depthImage, Bits16, width, height);
        images.depthTarget = &targetOf(*images.depth, RenderTarget::Depth);
    }
    if (!pair.clearsDepth) {
        images.color = &framebuffers.acquire(pair.colorImage.address, pair.colorImage.siz, width, height);
        images.colorTarget = &targetOf(*images.color, RenderTarget::Color);
    }
    for (RenderTarget* const target : {images.colorTarget, images.depthTarget})
        if (target) shape.giveTo(*target);
    return images;
}

// Both targets get the same size, the largest of what the pair needs and what either already has.
// A need of 1280 × 960 beside a shared depth target of 2560 × 720 makes both 2560 × 960.
void DrawnImages::makeRoom(RenderWorker& worker, const Pair& images)
{
    u32 width = images.scaledWidth, height = images.picture.height;
    for (const RenderTarget* const target : {images.colorTarget, images.depthTarget}) {
        if (!target) continue;
        width = std::max(width, target->width());
        height = std::max(height, target->height());
    }
    for (const auto& [target, framebuffer] :
         {std::pair{images.colorTarget, images.color}, std::pair{images.depthTarget, images.depth}}) {
        if (!target || !target->resize(worker, width, height)) continue;
        target->clear(worker);
        // The resized target was just cleared, so load has to fetch the rows from memory again.
        if (framebuffer) framebuffer->ramRowsLoaded = 0;
    }
}

// Takes over what was last drawn as the other kind of picture.
void DrawnImages::convert(RenderWorker& worker, Framebuffer& framebuffer, RenderTarget& target)
{
    const bool isDepth = target.kind == RenderTarget::Depth;
    if (!framebuffer.isLastWriteDifferent(isDepth ? Framebuffer::WrittenAsDepth : Framebuffer::WrittenAsColor)) return;
    // noteDrawn has already scaled this area to drawn pixels. It is only rounded outwards here, so
    // that pixels it covers in part come along.
    const FixedRect& area = framebuffer.dirtyRect;
    target.copyFromTarget(worker, resources.library, targetOf(framebuffer, isDepth ? RenderTarget::Color : RenderTarget::Depth),
                          {area.floorLeft(), area.floorTop(), area.ceilRight(), area.ceilBottom()});
    framebuffer.resetBounds();
}

RenderTarget& DrawnImages::colorsOf(RenderWorker& worker, Framebuffer& framebuffer)
{
    RenderTarget& color = targetOf(framebuffer, RenderTarget::Color);
    if (framebuffer.isLastWriteDifferent(Framebuffer::WrittenAsColor)) {
        const RenderTarget& depth = targetOf(framebuffer, RenderTarget::Depth);
        // The colour target may be new or smaller, so it takes the scale and size of the depth
        // target before the pixels are converted.
        color.resolutionScale = depth.resolutionScale;
        if (color.resize(worker, depth.width(), depth.height())) color.clear(worker);
        convert(worker, framebuffer, color);
    }
    return color;
}

// Rows that the target doesn't have yet come from the console's memory, as it was before the pair.
bool DrawnImages::loadRows(RenderWorker& worker, const Workload& workload, u32 pair, Framebuffer& framebuffer,
                           RenderTarget& target, u8 colorFormat)
{
    if (framebuffer.ramRowsLoaded >= framebuffer.height) return false;
    const bool isDepth = target.kind == RenderTarget::Depth;
    // The exchange marks the rows as loaded right away, even if the memory turns out too short or
    // the upload fails, so later calls don't try them again.
    PixelRows rows{isDepth ? u32(Depth) : colorFormat, framebuffer.siz, framebuffer.width,
                   std::exchange(framebuffer.ramRowsLoaded, framebuffer.height), framebuffer.height};
    const std::span<const u8> picture = workload.ramCopies.find(pair, framebuffer.addressStart);
    const std::span<const u8> memory = picture.subspan(std::min<std::size_t>(rows.offset(), picture.size()));
    // Only whole rows that the copy really holds are loaded. From row 200 to 240 with 640 bytes a
    // row, 12800 bytes are enough for 20 rows, so the end becomes 220. Without a copy the count is
    // 0. The max avoids a division by zero.
    rows.end = std::min(rows.end, rows.first + u32(memory.size()) / std::max(rows.rowBytes(), 1u));
    const u32 count = rows.end - rows.first;
    if (count == 0) return false;

    PooledTextures* const pixels = pool.getTextures(resources.device, isDepth, rows.width, count, resources.library.usesHDR);
    if (!pixels) return false;
    pixels->inUse = false;  // the list takes its turns with them
    if (!transfer.upload(worker, resources.library, *pixels, rows, toConsoleOrder(memory), false)) return false;
    target.copyFromRam(worker, resources.library, *pixels, rows.width, count, rows.first);
    return true;
}

bool DrawnImages::load(RenderWorker& worker, const Workload& workload, u32 pair, Framebuffer& framebuffer, RenderTarget& target,
                       bool isOverwritten)
{
    // What the pair draws over needn't survive: the target starts out clear, and its rows count
    // from 0 again.
    if (isOverwritten) {
        framebuffer.resetBounds();
        framebuffer.ramRowsLoaded = 0;
        target.clear(worker);
    }
    convert(worker, framebuffer, target);
    return loadRows(worker, workload, pair, framebuffer, target, workload.framebufferPairs[pair].colorImage.fmt);
}

RenderTarget& DrawnImages::findSampled(RenderWorker& worker, const Workload& workload, u32 pair, const TileCopy& copy,
                                       Framebuffer& framebuffer, const DrawSettings& settings)
{
    RenderTarget& target = targetOf(framebuffer, copy.source.fmt == Depth ? RenderTarget::Depth : RenderTarget::Color);
    // A target that already exists is returned as it is. An empty one is shaped, cleared and
    // filled from memory, all from the first row.
    if (!target.isEmpty()) return target;
    const PictureShape shape = shapeOf(framebuffer.width, framebuffer.height, settings);
    shape.giveTo(target);
    target.resize(worker, shape.size.width, shape.size.height);
    target.clear(worker);
    framebuffer.ramRowsLoaded = 0;
    loadRows(worker, workload, pair, framebuffer, target, copy.source.fmt);
    return target;
}

void DrawnImages::load(RenderWorker& worker, const Workload& workload, u32 number, Pair& images)
{
    const FramebufferPair& pair = workload.framebufferPairs[number];
    if (images.color) load(worker, workload, number, *images.color, *images.colorTarget, pair.colorOverwritten);
    if (!images.depth) return;
    // This is read before load converts the picture. A conversion changes the depth target even if
    // the pair itself writes no depth, so changesDepth has to include it.
    const bool wasColor = images.depth->lastWriteType == Framebuffer::WrittenAsColor;
    const bool isLoaded = load(worker, workload, number, *images.depth, *images.depthTarget,
                               pair.clearsDepth ? pair.colorOverwritten : pair.depthOverwritten);
    images.changesDepth = wasColor || isLoaded || pair.writesDepth || pair.clearsDepth;
}

void DrawnImages::noteDrawn(const FramebufferPair& pair, const Pair& images)
{
    // Colour and depth of one pair share the operation's number, since they were drawn together.
    const u64 operation = framebuffers.nextOperationId();
    const auto note = [&](Framebuffer& framebuffer, Framebuffer::WriteType type, u8 fmt, const FixedRect& area) {
        if (!area.hasArea()) return;
        // The area is kept in drawn pixels, the unit in which convert copies it.
        framebuffer.dirtyRect.include(area.scaled(images.picture.scale[0], images.picture.scale[1]));
        framebuffer.lastWriteType = type;
        framebuffer.lastWriteFmt = fmt;
        framebuffer.lastWriteOperationId = operation;
    };
    if (images.color) {
        images.color->addDitherPatterns(pair.ditherCounts);
        note(*images.color, Framebuffer::WrittenAsColor, pair.colorImage.fmt, pair.drawColorArea);
    }
    if (images.changesDepth)
        note(*images.depth, Framebuffer::WrittenAsDepth, Depth, pair.clearsDepth ? pair.drawColorArea : pair.drawDepthArea);
    if (images.colorTarget) images.colorTarget->markDirty();
    // There is no check here because find sets a depth target for any pair with an area; images
    // from an empty pair must not get this far.
    images.depthTarget->markDirty();
}

void DrawnImages::forget(std::span<const u32> addresses, u64 workload)
{
    framebuffers.discardFramebuffers(addresses);
    targets.destroyUnused(addresses, workload);
}

// Copies the written pixels into the target of the kind that was drawn last. Nothing happens if
// the framebuffer is unknown or was never drawn, or if the pixels can't be found.
void DrawnImages::merge(RenderWorker& worker, const RamChanges& written)
{
    const Framebuffer* const framebuffer = framebuffers.get(written.address);
    const WrittenPixels::Picture pixels = resources.writtenPixels.find(written.textureId);
    if (!framebuffer || !pixels.textures || framebuffer->lastWriteType == Framebuffer::Unwritten) return;
    const bool isDepth = framebuffer->lastWriteType == Framebuffer::WrittenAsDepth;
    targetOf(*framebuffer, isDepth ? RenderTarget::Depth : RenderTarget::Color)
        .copyFromRam(worker, resources.library, *pixels.textures, pixels.width, pixels.height, 0);
}

// The memory from before and after goes through the same transfer into the same textures, and the
// result of the second upload decides whether anything is copied. The transfer is a local one, so
// the member that loadRows uses keeps its state. Without a framebuffer the second upload is
// skipped. colorsOf turns a picture last drawn as depth into colours first, so the new pixels land
// on top of the converted ones.
void DrawnImages::merge(RenderWorker& worker, const OverwrittenPicture& written)
{
    const PixelRows& rows = written.rows;
    const ShaderLibrary& library = resources.library;
    Framebuffer* const framebuffer = framebuffers.get(written.address);
    PooledTextures* const pixels = pool.getTextures(resources.device, false, rows.width, rows.end, library.usesHDR);
    if (!pixels) return;
    pixels->inUse = false;

    FramebufferTransfer comparison;
    comparison.upload(worker, library, *pixels, rows, toConsoleOrder(written.before), false);
    if (framebuffer && comparison.upload(worker, library, *pixels, rows, toConsoleOrder(written.after), true))
        colorsOf(worker, *framebuffer).copyFromRam(worker, library, *pixels, rows.width, rows.end, 0);
}

}
