// All about one mod, with its switch and the way to its options.
#pragma once

#include "ui/menus/mods/mod_library.h"
#include "ui/widgets/long_text.h"
#include "ui/widgets/toggle.h"

namespace zarnui {

class ModDetailsPanel : public Element {
public:
    // `on_moved` gets -1 for a place further up in the list, and 1 for one further down.
    ModDetailsPanel(ResourceId id, Element* parent, std::function<void(bool)> on_toggled, std::function<void()> on_configure,
                    const std::function<void(int)>& on_moved);

    void show_mod(ModLibrary& mods, const ModDetails& mod);

private:
    void add_heading(Element* parent);

    Image* thumbnail;
    Label *name, *version, *authors, *state, *reason;
    LongText* description;
    Toggle* toggle;
    Button* configure;
};

}
