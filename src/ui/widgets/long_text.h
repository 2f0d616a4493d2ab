// A paragraph that may be longer than its box. Then it is a tab stop, and the arrow keys scroll it.
#pragma once

#include "ui/widgets/control.h"

namespace zarnui {

class LongText : public Control {
public:
    LongText(ResourceId id, Element* parent);

    void set_text(std::string_view text) override;  // another one begins at its first line

private:
    void process_event(const Event& event) override;

    Label* paragraph;
    std::string shown;
    bool overflows = false;
};

}
