// How long the player waits for the launcher, or for the game's first instruction, beside a program that only opens a window
// and a sound device. It needs a display.

#include "game/loop/start.h"
#include "app/program.h"
#include "base/errors.h"
#include "bench/report.h"
#include "rhi/gpu.h"

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <thread>

#include <SDL.h>
#include <sys/wait.h>
#include <unistd.h>

static void open_devices_only()
{
    SDL_AudioSpec format{};
    format.freq = 48000;
    format.format = AUDIO_F32SYS;
    format.channels = 2;
    SDL_Init(SDL_INIT_VIDEO | SDL_INIT_AUDIO | SDL_INIT_GAMECONTROLLER);
    SDL_CreateWindow("", 0, 0, 1600, 1200, SDL_WINDOW_RESIZABLE);
    SDL_OpenAudioDevice(nullptr, false, &format, nullptr, 0);
    base::end_program(0);
}

static void start_game()
{
    game::boot_entry.instead = [](u8*, zarn_context*) { base::end_program(0); };
    dravik::run_program({"--boot"});
}

static void open_launcher()
{
    std::thread([] {
        while (!vkQueuePresentKHR) std::this_thread::yield();
        vkQueuePresentKHR = [](VkQueue, const VkPresentInfoKHR*) -> VkResult { base::end_program(0); };
    }).detach();
    dravik::run_program({});
}

// The shortest of some runs, each in a process of its own.
static double milliseconds(void (*program)())
{
    double shortest = 1e9;
    for (int run = 0; run < 10; ++run) {
        const auto start = std::chrono::steady_clock::now();
        const pid_t child = fork();
        if (child == 0) program();
        waitpid(child, nullptr, 0);
        const std::chrono::duration<double, std::milli> time = std::chrono::steady_clock::now() - start;
        shortest = std::min(shortest, time.count());
    }
    return shortest;
}

int main()
{
    std::string folder = std::filesystem::temp_directory_path() / "start-XXXXXX";
    setenv("XDG_DATA_HOME", mkdtemp(folder.data()), 1);
    setenv("SDL_AUDIODRIVER", "dummy", 0);
    const double launcher = milliseconds(open_launcher), game = milliseconds(start_game),
                 devices = milliseconds(open_devices_only);
    std::filesystem::remove_all(folder);
    report("start, to the launcher's first picture", launcher, "ms", at_most(500));
    report("start, to the game's first instruction", game, "ms", at_most(500));
    report("the PC's devices alone", devices, "ms");
}
