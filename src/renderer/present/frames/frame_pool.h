// Pictures for frames that wait for their time. They are used again and again, since a GPU makes new ones slowly.
#pragma once

#include "renderer/draw/targets/render_target.h"
#include "renderer/present/shared.h"

namespace Vantor {

// It must outlive its pictures.
class FramePool {
    using Pictures = std::vector<std::unique_ptr<RenderTarget>>;

    const bool usesHDR;
    Shared<Pictures> unused;

public:
    explicit FramePool(bool usesHDR) : usesHDR(usesHDR) {}

    // It comes back when the last one lets go of it, on whatever thread. Empty when the GPU has no room.
    std::shared_ptr<RenderTarget> take(RenderWorker& worker, u32 width, u32 height);
};

}
