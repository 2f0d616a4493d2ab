#include "renderer/present/frames/frame_pool.h"

namespace Vantor {

std::shared_ptr<RenderTarget> FramePool::take(RenderWorker& worker, u32 width, u32 height)
{
    std::unique_ptr<RenderTarget> picture;
    unused.change([&](Pictures& pictures) {
        std::erase_if(pictures, [&](const auto& other) { return other->width() != width || other->height() != height; });
        if (pictures.empty()) return;
        picture = std::move(pictures.back());
        pictures.pop_back();
    });
    if (!picture) picture = std::make_unique<RenderTarget>(0, RenderTarget::Color, rhi::Multisampling{}, usesHDR);
    picture->resize(worker, width, height);
    return {picture.release(),
            [this](RenderTarget* used) { unused.change([&](Pictures& pictures) { pictures.emplace_back(used); }); }};
}

}
