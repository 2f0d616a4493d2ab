#include "renderer/tools/inspector/view/scene_view.h"

#include "renderer/record/maths.h"

namespace Vantor {

// From the camera's own space. The other way round, `pickDrawCalls` finds what a pixel shows.
static Matrix placeInWindow(const Workload& workload, const GameCamera& camera, const PictureInWindow& shown)
{
    const PictureScale picture = shown.scaleOf(*camera.pair);
    Placer placer(workload, *camera.pair, picture, shown.settings.consoleAspect);
    placer.beginProjection(*camera.projection);
    const PixelMap map(picture, placer.place(camera.projection->drawCalls[0], false));

    const auto [width, height] = shown.vi.resolution();
    const auto [left, top, right, bottom] = shown.place;
    const Float2 scale{f32(right - left) / f32(width), f32(bottom - top) / f32(height)};
    const Float2 start{f32(left), f32(top) - scale[1] * f32(shown.vi.originLineOffset(camera.pair->colorImage.address))};
    const RSPViewport& view = workload.viewports[camera.transformsIndex];
    Matrix result = identity;
    for (std::size_t axis = 0; axis < 2; ++axis) {
        const f32 pixel = scale[axis] / picture.scale[axis];
        result[axis][axis] = pixel * map.scale[axis] * view.scale[axis] * (axis == 0 ? 1.0f : -1.0f);
        result[3][axis] = pixel * (map.scale[axis] * view.translate[axis] + map.offset[axis]) + start[axis];
    }
    return result;
}

// The first is the camera's own plane, the others go through the picture's edges.
static std::array<Float4, 6> findPlanes(const Matrix& toWindow, const rhi::Rect& picture)
{
    std::array<Float4, 6> planes{{{}, {}, {}, {}, {}, Debug3D::View::no_plane}};
    for (std::size_t i = 0; i < 4; ++i) {
        const auto [x, y, z, w] = toWindow[i];
        planes[0][i] = w;
        planes[1][i] = x - f32(picture.left) * w;
        planes[2][i] = f32(picture.right) * w - x;
        planes[3][i] = y - f32(picture.top) * w;
        planes[4][i] = f32(picture.bottom) * w - y;
    }
    return planes;
}

std::optional<SceneView> findScene(const Workload& workload, const PictureInWindow& shown,
                                   const std::optional<Matrix>& movement)
{
    const GameCamera camera = findCamera(workload);
    if (!camera.projection || camera.projection->drawCalls.empty() || !shown.vi.showsPicture()) return {};
    const Matrix view = workload.viewTransforms[camera.transformsIndex] * movement.value_or(identity), back = inverse(view);
    const Matrix& lens = workload.projTransforms[camera.transformsIndex];
    const Matrix toWindow = view * lens * placeInWindow(workload, camera, shown);
    const f32 forwards = lens[2][3] > 0 ? 1 : -1;
    return SceneView{
        *camera.projection,
        toWindow,
        {.origin = positionOf(back), .direction = rotate({0, 0, forwards}, back), .planes = findPlanes(toWindow, shown.place)}};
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
        drawing.sizes.pop();
        drawing.write(light.position, "Light #" + std::to_string(i));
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

void drawBehindWindows(const Debug3D& drawing, const Matrix& toWindow, const rhi::Rect& picture)
{
    ImDrawList& list = *ImGui::GetBackgroundDrawList();
    list.PushClipRect({f32(picture.left), f32(picture.top)}, {f32(picture.right), f32(picture.bottom)});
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
