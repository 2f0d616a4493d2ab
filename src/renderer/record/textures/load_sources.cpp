#include "renderer/record/textures/load_sources.h"

namespace Vantor {

bool LoadSources::snapshot(const Rdram& rdram, std::span<const LoadOperation> loads)
{
    // Bytes lie mirrored in their words, so only whole words are copied.
    ranges.clear();
    for (const LoadOperation& load : loads) {
        const auto source = load.source();
        if (source.end > size) return false;
        ranges.emplace_back(source.start & ~3u, u32(source.end + 3) & ~3u);
    }
    if (!ranges.empty()) content.resize(size);

    std::ranges::sort(ranges);
    u32 copiedUpTo = 0;
    for (const auto& [start, end] : ranges) {
        const u32 first = std::max(start, copiedUpTo);
        if (first >= end) continue;
        std::ranges::copy(rdram.bytes(first, end - first), &content[first]);
        copiedUpTo = end;
    }
    return true;
}

}
