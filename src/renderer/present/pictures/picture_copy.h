// The picture that the window shows, in memory for a FrameWatcher.
#pragma once

#include "renderer/draw/worker.h"
#include "renderer/present/frames/frame_watcher.h"
#include "renderer/present/queues/present_queue.h"

namespace Vantor {

class PictureCopy {
    std::unique_ptr<rhi::RenderBuffer> buffer;
    std::optional<ShownPixels> picture;

public:
    void forget() { picture.reset(); }

    // As much of the texture as the video interface shows. The scale leads there from the console's pixels.
    void record(RenderWorker& worker, rhi::RenderTexture& texture, const Float2& scale, const VI& vi, u32 lineOffset);

    // Once the worker's list has run and the window has the picture.
    void tell(FrameWatcher& watcher, const Present& present, const ShownFrame& frame);
};

}
