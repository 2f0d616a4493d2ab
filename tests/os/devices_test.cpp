/*
 * Checks the devices around the processor: graphics and sound tasks, controllers with their paks,
 * and sound output. A fake host stands in for the renderer, the player and the loudspeaker; tests
 * set its draw and mix functions or its inputs and take what reached it from its queues. A
 * graphics task goes from osSpTaskStartGo to host.draw and answers with two messages, one when the
 * signal processor is free and one when the picture is drawn. Semaphores hold the drawing at a
 * known point, so the order of these messages can be checked without relying on time.
 */
#include "base/semaphore.h"
#include "os/paks.h"
#include "tests/folder.h"
#include "tests/host.h"

#include <cmath>

namespace {

using namespace miravon;
using namespace std::chrono_literals;
using Devices = Machine;

const Ptr<MessageQueue> queue{free_memory};
const Ptr<Message> messages{free_memory + 0x20};
const Ptr<OSTask> task{free_memory + 0x40};

// Two different values, so that a test can tell from the message alone which processor has
// finished.
constexpr Message signal_processor_done{667u}, display_processor_done{668u};

auto soon() { return std::chrono::steady_clock::now() + 5s; }

// Has to run before a task is started, since the messages of both processors go to the queue named
// here.
void listen()
{
    create_queue(*queue, messages, 8);
    osSetEventMesg(OSEvent::SignalProcessor, queue, signal_processor_done);
    osSetEventMesg(OSEvent::DisplayProcessor, queue, display_processor_done);
}

}

TEST_F(Devices, DrawBetweenTheTwoMessages)
{
    EXPECT_TRUE(host.can_draw) << "the program knows before the first list";
    listen();
    base::Semaphore may_draw;
    // Drawing stays blocked until the test releases it, so whatever arrives before that can't
    // depend on the finished picture.
    host.draw = [&](const OSTask&) { may_draw.acquire(); };
    task->type = graphics_task;
    task->data = Ptr<void>(0x80123456);
    osSpTaskStartGo(task);
    task->data = nullptr;  // the game may use the record again at once

    EXPECT_EQ(wait_for_message(*queue), signal_processor_done);
    EXPECT_FALSE(host.display_lists.try_pop());
    may_draw.release();
    EXPECT_EQ(wait_for_message(*queue), display_processor_done);
    // The address from before the record was cleared: the list has to be copied when the task
    // starts.
    EXPECT_EQ(host.display_lists.pop_until(soon())->data.address, 0x80123456);
}

TEST_F(Devices, FreeTheSignalProcessorForSoundWhileAnOlderPictureIsDrawn)
{
    listen();
    base::Semaphore may_draw;
    host.draw = [&](const OSTask&) { may_draw.acquire(); };
    task->type = graphics_task;
    // The second task's message must come although the first picture still waits for its release.
    // Were the signal processor held until then, this loop wouldn't end.
    for (int i = 0; i < 2; ++i) {
        osSpTaskStartGo(task);
        EXPECT_EQ(wait_for_message(*queue), signal_processor_done);
    }
    for (int i = 0; i < 2; ++i) {
        may_draw.release();
        EXPECT_EQ(wait_for_message(*queue), display_processor_done);
    }
}

// Else the game would wait for the rest of that task for ever.
TEST_F(Devices, TellOfTheirWorkAlsoWhenTheQueueIsFull)
{
    listen();
    // The events still name this queue, which now has room for one message, while two tasks send
    // four.
    create_queue(*queue, messages, 1);
    base::Semaphore is_drawing;
    host.draw = [&](const OSTask&) { is_drawing.release(); };
    task->type = graphics_task;
    for (int i = 0; i < 2; ++i) osSpTaskStartGo(task);
    // Nothing is received until the second drawing has begun, so messages have piled up behind the
    // full queue by then.
    for (int i = 0; i < 2; ++i) is_drawing.acquire();
    std::map<u32, int> heard;
    // Counts how often each message came, whatever their order.
    for (int i = 0; i < 4; ++i) ++heard[wait_for_message(*queue).address];
    EXPECT_EQ(heard, (std::map<u32, int>{{signal_processor_done.address, 2}, {display_processor_done.address, 2}}));
}

