/*
 * Fills a box with one player's card, and afterwards only restyles it. The constructor lays it out
 * upright or flat. show() sets the colours that pulse or follow the pointer on each call, and the
 * rest only when the state, the device or the text differs from the last call.
 */
#include "ui/menus/player_card.h"

namespace zarnui {

using enum ThemeColor;

const char* device_name(zarninput::InputDevice device)
{
    return device == zarninput::InputDevice::Keyboard ? "Keyboard" : "Controller";
}

// The players' colours must follow one another in ThemeColor: player 0 takes Player1, player 2 the
// one two places after it. The number on the card is one higher than `player`.
PlayerCard::PlayerCard(Element* box, int player, bool is_upright)
    : box(box), color(ThemeColor(int(Player1) + player)), is_upright(is_upright)
{
    if (is_upright) as_column(box, 12)->set_justify_content(JustifyContent::Center);
    else as_row(box, 16);
    box->set_align_items(AlignItems::Center);
    box->set_height(is_upright ? 320 : 104);
    pad(box, 0, 20);
    box->set_border_width(2 * border_width);
    box->set_border_radius(border_radius_small);

    const std::string number = std::to_string(player + 1);
    disc = add_centred_box(box, 48, 48);
    disc->create_child<Label>(number, Typography::LabelMedium)->set_letter_spacing(0);
    if (is_upright) icon = add_icon(box, "Controller", 112, color);
    Element* const texts = add_column(box, 10);
    if (is_upright) texts->set_text_align(TextAlign::Center);
    else fill_rest(texts);
    name = add_bold(texts, "Player " + number);
    detail = add_small(texts, "", TextInactive);
    if (!is_upright) icon = add_icon(box, "Controller", 40, TextDim);
}

void PlayerCard::show(State state, zarninput::InputDevice device, const std::string& text)
{
    // Relies on the order of State: Assigned counts as taken, Selected and Pressed as both taken
    // and marked.
    const bool is_next = state == State::Next, is_taken = state >= State::Assigned, is_marked = state >= State::Selected;
    const Color rest = get_theme_color(box->is_style_enabled(state::hover) ? Elevated : ElevatedSoft);
    box->set_background_color(is_marked               ? get_theme_color(color, state == State::Pressed ? 102 : 26)
                              : state == State::Empty ? get_theme_color(Transparent)
                                                      : rest);
    box->set_border_color(is_next ? pulse_color() : get_theme_color(is_marked ? color : is_taken ? Transparent : BorderSoft));
    detail->set_color(is_next ? pulse_color() : get_theme_color(TextInactive));
    // Stores the new values and compares the old ones. `shown` is empty at first, so the first
    // call always goes on.
    if (const std::tuple wanted(state, device, text); std::exchange(shown, wanted) == wanted) return;

    fill(disc, is_taken ? color : Elevated, 24);
    disc->set_color(is_taken ? Background1 : TextInactive);
    name->set_color(state == State::Empty ? TextInactive : Text);
    detail->set_text(text);
    icon->set_src(std::string("icons/") + device_name(device) + ".svg");
    // On a flat card without a device the icon turns transparent but keeps its place.
    if (is_upright) icon->set_image_color(is_taken ? color : is_next ? TextA50 : TextA20);
    else icon->set_image_color(is_taken ? TextDim : Transparent);
}

}
