#include "runtime/start.h"

#include "base/errors.h"
#include "base/mailbox.h"
#include "guest/table.h"
#include "os/cartridge.h"
#include "os/video.h"
#include "runtime/cartridge_code.h"
#include "runtime/games.h"
#include "runtime/mod_heap.h"
#include "runtime/saves.h"

namespace zarn {

// The part of the cartridge that the console itself loads.
constexpr u32 boot_code_rom = 0x1000, boot_code_size = 0x100000;

constexpr u32 mods_start = 0x81000000;

// Never destroyed: other threads may ask until the process is gone.
static auto& chosen_games = *new base::Mailbox<std::string>;
static std::atomic<bool> exit_requested = false;

void start_game(const std::string& game_id) { chosen_games.push(game_id); }

void request_exit()
{
    exit_requested = true;
    chosen_games.close_and_clear();
}

bool is_exit_requested() { return exit_requested; }

// What the console's own start leaves behind.
static void write_boot_values()
{
    const Global<u32> television_type{0x80000300}, cartridge_address{0x80000308}, installed_memory{0x80000318};
    television_type = 1;  // NTSC
    cartridge_address = 0xB0000000;
    installed_memory = 8 << 20;
}

static void run_entry(const RoutineBase& entry)
try {
    Frame registers;
    entry.run(registers);
} catch (const miravon::thread_terminated&) {}

static bool run_game(const GameEntry& game)
{
    if (!load_stored_rom(game.game_id)) {
        base::report_error("Error opening stored ROM! Please restart this program.");
        return false;
    }
    std::vector<u8> code = game.decompress_code(miravon::cartridge);
    if (code.empty()) {
        base::report_error("The game's code on the cartridge can't be read.");
        return false;
    }
    use_cartridge_code(std::move(code));
    overlays::init_overlays();
    overlays::load_overlays(boot_code_rom, game.entrypoint_address, boot_code_size);
    miravon::copy_from_cartridge(boot_code_rom, Ptr<void>(game.entrypoint_address), boot_code_size);
    write_boot_values();
    init_heap(mods_start);
    start_saves(game.game_id, SaveType::None);
    miravon::game_is_running = true;
    run_entry(routine_at(game.entrypoint_address));
    return true;
}

void run_chosen_game()
{
    miravon::mark_init_thread();
    while (const auto game_id = chosen_games.pop())
        if (run_game(games().at(*game_id))) return;
}

}
