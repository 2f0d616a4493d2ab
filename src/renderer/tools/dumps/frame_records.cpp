/*
 * Turns a workload into lines of tab-separated text, each beginning with a letter for its kind.
 * describeWorkload writes F and W for the workload and then a C line for each draw call, through a
 * CallWriter that looks up what a camera, world or tile was in the workload before. appendDrawn
 * later adds, for one drawn frame, an R line, a B line for each picture with a width and D lines
 * with the pixels that calls can reach. Absent values are written as a dash or zero, so the
 * columns keep their places.
 */
#include "renderer/tools/dumps/frame_records.h"

#include "renderer/tools/dumps/draw_bounds.h"

#include <cstdarg>

namespace Vantor {

using Id = unsigned long long;

[[gnu::format(printf, 2, 3)]] static void append(std::string& text, const char* format, ...)
{
    char line[512];
    std::va_list values;
    va_start(values, format);
    const int length = std::vsnprintf(line, sizeof line, format, values);
    va_end(values);
    // vsnprintf returns the length the text would have had, or a negative number on failure. A
    // result of 600 is cut to the 511 characters that are in line, and a failure adds nothing.
    text.append(line, std::size_t(std::clamp(length, 0, int(sizeof line) - 1)));
}

static char letterOf(const Projection& projection, const DrawCall& call)
{
    // The projection's type picks the letter by its number, so the letters have to stay in the
    // order of that enum. A clear is F whatever its projection is.
    return call.isClear() ? 'F' : "NPORT"[projection.type];
}

namespace {

// Writes the lines of one workload's draw calls.
class CallWriter {
    // Stands for an index without a counterpart, so it can't be a real one.
    static constexpr u32 is_new = ~0u;

    std::string& text;
    const Workload& workload;
    std::vector<u32> cameras, worlds, tiles;  // what each was in the workload before
    std::vector<bool> jumps;                  // of the worlds

