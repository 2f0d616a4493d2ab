#include "app/run_settings.h"

#include "base/log.h"

#include <array>
#include <span>

namespace dravik {

namespace {

using Values = std::span<const std::string>;

struct Option {
    const char* name;
    std::size_t value_count;
    void (*apply)(RunSettings& settings, Values values);
    bool lists_values = false;  // it tells who names none which there are
};

constexpr Option options[] = {
    {"--boot", 0, [](RunSettings& settings, Values) { settings.boot = true; }},
    {"--game", 1, [](RunSettings& settings, Values values) { settings.game = values[0]; }, true},
    {"--game-mode", 1, [](RunSettings& settings, Values values) { settings.game_mode = values[0]; }, true},
    {"--show-console", 0, [](RunSettings& settings, Values) { settings.show_console = true; }},
    {"--stacks", 0, [](RunSettings& settings, Values) { settings.diagnostics.stacks = true; }},
    {"--probes", 0, [](RunSettings& settings, Values) { settings.diagnostics.probes = true; }},
    {"--profile", 2,
     [](RunSettings& settings, Values values) {
         settings.diagnostics.profile = parse_time_window("--profile", values[0], values[1]);
     }},
    {"--window", 1,
     [](RunSettings& settings, Values values) {
         std::sscanf(values[0].c_str(), "%dx%d", &settings.window_width, &settings.window_height);
     }},
    {"--gpu-profile", 2,
     [](RunSettings& settings, Values values) {
         settings.diagnostics.gpu_profile = parse_time_window("--gpu-profile", values[0], values[1]);
     }},
    {"--input", 1, [](RunSettings& settings, Values values) { settings.input.load("--input", values[0]); }},
    {"--pad", 1, [](RunSettings& settings, Values values) { settings.pads.emplace_back().load("--pad", values[0]); }},
    {"--players", 1, [](RunSettings& settings, Values values) { settings.player_limit = std::atoi(values[0].c_str()); }},
    {"--hwwatch", 1,
     [](RunSettings& settings, Values values) { settings.diagnostics.hardware_watch = parse_address("--hwwatch", values[0]); }},
    {"--watch", 1,
     [](RunSettings& settings, Values values) {
         if (const auto address = parse_address("--watch", values[0])) settings.diagnostics.watches.push_back(*address);
     }},
    {"--dump-ram", 2,
     [](RunSettings& settings, Values values) {
         settings.diagnostics.memory_dumps = parse_dump_ram_option(values[0], values[1]);
     }},
    {"--dump-dl", 2,
     [](RunSettings& settings, Values values) {
         settings.diagnostics.list_dumps = parse_dump_dl_option(values[0], values[1]);
     }},
    {"--dump-audio", 1, [](RunSettings& settings, Values values) { settings.sound.audio_dump = values[0]; }},
    {"--dump-output", 1, [](RunSettings& settings, Values values) { settings.sound.output_dump = values[0]; }},
    {"--orvane", 1, [](RunSettings& settings, Values values) { settings.sound.mode = orvane_mode_named(values[0]); }},
};

}

// Options are tried in their order, so that a value which names a later option acts as that option too.
RunSettings read_command_line(const std::vector<std::string>& arguments)
{
    RunSettings settings;
    for (std::size_t i = 0; i < arguments.size(); ++i) {
        bool is_known = false;
        for (const Option& option : options) {
            if (arguments[i] != option.name) continue;
            is_known = true;
            if (i + option.value_count >= arguments.size()) {
                if (option.lists_values) option.apply(settings, std::array<std::string, 1>{});
                else base::log("%s: a value is missing", option.name);
                continue;
            }
            option.apply(settings, Values(arguments).subspan(i + 1, option.value_count));
            i += option.value_count;
        }
        if (is_known) continue;
        if (!arguments[i].starts_with('-') && settings.rom.empty()) settings.rom = arguments[i];
        else base::log("Unknown option: %s", arguments[i].c_str());
    }
    return settings;
}

}
