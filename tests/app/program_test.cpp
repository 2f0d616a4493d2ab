#include "app/program.h"

#include "base/errors.h"
#include "base/folders.h"
#include "game/loop/start.h"
#include "game/race/car_look/paint.h"
#include "os/cartridge.h"
#include "os/paks.h"
#include "runtime/start.h"
#include "settings/settings.h"
#include "tests/console.h"
#include "tests/folder.h"
#include "tests/output_of.h"

#include <csignal>
#include <fstream>
#include <future>
#include <iostream>
#include <thread>

#include <SDL_events.h>
#include <unistd.h>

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

static void save_and_quit(u8*, zarn_context* cpu)
{
    guest::cpu = cpu;
    const Ptr<OSPfs> pak{0x80910000};
    const Ptr<u8> name{0x80911000};
    osPfsInitPak(nullptr, *pak, 0);
    osPfsAllocateFile(*pak, 1, 1, name, name, 256, *Ptr<s32>(0x80912000));
    zarn::request_exit();
    // The player logs out, at whatever step the end is by then.
    std::thread([] {
        for (;; std::this_thread::sleep_for(1ms)) kill(getpid(), SIGHUP);
    }).detach();
}

static void tell_cartridge(u8*, zarn_context*)
{
    std::fprintf(stderr, "playing %.20s, saves in %s.\n", &miravon::cartridge[0x20], pak_folder.filename().c_str());
    base::end_program(0);
}

static void call_hooked_routine(u8*, zarn_context* cpu)
{
    guest::cpu = cpu;
    cpu->r[sp] = 0xFFFFFFFF80920000;
    game::blend_rgba5551(5, 0, 0xFFFF);
}

static void call_and_end(u8* memory, zarn_context* cpu)
{
    call_hooked_routine(memory, cpu);
    base::end_program(0);
}

static void call_and_end_when_marked(u8* memory, zarn_context* cpu)
{
    call_hooked_routine(memory, cpu);
    const std::string pixels = "import -silent -window 'Dravik: Zarned' -format '%[pixel:p{50,10}] %[pixel:p{1000,10}]' info:";
    while (output_of(pixels).str() != "srgb(255,0,0) srgb(0,0,255)") std::this_thread::sleep_for(50ms);
    base::end_program(0);
}

[[noreturn]] static void play(HostFunction* game, const std::vector<std::string>& arguments)
{
    game::boot_entry.instead = game;
    dravik::run_program(arguments);
}

static void wait_for_launcher()
{
    constexpr int artwork = 100;  // nothing else has so many colours
    for (int colors = 0; colors < artwork;) output_of("import -silent -window root -format %k info:") >> colors;
}

// Ends with 0 only if the program does so in time after it was asked to.
[[noreturn]] static void quit(HostFunction* game)
{
    std::thread([game] {
        if (game) is_running.get_future().wait();
        else wait_for_launcher();
        zarn::request_exit();
        std::this_thread::sleep_for(5s);
        std::_Exit(3);
    }).detach();
    play(game, {game ? "--boot" : "--show-console"});
}

static void press(SDL_Scancode code, SDL_Keycode symbol)
{
    SDL_Event key{.key = {}};
    key.type = SDL_KEYDOWN;
    key.key.keysym = {code, symbol, 0, 0};
    SDL_PushEvent(&key);
}

// Chooses something on a page of the settings while the game hangs, and ends the program before that page is left. The renderer
// never gets to its end.
[[noreturn]] static void choose_and(const std::function<void()>& end)
{
    unsetenv("VK_INSTANCE_LAYERS");  // they complain when the window is gone
    std::thread([end] {
        is_running.get_future().wait();
        press(SDL_SCANCODE_ESCAPE, SDLK_ESCAPE);
        press(SDL_SCANCODE_DOWN, SDLK_DOWN);
        for (int i = 0; i < 5; ++i) {
            const auto strength = dravik::rumble_strength.load();
            press(SDL_SCANCODE_LEFT, SDLK_LEFT);
            while (dravik::rumble_strength == strength) std::this_thread::sleep_for(1ms);
        }
        end();
    }).detach();
    play(start_spinning_thread, {"--boot"});
}

// Each run is a process of its own, which goes through its test up to there. They share a folder as a new player's home.
class Program : public testing::Test {
    const SharedFolder folder;
    const base::Path before = std::filesystem::current_path();

protected:
    void SetUp() override
    {
        if (!std::getenv("DISPLAY")) GTEST_SKIP() << "there is no display";
        for (const char* variable : {"XDG_DATA_HOME", "XDG_CONFIG_HOME"}) setenv(variable, folder.path.c_str(), 1);
        setenv("SDL_AUDIODRIVER", "dummy", 1);
        std::filesystem::current_path(folder.path);
    }
    void TearDown() override { std::filesystem::current_path(before); }
};