TEST_F(Devices, RunOtherTasksOnTheSignalProcessor)
{
    listen();
    const Ptr<u32> data{free_memory + 0x1000}, result{free_memory + 0x100};
    data[0] = 41;
    host.mix = [](const OSTask& own_task) {
        *own_task.output.as<u32>() = *own_task.data.as<u32>() + 1;
        return true;
    };
    task->type = audio_task;
    task->data = data;
    task->output = result;
    osSpTaskStartGo(task);
    EXPECT_EQ(wait_for_message(*queue), signal_processor_done);
    // The result has to be in the game's memory before the message is sent, since the game reads
    // it right after.
    EXPECT_EQ(*result, 42u);
}

TEST_F(Devices, ReadSticksAsTheConsoleDoes)
{
    // Half a push along one axis gives 41, half of 82, but half a push along both gives 49 on
    // each, and a full one 69. NAN, which has no defined value as an integer, has to come out as a
    // stick at rest.
    const struct {
        f32 x, y;
        s32 stick_x, stick_y;
    } cases[] = {{1, 0, 82, 0},    {0, 1, 0, 82},        {-1, 0, -82, 0},   {1, 1, 69, 69},
                 {0.5f, 0, 41, 0}, {0.5f, 0.5f, 49, 49}, {1, 0.5f, 75, 37}, {NAN, 0, 0, 0}};
    const Ptr<OSContPad> pads{free_memory};
    // A mark in the record of a port without a controller, which has to survive the reads.
    pads[1].buttons = 0x1234;
    for (const auto& expected : cases) {
        host.inputs[0] = {{0x8000, expected.x, expected.y}};
        osContGetReadData(pads);
        EXPECT_EQ(pads[0].buttons, 0x8000);
        EXPECT_EQ(pads[0].stick_x, expected.stick_x) << expected.x << ' ' << expected.y;
        EXPECT_EQ(pads[0].stick_y, expected.stick_y) << expected.x << ' ' << expected.y;
    }
    EXPECT_EQ(pads[1].buttons, 0x1234) << "nobody answers there";
}

TEST_F(Devices, TellWhatIsPluggedIn)
{
    constexpr auto controller = ConnectedDevice::Controller;
    // One case for each port. An empty port reports error 8. Starting the motor gives 0 with a
    // rumble pak, 1 with no pak, 11 with another kind and 4 without a controller.
    const struct {
        ConnectedDeviceInfo info;
        u32 type, status, error;
        s32 motor;
    } cases[] = {{{controller, ConnectedPak::RumblePak}, 5, 1, 0, 0},
                 {{controller, ConnectedPak::None}, 5, 0, 0, 1},
                 {{controller, ConnectedPak::Other}, 5, 1, 0, 11},
                 {{}, 0, 0, 8, 4}};
    const Ptr<OSContStatus> status{free_memory};
    const Ptr<OSPfs> pak{free_memory + 0x100};
    const Ptr<u8> pattern{free_memory + 0x20};
    for (s32 port = 0; port < 4; ++port) host.connected[port] = cases[port].info;

    osContInit(nullptr, pattern, status);
    // One bit for each port with a controller: 0 to 2 are set, 3 is not.
    EXPECT_EQ(*pattern, 0b0111);
    for (s32 port = 0; port < 4; ++port) {
        EXPECT_EQ(status[port].type, cases[port].type);
        EXPECT_EQ(status[port].status, cases[port].status);
        EXPECT_EQ(status[port].error, cases[port].error);
        EXPECT_EQ(osMotorInit(nullptr, pak, port), cases[port].motor);
        // The same record serves all four ports, so a failed osMotorInit must also undo the
        // success it had at port 0; access then gives 5.
        EXPECT_EQ(osMotorAccess(pak, 1), cases[port].motor ? 5 : 0);
    }
    // Of four attempts, the one at port 0 reaches the host.
    EXPECT_EQ(host.rumbles.try_pop(), std::pair(0, true));
    EXPECT_FALSE(host.rumbles.try_pop());
    EXPECT_EQ(osMotorInit(nullptr, pak, 1000), 4) << "a mod may ask for any port";
}

