/*
 * Passes what the renderer reports to a DumpWriter, within a span of seconds counted from the
 * first picture shown. Text about a workload is begun in noteWorkload, grows with each noteDrawn,
 * and is handed over when the next workload comes or the dumper is destroyed. Pictures take their
 * own way through noteShown, which also starts the clock.
 */
#include "renderer/tools/dumps/frame_dumper.h"

#include "renderer/tools/dumps/frame_records.h"
#include "renderer/tools/dumps/thumbnail.h"
#include "renderer/tools/dumps/triangle_sides.h"

#include <cstdlib>

namespace Vantor {

std::unique_ptr<FrameDumper> FrameDumper::createFromEnvironment()
{
    const char* const folder = std::getenv("VANTOR_FRAME_DUMP");
    if (!folder || !*folder) return nullptr;
    std::unique_ptr<DumpWriter> writer = DumpWriter::create(folder);
    return writer ? std::unique_ptr<FrameDumper>(new FrameDumper(std::move(writer))) : nullptr;
}

// What makes no sense is as if it weren't there.
FrameDumper::FrameDumper(std::unique_ptr<DumpWriter> opened) : writer(std::move(opened))
{
    if (const char* const seconds = std::getenv("VANTOR_FRAME_DUMP_SECONDS"))
        std::sscanf(seconds, "%lf-%lf", &startSeconds, &endSeconds);
    if (const char* const wish = std::getenv("VANTOR_FRAME_DUMP_RATE")) rate = u32(std::max(std::atoi(wish), 0));
}

bool FrameDumper::isRecording() const
{
    // Read once, so that the test and the subtraction see the same value. Before the first picture
    // it is the default time and nothing is recorded.
    const Clock::time_point first = firstPicture;
    const f64 seconds = std::chrono::duration<f64>(Clock::now() - first).count();
    return first != Clock::time_point() && seconds >= startSeconds && seconds <= endSeconds;
}

void FrameDumper::finishText()
{
    if (!text.empty()) writer->addDraws(workload, std::exchange(text, {}));
}

void FrameDumper::noteWorkload(const Workload& next, const Matches* matches)
{
    finishText();
    workload = next.id;
    drawnFrames = 0;
    // Counted even when not recording, so that listCount numbers the lists from the start of the
    // run and not from the start of the recording.
    const auto sides = countTriangleSides(next);
    listCount += sides.has_value();
    if (!isRecording()) return;
    text = describeWorkload(next, matches);
    if (!sides) return;
    std::string line = std::to_string(listCount) + '\t' + std::to_string(wallClock());
    for (const u32 count : *sides) line += '\t' + std::to_string(count);
    writer->addSides(line + '\n');
}

void FrameDumper::noteDrawn(const DrawnFrame& frame)
{
    // An empty text means that this workload isn't recorded, so its drawn frames are skipped too.
    if (!text.empty()) appendDrawn(text, drawnFrames++, frame);
}

void FrameDumper::noteShown(const ShownPixels& picture)
{
    if (firstPicture.load() == Clock::time_point()) firstPicture = Clock::now();
    if (!isRecording()) return;
    // Shrunk on the calling thread, so the writer gets pixels of its own.
    Thumbnail small = shrink(picture);
    writer->addPicture({.width = small.width,
                        .height = small.height,
                        .index = picture.index,
                        .count = picture.count,
                        .present = picture.present},
                       std::move(small.pixels), picture.workload);
}

}
