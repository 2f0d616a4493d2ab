#include "ui/menus/controls_page.h"

#include "ui/menus/options_page.h"
#include "ui/widgets/glyph.h"

namespace zarnui {

using enum ThemeColor;
using namespace zarninput;

ConfigPageControls::ConfigPageControls(ResourceId id, Element* parent, Screens& screens, AssignPlayersModal& assignment)
    : Element(id, parent), screens(screens), device(screens.device_in_use())
{
    every_frame(this, [this] { follow_players(); });  // first, since all else shows what it settles
    fill_rest(as_column(this));
    Element* const body = add_row(this);
    fill_rest(body);
    body->set_align_items(AlignItems::Stretch);
    body->set_as_navigation_container(NavigationType::Horizontal);
    add_cards(body);

    Element* const side = add_column(body);
    fill_rest(side);
    side->set_as_navigation_container(NavigationType::Vertical);
    side->set_nav_preferred(true);
    add_bar(side);
    add_binding_rows(side);

    Element* const footer = add_footer(this);
    add_button(footer, "Assign Players", ButtonStyle::Primary, [&assignment] {
        assignment.open();
    })->set_enabled(get_num_players() > 1);
    add_spacer(footer);
    add_button(footer, "Reset to Defaults", ButtonStyle::Elevated, [this] {
        this->screens.change_controls(
            [index = profile()](Controls& controls) { controls.change_bindings(index, &InputProfile::reset_bindings); });
    });
}

// Players come and go behind the page's back. Afterwards the selected one has a profile for the selected device.
void ConfigPageControls::follow_players()
{
    const Controls& controls = screens.controls;
    if (controls.is_single_player_mode() || player >= std::ssize(controls.current_players())) player = 0;
    if (profile() == no_profile) device = controls.current_players()[player].device;
    if (!screens.input.is_scanning()) scan.reset();
}

void ConfigPageControls::add_cards(Element* body)
{
    Element* const column = add_column(body, 12);
    column->set_width(420);
    column->set_padding(20);
    column->set_background_color(BGShadow);
    column->set_as_navigation_container(NavigationType::Vertical);
    for (int index = 0; index < get_num_players(); ++index) {
        Control* const box = column->create_child<Control>();
        box->on_press = [this, index] {
            player = index;
            if (!screens.controls.is_single_player_mode()) device = screens.controls.current_players().at(index).device;
        };
        every_frame(box, [this, index, box, card = PlayerCard(box, index, false)]() mutable { show_card(index, *box, card); });
    }
}

void ConfigPageControls::show_card(int index, Control& box, PlayerCard& card) const
{
    using enum PlayerCard::State;
    const Controls& controls = screens.controls;
    const bool exists = controls.is_single_player_mode() ? index == 0 : index < std::ssize(controls.current_players());
    box.set_enabled(exists);
    box.set_opacity(1);
    if (!exists) return card.show(Empty, device, "Not assigned");
    if (controls.is_single_player_mode()) return card.show(Selected, device, "All devices");
    const InputDevice own = controls.current_players()[index].device;
    card.show(index == player ? Selected : Assigned, own,
              controls.profiles[controls.get_player_profile_index(index, own)].name);
}

void ConfigPageControls::add_bar(Element* side)
{
    Element* const bar = add_row(side, 16);
    bar->set_as_navigation_container(NavigationType::Horizontal);
    bar->set_nav_preferred(true);
    bar->set_height(88);
    bar->set_flex_shrink(0);
    pad(bar, 0, 20);
    bar->set_border_bottom_width(border_width);
    bar->set_border_bottom_color(BorderSoft);

    device_choice = add_choice(bar, {device_name(InputDevice::Controller), device_name(InputDevice::Keyboard)});
    device_choice->set_width(360);
    device_choice->set_nav_preferred(true);
    device_choice->on_pick = [this](int index) {
        device = InputDevice(index);
        follow_players();
        device_choice->show_value(int(device));
    };
    add_spacer(bar);
    profile_place = add_row(bar, 16);
    every_frame(bar, [this] {
        device_choice->set_enabled(screens.controls.is_single_player_mode() || screens.controls.is_player_input_ready(player));
        device_choice->show_value(int(device));
        show_profiles();
    });
}

std::vector<int> ConfigPageControls::offered_profiles() const
{
    if (screens.controls.is_single_player_mode()) return {};
    std::vector<int> offered = screens.controls.profiles.get_custom_profiles(device);
    const PlayerAssignment& assignment = screens.controls.current_players().at(player);
    const int own = device == InputDevice::Controller ? assignment.own_controller_profile
                    : assignment.device == InputDevice::Keyboard
                        ? screens.controls.profiles.get_keyboard_mp_profile_index(player)
                        : sp_keyboard_profile_index;
    if (own != no_profile && std::ranges::find(offered, own) == offered.end()) offered.insert(offered.begin(), own);
    return offered;
}

void ConfigPageControls::show_profiles()
{
    if (const std::vector<int> offered = offered_profiles(); std::exchange(listed_profiles, offered) != offered) {
        profile_place->clear_children();
        if (offered.empty()) return;
        std::vector<std::string> names;
        for (const int index : offered) names.push_back(screens.controls.profiles[index].name);
        profile_place->create_child<Label>("Profile")->set_color(TextDim);
        profile_choice = profile_place->create_child<Select>(names);
        profile_choice->set_width(340);
        profile_choice->on_pick = [this](int index) {
            screens.change_controls(
                [&](Controls& controls) { controls.set_player_profile(player, listed_profiles[index], device); });
        };
    }
    if (const auto used = std::ranges::find(listed_profiles, profile()); used != listed_profiles.end())
        profile_choice->show_value(int(used - listed_profiles.begin()));
}

void ConfigPageControls::add_binding_rows(Element* side)
{
    Element* const list = add_column(side, 4);
    fill_rest(list);
    pad(list, 4, 20);
    list->set_overflow_y(Overflow::Auto);
    list->set_as_navigation_container(NavigationType::VerticalGrid);
    for (const GameInputInfo& info : game_inputs) {
        if (&info == &game_inputs.front() || info.input == GameInput::TOGGLE_MENU) {
            Label* const heading =
                list->create_child<Label>(is_menu_input(info.input) ? "Menu" : "Game", Typography::LabelTiny);
            heading->set_text_transform(TextTransform::Uppercase);
            heading->set_color(TextInactive);
            heading->set_flex_shrink(0);
            pad(heading, 16, 20);
        }
        add_binding_row(list, info);
    }
}

void ConfigPageControls::add_binding_row(Element* list, const GameInputInfo& info)
{
    const GameInput input = info.input;
    Element* const row = as_column(add_lit_row(list, ElevatedSoft), 8);
    row->set_as_navigation_container(NavigationType::HorizontalGrid);
    pad(row, 8, 20);
    row->set_padding_right(12);

    Element* const line = add_row(row, 12);
    fill_rest(add_bold(line, info.name));
    for (int index = 0; index < std::ssize(info.keyboard_defaults); ++index) add_binding_button(line, input, index);
    add_icon_button(line, is_input_clearable(input) ? "Trash" : "Reset", 52, TextInactive, [this, input] {
        screens.change_controls([input, index = profile()](Controls& controls) {
            const auto change =
                is_input_clearable(input) ? &InputProfile::clear_input_binding : &InputProfile::reset_input_binding;
            controls.change_bindings(index, [&](InputProfile& bindings) { (bindings.*change)(input); });
        });
    });
    if (*info.description) add_small(row, info.description, TextInactive)->set_line_height(26);
}

void ConfigPageControls::add_binding_button(Element* row, GameInput input, int index)
{
    Control* const button = row->create_child<Control>();
    fix_size(button, 260, 52);
    button->set_justify_content(JustifyContent::Center);
    button->on_press = [this, input, index] { screens.input.start_scanning(scan.emplace(Scan{player, input, index, device})); };

    Element* const face = add_row(button);
    every_frame(button, [this, input, index, button, face, shown = std::optional<std::pair<bool, InputField>>()]() mutable {
        if (profile() == no_profile) return;
        const bool is_scanning = scan && scan->input == input && scan->binding_index == index;
        const InputField field = screens.controls.profiles[profile()].bindings(input)[index];
        face->set_color(is_scanning ? pulse_color() : get_theme_color(TextA30));
        if (const std::pair wanted(is_scanning, field); std::exchange(shown, wanted) == wanted) return;

        const bool is_bound = field.input_type != InputType::None;
        button->set_fills(is_scanning ? SecondaryA20 : is_bound ? Elevated : BGShadow, is_scanning ? SecondaryA20 : TextA20);
        face->clear_children();
        if (is_scanning) face->create_child<Label>(device == InputDevice::Keyboard ? "Press a key" : "Press a button");
        else if (is_bound) add_glyph(face, field);
        else face->create_child<Label>("–");
    });
}

}
