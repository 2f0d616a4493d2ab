// What it costs to read all settings at the program's start, beside reading the same files and understanding their JSON.

#include "settings/settings.h"
#include "base/folders.h"
#include "bench/report.h"

#include <chrono>

#include <nlohmann/json.hpp>

static double milliseconds(const std::function<void()>& work)
{
    constexpr int rounds = 200;
    const auto start = std::chrono::steady_clock::now();
    for (int i = 0; i < rounds; ++i) work();
    return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count() / rounds;
}

int main()
{
    std::string name = std::filesystem::temp_directory_path() / "settings-XXXXXX";
    base::data_folder = mkdtemp(name.data());
    dravik::load_settings();  // writes them
    const double all = milliseconds(dravik::load_settings);
    const double bare = milliseconds([] {
        for (const char* file : {"general.json", "graphics.json", "sound.json"})
            if (!nlohmann::json::parse(base::read_file(base::data_folder / file).value()).is_object()) std::abort();
    });
    std::filesystem::remove_all(base::data_folder);
    report("reading all settings", all, "ms", at_most(5));
    report("only their JSON", bare, "ms");
}
