// A line at the window's lower edge that says what the keys do, or the controller's buttons if one was used last.
#pragma once

#include "ui/menus/screens.h"
#include "ui/widgets/boxes.h"

namespace zarnui {

struct Hint {
    std::vector<zarninput::GameInput> inputs;  // none where the word says something of those that follow
    std::string_view word;
};

class HintBar : public Element {
public:
    static constexpr float height = 72;

    HintBar(ResourceId id, Element* parent, const Screens& screens);

    void show(const std::vector<Hint>& hints);  // only those that are bound, and while nothing lies over them

private:
    std::vector<zarninput::InputField> fields_of(const Hint& hint) const;

    const Screens& screens;
    std::vector<std::pair<std::vector<zarninput::InputField>, std::string_view>> drawn;
};

}
