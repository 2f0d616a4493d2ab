// A line of text that the player edits.
#pragma once

#include "ui/widgets/control.h"

namespace zarnui {

class TextInput : public Control {
public:
    TextInput(ResourceId id, Element* parent);

    std::function<void(const std::string& text)> on_edit;

private:
    void process_event(const Event& event) override;
};

}
