#include "app/program.h"

#include "app/event_loop.h"
#include "app/game_entry.h"
#include "app/graphics_settings.h"
#include "app/log.h"
#include "app/pc_host.h"
#include "app/stand_ins.h"
#include "app/virtual_pads.h"
#include "app/window.h"
#include "base/errors.h"
#include "base/folders.h"
#include "base/save_writer.h"
#include "base/threads.h"
#include "enhancements/frame_rate.h"
#include "game/sections.h"
#include "os/paks.h"
#include "os/timers.h"
#include "runtime/discovery.h"
#include "runtime/start.h"
#include "settings/settings.h"

#include <future>
#include <thread>

namespace dravik {

using namespace std::chrono_literals;

static void prepare_game(const RunSettings& settings)
{
    const std::string& id = game_entry.game_id;
    zarn::check_all_stored_roms();
    if (!zarn::is_rom_valid(id) && zarn::find_rom(game_entry)) zarn::check_all_stored_roms();

    if (!settings.boot) have_no_launcher();
    else if (zarn::is_rom_valid(id)) zarn::start_game(id);
    else std::fprintf(stderr, "--boot: no valid stored ROM, staying in the launcher\n");
}

// What nobody expected of the PC, like a folder that can't be looked into.
[[noreturn]] static void give_up(const std::exception& error)
{
    base::report_error(error.what());
    base::end_program(1);
}

static void start_console(PcHost& host, const RunSettings& settings)
try {
    base::name_thread("Game Start Thread");
    if (!miravon::start_devices(host)) base::end_program(1);
    miravon::start_timers();
    prepare_game(settings);
    zarn::run_chosen_game();
} catch (const std::exception& error) {
    give_up(error);
}

// Whatever hangs, the program is gone within two seconds.
[[noreturn]] static void end(std::future<void>& console)
{
    std::thread([] {
        std::this_thread::sleep_for(1800ms);
        base::end_program(0);
    }).detach();
    const bool has_started = console.wait_for(300ms) == std::future_status::ready;
    const bool is_quiet = miravon::stop_threads(300ms) && has_started;
    base::finish_saving(1s);
    if (is_quiet) {
        miravon::stop_devices();
        SDL_Quit();
    }
    base::end_program(0);
}

void run_program(const std::vector<std::string>& arguments)
try {
    // Never destroyed: threads that don't end in time use them until the process is gone.
    const RunSettings& settings = *new RunSettings(read_command_line(arguments));
    PcHost& host = *new PcHost(settings);

    base::data_folder = base::default_data_folder();
    zarn::config::program_version = DRAVIK_VERSION;
    if (!settings.show_console) open_log_file(base::data_folder, std::string(base::program_name) + " " DRAVIK_VERSION);
    base::show_error = show_error;
    if (!guest::start_memory()) {
        base::report_error("Failed to allocate memory!");
        base::end_program(0);
    }
    game::register_sections();
    zarn::register_game(game_entry);
    send_graphics_settings();
    load_settings();
    host.input.load();
    pace_the_game();
    miravon::pak_banks = [](s32) -> s32 { return pak_banks_for_game(); };

    if (!host.sound.open()) base::end_program(1);
    start_video();
    attach_virtual_pads(settings, host.clock);
    create_window(settings.window_width, settings.window_height);

    NoMenus menus;
    EventLoop events(host.input, menus);
    // The renderer's start empties SDL's queue, which by now tells of the controllers that are plugged in.
    std::ignore = events.handle_events();

    std::future<void> console = std::async(std::launch::async, start_console, std::ref(host), std::ref(settings));
    while (!zarn::is_exit_requested()) {
        if (!events.handle_events()) zarn::request_exit();
        update_window_mode();
    }
    end(console);
} catch (const std::exception& error) {
    give_up(error);
}

}
