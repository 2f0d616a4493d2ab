#include "renderer/tools/inspector/view/scene_view.h"

#include "renderer/record/maths.h"

#include <imgui.h>

namespace Vantor {

namespace {

// From the pixels that are drawn for a framebuffer pair to those of the window. The other way round, `pickDrawCalls` finds what
// a pixel shows.
struct WindowMap {
    Float2 scale, offset;

    WindowMap(const PictureInWindow& shown, const FramebufferPair& pair, const PictureScale& picture)
    {
        const auto [width, height] = shown.vi.resolution();
        const auto [left, top, right, bottom] = shown.place;
        const Float2 consolePixel{f32(right - left) / f32(width), f32(bottom - top) / f32(height)};
        scale = {consolePixel[0] / picture.scale[0], consolePixel[1] / picture.scale[1]};
        offset = {f32(left), f32(top) - consolePixel[1] * f32(shown.vi.originLineOffset(pair.colorImage.address))};
    }
    s32 place(s32 edge, std::size_t axis) const { return s32(std::lround(f32(edge) * scale[axis] + offset[axis])); }
};

}

static rhi::Rect findArea(const rhi::Rect& scissor, const WindowMap& window, const rhi::Rect& picture)
{
    return {std::max(window.place(scissor.left, 0), picture.left), std::max(window.place(scissor.top, 1), picture.top),
            std::min(window.place(scissor.right, 0), picture.right), std::min(window.place(scissor.bottom, 1), picture.bottom)};
}

// From what the camera's lens makes of the scene.
static Matrix placeInWindow(const RSPViewport& view, const PixelMap& drawn, const WindowMap& window)
{
    Matrix result = identity;
    for (std::size_t axis = 0; axis < 2; ++axis) {
        result[axis][axis] = window.scale[axis] * drawn.scale[axis] * view.scale[axis] * (axis == 0 ? 1.0f : -1.0f);
        result[3][axis] =
            window.scale[axis] * (drawn.scale[axis] * view.translate[axis] + drawn.offset[axis]) + window.offset[axis];
    }
    return result;
}

// The first is the camera's own plane, the others go through the area's edges.
static std::array<Float4, 6> findPlanes(const Matrix& toWindow, const rhi::Rect& area)
{
    std::array<Float4, 6> planes{{{}, {}, {}, {}, {}, Debug3D::View::no_plane}};
    for (std::size_t i = 0; i < 4; ++i) {
        const auto [x, y, z, w] = toWindow[i];
        planes[0][i] = w;
        planes[1][i] = x - f32(area.left) * w;
        planes[2][i] = f32(area.right) * w - x;
        planes[3][i] = y - f32(area.top) * w;
        planes[4][i] = f32(area.bottom) * w - y;
    }
    return planes;
}

std::optional<SceneView> findScene(const Workload& workload, const PictureInWindow& shown,
                                   const std::optional<Matrix>& movement)
{
    const GameCamera camera = findCamera(workload);
    if (!camera.projection || camera.projection->drawCalls.empty() || !shown.vi.showsPicture()) return {};
    const PictureScale picture = shown.scaleOf(*camera.pair);
    Placer placer(workload, *camera.pair, picture, shown.settings.consoleAspect);
    placer.beginProjection(*camera.projection);
    const Placement placement = placer.place(camera.projection->drawCalls[0], false);
    const WindowMap window(shown, *camera.pair, picture);
    const rhi::Rect area = findArea(placement.scissor, window, shown.place);

    const u32 index = camera.transformsIndex;
    const Matrix view = workload.viewTransforms[index] * movement.value_or(identity), back = inverse(view);
    const Matrix& lens = workload.projTransforms[index];
    const Matrix toWindow = view * lens * placeInWindow(workload.viewports[index], PixelMap(picture, placement), window);
    const f32 forwards = lens[2][3] > 0 ? 1 : -1;
    return SceneView{
        *camera.projection,
        area,
        toWindow,
        {.origin = positionOf(back), .direction = rotate({0, 0, forwards}, back), .planes = findPlanes(toWindow, area)}};
}

void addLights(Debug3D& drawing, const Projection& scene)
{
    constexpr u32 layer = 1;
    constexpr f32 dot_size = 9;
    drawing.pushLayerId(layer);
    drawing.sorting.push(true);
    for (std::size_t i = 0; i < scene.lights.size(); ++i) {
        const LightDescription& light = scene.lights[i];
        const Float3 color = light.diffuseColor * (1 / std::max(std::ranges::max(light.diffuseColor), 1.0f));
        drawing.colors.push(colorToRGBA8({color[0], color[1], color[2], 1}));
        for (std::size_t axis = 0; axis < 3; ++axis) {
            Float3 arm{};
            arm[axis] = light.pointRadius;
            drawing.add(Debug3D::Lines, std::array{light.position - arm, light.position + arm});
        }
        drawing.sizes.push(dot_size);
        drawing.add(Debug3D::Points, {&light.position, 1});
        drawing.write(light.position, "Light #" + std::to_string(i));
        drawing.sizes.pop();
        drawing.colors.pop();
    }
    drawing.sorting.pop();
    drawing.popLayerId();
}

// Pixels of the corners, without what lies behind the camera. Two of a line come first.
static std::vector<ImVec2> findCorners(std::span<const Debug3D::Vertex> vertices, const Matrix& toWindow)
{
    constexpr f32 nearest = 1e-3f;
    std::vector<ImVec2> corners;
    const auto add = [&](const Float4& place) { corners.emplace_back(place[0] / place[3], place[1] / place[3]); };
    for (std::size_t i = 0; i < vertices.size(); ++i) {
        const Float4 here = transform(vertices[i].position, toWindow);
        const Float4 next = transform(vertices[(i + 1) % vertices.size()].position, toWindow);
        if (here[3] >= nearest) add(here);
        if ((here[3] >= nearest) != (next[3] >= nearest)) add(lerp(here, next, (nearest - here[3]) / (next[3] - here[3])));
    }
    return corners;
}

static u32 packColor(const Debug3D::Vertex& vertex)
{
    const auto [r, g, b, a] = colorFromRGBA8(vertex.color);
    return ImGui::ColorConvertFloat4ToU32({r, g, b, a});
}

static void drawPrimitive(ImDrawList& picture, std::span<const Debug3D::Vertex> vertices, const Matrix& toWindow)
{
    const std::vector<ImVec2> corners = findCorners(vertices, toWindow);
    const u32 color = packColor(vertices[0]);
    if (corners.empty()) return;
    if (vertices.size() == 1) picture.AddCircleFilled(corners[0], vertices[0].size / 2, color);
    else if (vertices.size() == 2) picture.AddLine(corners[0], corners[1], color, vertices[0].size);
    else picture.AddConvexPolyFilled(corners.data(), int(corners.size()), color);
}

void drawBehindWindows(const Debug3D& drawing, const SceneView& scene)
{
    const auto& [projection, area, toWindow, looks] = scene;
    ImDrawList& list = *ImGui::GetBackgroundDrawList();
    list.PushClipRect({f32(area.left), f32(area.top)}, {f32(area.right), f32(area.bottom)});
    for (const auto& [layer, primitive, vertices] : drawing.drawLists) {
        const std::size_t corners = Debug3D::cornersOf(primitive);
        for (std::size_t first = 0; first < vertices.size(); first += corners)
            drawPrimitive(list, vertices.subspan(first, corners), toWindow);
    }
    for (const auto& [layer, texts] : drawing.textDrawLists)
        for (const auto& [place, words] : texts)
            for (const ImVec2& corner : findCorners({&place, 1}, toWindow))
                list.AddText({corner.x + place.size, corner.y + place.size}, packColor(place), words.c_str());
    list.PopClipRect();
}

}
