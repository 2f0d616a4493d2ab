#include "game/core/clock.h"
#include "game/core/devices/controllers.h"
#include "game/core/devices/scheduler.h"
#include "game/core/display_list.h"
#include "game/core/frame.h"
#include "game/core/race_rules.h"
#include "game/loop/game_loop.h"
#include "game/saves/paks/paks.h"
#include "game/scene/flat.h"
#include "game/sound/clock.h"
#include "game/sound/services.h"
#include "game/sound/startup.h"
#include "game/sound/system.h"
#include "tests/game/boot.h"
#include "tests/game/game.h"

#include <future>
#include <set>

using namespace game;
using namespace std::chrono_literals;

namespace {

struct SeenFrame {
    u32 ticks, retraces, start, in_flight, held;
    f32 seconds;
};

std::vector<SeenFrame> frames;
std::promise<void> enough_frames;

u32 sound_frames, bytes_read;
std::chrono::milliseconds sound_work;

}

namespace boot_models {

using namespace game;
constexpr Section section = Section::Added;

extern Routine<void(s32)> note_frame;
GAME_ROUTINE(0x80900500, void, note_frame)(s32)
{
    player_count = 1;
    frames.push_back({retrace_count, pacing->retraces, pacing->retraces_at_frame_start, frames_in_flight,
                      player_inputs[0].input.held, clock_frame_seconds});
    if (frames.size() == 20) enough_frames.set_value();
}

// In place of the sound library: with each retrace it runs a task and reads three pieces of the cartridge.
extern Routine<void()> sound_frame;
GAME_ROUTINE(0x80900504, void, sound_frame)()
{
    std::this_thread::sleep_for(sound_work);
    const Local<OSTask> task;
    task->type = 2;
    start_sound_rsp_task(*task);
    wait_sound_rsp_task();

    const Ptr<RomDmaRequest> requests = sound_mem_alloc(100, 0).as<RomDmaRequest>();
    const Ptr<u8> place = (requests + 3).as<u8>();
    const Local<MessageQueue> done;
    const Local<Message> slot;
    create_queue(*done, slot, 1);
    for (s32 i = 0; i < 3; ++i) requests[i] = {2, rom_to_cart_address(0x20 + 2 * u32(i)), place + 2 * i};
    dma_queue_submit(requests, 3, done);
    receive(*done);
    place[6] = 0;
    bytes_read += get(place) == "Dravik" ? 6 : 0;
    sound_mem_free(requests);
    ++sound_frames;
}

extern Routine<void()> start_sound;
GAME_ROUTINE(0x80900508, void, start_sound)()
{
    create_queue(sound_task_done, Ptr<Message>(0x8015276C), 1);
    set_sound_frame_callback(sound_frame);
    OSThread &reader = *Ptr<OSThread>(0x80035260), &beat = *Ptr<OSThread>(0x800350B0);
    osCreateThread(reader, 3, dma_queue_thread, 0, 0x80033EA0, 10);
    osStartThread(reader);
    osCreateThread(beat, 9, sound_frame_thread, 0, 0x8002F660, 9);
    osStartThread(beat);
}

}

static void run_frames()
{
    frames.clear();
    enough_frames = {};
    boot();
    EXPECT_EQ(enough_frames.get_future().wait_for(60s), std::future_status::ready);
    EXPECT_TRUE(stop_threads(1min));
}

