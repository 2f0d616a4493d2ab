// A player's number, name and device.
#pragma once

#include "input/input_field.h"
#include "ui/widgets/boxes.h"

namespace zarnui {

class PlayerCard {
public:
    // The order matters: show() compares with >=, so Assigned and those after it count as taken,
    // Selected and those after it as marked.
    enum class State { Empty, Next, Assigned, Selected, Pressed };

    PlayerCard(Element* box, int player, bool is_upright);  // it fills that box

    void show(State state, zarninput::InputDevice device, const std::string& detail);

private:
    Element* const box;
    const ThemeColor color;
    const bool is_upright;
    Element* disc;
    Svg* icon = nullptr;
    Label *name, *detail;
    // What show() was given last, empty until its first call.
    std::optional<std::tuple<State, zarninput::InputDevice, std::string>> shown;
};

const char* device_name(zarninput::InputDevice device);

}
