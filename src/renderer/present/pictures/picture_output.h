// Puts the console's picture into the window.
#pragma once

#include "renderer/draw/targets/render_target.h"
#include "renderer/present/user_configuration.h"
#include "renderer/record/framebuffers/vi.h"

namespace Vantor {

// A picture on the GPU that the video interface shows.
struct ShownPicture {
    const rhi::RenderTexture& texture;
    Float2 scale;    // from the console's pixels to those of the texture
    u32 lineOffset;  // the video interface starts so many lines below the picture's top
};

// As large as the window allows, and in its middle unless the player moves it. With black borders the picture is a part of the
// console's whole screen.
rhi::Rect placePicture(const VI& vi, const Float2& scale, u32 width, u32 height, bool removeBlackBorders);

class PictureOutput {
    std::unique_ptr<rhi::RenderDescriptorSet> set;

public:
    // Into the current framebuffer, whose place it is.
    void draw(RenderWorker& worker, const ShaderLibrary& library, const VI& vi, const ShownPicture& picture,
              const rhi::Rect& place, UserConfiguration::Filtering filtering);
};

}
