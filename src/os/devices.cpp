#include "os/devices.h"

#include "base/errors.h"
#include "os/device_threads.h"

namespace miravon {

namespace {

struct Listener {
    OSEvent event;
    bool can_wait;
    Ptr<MessageQueue> queue = {};
    Message message = {};
};

}

static std::mutex listeners_mutex;
static Listener listeners[] = {
    {OSEvent::SignalProcessor, true}, {OSEvent::Controllers, true}, {OSEvent::Audio, false}, {OSEvent::DisplayProcessor, true}};

// Stay until the next ones start: game threads that don't end in time use them until the process is gone. Nor does a process
// whose display is gone wait for threads that draw there.
static std::unique_ptr<Devices>& started = *new std::unique_ptr<Devices>;

Devices& devices()
{
    if (!started) base::fail("The game used a device of the console before it was started");
    return *started;
}

bool start_devices(Host& host)
{
    for (Listener& listener : listeners) listener.queue = nullptr;
    started.reset(new Devices{host});
    start_sound();
    const std::string error = started->graphics.setup_error();
    if (error.empty()) return true;
    stop_devices();
    base::report_error("An error has been encountered on startup: " + error);
    return false;
}

void stop_devices()
{
    if (!started) return;
    started->video.stop();
    started->tasks.stop();
    started->graphics.stop();
}

GAME_ROUTINE(0x80006E10, void, osSetEventMesg)(OSEvent event, Ptr<MessageQueue> queue, Message message)
{
    const std::lock_guard lock(listeners_mutex);
    for (Listener& listener : listeners)
        if (listener.event == event) listener.queue = queue, listener.message = message;
}

void post_event(OSEvent event)
{
    const std::lock_guard lock(listeners_mutex);
    for (const Listener& listener : listeners)
        if (listener.event == event)
            enqueue_external_message({.queue = listener.queue, .message = listener.message, .can_wait = listener.can_wait});
}

}
