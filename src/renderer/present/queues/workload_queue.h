// Draws the game's workloads on a thread of its own.
#pragma once

#include "renderer/draw/targets/drawn_images.h"
#include "renderer/present/developer_tools.h"
#include "renderer/present/frames/frame_plan.h"
#include "renderer/present/queues/present_queue.h"

namespace Vantor {

struct QueuedWorkload {
    Workload workload;
    std::optional<OverwrittenPicture> overwritten;  // in its place: what the game's own code has drawn
    std::shared_ptr<PresentProgress> progress;
    u64 lastPresent = 0;  // the last one that was asked for before it
    u32 gameRate = 0;     // the game's frames a second; 0 when it isn't known
    VI::Size shownSize;   // what the video interface shows
    float pixelAspect = 1;
    std::optional<u32> shownAddress;  // of its picture that will come on the screen
    bool isRepeated = false;          // it was drawn before
    DeveloperView view;
};

// What the queue's thread draws with. Tests have one of their own.
class FrameDrawer {
public:
    virtual ~FrameDrawer() = default;

    // Looks at a new workload, beside the one before if there is one. Gives how many frames a second shall be shown of it; 0 for as
    // many as the game makes.
    virtual u32 begin(QueuedWorkload& queued, const Workload* previous) = 0;

    // Into the game's own pictures: the workload where `weight` is 1, else a frame between it and the workload before.
    virtual void draw(const QueuedWorkload& queued, float weight) = 0;

    // A copy of such a picture, which can wait for its time while the next frame is drawn.
    virtual std::shared_ptr<RenderTarget> keep(u32 address) = 0;

    virtual void merge(const OverwrittenPicture& picture) = 0;
};

class WorkloadQueue {
public:
    WorkloadQueue(FrameDrawer& drawer, PresentQueue& presents, const Timekeeper& time, FrameTimings* timings = nullptr);

    // For the thread that records. It waits for a GPU that is too slow, but not for a display that keeps the GPU from working.
    void push(QueuedWorkload queued);
    Workload takeSpare();        // to record over: an old one has its memory already
    std::vector<u64> undrawn();  // the ids of those that still need their textures

    // The newest one, to draw it again. Waits until it is drawn.
    std::optional<QueuedWorkload> takeLast();

    // Ends the thread, and gives the newest workload, whether it was drawn or not.
    std::optional<QueuedWorkload> stop();

private:
    void run(const std::stop_token& stop);
    std::optional<QueuedWorkload> take(const std::stop_token& stop);
    void drawFrames(QueuedWorkload& queued);
    void finish(QueuedWorkload queued);
    bool hasRoom() const;
    bool hasNext();
    void dropOvertaken(const Workload& newest);

    FrameDrawer& drawer;
    PresentQueue& presents;
    const Timekeeper& time;
    FrameTimings* const timings;
    FramePlan plan;

    std::mutex mutex;  // after that of the presents
    std::condition_variable_any changed;
    std::deque<QueuedWorkload> waiting;
    std::optional<u64> beingDrawn;       // its id
    std::optional<QueuedWorkload> last;  // that the thread is done with
    Workload spare;

    std::jthread thread;
};

}