TEST_F(Boot, FramesFollowEachOther)
{
    const Instead drawing(draw_frame, boot_models::note_frame.entry);
    host.draw = [](const OSTask&) { std::this_thread::sleep_for(1ms); };
    static u32 rate;
    dravik::frame_rate_hook = [] { return rate; };
    for (const u32 next_rate : {30, 60, 120}) {
        rate = next_rate;
        const u32 screen_rate = std::max(rate, 60u);
        set_vi_refresh_rate(screen_rate);
        run_frames();

        // A busy PC draws many frames late, so only the quick ones tell how fast it goes. At 30 a late frame may be followed
        // by quick ones, and a few pictures are on their way at either end.
        const SeenFrame &first = frames[5], &last = frames[19];
        u32 quick = 0;
        for (std::size_t i = 5; i < frames.size(); ++i) quick += frames[i].retraces - frames[i - 1].retraces == 1;
        if (rate < 60) EXPECT_GE(last.retraces - first.retraces, 2 * 14 - 8u);
        else EXPECT_GT(quick, 0u) << rate;

        EXPECT_NEAR(last.ticks - first.ticks, (last.retraces - first.retraces) * 60 / screen_rate, 1) << rate;
        for (std::size_t i = 5; i < frames.size(); ++i) {
            const u32 retraces = frames[i].start - frames[i - 1].start;
            EXPECT_NEAR(frames[i].seconds, std::min(f32(retraces) / f32(screen_rate), 5 / 60.0f), 1e-5) << rate;
        }
        for (const SeenFrame& frame : frames) EXPECT_LE(frame.in_flight, 2u);
        EXPECT_EQ(last.held, 1u);
    }

    // The screen was black until the second picture. From then on two pictures take turns.
    std::vector<VideoRegisters> screens;
    while (const auto screen = host.screens.try_pop()) screens.push_back(*screen);
    std::set<u32> pictures;
    for (const VideoRegisters& screen : screens)
        if (screen.horizontal_start) pictures.insert(screen.origin);
    EXPECT_EQ(screens.front().horizontal_start, 0u);
    EXPECT_EQ(pictures.size(), 2u);
}

// The main thread hears of a retrace only when the sound has had its turn. By then a fast PC has drawn the picture.
TEST_F(Boot, PicturesDrawnAtOnceLoseNoRetrace)
{
    const Instead drawing(draw_frame, boot_models::note_frame.entry),
        sound(sound_system_startup, boot_models::start_sound.entry);
    dravik::frame_rate_hook = [] { return 60u; };
    sound_work = 3ms;
    u32 quick = 0;
    for (int tries = 0; tries < 20 && quick <= 5; ++tries) {  // a busy PC draws most of them late
        run_frames();
        quick = 0;
        for (std::size_t i = 5; i < frames.size(); ++i) quick += frames[i].retraces - frames[i - 1].retraces == 1;
    }
    sound_work = 0ms;
    EXPECT_GT(quick, 5u);
}

TEST_F(Boot, AResetEndsAlsoAGameWithoutFrames)
{
    static std::promise<void> begun, stopped;
    static std::atomic<u32> drawn_frames;
    const Instead frame(game_frame, [](u8*, zarn_context*) {
        ++drawn_frames;
        osSetThreadPri(nullptr, 1);  // behind the main thread
        yield_self();
    });
    const Instead first_list(frame_dl_begin, [](u8*, zarn_context*) { begun.set_value(); });
    const Instead paks(stop_pak_manager, [](u8*, zarn_context*) { stopped.set_value(); });
    std::vector<u8> image(miravon::cartridge.begin(), miravon::cartridge.end());
    miravon::cartridge = image;
    for (const bool left_out : {false, true}) {
        begun = {}, stopped = {}, drawn_frames = 0;
        image[0x1000 + 0x8002B028 - 0x80000400] = left_out;
        boot();
        EXPECT_EQ(begun.get_future().wait_for(60s), std::future_status::ready);
        enqueue_external_message({.queue = address_of(scheduler->interrupts), .message = Message(669)});
        EXPECT_EQ(stopped.get_future().wait_for(60s), std::future_status::ready);
        EXPECT_TRUE(stop_threads(1min));
        EXPECT_EQ(drawn_frames == 0, left_out);
    }
}

TEST_F(Boot, SoundLibraryIsServed)
{
    const Instead drawing(draw_frame, boot_models::note_frame.entry),
        sound(sound_system_startup, boot_models::start_sound.entry);
    sound_frames = bytes_read = 0;
    run_frames();
    const u32 ticks = frames[19].ticks - frames[0].ticks;
    EXPECT_GE(sound_frames, ticks - 2);
    EXPECT_EQ(bytes_read, 6 * sound_frames);
    EXPECT_NEAR(sound_clock, f32(sound_frames) / 60, 0.02f);
}
