// A ring that pulses while the focus state of its parent is on. The parent must be positioned.
#pragma once

#include "ui/elements/element.h"

namespace zarnui {

class FocusBorder : public Element {
public:
    FocusBorder(ResourceId id, Element* parent, bool outset);

protected:
    void process_event(const Event& event) override;

private:
    bool pulsed = false;
};

}
