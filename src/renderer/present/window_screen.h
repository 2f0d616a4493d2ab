// Shows the game's pictures in the program's window. Without a window they are only drawn.
#pragma once

#include "renderer/present/frames/frame_timings.h"
#include "renderer/present/overlay.h"
#include "renderer/present/pictures/picture_copy.h"
#include "renderer/present/pictures/picture_drawer.h"
#include "renderer/present/pictures/picture_output.h"
#include "renderer/present/window.h"

namespace Vantor {

class WindowScreen final : public Screen {
    RenderResources& resources;
    PictureDrawer& pictures;
    const ApplicationWindow& window;
    const Shared<Configuration>& configuration;
    Shared<DisplaySize>& display;
    rhi::RenderSwapChain* const chain;
    const std::span<Overlay* const> overlays;
    FrameWatcher* const watcher;
    FrameTimings& timings;

    rhi::RenderTexture* target = nullptr;  // that was acquired
    RenderWorker worker;
    GpuTimestamps timestamps{worker};
    PictureOutput output;
    u32 lineOffset = 0;  // see ShownPicture

    // For pictures that only the console's memory holds.
    RenderTarget memoryPicture;
    ResourcePool pool;
    FramebufferTransfer transfer;

    PictureCopy copy;  // for the watcher

    RenderTarget* findPicture(const VI& vi);
    RenderTarget* findImage(u32 address);
    RenderTarget* loadPicture(const Present& present);
    void drawPicture(const Present& present, RenderTarget* frame);
    void publishDisplay();

public:
    WindowScreen(RenderResources& resources, PictureDrawer& pictures, const ApplicationWindow& window,
                 const Shared<Configuration>& configuration, Shared<DisplaySize>& display, std::span<Overlay* const> overlays,
                 FrameWatcher* watcher, FrameTimings& timings);

    bool isReady() const { return worker.list != nullptr; }
    bool acquire() override;
    void draw(const Present& present, const ShownFrame& frame) override;
    void show() override
    {
        chain->present();
        timings.log(FrameTime::Present);
    }
    void noteShown(const Present& present, const ShownFrame& frame) override;
};

}
