// A tab stop with a ring for the focus, and the buttons that are nothing more.
#pragma once

#include "ui/elements/button.h"
#include "ui/widgets/boxes.h"

namespace zarnui {

class Control : public Element {
public:
    Control(ResourceId id, Element* parent, float radius = border_radius_small, std::string_view tag = "div");

    void set_fills(ThemeColor at_rest, ThemeColor hovered);
    void set_text_colors(ThemeColor at_rest, ThemeColor hovered);

    std::function<void()> on_press;

protected:
    void process_event(const Event& event) override;
    virtual bool step(int) { return false; }  // -1 for Left and 1 for Right; true when that changed the value

private:
    Style hover_style;
};

Button* add_button(Element* parent, std::string_view text, ButtonStyle style, std::function<void()> on_press);
Button* add_icon_button(Element* parent, std::string_view icon, int size, ThemeColor color, std::function<void()> on_press);

}
