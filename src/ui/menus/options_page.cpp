/*
 * Turns the options of a config into rows of a name and a control, and keeps them in step with it.
 * Each control gets two closures: one sends the player's choice through change() to the config,
 * the other, show_value, puts the config's value back into the control during refresh(). Rows are
 * keyed by the option's index in get_options(), so that list must keep its order while the page
 * lives. Lighting a row calls describe(), which fills the panel beside the list.
 */
#include "ui/menus/options_page.h"

#include "ui/menus/modal.h"
#include "ui/widgets/choice.h"
#include "ui/widgets/slider.h"
#include "ui/widgets/text_input.h"
#include "ui/widgets/toggle.h"

namespace zarnui {

using enum ThemeColor;
using namespace zarn::config;

// The handler keeps hover and focus apart, so a row that the pointer leaves stays lit while it
// still has the focus. on_lit runs whenever either of them arrives.
Element* add_lit_row(Element* list, ThemeColor at_rest, std::function<void()> on_lit)
{
    Listener* const row = list->create_child<Listener>(events(EventType::Hover, EventType::Focus));
    row->set_flex_shrink(0);
    fill(row, at_rest);
    row->handler = [row, at_rest, on_lit = std::move(on_lit), hovered = false, focused = false](const Event& event) mutable {
        if (event.type == EventType::Update) return;
        const bool is_focus = event.type == EventType::Focus;
        const bool active = is_focus ? event.get<EventFocus>().active : event.get<EventHover>().active;
        (is_focus ? focused : hovered) = active;
        row->set_background_color(hovered || focused ? Elevated : at_rest);
        // Only the focus scrolls. If hovering did too, the rows would move away under the pointer.
        if (active && is_focus) row->scroll_into_view();
        if (active && on_lit) on_lit();
    };
    return row;
}

ConfigPageOptionsMenu::ConfigPageOptionsMenu(ResourceId id, Element* parent, Config& config, std::function<void()> on_apply,
                                             bool has_markup)
    : Element(id, parent), config(config), has_markup(has_markup)
{
    fill_rest(as_column(this));
    Element* const body = add_row(this);
    fill_rest(body);
    body->set_align_items(AlignItems::Stretch);
    Element* const list = add_column(body);
    fill_rest(list);
    pad(list, 24, 20);
    list->set_overflow_y(Overflow::Auto);
    list->set_as_navigation_container(NavigationType::Vertical);
    add_panel(body);

    const std::vector<ConfigOption> options = config.get_options();
    // An option of type None gets no row but still uses up its index, so the keys of the map may
    // have gaps.
    for (std::size_t index = 0; index < options.size(); ++index)
        if (options[index].type() != ConfigOptionType::None) add_option_row(list, index, options);
    // With option 0 hidden and option 1 visible, the panel starts with 1. If no row is visible,
    // `described` stays empty and refresh() leaves the panel alone.
    const auto first = std::ranges::find_if(rows, [&](const auto& row) { return !options[row.first].hidden; });
    if (first != rows.end()) described = first->first;

    if (config.requires_confirmation) {
        Element* const footer = add_footer(this);
        add_spacer(footer);
        apply = add_button(footer, "Apply", ButtonStyle::Success, std::move(on_apply));
    }
    // Needs the panel, the rows and the Apply button in place, since it writes to all of them.
    refresh();
    every_frame(this, [this] {
        // Asked in each frame, so that changes which did not come through change() reach the
        // controls as well.
        if (!this->config.take_option_updates().empty()) refresh();
        if (apply) apply->set_enabled(this->config.has_unapplied_changes());
    });
}

void ConfigPageOptionsMenu::add_panel(Element* body)
{
    Element* const panel = add_column(body, 20);
    panel->set_width(28, Unit::Percent);
    panel->set_background_color(BGShadow);
    // Without the footer that Apply needs, the panel itself forms the lower right corner.
    if (!config.requires_confirmation) panel->set_border_bottom_right_radius(border_radius_large);
    pad(panel, 40, 32);
    title = panel->create_child<Label>("", Typography::LabelMedium);
    title->set_line_height(36);
    title->set_flex_shrink(0);
    fill(add_centred_box(panel, 48, 4), Secondary, 2);
    description = add_paragraph(panel, "");
    fill_rest(description);
}

void ConfigPageOptionsMenu::add_option_row(Element* list, std::size_t index, const std::vector<ConfigOption>& options)
{
    const ConfigOption& option = options[index];
    Row& row = rows[index];
    row.id = option.id;
    // It looks back one step only: if the option above has no name either, the title stays empty.
    row.title = option.name.empty() && index > 0 ? options[index - 1].name : option.name;  // then it refines the one above it
    row.box = as_row(add_lit_row(list, Transparent, [this, index] { describe(index); }), 16);
    row.box->set_align_items(AlignItems::FlexStart);
    pad(row.box, 10, 20);
    row.name = add_row(row.box);
    fill_rest(row.name);
    row.name->set_height(48);
    add_bold(row.name, option.name);

    Element* const place = add_column(row.box, 12);
    place->set_width(620);
    place->set_flex_shrink(0);
    std::visit(
        [&]<class Data>(const Data& data) {
            // The type of the data picks the overload of add_control. There is none for
            // std::monostate, so the call must be left out at compile time.
            if constexpr (!std::is_same_v<Data, std::monostate>) add_control(row, place, option.id, data);
        },
        option.data);
    // Empty until refresh() finds a reason why the option is disabled.
    row.reason = add_small(place, "", PrimaryL);
}

// The widget counts positions while the config stores values, so the closures translate both ways.
// With the values 10, 20 and 30, picking position 1 sends 20, and a stored 30 shows position 2.
void ConfigPageOptionsMenu::add_control(Row& row, Element* place, const std::string& id, const EnumOptionData& choices)
{
    const std::vector<EnumOptionValue>& values = choices.values;
    std::vector<std::string> labels;
    for (const EnumOptionValue& value : values) labels.push_back(value.label);
    Choice* const choice = add_choice(place, labels);
    // Both closures copy `values`, because `choices` belongs to the constructor's list of options
    // and is gone once the page is built.
    choice->on_pick = [this, id, values](int index) { change(id, values[index].value); };
    row.show_value = [choice, values](const ConfigOption& now, const ConfigValue& value) {
        // A value that matches no choice is shown as the first one.
        int chosen = 0;
        // Emptied first, or a choice that has become available again would stay disabled.
        choice->disabled_values.clear();
        for (int index = 0; index < std::ssize(values); ++index) {
            if (now.disabled_values.contains(values[index].value)) choice->disabled_values.insert(index);
            if (value == ConfigValue(values[index].value)) chosen = index;
        }
        choice->show_value(chosen);
    };
    row.control = choice;
}

void ConfigPageOptionsMenu::add_control(Row& row, Element* place, const std::string& id, const NumberOptionData& range)
{
    Slider* const slider = place->create_child<Slider>(range);
    slider->on_pick = [this, id](double value) { change(id, value); };
    // The config must hand back the type that the option declares, here and in the other
    // overloads: std::get throws on a different one.
    row.show_value = [slider](const ConfigOption&, const ConfigValue& value) { slider->show_value(std::get<double>(value)); };
    row.control = slider;
}

void ConfigPageOptionsMenu::add_control(Row& row, Element* place, const std::string& id, const StringOptionData&)
{
    TextInput* const input = place->create_child<TextInput>();
    input->on_edit = [this, id](const std::string& text) { change(id, text); };
    row.show_value = [input](const ConfigOption&, const ConfigValue& value) {
        input->set_input_text(std::get<std::string>(value));
    };
    row.control = input;
}

void ConfigPageOptionsMenu::add_control(Row& row, Element* place, const std::string& id, const BoolOptionData&)
{
    Element* const line = add_row(place);
    // As tall as the name beside it, since the row aligns both at its top.
    line->set_height(48);
    line->set_justify_content(JustifyContent::FlexEnd);
    Toggle* const toggle = line->create_child<Toggle>();
    toggle->on_flip = [this, id](bool on) { change(id, on); };
    row.show_value = [toggle](const ConfigOption&, const ConfigValue& value) { toggle->show_value(std::get<bool>(value)); };
    row.control = toggle;
}

// The next key may come within the same frame, and must find the page as this change has left it.
void ConfigPageOptionsMenu::change(const std::string& id, ConfigValue value)
{
    config.set_option_value(id, std::move(value));
    refresh();
}

// Takes everything from the config and nothing from the controls, so a row shows what the config
// made of a choice, not what was asked for. Rows are hidden and shown again but never added or
// removed.
void ConfigPageOptionsMenu::refresh()
{
    const std::vector<ConfigOption> options = config.get_options();
    for (const auto& [index, row] : rows) {
        const ConfigOption& option = options[index];
        row.box->set_display(option.hidden ? Display::None : Display::Flex);
        row.name->set_opacity(option.disabled ? 0.4f : 1);
        row.control->set_enabled(!option.disabled);
        row.show_value(option, config.get_temp_option_value(option.id));
        row.reason->set_text(option.disabled_reason);
        row.reason->set_display(option.disabled_reason.empty() ? Display::None : Display::Block);
    }
    if (apply) apply->set_enabled(config.has_unapplied_changes());
    // Describes the same row again, since its text may have changed along with the values.
    if (described) describe(*described);
}

// Remembers the index for the next refresh(). It must be one that has a row, as rows.at() throws
// otherwise.
void ConfigPageOptionsMenu::describe(std::size_t index)
{
    described = index;
    const Row& row = rows.at(index);
    const std::string text = config.get_option(row.id).description;
    title->set_text(row.title);
    // The label takes the text as markup either way, so plain text is escaped first, or a "<" in
    // it would be read as the start of a tag.
    description->set_text_unescaped(has_markup ? text : escape_markup(text));
}

}
