// The options of one mod, over the settings.
#pragma once

#include "settings/options.h"
#include "ui/menus/open_page.h"
#include "ui/menus/prompt.h"

namespace zarnui {

class ModOptionsModal : public Modal {
public:
    ModOptionsModal(Screens& screens, Prompt& prompt, OpenPage& open_page)
        : Modal(screens, ThemeColor::Transparent), prompt(prompt), open_page(open_page)
    {}

    void open(std::string_view mod_name, std::shared_ptr<zarn::config::Config> options);

private:
    void handle(MenuAction action) override;
    std::vector<Hint> hints() const override;
    void close();

    Prompt& prompt;
    OpenPage& open_page;
    // Shared with the writer that open() leaves in the open page. It is null until the first
    // open(), which must therefore come before close().
    std::shared_ptr<zarn::config::Config> config;
    // Set anew by each open(). handle() compares the focus with it.
    Button* back = nullptr;
};

}
