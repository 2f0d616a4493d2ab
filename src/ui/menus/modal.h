// A screen that lies over all others, hears the menu keys and shows which they are.
#pragma once

#include "ui/menus/hint_bar.h"
#include "ui/widgets/control.h"

namespace zarnui {

class Modal {
public:
    virtual ~Modal() = default;
    Modal(const Modal&) = delete;

    bool is_open() const { return screens.is_context_shown(context); }

protected:
    Modal(Screens& screens, ThemeColor shade);

    virtual void handle(MenuAction action) = 0;
    virtual std::vector<Hint> hints() const;

    // Makes the frame as large as it can be, and gives its header.
    Element* start_page();

    // Makes the frame a box in the middle, and gives the place for what the dialog says.
    Element* start_dialog(float width, std::string_view title, std::string_view text);
    Element* add_dialog_footer();

    Screens& screens;
    const ContextId context = create_context();
    Element* frame;
};

Element* add_footer(Element* parent);

}
