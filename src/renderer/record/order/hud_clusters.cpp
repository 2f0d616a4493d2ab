#include "renderer/record/order/hud_clusters.h"

#include <utility>

namespace Vantor {

constexpr s32 space_between_words = 8 * whole_pixel;

static FixedRect grown(const FixedRect& rect, s32 by) { return {rect.ulx - by, rect.uly - by, rect.lrx + by, rect.lry + by}; }

static bool isNear(const FixedRect& a, const FixedRect& b) { return grown(a, space_between_words).intersect(b).hasArea(); }

static bool holds(const FixedRect& box, const FixedRect& content) { return grown(box, 2 * whole_pixel).covers(content); }

static bool standsOnOneLine(const FixedRect& a, const FixedRect& b)
{
    return std::abs(a.uly - b.uly) <= whole_pixel && std::abs(a.lry - b.lry) <= whole_pixel && isNear(a, b);
}

bool liesIn(const FixedRect& rect, const ScreenArea& area)
{
    return holds({area.left * whole_pixel, area.top * whole_pixel, area.right * whole_pixel, area.bottom * whole_pixel}, rect);
}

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

// Boxes come long before the texts in them, and may touch things that are not theirs.
static bool belongTogether(const HudCluster& a, const HudCluster& b, std::span<const ScreenArea> areas)
{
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
            take(clusters[i], clusters[k]);
            clusters.erase(clusters.begin() + std::ptrdiff_t(k));
            k = i + 1;  // it has grown
        }
    return clusters;
}

}
