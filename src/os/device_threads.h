// The threads behind the console's devices, as its library uses them.
#pragma once

#include "base/mailbox.h"
#include "os/host.h"

#include <future>
#include <thread>
#include <variant>

namespace miravon {

// To the queue that the game chose for it.
void post_event(OSEvent event);

// Owns the renderer, which gets everything in the order in which it was pushed.
class GraphicsThread {
public:
    struct BlankPicture {
        Ptr<void> framebuffer;
    };
    using Action = std::variant<OSTask, VideoRegisters, BlankPicture>;

    explicit GraphicsThread(Host& host);
    ~GraphicsThread() { stop(); }
    void push(const Action& action) { actions.push(action); }
    void stop();

    std::string setup_error();  // empty when the renderer works; waits until that is known

private:
    Host& host;
    base::Mailbox<Action> actions;
    std::promise<std::string> setup;
    std::thread thread;

    void run();
};

// The signal processor, for everything but graphics.
class TaskThread {
    Host& host;
    base::Mailbox<OSTask> tasks;
    std::thread thread;

    void run();

public:
    explicit TaskThread(Host& host);
    ~TaskThread() { stop(); }
    void push(const OSTask& task) { tasks.push(task); }
    void stop();
};

void start_sound();  // at the console's usual rate

// Tells the game when the PC has played its sound.
class SoundClock {
    f64 played = 0;  // bytes that no message has told of

public:
    void advance(Host& host, f64 seconds);
};

// When the retraces are due since the rate last changed. Those that come too late are not made up for.
class RetraceClock {
    using TimePoint = std::chrono::steady_clock::time_point;

    const TimePoint start;
    const u32 rate;
    u64 count = 0;

public:
    RetraceClock(TimePoint start, u32 rate) : start(start), rate(rate) {}
    TimePoint next() const { return start + count * std::chrono::microseconds(1'000'000) / rate; }
    f64 advance(TimePoint now);  // the seconds that this retrace stands for
};

// Beats the time.
class VideoThread {
    Host& host;
    GraphicsThread& graphics;
    base::Mailbox<u32> rates;
    SoundClock sound;
    VideoRegisters registers{};
    u32 retraces_to_message = 1;
    bool second_blank = false;
    std::thread thread;

    void run();
    void retrace(f64 seconds);
    void show_blank_picture();
    void show_next_picture();
    void post_retrace_message();

public:
    VideoThread(Host& host, GraphicsThread& graphics);
    ~VideoThread() { stop(); }
    void set_rate(u32 rate) { rates.push(rate); }
    void stop();
};

struct Devices {
    Host& host;
    GraphicsThread graphics{host};
    TaskThread tasks{host};
    VideoThread video{host, graphics};
};

// Ends the program when they were never started.
Devices& devices();

}
