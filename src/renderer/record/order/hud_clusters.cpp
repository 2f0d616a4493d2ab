/*
 * Groups the rectangles of draw calls into things that belong together, in two independent ways.
 * takeBoxes sends the calls in drawing order through a BoxFinder, which gathers them into texts
 * and gives each finished text to the highest box that holds it, or to the calls outside.
 * findHudClusters needs no known boxes: it joins neighbours in drawing order first, and then
 * merges whole clusters until none belong together. Both compare bounds with a few pixels of
 * tolerance.
 */
#include "renderer/record/order/hud_clusters.h"

#include <algorithm>
#include <iterator>
#include <utility>

namespace Vantor {

constexpr s32 space_between_words = 8 * whole_pixel;

static FixedRect grown(const FixedRect& rect, s32 by) { return {rect.ulx - by, rect.uly - by, rect.lrx + by, rect.lry + by}; }

// Only one of the two is grown, so the 8 pixels are the whole gap that is allowed between them.
static bool isNear(const FixedRect& a, const FixedRect& b) { return grown(a, space_between_words).intersect(b).hasArea(); }

// Content may stick out by up to two pixels on each side.
static bool holds(const FixedRect& box, const FixedRect& content) { return grown(box, 2 * whole_pixel).covers(content); }

static bool standsOnOneLine(const FixedRect& a, const FixedRect& b)
{
    return std::abs(a.uly - b.uly) <= whole_pixel && std::abs(a.lry - b.lry) <= whole_pixel && isNear(a, b);
}

static FixedRect boundsOf(const ScreenArea& area)
{
    return {area.left * whole_pixel, area.top * whole_pixel, area.right * whole_pixel, area.bottom * whole_pixel};
}

bool liesIn(const FixedRect& rect, const ScreenArea& area) { return holds(boundsOf(area), rect); }

const ScreenArea* findArea(const FixedRect& rect, std::span<const ScreenArea> areas)
{
    const auto found = std::ranges::find_if(areas, [&](const ScreenArea& area) { return liesIn(rect, area); });
    return found == areas.end() ? nullptr : &*found;
}

static void take(HudCluster& cluster, const HudCluster& other)
{
    cluster.bounds.include(other.bounds);
    cluster.calls.insert(cluster.calls.end(), other.calls.begin(), other.calls.end());
}

// Its inside and each line of its frame meet at least three of its sides.
static bool isPartOf(const FixedRect& rect, const FixedRect& box)
{
    const auto meets = [](s32 a, s32 b) { return std::abs(a - b) <= whole_pixel; };
    // For a box from 0, 0 to 400, 200, a top line of 0, 0 to 400, 4 meets the left, top and right
    // sides and counts as part of it. A letter in the middle meets none.
    return holds(box, rect) &&
           meets(rect.ulx, box.ulx) + meets(rect.uly, box.uly) + meets(rect.lrx, box.lrx) + meets(rect.lry, box.lry) >= 3;
}

namespace {

// Boxes may lie over each other, and their texts come after all of them. So a letter tells less than its whole text.
class BoxFinder {
    std::vector<HudCluster> boxes;
    std::vector<u32> heights;  // 0 before a box is drawn. Later ones lie higher
    u32 highest = 0;
    HudCluster text;
    std::vector<std::size_t> around;  // the boxes that hold the text

public:
    std::vector<DrawCall*> outside;

    // Boxes and heights share their indices with the areas, and a box without any calls keeps its
    // place in the result.
    explicit BoxFinder(std::span<const ScreenArea> areas) : heights(areas.size())
    {
        for (const ScreenArea& area : areas) boxes.push_back({boundsOf(area), {}});
    }

    // Adds the call to the current text, or finishes that text and begins another. Calls must come
    // in drawing order, because only boxes drawn so far can hold something.
    void add(DrawCall* call)
    {
        std::vector<std::size_t> found, shared;
        bool begins = !isNear(text.bounds, call->rect);
        for (std::size_t i = 0; i < boxes.size(); ++i) {
            if (isPartOf(call->rect, boxes[i].bounds)) {
                // What is drawn now covers the earlier boxes. It also begins a new text, so that
                // what came before isn't counted as content of this box.
                heights[i] = ++highest;
                begins = true;
            }
            if (heights[i] && holds(boxes[i].bounds, call->rect)) found.push_back(i);
        }
        // Both lists are in ascending order, as set_intersection needs. If one letter lies in
        // boxes 0 and 1 and the next only in 1, the text as a whole belongs to 1.
        std::ranges::set_intersection(around, found, std::back_inserter(shared));
        // With no box in common the call can't be of the same text. A call that lies in no box
        // therefore always stands alone.
        if (begins || shared.empty()) {
            finishText();
            shared = found;
        }
        around = shared;
        text.bounds.include(call->rect);
        text.calls.push_back(call);
    }

    void finishText()
    {
        // Boxes in this list have been drawn, so their heights are above 0 and differ from each
        // other.
        const auto top = std::ranges::max_element(around, {}, [&](std::size_t i) { return heights[i]; });
        std::vector<DrawCall*>& home = top == around.end() ? outside : boxes[*top].calls;
        home.insert(home.end(), text.calls.begin(), text.calls.end());
        text = {};
        around.clear();
    }

    std::vector<HudCluster> takeBoxes() { return std::move(boxes); }
};

}

std::vector<HudCluster> takeBoxes(std::vector<DrawCall*>& calls, std::span<const ScreenArea> boxes)
{
    BoxFinder finder(boxes);
    for (DrawCall* const call : calls) finder.add(call);
    // A text is only handed over when the next one begins, so the last one needs this call.
    finder.finishText();
    calls = std::move(finder.outside);
    return finder.takeBoxes();
}

// Boxes come long before the texts in them, and may touch things that are not theirs.
static bool belongTogether(const HudCluster& a, const HudCluster& b, std::span<const ScreenArea> areas)
{
    // Two views beside each other can have texts at the same height. Comparing their areas keeps
    // these apart, while two texts outside all areas may still join.
    return holds(a.bounds, b.bounds) || holds(b.bounds, a.bounds) ||
           (standsOnOneLine(a.bounds, b.bounds) && findArea(a.bounds, areas) == findArea(b.bounds, areas));
}

std::vector<HudCluster> findHudClusters(std::span<DrawCall* const> calls, std::span<const ScreenArea> areas)
{
    std::vector<HudCluster> clusters;
    for (DrawCall* const call : calls) {
        // The letters of a text come one after the other.
        if (clusters.empty() || !isNear(clusters.back().bounds, call->rect)) clusters.emplace_back();
        clusters.back().bounds.include(call->rect);
        clusters.back().calls.push_back(call);
    }
    for (std::size_t i = 0; i < clusters.size(); ++i)
        for (std::size_t k = i + 1; k < clusters.size();) {
            if (!belongTogether(clusters[i], clusters[k], areas)) {
                ++k;
                continue;
            }
            // The earlier cluster keeps its place, but its calls are no longer sure to be in
            // drawing order: a later cluster may be taken in before one that was passed over.
            take(clusters[i], clusters[k]);
            clusters.erase(clusters.begin() + std::ptrdiff_t(k));
            // Clusters that were passed over may belong to the larger bounds. This ends, since
            // every restart has removed a cluster.
            k = i + 1;  // it has grown
        }
    return clusters;
}

}
