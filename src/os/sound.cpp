/*
 * Hands the game's sound buffers to the host and posts audio events at the pace at which they
 * would play. The routines leave frequency and buffer size in atomics, from which
 * SoundClock::advance() works out that pace.
 */
#include "os/device_threads.h"
#include "os/library.h"

#include "base/log.h"

#include <atomic>

namespace miravon {

constexpr u32 bytes_per_frame = 4;
constexpr u32 game_memory_size = 8 << 20;

static std::atomic<u32> frequency;
static std::atomic<u32> last_buffer_size;

GAME_ROUTINE(0x8000BF00, s32, osAiSetFrequency)(u32 wanted)
{
    devices().host.set_frequency(wanted);
    frequency = wanted;
    return s32(wanted);
}

void start_sound()
{
    last_buffer_size = 0;
    osAiSetFrequency(48000);
}

GAME_ROUTINE(0x8000BE70, s32, osAiSetNextBuffer)(Ptr<void> samples, u32 size)
{
    // Stored even if the buffer is refused below, so the events keep their pace.
    last_buffer_size = size;
    const u32 place = virtual_to_physical(samples.address);
    // place is compared first, so the subtraction can't wrap.
    if (place == samples.address || place > game_memory_size || size > game_memory_size - place) {
        static std::atomic<bool> reported = false;
        if (!reported.exchange(true))
            base::log("miravon: a sound buffer outside RDRAM (0x%08X, %u bytes) isn't played", samples.address, size);
        return 0;
    }
    const Ptr<u32> frames{memory_start + (place & ~3u)};
    if (size >= bytes_per_frame) devices().host.queue_samples({&*frames, size / bytes_per_frame});
    return 0;
}

// What waits at the PC beyond one retrace.
static f64 waiting_bytes(Host& host) { return f64(host.get_frames_remaining()) * bytes_per_frame - frequency / 60; }

void SoundClock::advance(Host& host, f64 seconds)
{
    const f64 buffer = last_buffer_size;
    if (buffer == 0) return post_event(OSEvent::Audio);
    const f64 bytes_per_second = f64(frequency) * bytes_per_frame;
    played += seconds * bytes_per_second;
    // At 48000 Hz, 0.04 s are 7680 bytes. With buffers of 3200 that makes 2 events, and 1280 bytes
    // stay in played for the next call.
    const s64 buffers = s64(played / buffer);
    played -= f64(buffers) * buffer;

    // Events held back here aren't made up for, as played has already been reduced.
    const bool has_enough = waiting_bytes(host) > bytes_per_second * 8 / 60;
    for (s64 i = 0; i < buffers && !has_enough; ++i) post_event(OSEvent::Audio);
}

}
