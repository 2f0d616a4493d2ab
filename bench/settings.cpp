// What it costs to read all settings at the program's start, beside reading the same files and understanding their JSON.

#include "settings/settings.h"
#include "base/folders.h"
#include "bench/report.h"
#include "bench/time.h"

#include <nlohmann/json.hpp>

int main()
{
    constexpr int rounds = 200;
    std::string name = std::filesystem::temp_directory_path() / "settings-XXXXXX";
    base::data_folder = mkdtemp(name.data());
    dravik::load_settings();  // writes them
    const double all = milliseconds(dravik::load_settings, rounds);
    const auto read_bare = [] {
        for (const char* file : {"general.json", "graphics.json", "sound.json"})
            if (!nlohmann::json::parse(base::read_file(base::data_folder / file).value()).is_object()) std::abort();
    };
    const double bare = milliseconds(read_bare, rounds);
    std::filesystem::remove_all(base::data_folder);
    report("reading all settings", all, "ms", at_most(5));
    report("only their JSON", bare, "ms");
}
