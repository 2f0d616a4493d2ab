#include "settings/table.h"

#include "base/errors.h"
#include "base/folders.h"

namespace dravik {

Config& make_config(std::string name, std::string id, bool requires_confirmation, std::vector<OptionRow> rows)
{
    Config& config = *new Config(std::move(name), std::move(id), requires_confirmation);
    for (OptionRow& row : rows) {
        const std::string option = row.option.id;
        config.add_option(std::move(row.option));
        if (row.effects.empty()) continue;
        const auto take_effect = [effects = std::move(row.effects)](const ConfigValue& value, const ConfigValue&,
                                                                    OptionChangeContext context) {
            if (context == OptionChangeContext::Temporary) return;
            for (const Effect& effect : effects) effect(value);
        };
        config.add_option_change_callback(option, take_effect);
    }
    return config;
}

void load_settings()
{
    std::error_code error;
    if (!base::data_folder.empty()) std::filesystem::create_directories(base::data_folder, error);
    if (error) base::report_error("The folder " + base::data_folder.string() + " can't be created: " + error.message());
    for (Config* config : {&general_config(), &graphics_config(), &sound_config()}) config->load_config();
}

}
