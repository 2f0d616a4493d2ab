// What mods cost: at the start, beside reading the same packages and nothing else; and in a hooked routine, beside a plain call.

#include "base/folders.h"
#include "bench/report.h"
#include "bench/saves.h"
#include "bench/time.h"
#include "game/race/car_look/paint.h"
#include "game/sections.h"
#include "mods/code/hooks.h"
#include "mods/files/mod_files.h"
#include "mods/mod_context.h"

using namespace zarn::mods;

// Builds a hundred packages in a new folder and times a ModContext that scans and loads them,
// beside bare reading of four files from each. Then it times two million calls of one routine,
// first plain and then with an empty hook on it, so that the difference is the hook's own cost.
// The data folder, the guest's memory and the game's sections are set up before both measurements,
// and the folder goes at the end.
constexpr int mod_count = 100, calls = 2'000'000;

// Each is the example under another id.
static void make_packages()
{
    // The shell gets this between single quotes, so the script itself must hold none. The quotes
    // around the id are part of what is replaced: in 7.vxk, "rainbow" becomes "mod7".
    const std::string script = R"(
import sys, zipfile
example = zipfile.ZipFile(sys.argv[1])
for i in range(int(sys.argv[3])):
    with zipfile.ZipFile(f"{sys.argv[2]}/{i}.vxk", "w", zipfile.ZIP_DEFLATED) as package:
        for name in example.namelist():
            package.writestr(name, example.read(name).replace(b"\"rainbow\"", b"\"mod%d\"" % i)))";
    create_directories(get_mods_folder());
    const std::string command = "/usr/bin/python3 -c '" + script + "' " + (base::program_folder() / "rainbow.vxk").string() +
                                " " + get_mods_folder().string() + " " + std::to_string(mod_count);
    if (std::system(command.c_str()) != 0) std::abort();
}

static void measure_start()
{
    make_packages();
    // Built within the first timing and used in the second, so it has to live outside both.
    std::optional<ModContext> context;
    const double found = milliseconds([&] { context.emplace(std::set<std::string>{"dravik"}).scan_mods(); });
    const double loaded = milliseconds([&] { context->load_mods("dravik", "", 0x81000000).value(); });
    const double bare = milliseconds([] {
        for (const auto& entry : std::filesystem::directory_iterator(get_mods_folder()))
            for (const ModFiles files(entry); const char* name : {manifest_file, symbol_file, binary_file, "thumb.png"})
                files.read_file(name).value();
    });
    report("finding and loading " + std::to_string(mod_count) + " mods", found + loaded, "ms", at_most(100));
    report("only unpacking them", bare, "ms");
}

static double nanoseconds_of_a_call()
{
    const auto call_all = [] {
        for (int i = 0; i < calls; ++i) game::blend_rgba5551(i & 255, 1, 0xFFFF);
    };
    // Milliseconds to nanoseconds: 4 ms for all calls would be 4 * 1e6 / 2,000,000 = 2 ns for one.
    return milliseconds(call_all) * 1e6 / calls;
}

static void measure_hook()
{
    const double plain = nanoseconds_of_a_call();
    Hooks hooks;
    hooks.add_hook(game::blend_rgba5551, [](u8*, zarn_context*) {}, false);
    const double hooked = nanoseconds_of_a_call();
    report("hook, more for each call", hooked - plain, "ns", at_most(100));
}

int main()
{
    // mkdtemp writes over the six X in this very string, so it can't be a constant.
    std::string name = std::filesystem::temp_directory_path() / "mods-XXXXXX";
    base::data_folder = mkdtemp(name.data());
    guest::start_memory();
    game::register_sections();
    zarn::overlays::init_overlays();
    guest::Frame registers;
    registers.r[guest::reg::sp] = 0x80A00000;

    measure_start();
    measure_hook();
    delete_saves(base::data_folder);
}
