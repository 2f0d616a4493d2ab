// A number between two others. Whoever is told of the player's pick calls `show_value` when it holds.
#pragma once

#include "settings/options.h"
#include "ui/widgets/control.h"

namespace zarnui {

class Slider : public Control {
public:
    Slider(ResourceId id, Element* parent, const zarn::config::NumberOptionData& range);

    void show_value(double value);
    ElementValue get_input_value() override { return shown.value_or(0); }
    void set_input_value(const ElementValue& value) override;  // the nearest step

    std::function<void(double value)> on_pick;

private:
    bool step(int direction) override;
    double first_step() const { return range.step > 0 ? 0 : range.min; }
    double steps_to(double value) const { return (value - first_step()) / range.step_size(); }
    double value_of(double steps) const;
    double nearest_step(double value) const;
    bool pick(double value);
    void pick_at(float x);

    const zarn::config::NumberOptionData range;
    std::optional<double> shown;
    Element *track, *filled, *handle;
    Label* number;
};

}
