// One of several values. Whoever is told of the player's pick calls `show_value` when it holds.
#pragma once

#include "ui/widgets/control.h"

#include <set>

namespace zarnui {

class Choice : public Control {
public:
    void show_value(int index);
    ElementValue get_input_value() override { return uint32_t(std::max(chosen, 0)); }
    void set_input_value(const ElementValue& value) override;

    std::function<void(int index)> on_pick;
    std::set<int> disabled_values;  // shown from the next `show_value` on

protected:
    Choice(ResourceId id, Element* parent, std::vector<std::string> labels);

    bool step(int direction) override;
    virtual void show_chosen() = 0;
    Element* add_clickable_part(std::function<void()> on_click);

    const std::vector<std::string> labels;
    int chosen = -1;

private:
    void pick_next();

    std::set<int> shown_disabled;
};

// Shows all values side by side.
class Radio : public Choice {
public:
    Radio(ResourceId id, Element* parent, std::vector<std::string> labels);

private:
    void show_chosen() override;

    std::vector<Label*> segments;
};

// Shows the chosen value between two arrows.
class Select : public Choice {
public:
    Select(ResourceId id, Element* parent, std::vector<std::string> labels);

private:
    void show_chosen() override { label->set_text(labels.at(chosen)); }

    Label* label;
};

Choice* add_choice(Element* parent, const std::vector<std::string>& labels);  // a radio where they fit into one

}
