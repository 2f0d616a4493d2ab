/*
 * Shows on and off by colour and by the knob's side; a press only asks for the opposite through
 * on_flip.
 */
#include "ui/widgets/toggle.h"

namespace zarnui {

Toggle::Toggle(ResourceId id, Element* parent) : Control(id, parent, 20)
{
    fix_size(this, 72, 40);
    // 28 for the knob and 6 on either side make up the height of 40.
    set_padding(6);
    fill(add_centred_box(this, 28, 28), ThemeColor::White, 14);
    on_press = [this] { on_flip(!is_on); };
    show_value(false);
}

void Toggle::show_value(bool on)
{
    is_on = on;
    set_background_color(on ? ThemeColor::Primary : ThemeColor::TextA20);
    set_justify_content(on ? JustifyContent::FlexEnd : JustifyContent::FlexStart);
}

}
