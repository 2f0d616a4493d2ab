// Draws the game's workloads on a thread of its own.
#pragma once

#include "renderer/present/frame_plan.h"
#include "renderer/present/present_queue.h"
#include "renderer/record/workload.h"

namespace Vantor {

struct QueuedWorkload {
    Workload workload;
    std::shared_ptr<PresentProgress> progress;
    uint64_t lastPresent = 0;  // the last one that was asked for before it
    uint32_t gameRate = 0;     // the game's frames a second; 0 when it isn't known
    VI::Size shownSize;        // what the video interface shows
    float pixelAspect = 1;
};

// What the queue's thread draws with. Tests have one of their own.
class FrameDrawer {
public:
    virtual ~FrameDrawer() = default;

    // Looks at a new workload. Gives how many frames a second shall be shown of it; 0 for as many as the game makes.
    virtual uint32_t begin(const QueuedWorkload& queued) = 0;

    // Draws a frame: the workload where `weight` is 1, else one between it and the workload before. Gives the picture when it is
    // not the game's own.
    virtual std::shared_ptr<RenderTarget> draw(const QueuedWorkload& queued, float weight, bool isFirst) = 0;
};

class WorkloadQueue {
    FrameDrawer& drawer;
    PresentQueue& presents;
    Ring<QueuedWorkload, 2> ring;  // one is drawn while the next one waits; more would only make the player wait
    FramePlan plan;
    std::jthread thread;

    void run(const std::stop_token& stop);
    void drawFrames(const QueuedWorkload& queued, bool isBehind);

public:
    WorkloadQueue(FrameDrawer& drawer, PresentQueue& presents);

    // For the thread that records: fills the next place, and waits until there is one.
    QueuedWorkload& beginWrite() { return ring.beginWrite(); }
    void publish() { ring.publish(); }
};

}
