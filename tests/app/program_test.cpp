#include "app/program.h"
#include "game/loop/start.h"
#include "runtime/start.h"
#include "tests/console.h"

#include <future>
#include <thread>

namespace test_program {

using namespace miravon;
using namespace std::chrono_literals;
constexpr Section section = Section::Added;

static std::promise<void> is_running;

extern Routine<void(u32)> spin;
GAME_ROUTINE(0x80900010, void, spin)(u32)
{
    is_running.set_value();
    for (;;) asm volatile("");
}

static void start_spinning_thread(u8*, zarn_context* cpu)
{
    guest::cpu = cpu;
    const Ptr<OSThread> thread{0x80910000};
    osCreateThread(*thread, 1, spin, 0, 0x80920000, 1);
    osStartThread(*thread);
}

// Ends with 0 only if the program does so within two seconds after it was asked to.
[[noreturn]] static void quit(HostFunction* game)
{
    setenv("SDL_AUDIODRIVER", "dummy", 1);
    setenv("XDG_DATA_HOME", testing::TempDir().c_str(), 1);
    if (!game) is_running.set_value();
    game::boot_entry.instead = game;
    std::thread([] {
        is_running.get_future().wait();
        std::this_thread::sleep_for(200ms);
        zarn::request_exit();
        std::this_thread::sleep_for(2s);
        std::_Exit(3);
    }).detach();
    dravik::run_program({game ? "--boot" : "--show-console"});
}

}

TEST(Program, EndsFromEveryState)
{
    using namespace test_program;
    if (!std::getenv("DISPLAY")) GTEST_SKIP() << "there is no display";
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto succeeds = testing::ExitedWithCode(0);
    EXPECT_EXIT(quit(nullptr), succeeds, "") << "in the launcher";
    EXPECT_EXIT(quit([](u8*, zarn_context*) { spin(0); }), succeeds, "") << "while the game starts";
    EXPECT_EXIT(quit(start_spinning_thread), succeeds, "") << "while a game thread spins";
}
