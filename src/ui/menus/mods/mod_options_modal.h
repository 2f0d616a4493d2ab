// The options of one mod, over the settings.
#pragma once

#include "settings/options.h"
#include "ui/menus/prompt.h"

namespace zarnui {

class ModOptionsModal : public Modal {
public:
    ModOptionsModal(Screens& screens, Prompt& prompt) : Modal(screens, ThemeColor::Transparent), prompt(prompt) {}

    void open(std::string_view mod_name, std::shared_ptr<zarn::config::Config> options);
    void save_if_open();

private:
    void handle(MenuAction action) override;
    std::vector<Hint> hints() const override;
    void close();

    Prompt& prompt;
    std::shared_ptr<zarn::config::Config> config;
    Button* back = nullptr;
};

}
