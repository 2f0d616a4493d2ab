// The game's sound on its way from its audio tasks to the PC's speakers.
#pragma once

#include "audio/output/output_path.h"
#include "audio/task_mixer.h"
#include "os/devices.h"

#include <atomic>
#include <chrono>
#include <mutex>

namespace dravik {

class SoundOutput {
    HiresOutput hires;
    TaskMixer mixer;
    OutputPath path;
    mutable std::mutex device_mutex;  // held while the device is used or closed
    u32 device = 0;
    std::atomic<bool> was_opened = false;
    std::chrono::steady_clock::time_point next_attempt{};  // to open it again
    std::atomic<u32> game_rate = OutputPath::output_rate;

    bool open_device();
    u32 queued_frames() const;

public:
    explicit SoundOutput(const SoundOptions& options) : mixer(options.mode, hires), path(options, hires) {}

    bool open();                // false, after a message to the player, without a device
    void reopen_lost_device();  // on the main thread; nothing is lost before the first one was opened

    // On the signal processor's thread.
    void mix(const miravon::OSTask& task);

    // On the game's threads. A frame is a word in the game's memory, with a left and a right sample.
    void set_frequency(u32 rate) { game_rate = rate; }
    void queue(std::span<const u32> frames);

    // On any thread.
    u32 get_frames_remaining() const;  // at the game's rate, beyond one retrace
    void print_report() { path.print_report(); }
};

}
