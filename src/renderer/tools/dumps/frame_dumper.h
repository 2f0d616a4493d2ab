// Writes down what the renderer draws and shows, for study outside the program. README.md describes the files.
#pragma once

#include "renderer/present/frames/frame_watcher.h"
#include "renderer/tools/dumps/dump_writer.h"

#include <atomic>
#include <chrono>

namespace Vantor {

class FrameDumper final : public FrameWatcher {
    using Clock = std::chrono::steady_clock;

    const std::unique_ptr<DumpWriter> writer;
    f64 startSeconds = 0, endSeconds = 1e30;  // since the first picture
    u32 rate = 0;
    std::atomic<Clock::time_point> firstPicture{};

    // Of the thread that draws.
    u64 listCount = 0;  // that had triangles to count
    u64 workload = 0;
    u32 drawnFrames = 0;
    std::string text;  // about the workload; empty when it isn't recorded

    explicit FrameDumper(std::unique_ptr<DumpWriter> writer);
    bool isRecording() const;
    void finishText();

public:
    // As VANTOR_FRAME_DUMP and its companions wish. Null when they don't, or when their folder can't be written.
    static std::unique_ptr<FrameDumper> createFromEnvironment();
    ~FrameDumper() override { finishText(); }

    u32 displayRate() const override { return rate; }
    void noteWorkload(const Workload& next, const Matches* matches) override;
    void noteDrawn(const DrawnFrame& frame) override;
    void noteShown(const ShownPixels& picture) override;
};

}
