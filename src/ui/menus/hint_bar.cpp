#include "ui/menus/hint_bar.h"

#include "ui/widgets/glyph.h"

namespace zarnui {

using namespace zarninput;

HintBar::HintBar(ResourceId id, Element* parent, const Screens& screens) : Element(id, parent), screens(screens)
{
    as_row(this, 40)->set_justify_content(JustifyContent::Center);
    set_position(Position::Absolute);
    set_left(0);
    set_right(0);
    set_bottom(0);
    set_height(height);
}

static bool is_worth_a_hint(InputField field)
{
    const bool is_reserved =
        field.input_type == InputType::Keyboard && field.input_id >= SDL_SCANCODE_F15 && field.input_id <= SDL_SCANCODE_F17;
    return field.input_type != InputType::None && !is_reserved;
}

std::vector<InputField> HintBar::fields_of(const Hint& hint) const
{
    const InputProfile& profile = screens.menu_profile(screens.device_in_use());
    std::vector<InputField> fields;
    for (const GameInput input : hint.inputs) {
        const Bindings& bindings = profile.bindings(input);
        const auto first = std::ranges::find_if(bindings, is_worth_a_hint);
        if (first != bindings.end()) fields.push_back(*first);
    }
    return fields;
}

void HintBar::show(const std::vector<Hint>& hints)
{
    decltype(drawn) wanted;
    for (const Hint& hint : screens.top() == context ? hints : std::vector<Hint>())
        if (const std::vector<InputField> fields = fields_of(hint); !fields.empty() || hint.inputs.empty())
            wanted.emplace_back(fields, hint.word);
    if (std::exchange(drawn, wanted) == wanted) return;

    clear_children();
    for (const auto& [fields, word] : drawn) {
        Element* const hint = add_row(this, 12);
        for (const InputField field : fields) add_glyph(hint, field);
        hint->create_child<Label>(word)->set_color(ThemeColor::TextDim);
    }
}

}
