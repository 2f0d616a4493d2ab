// A row for each option of a group, and beside them what the one in hand means.
#pragma once

#include "settings/options.h"
#include "ui/widgets/control.h"

#include <map>

namespace zarnui {

class ConfigPageOptionsMenu : public Element {
public:
    // Descriptions that mods have written are plain text.
    ConfigPageOptionsMenu(ResourceId id, Element* parent, zarn::config::Config& config, std::function<void()> on_apply,
                          bool has_markup = true);

private:
    using ConfigOption = zarn::config::ConfigOption;

    struct Row {
        std::string id, title;
        Element *box, *name;
        Control* control;
        Label* reason;
        std::function<void(const ConfigOption&, const zarn::config::ConfigValue&)> show_value;
    };

    void add_panel(Element* body);
    void add_option_row(Element* list, std::size_t index, const std::vector<ConfigOption>& options);
    void add_control(Row& row, Element* place, const std::string& id, const zarn::config::EnumOptionData& choices);
    void add_control(Row& row, Element* place, const std::string& id, const zarn::config::NumberOptionData& range);
    void add_control(Row& row, Element* place, const std::string& id, const zarn::config::StringOptionData& text);
    void add_control(Row& row, Element* place, const std::string& id, const zarn::config::BoolOptionData& flag);
    void change(const std::string& id, zarn::config::ConfigValue value);
    void refresh();
    void describe(std::size_t index);

    zarn::config::Config& config;
    const bool has_markup;
    std::map<std::size_t, Row> rows;  // by the option's index
    std::optional<std::size_t> described;
    Label *title, *description;
    Button* apply = nullptr;
};

// A row of a list that lights up under the pointer and with the focus, which also scrolls it into view.
Element* add_lit_row(Element* list, ThemeColor at_rest, std::function<void()> on_lit = {});

}