    static void appendPrevious(std::string& text, const std::vector<u32>& previous, u32 index)
    {
        // Without matches the vectors are empty, so each index falls outside and gets a dash.
        if (index < previous.size() && previous[index] != is_new) append(text, "\t%u", previous[index]);
        else text += "\t-";
    }
    void appendTransforms(const Projection& projection, const DrawCall& call);
    void appendTiles(const DrawCall& call);

public:
    CallWriter(std::string& text, const Workload& workload, const Matches* matches);
    void write(u32 pair, u32 projectionNumber, const Projection& projection, const DrawCall& call);
};

}

CallWriter::CallWriter(std::string& text, const Workload& workload, const Matches* matches) : text(text), workload(workload)
{
    if (!matches) return;
    // Turns the pairs into a table by current index. With three entries and a single pair that
    // matches current 2 to previous 5, it holds is_new, is_new, 5. Each pair's current has to be
    // below count.
    const auto find = [](const auto& pairs, std::size_t count) {
        std::vector<u32> previous(count, is_new);
        for (const IndexPair& pair : pairs) previous[pair.current] = pair.previous;
        return previous;
    };
    cameras = find(matches->cameras, workload.viewTransforms.size());
    worlds = find(matches->worlds, workload.worldTransforms.size());
    tiles = find(matches->tiles, workload.rdpTiles.size());
    // Sized after worlds, because it is indexed by the same numbers.
    jumps.resize(worlds.size());
    for (const Matches::World& world : matches->worlds) jumps[world.current] = world.hasJumped;
}

void CallWriter::appendTransforms(const Projection& projection, const DrawCall& call)
{
    if (!projection.usesIndexedVertices()) {
        // Six dashes for the six columns that are written below.
        text += "\t-\t-\t-\t-\t-\t-";
        return;
    }
    append(text, "\t%u", projection.transformsIndex);
    appendPrevious(text, cameras, projection.transformsIndex);
    append(text, "\t%u\t%u", call.minWorldIndex, call.maxWorldIndex);
    // One world stands for the call here, the lowest it uses, and the same goes for the jump.
    appendPrevious(text, worlds, call.minWorldIndex);
    text += call.minWorldIndex < jumps.size() && jumps[call.minWorldIndex] ? "\ts" : "\t-";
}

void CallWriter::appendTiles(const DrawCall& call)
{
    if (!call.tileCount) {
        // Four columns, as many as a call with tiles gets.
        text += "\t-\t0\t-\t0";
        return;
    }
    const std::span used = std::span(workload.drawCallTiles).subspan(call.firstTile, call.tileCount);
    append(text, "\t%016llx\t%u\t", Id(used[0].hash), call.tileCount);
    // Marks where the letters begin, so that a dash can be put there when neither applies. A call
    // can also have both, as "cs".
    const std::size_t start = text.size();
    if (std::ranges::any_of(used, &DrawCallTile::usesTileCopy)) text += 'c';
    if (std::ranges::any_of(used, &DrawCallTile::readsFramebuffer)) text += 's';
    if (text.size() == start) text += '-';
    // 1 when the call's first tile had a counterpart before, otherwise 0.
    append(text, "\t%d", call.firstTile < tiles.size() && tiles[call.firstTile] != is_new);
}

void CallWriter::write(u32 pair, u32 projectionNumber, const Projection& projection, const DrawCall& call)
{
    const char letter = letterOf(projection, call);
    append(text, "C\t%llu\t%u\t%u\t%c\t%u\t%u", Id(workload.id), pair, projectionNumber, letter, call.callIndex,
           call.triangleCount);
    appendTransforms(projection, call);
    appendTiles(call);
    text += "\t-";  // rectangles never move in between
    // Edges are in quarters of a pixel, so 642 is 160.50.
    const auto pixels = [](s32 edge) { return f64(edge) / 4; };
    const FixedRect& rect = call.rect;
    // For other letters the rectangle isn't written. Both branches end the line.
    if (letter == 'R' || letter == 'F')
        append(text, "\t%.2f,%.2f,%.2f,%.2f\n", pixels(rect.ulx), pixels(rect.uly), pixels(rect.lrx), pixels(rect.lry));
    else text += "\t-\n";
}

std::string describeWorkload(const Workload& workload, const Matches* matches)
{
    std::string text;
    const u32 pairCount = u32(workload.framebufferPairs.size());
    append(text, "F\t%llu\t%d\n", Id(workload.id), matches != nullptr);
    if (matches) append(text, "W\t%llu\t%llu\t1\t%u\n", Id(workload.id), Id(matches->previous), pairCount);
    else append(text, "W\t%llu\t-\t0\t%u\n", Id(workload.id), pairCount);

    CallWriter writer(text, workload, matches);
    for (u32 i = 0; i < pairCount; ++i) {
        const Recycled<Projection>& projections = workload.framebufferPairs[i].projections;
        for (u32 k = 0; k < projections.size(); ++k)
            for (const DrawCall& call : projections[k].drawCalls) writer.write(i, k, projections[k], call);
    }
    return text;
}

void appendDrawn(std::string& text, u32 number, const DrawnFrame& frame)
{
    const Workload& workload = frame.workload;
    append(text, "R\t%u\t%.4f\n", number, f64(frame.weight));
    // Pictures and framebuffer pairs go by the same index.
    for (u32 i = 0; i < frame.pictures.size(); ++i) {
        const FramebufferPair& pair = workload.framebufferPairs[i];
        const PictureScale& picture = frame.pictures[i];
        // A picture without a width has nothing to measure, so it gets neither a B line nor D
        // lines.
        if (!picture.width) continue;
        const f64 width = f64(picture.scaledWidth()), height = f64(picture.height);
        append(text, "B\t%llu\t%u\t%08x\t%.0f\t%.0f\t%.0f\t%.0f\n", Id(workload.id), i, pair.colorImage.address, width, height,
               f64(picture.width) * f64(picture.scale[0]), height);
        Placer placer(workload, pair, picture, frame.settings.consoleAspect);
        for (const Projection& projection : pair.projections) {
            if (projection.scissor.isEmpty()) continue;
            // Has to come before findBounds, which places the calls by the projection the placer
            // stands at.
            placer.beginProjection(projection);
            for (const DrawCall& call : projection.drawCalls) {
                if (call.vertexTestMode != VertexTest::None) continue;
                const rhi::Rect area = findBounds(workload, picture, placer, projection, call);
                // Bounds can be empty or inside out when the call lies outside the picture. Such a
                // call gets no line.
                if (area.left < area.right && area.top < area.bottom)
                    append(text, "D\t%llu\t%u\t%d\t%d\t%d\t%d\n", Id(workload.id), call.callIndex, area.left, area.top,
                           area.right, area.bottom);
            }
        }
    }
}

}
