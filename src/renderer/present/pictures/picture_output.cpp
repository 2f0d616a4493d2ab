#include "renderer/present/pictures/picture_output.h"

#include <cmath>

namespace Vantor {

using Filtering = UserConfiguration::Filtering;

rhi::Rect placePicture(const VI& vi, const Float2& scale, u32 width, u32 height, bool removeBlackBorders)
{
    constexpr Float2 console_screen{320, 240};
    const VI::Size size = vi.resolution();
    const Float2 shown = removeBlackBorders ? Float2{vi.pixelAspect() * float(size.width), float(size.height)} : console_screen;
    const Float2 picture{shown[0] * scale[0], shown[1] * scale[1]}, window{float(width), float(height)};
    // Stripes beside the picture are better than a wrong shape.
    const float fit = std::min(window[0] / picture[0], window[1] / picture[1]);
    const Float2 moved{float(vi.right) * scale[1] * fit, float(vi.down) * scale[1] * fit};  // pixels are square
    const auto edge = [&](std::size_t axis, float side) {
        return s32(std::lround((window[axis] + side * picture[axis] * fit) / 2 + moved[axis]));
    };
    return {edge(0, -1), edge(1, -1), edge(0, 1), edge(1, 1)};
}

void PictureOutput::draw(RenderWorker& worker, const ShaderLibrary& library, const VI& vi, const ShownPicture& picture,
                         const rhi::Rect& place, Filtering filtering)
{
    if (!set) set = worker.device.createDescriptorSet(videoInterfaceSet);
    if (!set) return;
    set->setTexture(bindSource, picture.texture);
    set->setSampler(bindOutputSampler, (filtering == Filtering::Nearest ? library.nearest : library.linear).border());

    const auto [lines, textureHeight] = std::pair(float(vi.resolution().height), float(picture.texture.height));
    const Float2 shown{float(vi.resolution().width) * picture.scale[0], lines * picture.scale[1]};
    const float top = float(picture.lineOffset) * picture.scale[1] / textureHeight;
    rhi::RenderCommandList& list = *worker.list;
    list.setViewport({float(place.left), float(place.top), float(place.right - place.left), float(place.bottom - place.top)});
    list.setScissor(place);
    list.setPipeline(filtering == Filtering::AntiAliasedPixelScaling ? *library.videoInterfacePixelScaling
                                                                     : *library.videoInterface);
    list.setDescriptorSet(0, *set);
    list.setPushConstants(VideoInterfaceCB{{0, top}, shown, {float(picture.texture.width), textureHeight}, vi.gamma()});
    list.draw(3);
}

}
