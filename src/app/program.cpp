#include "app/program.h"

#include "app/deadline.h"
#include "app/event_loop.h"
#include "app/game_choice.h"
#include "app/game_entry.h"
#include "app/host/pc_host.h"
#include "app/host/virtual_pads.h"
#include "app/log.h"
#include "app/window.h"
#include "app/window_menus.h"
#include "base/errors.h"
#include "base/folders.h"
#include "base/log.h"
#include "base/threads.h"
#include "base/version.h"
#include "diagnostics/crash.h"
#include "diagnostics/diagnostics.h"
#include "enhancements/accessories.h"
#include "enhancements/frame_rate.h"
#include "enhancements/music_tick.h"
#include "enhancements/races.h"
#include "enhancements/rewind.h"
#include "enhancements/scenes.h"
#include "game/hooks.h"
#include "game/sections.h"
#include "mods/mod_context.h"
#include "os/timers.h"
#include "runtime/start.h"
#include "settings/settings.h"
#include "ui/exports/callbacks.h"

#include <csignal>
#include <future>

namespace dravik {

using namespace std::chrono_literals;

// What the player names on the command line.
static void take_offered_rom(const base::Path& path)
{
    const zarn::RomAnswer answer = zarn::select_rom(path, game_entry.game_id);
    if (answer.error == zarn::RomValidationError::Valid) return;
    base::report_error(describe(answer));
    if (answer.error == zarn::RomValidationError::OpenFailed) base::end_program(1);  // a typo must not start some other game
}

// What nobody expected of the PC, like a folder that can't be looked into.
[[noreturn]] static void give_up(const std::exception& error)
{
    base::report_error(error.what());
    base::end_program(1);
}

static void start_console(PcHost& host, zarn::mods::ModContext& mods)
try {
    base::name_thread("Game Start Thread");
    if (!miravon::start_devices(host) || !host.sound.open()) base::end_program(1);
    miravon::start_timers();
    zarn::run_chosen_game(std::bind_front(&zarn::mods::ModContext::load_mods, &mods));
} catch (const std::exception& error) {
    give_up(error);
}

static void save_settings(WindowMenus& menus)
{
    if (const base::Outcome saved = menus.save_open_page(); !saved)
        base::log("The settings could not be saved: %s", saved.error.message().c_str());
}

[[noreturn]] static void end(std::future<void>& console, WindowMenus& menus)
{
    constexpr Deadline::Share settings{"the settings", 200ms}, game_start{"the game's start", 300ms},
        game_threads{"the game's threads", 300ms}, devices{"the devices", 500ms}, saves{"the saves", 700ms};
    Deadline deadline{settings, game_start, game_threads, devices, saves};
    // The player may log out, or press Ctrl+C again, while a slow disk takes its time. From SDL_Quit on that would be deadly.
    for (const int number : {SIGHUP, SIGINT, SIGTERM}) std::signal(number, SIG_IGN);

    save_settings(menus);
    const bool has_started =
        deadline.wait(game_start, [&](auto limit) { return console.wait_for(limit) == std::future_status::ready; });
    const bool is_quiet = deadline.wait(game_threads, miravon::stop_threads) && has_started;
    if (is_quiet) {
        deadline.begin(devices);
        miravon::stop_devices();
        miravon::stop_timers();
        SDL_Quit();
    }
    deadline.begin(saves);
    base::end_program(0);
}

void run_program(const std::vector<std::string>& arguments, const void* window_handle)
try {
    install_crash_handlers();
    // Never destroyed: threads that don't end in time use them until the process is gone.
    const RunSettings& settings = *new RunSettings(read_command_line(arguments));
    PcHost& host = *new PcHost(settings);

    base::show_error = show_error;
    base::data_folder = base::default_data_folder();
    if (!base::claim_folder(base::data_folder)) {
        base::report_error("The game is already running.");
        base::end_program(1);
    }
    if (!settings.show_console) open_log_file(base::data_folder, std::string(base::program_name) + " " + base::program_version);
    if (!guest::start_memory()) {
        base::report_error("Failed to allocate memory!");
        base::end_program(1);
    }
    game::register_sections();
    zarn::register_game(game_entry);
    graphics_config().applied_callback = [&host] { host.hires_packs.register_hires_packs(); };
    load_settings();
    zarn::check_all_stored_roms();
    if (!settings.rom.empty()) take_offered_rom(settings.rom);
    host.input.load();
    pace_the_game();
    MusicTickCounts& music_ticks = skip_late_music_ticks();
    plug_in_accessories();
    lift_race_limits();
    follow_scenes();
    offer_rewind([&host] { return host.is_rewind_held(); });
    start_diagnostics(settings.diagnostics, {[&host] { host.sound.print_report(); }, host.controller_reads, music_ticks});

    start_video();
    attach_virtual_pads(settings, host.clock);
    if (window_handle) adopt_window(window_handle);
    else create_window(settings.window_width, settings.window_height);
    auto& mods = *new zarn::mods::ModContext({game_entry.mod_game_id},
                                             std::bind_front(&TexturePacks::set_mod_packs, &host.texture_packs));
    mods.scan_mods();

    // Before the first picture, which would show the launcher.
    if (settings.game || settings.game_mode) handle_command_line(settings, mods);
    else if (settings.boot) zarn::start_game(game_entry.game_id);
    WindowMenus& menus = *new WindowMenus(host.input, mods, game_entry);
    host.overlay = &menus;
    save_when_desktop_ends([&menus] { save_settings(menus); });
    frame_start_hook = zarnui::run_mod_callbacks;
    EventLoop events(host.input, menus);
    std::ignore = events.handle_events();  // so that a game that boots finds the controllers that are plugged in

    std::future<void> console = std::async(std::launch::async, start_console, std::ref(host), std::ref(mods));
    while (!zarn::is_exit_requested()) {
        if (!events.handle_events()) zarn::request_exit();
        menus.serve_desktop();
        host.sound.reopen_lost_device();
        update_window_mode();
    }
    end(console, menus);
} catch (const std::exception& error) {
    give_up(error);
}

}
