// Shows pictures on a thread of its own. Nobody else waits for the display: when it is slow, pictures are left out.
#pragma once

#include "renderer/present/queues/present_progress.h"
#include "renderer/record/framebuffers/vi.h"

#include <deque>
#include <functional>
#include <thread>

namespace Vantor {

struct Present {
    VI vi;
    u32 address = 0;                            // of the picture that it shows
    std::vector<u8> ramBytes = {};              // the picture in the console's memory, when the GPU may not have it
    std::shared_ptr<PresentProgress> progress;  // of the workload that was the last before it
    Clock::time_point requested = {};           // when the game asked for the picture
    std::optional<u32> viewedImage = {};        // what developers want to see instead
    u64 id = 0;                                 // the queue counts them from 1
};

// What the queue's thread shows pictures with. Tests have one of their own. The display may keep `acquire` and `show` waiting for
// any time.
class Screen {
public:
    virtual ~Screen() = default;

    virtual bool acquire() = 0;  // false when there is nothing to show a picture on
    virtual void draw(const Present& present, const ShownFrame& frame) = 0;
    virtual void show() = 0;
    virtual void noteShown(const Present&, const ShownFrame&) {}  // no picture waits for what is done here
};

struct PresentStatistics {
    u64 shown = 0, leftOut = 0;       // frames
    FrameTimeHistory latencies{600};  // from the game's wish to the picture
};

// What the queue's thread waits for at the display, if it does.
struct DisplayWait {
    enum State { Free, Acquiring, Presenting } state = Free;
    Clock::time_point since = {};

    bool operator==(const DisplayWait&) const = default;
};

class PresentQueue {
public:
    // A display that keeps the thread waiting for longer than this holds it up.
    static constexpr std::chrono::milliseconds patience{4};

    PresentQueue(Screen& screen, Timekeeper& time);

    // For the thread that records.
    void push(Present present);
    u64 lastPresent() const { return pushed; }

    // Where presents share the GPU's only queue: keeps them from it while the work is done. One that has it already is waited for
    // as long as a retrace takes. When it has it for longer, the work is left undone.
    void runBetweenPresents(const std::function<void()>& work);

    // Whether a present's first frame was drawn, or left out for a newer one.
    bool hasDrawn(u64 present) const;

    // Until the condition is met or the display holds the queue up. It is asked again after each workload that was drawn.
    void waitUnlessHeldUp(const std::function<bool()>& condition);
    void noteDrawnWorkload();

    // Until its picture may be drawn over: one of both is the case. False when the thread that waits shall stop.
    bool waitForTurn(u64 present, const std::stop_token& stop);

    PresentStatistics getStatistics() const;

private:
    void run(const std::stop_token& stop);
    Present take();
    void show(const Present& present, bool hasScreen, const std::stop_token& stop);
    void waitForDisplay(DisplayWait::State state, const auto& function);
    void showInTime(Clock::duration interval);
    Clock::duration timeLeft(Clock::duration longest) const;
    bool waitInTime(std::unique_lock<std::mutex>& lock, const std::stop_token& stop, Clock::duration longest,
                    const auto& condition);

    Screen& screen;
    Timekeeper& time;
    u64 pushed = 0;
    Clock::time_point lastShown;

    mutable std::mutex mutex;
    std::condition_variable_any changed;
    std::deque<Present> waiting;
    u64 drawn = 0;
    DisplayWait display;
    bool isWorking = false;  // between two presents
    PresentStatistics statistics;

    std::jthread thread;
};

}
