/*
 * Draws the words of each player's menu of controls and keeps the pictures beside its rows up to
 * date. draw_controls_menu goes through the views: a player with plates in the scene gets labels
 * at their places, another gets the rows in a flat panel. update_controls_menu_icon serves one
 * picture at a time, whose detail names its player and line and remembers what it shows. Panels
 * and pictures both turn a line into a row through row_on_line, so they scroll together.
 */
#include "game/menus/controls/labels.h"

#include "game/core/devices/rumble.h"
#include "game/core/race_rules.h"
#include "game/menus/controls/scene.h"
#include "game/menus/settings/settings_page.h"
#include "game/text/composed.h"
#include "game/text/element_table.h"
#include "game/text/font.h"
#include "game/text/text_bank.h"
#include "game/text/text_layer.h"
#include "game/text/text_style.h"

#include <algorithm>

namespace game::controls {

constexpr s32 unavailable_colour = 3;
constexpr s32 short_name_width = 69, long_name_width = 150;
constexpr s32 picture_shift = 16, picture_depth = 0x7F00, most_picture_alpha = 254;

extern Routine<void(s8 player)> draw_controls_menu_3d;

static const Panel& panel_of(s32 player) { return panels[view_count - 1][player]; }

static bool has_menu(s32 player)
{
    // During the race stages a closed menu counts too, because its panel holds the invitation to
    // open it.
    return player_inputs[player].port != no_port && (is_open[player] || state_flags & race_stages);
}

static s32 row_on_line(s32 player, s32 line)
{
    const s32 row = first_rows[player] + line;
    return row + (first_rows[player] <= Unlisted && row >= Unlisted);
}

static void set_row_colour(s32 player, s32 row, bool chosen)
{
    const bool unavailable = row == Rumble && !player_has_rumble_pak(player);
    set_text_color(unavailable ? unavailable_colour : choice_colour(chosen));
}

// A pak can hold any level.
static Text rumble_text(s32 player)
{
    if (!player_has_rumble_pak(player)) return grouped_text(switch_texts, 0);
    // The cast comes before the remainder, so that a negative level still gives an index from 0
    // up.
    return grouped_text(rumble_texts, u8((*profile_of(player_inputs[player]))->rumble) % rumble_levels);
}

static void draw_invitation(s32 player, s32 width)
{
    const Panel& at = panel_of(player);
    set_text_color(normal_colour);
    set_text_alignment(AlignH::Centre, AlignV::Middle);
    draw_text_wrapped(at.middle, at.help_y, width, at.height, -1, 0, text_bank_strings[invitation_text]);
    // The rows of a panel drawn after this one work out where their words start on the left, so
    // the alignment is put back.
    set_text_alignment(AlignH::Left, AlignV::Top);
}

static void draw_plates(s32 player)
{
    const LabelLimits& limits = label_limits;
    select_font_locked(view_count == 1 ? plain_font : small_font);
    set_text_alignment(AlignH::Left, AlignV::Middle);
    for (s32 row = 0; row < row_count; ++row) {
        const MenuRow& plate = items[player][row];
        if (plate.alpha == 0 || lies_between(plate.slide, limits.hidden_above, limits.hidden_below)) continue;
        set_2d_alpha(f32(plate.alpha));
        // The colour goes by how far the plate has tilted and not by the cursor, so a word changes
        // together with its plate and not ahead of it.
        set_row_colour(player, row, plate.slide >= limits.pulsing_from);
        const f32 aside = row == Rumble ? -35.0f : row == Defaults ? -55.0f : -45.0f;
        const auto [x, y] = column->list.begin_label(plate.transform.position, player, aside);
        draw_text(x, y, grouped_text(row_texts, row));
        // Rumble alone has a second plate, which carries its level.
        if (row != Rumble) continue;
        draw_text(column->list.place_beside(items[player][RumblePlate].transform.position, player, -25).x, y,
                  rumble_text(player));
    }
}

GAME_ROUTINE(0x800FFDE8, void, draw_controls_menu_3d, stack)(s8 player)
{
    if (!has_menu(player)) return;
    const bool alone = view_count == 1;
    select_font_locked(alone ? title_font : plain_font);
    set_text_color(normal_colour);
    set_text_alignment(AlignH::Centre, AlignV::Middle);
    const auto [x, y] = label_place(items[player][Title].transform.position, player);
    draw_text_fitted(x, y, alone ? long_name_width : short_name_width, PlayerName(player));
    if (is_open[player]) {
        draw_plates(player);
    } else {
        select_font_locked(alone ? large_font : plain_font);
        draw_invitation(player, panel_of(player).width);
    }
    end_labels();
    set_text_depth(0);
}

static void draw_panel_title(s32 player)
{
    const Formatted name, title;
    if (controllers[player].connected) {
        fit_text_to_width(name, PlayerName(player), short_name_width);
        title.write(text_bank_strings[named_title_text], Text(name));
    } else {
        title.write(numbered_title_format, player + 1, text_bank_strings[missing_controller_text]);
    }
    set_text_color(player_text_colours[player]);
    draw_centred(panel_of(player).middle, panel_of(player).top + 10, title);
}

static void draw_panel(s32 player)
{
    const Panel& at = panel_of(player);
    select_font_locked(plain_font);
    draw_panel_title(player);
    if (!is_open[player]) return draw_invitation(player, at.width / 2);
    // A panel can have more lines than there are rows left, so the row is checked as well as the
    // line.
    for (s32 line = 0; line < visible_rows && row_on_line(player, line) < row_count; ++line) {
        const s32 row = row_on_line(player, line), y = at.top + title_height + row_height * line;
        const Text label = grouped_text(row_texts, row);
        set_row_colour(player, row, row == cursors[player]);
        // The other labels all end at one edge, 10 right of the middle, which leaves the space
        // beyond it for the pictures and the rumble level.
        if (row == Defaults) draw_centred(at.middle, y, label);
        else draw_text(right_align_text_x(label, at.middle + 10), y, label);
        if (row == Rumble) draw_text(at.middle + 30, y, rumble_text(player));
    }
}

GAME_ROUTINE(0x80100564, HudResult, draw_controls_menu)(HudElement&)
{
    set_text_depth(0);
    for (s32 player = 0; player < view_count; ++player) {
        // Plates go before the panel. has_menu is not asked here for them, as
        // draw_controls_menu_3d asks it itself.
        if (has_items[player]) draw_controls_menu_3d(player);
        else if (has_menu(player)) draw_panel(player);
    }
    set_text_depth(-1);
    return HudResult::Keep;
}

static void place_picture(HudElement& element, s32 player, s32 line, const MenuRow& plate)
{
    element.alpha = most_picture_alpha;
    if (has_items[player]) {
        const auto [x, y] = column->list.place_beside(plate.transform.position, player, 75);
        element.x = x, element.y = y - element.height / 2;
        element.depth = picture_depth;
        // The picture fades with its plate, but a plate at 255 still gives 254, the same as in a
        // panel.
        element.alpha = std::min<s32>(plate.alpha, most_picture_alpha);
    } else {
        element.x = panel_of(player).middle + 20, element.y = panel_of(player).top + title_height + row_height * line;
    }
    // A mark stands on the same line as the picture of the control, so it is moved to the right of
    // it.
    if (element.detail & picture_is_mark) element.x += view_count == 1 ? 20 : 10;
    register_2d_element(element);
}

static s32 picture_of(s32 player, s32 action)
{
    const s32 control = chosen_bindings[player_inputs[player].port][action];
    // A control's number is also that of its picture, except that the stick has a picture of its
    // own, 26, when it works an action before Steer.
    return action < Steer && PedalSource(control) == PedalSource::StickYToo ? pedal_stick_picture : control;
}

// The upper half of the detail tells which picture is shown, counted from 1.
static void show_picture(HudElement& element, s32 picture)
{
    // Counting from 1 leaves 0 in the upper half for an element that has shown nothing yet;
    // picture 26 is kept as 27. The frame is set only when the picture changes.
    if (element.detail >> picture_shift == picture + 1) return;
    element.detail = u16(element.detail) | (picture + 1) << picture_shift;
    set_sprite_frame(address_of(element), picture_cells[picture], element.height, element.height);
}

GAME_ROUTINE(0x800FF724, HudResult, update_controls_menu_icon)(HudElement& element)
{
    const s32 player = u16(element.detail) >> picture_player_shift, line = (element.detail & picture_line) - 1;
    const s32 row = row_on_line(player, line);
    const bool is_mark = element.detail & picture_is_mark;
    const bool is_in_list = player_inputs[player].port != no_port && is_open[player] && line < visible_rows && row < Rumble;
    // is_in_list has to come first: it makes sure of the port and keeps the row below Rumble
    // before clashes and items are indexed with it.
    const bool is_seen = is_in_list && (!is_mark || clashes[player][row]) && (!has_items[player] || items[player][row].alpha);
    if (set_hidden(element, !is_seen)) return HudResult::Keep;

    // The bit for new outlasts the calls in which the picture is hidden, so the image is exchanged
    // once, when the picture is first seen. This comes before show_picture, which picks a cell of
    // the image.
    if (element.detail & picture_is_new && view_count > 1) create_sprite_element(element, split_screen_pictures, false);
    element.detail &= ~picture_is_new;
    place_picture(element, player, line, items[player][row]);
    show_picture(element, is_mark ? clash_picture : picture_of(player, row));
    return HudResult::Keep;
}

}