using testing::HasSubstr, testing::Not;
const auto succeeds = testing::ExitedWithCode(0);

TEST_F(Program, EndsFromEveryState)
{
    EXPECT_EXIT(quit(nullptr), succeeds, Not(HasSubstr("hung"))) << "in the launcher";
    EXPECT_EXIT(quit([](u8*, zarn_context*) { spin(0); }), succeeds, "without waiting longer for the game's start");
    EXPECT_EXIT(quit(start_spinning_thread), succeeds, "without waiting longer for the game's threads");
    EXPECT_EXIT(play(save_and_quit, {"--boot"}), succeeds, Not(HasSubstr("hung")));
    EXPECT_TRUE(std::filesystem::exists("DravikZarned/demonstration_saves/controllerpak_1.mpk"));
}

// The screen's own stands for some other program's.
TEST_F(Program, DrawsInAWindowThatIsThereAlready)
{
    const auto run = [] {
        std::uintptr_t handle = 0;
        output_of("xwininfo -root | awk '/Window id/ {print $4}'") >> std::hex >> handle;
        std::thread([] {
            wait_for_launcher();
            std::cerr << output_of("xwininfo -root -children | grep -i zarned | wc -l").str();
            zarn::request_exit();
        }).detach();
        dravik::run_program({"--show-console"}, reinterpret_cast<const void*>(handle));
    };
    EXPECT_EXIT(run(), succeeds, "\n0\n") << "it has no window of its own";
}

TEST_F(Program, KeepsWhatWasChosenOnAPageThatWasNeverLeft)
{
    const std::function<void()> ends[] = {
        zarn::request_exit,
        [] { kill(getpid(), SIGHUP); },
        [] { output_of("xdotool search --name 'Dravik: Zarned' windowclose"); },
        [] { output_of("xdotool search --name 'Dravik: Zarned' windowkill"); },
    };
    for (const auto& end : ends) EXPECT_EXIT(choose_and(end), succeeds, "");
    EXPECT_THAT(base::read_file("DravikZarned/general.json").value(), HasSubstr("\"rumble_strength\": 5"))
        << "5 less each time";
}

TEST_F(Program, StartsTheGameModeThatTheCommandLineNames)
{
    const base::Path mods = "DravikZarned/mods";
    create_directories(mods);
    copy_file(base::program_folder() / "arena.vxk", mods / "arena.vxk", std::filesystem::copy_options::overwrite_existing);

    const auto run = [](HostFunction* game, const std::vector<std::string>& arguments) {
        join_outputs();
        play(game, arguments);
    };
    EXPECT_EXIT(run(call_and_end_when_marked, {"--game", "dravik", "--game-mode", "arena", "--window", "1280x720"}), succeeds,
                "arena 5\nblended to 65535, window 1280 x 720, picture 1.78, 60 frames a second\n");
    EXPECT_EXIT(run(call_and_end, {"--game", "dravik"}), succeeds, Not(HasSubstr("arena 5")));
}

TEST_F(Program, PlaysTheCartridgeThatItWasLastGiven)
{
    // The demonstration under any other name is all that the program asks of a real cartridge.
    std::string image = base::read_file(base::program_folder() / "demonstration.z64").value();
    std::ofstream("copy.z64") << image;
    std::ofstream("real") << image.replace(0x20, 20, std::string("ANOTHER NAME        "));
    std::ofstream("overlays") << std::string(image).replace(0x2BC24, 4, "abcd");
    std::ofstream("code") << std::string(image).replace(0xB5C534, 4, "abcd");

    const auto run = [](std::vector<std::string> arguments) {
        arguments.push_back("--boot");
        // A message box would wait for a click.
        std::thread([] {
            while (!base::show_error.exchange(nullptr)) std::this_thread::yield();
        }).detach();
        play(tell_cartridge, arguments);
    };
    const char *const demonstration = "playing Dravik Demonstration, saves in demonstration_saves.",
                      *const real = "playing ANOTHER NAME        , saves in saves.";
    const auto is_refused_for = [](const char* other) {
        return AllOf(HasSubstr("not the correct game, or not its version"), HasSubstr(other));
    };
    EXPECT_EXIT(run({}), succeeds, demonstration);
    EXPECT_EXIT(run({"typo"}), testing::ExitedWithCode(1), "Failed to open ROM file.\ntypo: No such file or directory");
    EXPECT_EXIT(run({"overlays"}), succeeds, is_refused_for(demonstration));
    EXPECT_EXIT(run({"real"}), succeeds, real);
    EXPECT_EXIT(run({"code"}), succeeds, is_refused_for(real));
}

}
