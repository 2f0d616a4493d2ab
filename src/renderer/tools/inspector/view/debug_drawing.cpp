#include "renderer/tools/inspector/view/debug_drawing.h"

#include "renderer/record/maths.h"

namespace Vantor {

void Debug3D::pushLayerId(u32 id)
{
    const auto known = std::ranges::find(layers, id, &Layer::id);
    currentLayers.push_back(std::size_t(known - layers.begin()));
    if (known == layers.end()) layers.push_back({id, {}, {}, {}});
}

void Debug3D::popLayerId()
{
    if (currentLayers.size() > 1) currentLayers.pop_back();
}

Debug3D::Vertex Debug3D::makeVertex(const Float3& position) const
{
    Float4 color = colorFromRGBA8(colors.top());
    color[3] *= alphas.top();
    return {xyz(transform(position, matrices.top())), sizes.top(), colorToRGBA8(color)};
}

bool Debug3D::isVisible(std::span<const Vertex> corners) const
{
    const auto isSomewhere = [](const Vertex& corner) { return isFinite(corner.position); };
    return std::ranges::all_of(corners, isSomewhere) && std::ranges::none_of(frustum, [&](const Float4& plane) {
               return std::ranges::all_of(
                   corners, [&](const Vertex& corner) { return dot(xyz(plane), corner.position) + plane[3] < 0; });
           });
}

// What is sorted has its place in the picture already, so what comes later isn't.
void Debug3D::add(Primitive primitive, std::span<const Float3> corners)
{
    if (hasEnded) return;
    Layer& layer = layers[currentLayers.back()];
    std::vector<Vertex>& vertices = (sorting.top() && !isSorted ? layer.sorted : layer.unsorted)[primitive];
    const std::size_t count = cornersOf(primitive);
    for (; corners.size() >= count; corners = corners.subspan(count)) {
        for (const Float3& corner : corners.first(count)) vertices.push_back(makeVertex(corner));
        if (!isVisible(std::span(vertices).last(count))) vertices.resize(vertices.size() - count);
    }
}

void Debug3D::write(const Float3& place, std::string words)
{
    const Vertex vertex = makeVertex(place);
    if (!hasEnded && isVisible({&vertex, 1})) layers[currentLayers.back()].texts.push_back({vertex, std::move(words)});
}

void Debug3D::beginFrame()
{
    for (Layer& layer : layers) {
        for (auto* const lists : {&layer.unsorted, &layer.sorted})
            for (std::vector<Vertex>& vertices : *lists) vertices.clear();
        layer.texts.clear();
    }
    drawLists.clear();
    textDrawLists.clear();
    isSorted = hasEnded = false;

    if (view.direction != Float3{}) view.direction = normalized(view.direction);
    frustum.clear();
    for (const Float4& plane : std::span(view.planes).subspan(view.excludesFirstPlane))
        if (!std::isinf(plane[3])) frustum.push_back(plane);
    chooseManipulation();
}

void Debug3D::chooseManipulation()
{
    const auto isPressed = [&](Action action) { return keys[action] && !lastKeys[action]; };
    const std::pair<Action, u32> modes[] = {{FirstMode, 0}, {SecondMode, 1}, {ThirdMode, 2}};
    const auto chosen = std::ranges::find_if(modes, [&](const auto& mode) { return isPressed(mode.first); });
    if (chosen != std::end(modes)) manipulation.mode = chosen->second;
    if (isPressed(ChangeSpace)) manipulation.isLocal = !manipulation.isLocal;
    if (chosen != std::end(modes) || isPressed(ChangeSpace)) manipulation.interaction = {};
    lastKeys = keys;
}

void Debug3D::sortPrimitives(std::vector<Vertex>& vertices, std::size_t corners, std::vector<Key>& order) const
{
    order.clear();
    for (std::size_t first = 0; first < vertices.size(); first += corners) {
        f32 distance = 0;
        for (const Vertex& corner : std::span(vertices).subspan(first, corners))
            distance += squaredDistance(corner.position, view.origin) / f32(corners);
        order.push_back({distance, first});
    }
    std::ranges::stable_sort(order, std::greater(), &Key::distance);
    std::vector<Vertex> sorted;
    for (const Key& key : order) {
        const auto corner = vertices.begin() + std::ptrdiff_t(key.first);
        sorted.insert(sorted.end(), corner, corner + std::ptrdiff_t(corners));
    }
    vertices = std::move(sorted);
}

// The farthest first. What is drawn alike stays together where nothing lies between.
void Debug3D::mergeLists(const Layer& layer)
{
    std::array<std::size_t, 3> taken{};
    const auto distanceOf = [&](u32 primitive) {
        return taken[primitive] < orders[primitive].size() ? orders[primitive][taken[primitive]].distance : -1;
    };
    const std::size_t firstList = drawLists.size();
    for (u32 last = Triangles;;) {
        u32 next = last;
        for (const u32 other : {(last + 1) % 3, (last + 2) % 3})
            if (distanceOf(other) > distanceOf(next)) next = other;
        if (distanceOf(next) < 0) return;
        const std::size_t corners = cornersOf(Primitive(next));
        const Vertex* const vertex = &layer.sorted[next][taken[next]++ * corners];
        if (drawLists.size() > firstList && next == last) {
            std::span<const Vertex>& vertices = drawLists.back().vertices;
            vertices = {vertices.data(), vertices.size() + corners};
        } else drawLists.push_back({layer.id, Primitive(next), {vertex, corners}});
        last = next;
    }
}

void Debug3D::sort()
{
    if (std::exchange(isSorted, true)) return;
    for (Layer& layer : layers) {
        for (const Primitive primitive : {Triangles, Lines, Points})
            sortPrimitives(layer.sorted[primitive], cornersOf(primitive), orders[primitive]);
        mergeLists(layer);
    }
}

void Debug3D::endFrame()
{
    hasEnded = true;
    for (const Layer& layer : layers)
        for (const Primitive primitive : {Triangles, Lines, Points})
            if (!layer.unsorted[primitive].empty()) drawLists.push_back({layer.id, primitive, layer.unsorted[primitive]});
    sort();
    for (const Layer& layer : layers)
        if (!layer.texts.empty()) textDrawLists.push_back({layer.id, layer.texts});
}

}
