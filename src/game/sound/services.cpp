/*
 * Two threads keep the sound library going. The first sleeps on a queue registered with the
 * scheduler, and with each retrace runs the library's callback and then advances the sound clock;
 * the second carries out a batch of cartridge reads, one transfer at a time, and tells the batch's
 * owner when the last has arrived. There is a single task record and a single batch record, so
 * neither may be given a new job while the old one is under way.
 */
#include "game/sound/services.h"

#include "game/core/data/heap.h"
#include "game/hooks.h"
#include "game/sound/clock.h"
#include "game/sound/library/output/output.h"
#include "os/cartridge.h"

namespace game {

namespace {

struct RomDmaBatch {
    Small<u8> busy;
    GAP(0x01, 0x02)
    Small<u16> count, started;
    GAP(0x06, 0x08)
    Ptr<RomDmaRequest> requests;
    Ptr<MessageQueue> done;
};

}

constexpr Global<MessageQueue> frame_queue{0x80152788};
constexpr Global<Message[8]> frame_slots{0x801527A8};
const Live<Ptr<void()>> frame_callback{0x8011EAA8};

const Live<SchedulerTask> sound_task{0x80155238};

const Live<RomDmaBatch> batch{0x80153F10};
constexpr Global<MessageQueue> batch_queue{0x80153E68};
constexpr Global<Message> batch_slot{0x80153EF0};
constexpr Ptr<void> batch_request{0x80161438};

extern Routine<bool()> dma_queue_start_next;
extern Routine<void()> forward_set_sound_hw_flag;

static void run_sound_frame()
{
    // Read once, before the wait: the thread yields while a sound task runs, and a callback
    // cleared in that time is still called this once.
    if (const Ptr<void()> callback = frame_callback) {
        while (sound_task_runs()) yield_hook();
        callback();
    }
    advance_sound_clock();
}

GAME_ROUTINE(0x8008AA40, void, sound_frame_thread)(u32)
{
    create_queue(frame_queue, frame_slots, 8);
    const Local<SchedulerClient> client;
    scheduler_add_client(scheduler, *client, frame_queue);
    sound_clock = 0;
    for (;;) {
        const MessageType type = receive(frame_queue).as<GameMessage>()->type;
        if (type == MessageType::Retrace) run_sound_frame();
        else if (type == MessageType::Reset) set_sound_hw_flag();
    }
}

GAME_ROUTINE(0x8008AA20, void, forward_set_sound_hw_flag)() { set_sound_hw_flag(); }

GAME_ROUTINE(0x8010FBE0, void, start_sound_rsp_task)(const OSTask& task)
{
    sound_task->flags = signal_processor;
    sound_task->task = task;
    sound_task->done_queue = address_of(sound_task_done);
    sound_task->done_message = nullptr;
    submit_task(sound_task, true);
}

GAME_ROUTINE(0x8010FBB4, void, wait_sound_rsp_task)() { receive(sound_task_done); }

GAME_ROUTINE(0x8010FC60, u32, set_sound_frame_callback)(Ptr<void()> callback)
{
    frame_callback = callback;
    return 0;
}

GAME_ROUTINE(0x8010FC70, void, clear_sound_frame_callback)(Ptr<void()>) { frame_callback = nullptr; }

// Counts a transfer as started before handing it over, because its end wakes the thread, which
// comes here again. With count 3 the submitter starts the first, the thread the other two, and the
// fourth call finds started at 3 and gives false.
GAME_ROUTINE(0x8008ABE4, bool, dma_queue_start_next)()
{
    if (batch->started >= batch->count) return false;
    const RomDmaRequest& request = batch->requests[batch->started];
    batch->started += 1;
    osPiStartDma(batch_request, 1, dma_read, request.cartridge_address, request.destination, request.size,
                 address_of(batch_queue));
    return true;
}

// An empty batch sends nothing to done, so its owner must not wait there. The fields are filled
// before the first transfer, since dma_queue_start_next reads them.
GAME_ROUTINE(0x8010FD1C, bool, dma_queue_submit)(Ptr<RomDmaRequest> requests, u16 count, Ptr<MessageQueue> done)
{
    if (count == 0) return true;
    batch->busy = 1;
    batch->count = count;
    batch->started = 0;
    batch->requests = requests;
    batch->done = done;
    dma_queue_start_next();
    return true;
}

GAME_ROUTINE(0x8008AC74, void, dma_queue_thread)(u32)
{
    create_queue(batch_queue, address_of(batch_slot), 1);
    batch->busy = 0;
    for (;;) {
        receive(batch_queue);
        if (dma_queue_start_next()) continue;
        batch->busy = 0;
        send(*batch->done, nullptr);
    }
}

// 0x00123456 becomes 0xB0123456, and an address that already lies there stays as it is.
GAME_ROUTINE(0x8010FD60, u32, rom_to_cart_address)(u32 offset) { return (offset & 0x0FFFFFFF) | 0xB0000000; }

// As the game does: all blocks of the heap are aligned alike.
GAME_ROUTINE(0x8010FC80, Ptr<void>, sound_mem_alloc)(u32 size, u32)
{
    if (game_heap_largest_free(nullptr) < size) return nullptr;
    const Ptr<void> data = heap_alloc(nullptr, size);
    heap_block_ref(data, false);
    return data;
}

GAME_ROUTINE(0x8010FCC0, void, sound_mem_free)(Ptr<void> data) { heap_free(data); }

}
