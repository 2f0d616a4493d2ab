// A screen that lies over all others, hears the menu keys and shows which they are.
#pragma once

#include "ui/menus/screens.h"
#include "ui/widgets/control.h"

namespace zarnui {

class Modal {
public:
    virtual ~Modal() = default;
    Modal(const Modal&) = delete;

    bool is_open() const { return screens.is_context_shown(context); }

protected:
    struct Hint {
        std::vector<MenuAction> actions;
        std::string_view word;
    };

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

private:
    using DrawnHints = std::vector<std::pair<std::vector<zarninput::InputField>, std::string_view>>;

    void show_hints();

    Element* hint_bar;
    DrawnHints drawn_hints;
};

Element* add_footer(Element* parent);

}
