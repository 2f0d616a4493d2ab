// What the interface costs the thread that draws, beside the GPU's work, against the time that a frame has.

#include "bench/report.h"
#include "bench/saves.h"
#include "bench/time.h"
#include "ui/menus/user_interface.h"

#include "base/folders.h"

int main()
{
    zarninput::Input input;
    base::data_folder = std::filesystem::temp_directory_path() / "dravik_menus_benchmark";
    zarn::mods::ModContext mods({});
    std::optional<zarnui::UserInterface> interface;
    const auto frame = [&] { interface->update({1600, 1200}, std::chrono::steady_clock::now()); };
    const double opening = program_milliseconds([&] {
        interface.emplace(input, mods, zarn::GameEntry{});
        frame();
    });
    report("launcher, until its first picture", opening, "ms");

    // The focus pulses, so each frame of a real pace is painted anew.
    const auto idle = [&](const std::string& name) {
        const auto next = [&] {
            SDL_Delay(16);
            frame();
        };
        const double cost = program_milliseconds(next, 60);
        report(name + ", idle, of a core", cost * 60 / 10, "%");
    };
    idle("launcher");

    for (const SDL_Keycode key : {SDLK_DOWN, SDLK_DOWN, SDLK_RETURN}) {
        SDL_Event event{.key = {}};
        event.type = SDL_KEYDOWN;
        event.key.keysym.sym = key;
        interface->queue_event(event);
    }
    report("controls, opening", program_milliseconds(frame), "ms");
    idle("controls");
    delete_saves(base::data_folder);
}
