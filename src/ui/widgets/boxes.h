// The plain boxes and texts that screens are put together from. Sizes are in dp.
#pragma once

#include "ui/elements/image.h"
#include "ui/elements/label.h"

#include <functional>

namespace zarnui {

// A box that hands its events to a function.
class Listener : public Element {
public:
    Listener(ResourceId id, Element* parent, uint32_t events_enabled) : Element(id, parent, events_enabled) {}

    std::function<void(const Event&)> handler;

protected:
    void process_event(const Event& event) override;
};

// Calls the function now, and in each frame for as long as the parent lives and its context is shown.
void every_frame(Element* parent, std::function<void()> function);

Element* as_row(Element* box, float gap = 0);  // which centres its children in height
Element* as_column(Element* box, float gap = 0);
Element* add_row(Element* parent, float gap = 0);
Element* add_column(Element* parent, float gap = 0);
Element* add_centred_box(Element* parent, float width, float height);
void add_spacer(Element* parent);  // takes the room that is left

void fill_rest(Element* box);
void pad(Element* box, float above_and_below, float sides);
void fix_size(Element* box, float width, float height);
void fill(Element* box, ThemeColor color, float radius = border_radius_small);
void outline(Element* box, ThemeColor color, float width = border_width);

Label* add_bold(Element* parent, std::string_view text);
Label* add_small(Element* parent, std::string_view text, ThemeColor color);
Label* add_paragraph(Element* parent, std::string_view text);
Svg* add_icon(Element* parent, std::string_view name, float size, ThemeColor color);

}
