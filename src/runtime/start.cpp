#include "runtime/start.h"

#include "base/errors.h"
#include "base/folders.h"
#include "base/mailbox.h"
#include "os/cartridge.h"
#include "os/paks.h"
#include "os/threads.h"
#include "os/video.h"
#include "runtime/cartridge_code.h"
#include "runtime/games.h"
#include "runtime/mod_heap.h"
#include "runtime/saves.h"

namespace zarn {

constexpr u32 mods_start = 0x81000000;

namespace {

struct Choice {
    std::string game_id, game_mode;
};

}

// Never destroyed: other threads may ask until the process is gone.
static auto& chosen_games = *new base::Mailbox<Choice>;
static std::atomic<bool> game_started = false, exit_requested = false;

void start_game(const std::string& game_id, const std::string& game_mode)
{
    game_started = true;
    chosen_games.push({game_id, game_mode});
}

bool is_game_started() { return game_started; }

void request_exit()
{
    exit_requested = true;
    chosen_games.close_and_clear();
}

bool is_exit_requested() { return exit_requested; }

static void run_entry(const RoutineBase& entry, Frame& registers)
try {
    entry.run(registers);
} catch (const miravon::thread_terminated&) {}

// The one place where the console is put together: whatever it needs of the game comes from the entry.
static bool run_game(const GameEntry& game, const std::string& game_mode, const ModLoader& load_mods)
{
    const bool is_real = is_rom_valid(game.game_id);
    if (!(is_real ? load_stored_rom(game.game_id) : load_demonstration())) {
        base::report_error(is_real
                               ? "Error opening stored ROM! Please restart this program."
                               : "No ROM is stored, and the demonstration is missing from " + base::program_folder().string());
        return false;
    }
    std::vector<u8> code = game.decompress_code(miravon::cartridge);
    if (code.empty()) {
        base::report_error("The game's code on the cartridge can't be read.");
        return false;
    }
    use_cartridge_code(std::move(code));
    miravon::switch_on(game.entrypoint_address);
    miravon::ports_with_paks = game.pak_ports;
    miravon::call_on_thread_start(game.on_thread_start);
    Frame registers;
    if (game.on_init) game.on_init(memory, &registers);
    const std::optional<u32> mods_end =
        game.mod_game_id.empty() ? mods_start : load_mods(game.mod_game_id, game_mode, mods_start);
    if (!mods_end) return false;
    init_heap(*mods_end);
    start_saves(base::data_folder / (is_real ? "saves" : "demonstration_saves"), game.game_id, game.save_type);
    miravon::game_is_running = true;
    run_entry(routine_at(game.entrypoint_address), registers);
    return true;
}

void run_chosen_game(const ModLoader& load_mods)
{
    miravon::mark_init_thread();
    while (const auto choice = chosen_games.pop()) {
        if (run_game(games().at(choice->game_id), choice->game_mode, load_mods)) return;
        game_started = false;
    }
}

}
