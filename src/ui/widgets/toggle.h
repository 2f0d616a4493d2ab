// A switch. Whoever is told of the player's wish calls `show_value` when it holds.
#pragma once

#include "ui/widgets/control.h"

namespace zarnui {

class Toggle : public Control {
public:
    Toggle(ResourceId id, Element* parent);

    void show_value(bool on);

    std::function<void(bool on)> on_flip;

private:
    bool is_on = false;
};

}
