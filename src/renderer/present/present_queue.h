// Shows pictures on a thread of its own.
#pragma once

#include "renderer/present/present_progress.h"
#include "renderer/present/ring.h"
#include "renderer/record/vi.h"

#include <thread>

namespace Vantor {

struct Present {
    uint64_t id = 0;
    VI vi;
    std::vector<u8> ramBytes;                   // the picture in the console's memory, when the GPU may not have it
    std::shared_ptr<PresentProgress> progress;  // of the workload that was the last before it
    Clock::time_point requested;                // when the game asked for the picture
};

// What the queue's thread shows pictures with. Tests have one of their own.
class Screen {
public:
    virtual ~Screen() = default;

    // Draws the frame, or the picture that the game has drawn. False when there is nothing to show it on.
    virtual bool draw(const Present& present, RenderTarget* frame) = 0;
    virtual void show() = 0;
};

struct PresentStatistics {
    uint64_t shown = 0, leftOut = 0;  // frames
    FrameTimeHistory latencies{600};  // from the game's wish to the picture
};

class PresentQueue {
    Screen& screen;
    Ring<Present, 3> ring;
    uint64_t published = 0;

    std::mutex mutex;
    std::condition_variable_any changed;
    uint64_t drawn = 0;
    PresentStatistics statistics;

    Clock::time_point lastShown;
    std::jthread thread;

    void run(const std::stop_token& stop);
    void show(const Present& present, const std::stop_token& stop);
    void finishDrawing(const Present& present);

public:
    explicit PresentQueue(Screen& screen);

    // For the thread that records: fills the next place, and waits until there is one.
    Present& beginWrite() { return ring.beginWrite(); }
    void publish(Present& present);
    uint64_t lastPresent() const { return published; }  // its number; they count from 1
    void repeatLast() { ring.repeatLast(); }            // as the window may have another size

    // Whether a present's first frame was drawn, or left out for a newer one.
    bool hasDrawn(uint64_t present);
    bool waitUntilDrawn(uint64_t present, const std::stop_token& stop);  // false when the thread shall stop

    PresentStatistics getStatistics();
};

}
