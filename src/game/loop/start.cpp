#include "game/loop/start.h"

#include "game/core/data/packed_data.h"
#include "game/core/data/resources.h"
#include "game/core/devices/scheduler.h"
#include "game/core/devices/screen.h"
#include "game/core/display_list.h"
#include "game/core/frame.h"
#include "game/library/memory.h"
#include "game/loop/frame_server.h"
#include "game/loop/game_loop.h"
#include "game/loop/setup.h"
#include "game/vehicle/simulation.h"
#include "guest/control_registers.h"

namespace game {

namespace {

struct Range {
    Ptr<void> start;
    s32 size;
};

struct ThreadPlace {
    Global<OSThread> record;
    u32 stack_end;
};

}

// What the cartridge doesn't fill.
constexpr Range boot_variables{Ptr<void>(0x8002E8E0), 0x58170};
constexpr Range main_variables{Ptr<void>(0x801249F0), 0x55C50};
constexpr Ptr<void> main_code{0x80086A50};
constexpr u32 main_code_on_cartridge = 0xB0CB10;

constexpr ThreadPlace idle_place{Global<OSThread>(0x80034BA0), 0x8002F7F0};
constexpr ThreadPlace main_place{Global<OSThread>(0x80034D50), 0x80030AB0};
constexpr ThreadPlace loader_place{Global<OSThread>(0x80034690), 0x80030150};
constexpr ThreadPlace simulation_place{Global<OSThread>(simulation_thread_address), 0x800326D0};
constexpr ThreadPlace frame_place{Global<OSThread>(0x800344E0), 0x80031D70};

constexpr Global<u8> frames_are_left_out{0x8002B028};  // by a cartridge that needs none

extern Routine<void(u32)> boot_main, idle_thread, main_thread, game_thread_entry;
extern Routine<void(u32)> set_fpu_rounding_mode;

static void start_thread(const ThreadPlace& place, s32 id, Ptr<void(u32)> entry, s32 priority)
{
    osCreateThread(place.record, id, entry, 0, place.stack_end, priority);
    osStartThread(place.record);
}

GAME_ROUTINE(0x80000400, void, boot_entry)()
{
    game_bzero(boot_variables.start, boot_variables.size);
    const u64 stack = std::exchange(cpu->r[reg::sp], u64(s64(s32(main_code.address))));
    boot_main(0);
    cpu->r[reg::sp] = stack;
}

GAME_ROUTINE(0x800020F0, void, boot_main)(u32) { start_thread(idle_place, 1, idle_thread, 2); }

GAME_ROUTINE(0x800021A4, void, idle_thread)(u32)
{
    osSetThreadPri(nullptr, 0);
    start_thread(main_place, 6, main_thread, 4);
    idle_loop();
}

GAME_ROUTINE(0x80002238, void, main_thread)(u32)
{
    create_queue(resource_reads, Ptr<Message>(0x8002F140), 8);
    create_queue(cartridge_reads, Ptr<Message>(0x8002F160), 8);
    create_queue(main_queue, Ptr<Message>(0x8002ED10), 60);
    create_queue(wake_queue, Ptr<Message>(0x8002ECD8), 8);
    scheduler_create(scheduler, Ptr<void>(0x800344E0), 12, vi_mode_index_for_tv_type(), 1);

    load_compressed_rom_block(main_code_on_cartridge, main_code);
    game_bzero(main_variables.start, main_variables.size);

    const Local<SchedulerClient> client;
    scheduler_add_client(scheduler, *client, main_queue);
    create_lock(resource_loader_idle, Ptr<Message>(0x8002F180));
    start_thread(loader_place, 8, resource_loader_thread, 3);
    start_thread(simulation_place, 5, sim_thread, 7);
    game_init();
    frame_dl_begin();
    if (!frames_are_left_out) start_thread(frame_place, frame_thread_id, game_thread_entry, 5);
    serve_frames();
}

GAME_ROUTINE(0x800024FC, void, game_thread_entry)(u32)
{
    for (;;) game_frame();
}

GAME_ROUTINE(0x800049F0, void, set_fpu_rounding_mode)(u32 control) { write_float_control(control); }

}