TEST_F(Devices, TellOnceThatAPakWasExchanged)
{
    constexpr u32 is_in = 1, was_pulled = 2;
    const Ptr<OSContStatus> status{free_memory};
    // The comma makes the query run first; the status is read from the record it has filled.
    const auto query = [&] { return osContGetQuery(status), u32(status[0].status); };
    const TestFolder folder;
    pak_folder = folder.path;
    host.connected[0] = {ConnectedDevice::Controller, ConnectedPak::RumblePak};
    osContInit(nullptr, Ptr<u8>(free_memory + 0x20), status);
    EXPECT_EQ(query(), is_in);

    // Each change builds on the one before: another folder, then no memory banks, then one bank
    // again. The first query after each shows both bits, the second shows that the notice is gone.
    const std::function<void()> changes[] = {[&] { pak_folder = folder.path / "mod"; },
                                             [] { pak_banks = [](s32) { return 0; }; },  // a rumble pak
                                             [] { pak_banks = [](s32) { return 1; }; }};
    for (const auto& change : changes) {
        change();
        EXPECT_EQ(query(), is_in | was_pulled);
        EXPECT_EQ(query(), is_in);
    }
    pak_banks = [](s32) { return 62; };
    EXPECT_EQ(query(), is_in) << "another size is no other pak";
    // pak_banks outlives this test, so it goes back to one bank.
    pak_banks = [](s32) { return 1; };
}

TEST_F(Devices, PlaySoundFromTheGamesMemoryOnly)
{
    // A frame takes 4 bytes, so 0x1000 bytes make 0x400 frames. The first buffer ends exactly at
    // 0x80800000, the end of 8 MB; one byte more and nothing is played. A single byte is less than
    // a frame.
    const struct {
        u32 address, size;
        std::size_t frames;
    } cases[] = {
        {0x807FF000, 0x1000, 0x400}, {0xA0000010, 8, 2}, {0x807FF000, 0x1001, 0}, {0x00100000, 8, 0}, {0x80000000, 1, 0}};
    testing::internal::CaptureStderr();
    for (const auto& sound : cases) {
        osAiSetNextBuffer(Ptr<void>(sound.address), sound.size);
        const auto frames = host.sounds.try_pop();
        EXPECT_EQ(frames ? frames->size() : 0, sound.frames) << std::hex << sound.address;
    }
    // One line although the buffer at 0x00100000 is refused as well: the complaint isn't repeated.
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "miravon: a sound buffer outside RDRAM (0x807FF000, 4097 bytes) isn't played\n");
}

TEST_F(Devices, StopAtOnceWithMuchLeftToDraw)
{
    host.draw = [](const OSTask&) { std::this_thread::sleep_for(20ms); };
    task->type = graphics_task;
    // Drawing all of these would take 20 seconds, so stopping within one means giving up the lists
    // that still wait.
    for (int i = 0; i < 1000; ++i) osSpTaskStartGo(task);
    const auto start = std::chrono::steady_clock::now();
    stop_devices();
    EXPECT_LT(std::chrono::steady_clock::now() - start, 1s);
}

// Uses System rather than Devices because the host must have its failing result before
// start_devices is called.
TEST_F(System, TellsWhyNothingCanDraw)
{
    FakeHost host;
    host.setup_result = renderer::SetupResult::ApiNotSupported;
    testing::internal::CaptureStderr();
    EXPECT_FALSE(start_devices(host));
    EXPECT_FALSE(host.can_draw);
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "[error] An error has been encountered on startup: Vulkan is not supported on this "
              "platform. Please select a different graphics API.\n");
}
