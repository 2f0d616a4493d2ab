#include "renderer/present/window_screen.h"

namespace Vantor {

using rhi::TextureLayout;

WindowScreen::WindowScreen(RenderResources& resources, PictureDrawer& pictures, const ApplicationWindow& window,
                           const Shared<Configuration>& configuration, Shared<DisplaySize>& display,
                           std::span<Overlay* const> overlays, FrameWatcher* watcher, FrameTimings& timings)
    : resources(resources),
      pictures(pictures),
      window(window),
      configuration(configuration),
      display(display),
      chain(resources.device.swapChain()),
      overlays(overlays),
      watcher(watcher),
      timings(timings),
      worker(resources.device),
      memoryPicture(0, RenderTarget::Color, resources.multisampling, resources.library.usesHDR)
{
    if (chain) publishDisplay();
}

void WindowScreen::publishDisplay()
{
    const u32 ofChain = chain->refreshRate(), ofWindow = window.refreshRate();
    const u32 known = ofChain && ofWindow ? std::min(ofChain, ofWindow) : std::max(ofChain, ofWindow);
    const u32 wanted = watcher ? watcher->displayRate() : 0;
    display.set({chain->width(), chain->height(), wanted ? wanted : known});
}

bool WindowScreen::acquire()
{
    if (!chain || resources.device.lost() || window.isHidden()) return false;
    chain->waitForPresents();  // else pictures would queue up before the display
    if (chain->needsResize()) chain->resize();
    publishDisplay();
    target = chain->acquire();
    return target != nullptr;
}

void WindowScreen::draw(const Present& present, const ShownFrame& shown)
{
    // The workload's frames stand for one of the game's pictures, and the video interface may show another.
    const bool isOfGame = shown.address == present.address && present.ramBytes.empty() && !present.viewedImage;
    RenderTarget* const frame = isOfGame ? shown.picture.get() : nullptr;
    // Frames in between are this thread's alone.
    std::unique_lock lock(pictures.mutex, std::defer_lock);
    if (!frame) lock.lock();
    copy.forget();
    worker.list->begin();
    timestamps.begin();
    drawPicture(present, frame);
    worker.execute(chain);
    worker.wait();
    if (const auto times = timestamps.resolve()) gpuProfile().addPresented(*times);
}

void WindowScreen::noteShown(const Present& present, const ShownFrame& frame)
{
    if (watcher && !resources.device.lost()) copy.tell(*watcher, present, frame);
}

void WindowScreen::drawPicture(const Present& present, RenderTarget* frame)
{
    const VI& vi = present.vi;
    const ShaderLibrary& library = resources.library;
    RenderTarget* picture = nullptr;
    lineOffset = vi.originLineOffset(present.address);
    if (present.viewedImage) picture = findImage(*present.viewedImage);
    else if (vi.showsPicture()) picture = frame ? frame : present.ramBytes.empty() ? findPicture(vi) : loadPicture(present);

    rhi::RenderTexture* texture = nullptr;
    if (picture && picture->downsampleFactor > 1) {
        texture = picture->downsample(worker, library);
    } else if (picture) {
        picture->resolve(worker, library);
        texture = picture->readTexture();
    }
    timestamps.mark(GpuWork::Resolve);

    rhi::RenderCommandList& list = *worker.list;
    Float2 scale{};
    if (texture) {
        const float divisor = float(picture->downsampleFactor);
        scale = {picture->resolutionScale[0] / divisor, picture->resolutionScale[1] / divisor};
        if (watcher) copy.record(worker, *texture, scale, vi, lineOffset);
        list.barrier(*texture, TextureLayout::ShaderRead, rhi::Graphics);
    }
    list.barrier(*target, TextureLayout::ColorWrite, rhi::Graphics);
    list.setFramebuffer({target});
    list.clearColor({0, 0, 0, 1});
    if (texture) {
        const Configuration choice = configuration.get();
        output.draw(worker, library, vi, {*texture, scale, lineOffset},
                    placePicture(vi, scale, target->width, target->height, choice.removeBlackBorders), choice.user.filtering);
    }
    timestamps.mark(GpuWork::VideoInterface);
    for (Overlay* const overlay : overlays) overlay->draw(list, {target});
    timestamps.mark(GpuWork::Interface);
    list.barrier(*target, TextureLayout::Present, rhi::Graphics);
}

// What the GPU has drawn. Null when it has drawn nothing there.
RenderTarget* WindowScreen::findPicture(const VI& vi)
{
    const u32 address = pictures.renderer.images.framebuffers.findBestVI(vi);
    lineOffset = vi.originLineOffset(address);
    return findImage(address);
}

RenderTarget* WindowScreen::findImage(u32 address)
{
    DrawnImages& images = pictures.renderer.images;
    Framebuffer* const drawn = images.framebuffers.get(address);
    if (!drawn) return nullptr;
    RenderTarget& colors = images.colorsOf(worker, *drawn);
    return colors.isEmpty() ? nullptr : &colors;
}

// What the game's own code has drawn.
RenderTarget* WindowScreen::loadPicture(const Present& present)
{
    const auto [width, height] = present.vi.resolution();
    memoryPicture.resize(worker, width, height);
    if (memoryPicture.isEmpty()) return nullptr;
    memoryPicture.clear(worker);
    lineOffset = present.vi.originLineOffset(present.vi.fbAddress());

    pool.resetUsage();
    PixelRows rows{RGBA, present.vi.pixelSizeShift(), width, 0, height};
    rows.end = std::min(rows.end, u32(present.ramBytes.size()) / std::max(rows.rowBytes(), 1u));
    PooledTextures* const pixels =
        rows.end ? pool.getTextures(worker.device, false, width, rows.end, resources.library.usesHDR) : nullptr;
    if (pixels && transfer.upload(worker, resources.library, *pixels, rows, toConsoleOrder(present.ramBytes), false))
        memoryPicture.copyFromRam(worker, resources.library, *pixels, width, rows.end, 0);
    return &memoryPicture;
}

}
