/*
 * Runs the menus in which players choose their controls, one for each player. run_controls_screen
 * sets up once, then goes through the ports: an open menu is worked by run_menu, a closed one can
 * be opened during a race. Controls are changed directly in the bindings of the port and reach the
 * masks and the profile on leaving, which is refused while actions clash. The screen closes once
 * phase is set and nobody is in a menu, or when the front end is aborted.
 */
#include "game/menus/controls/screen.h"

#include "game/core/devices/rumble.h"
#include "game/core/race_rules.h"
#include "game/menus/controls/scene.h"
#include "game/menus/menu_sounds.h"
#include "game/menus/pause_box.h"
#include "game/menus/settings/settings_page.h"
#include "game/saves/paks/paks.h"
#include "game/text/font.h"

#include <algorithm>

namespace game::controls {

const Live<u8> is_set_up{0x80113ED4};
const Live<ElementGroup> elements{0x80113ED8};
const Live<s32> phase{0x80113EDC};
const Live<u8[4]> was_open{0x8014A10C}, any_clash{0x80149DD4};

constexpr s32 most_lines = 13;
constexpr s32 left_shoulder = 8, right_shoulder = 9, never_bound = 23;

extern Routine<void()> setup_menu_lines;
extern Routine<bool(s8 player)> menu_setting_allowed;
extern Routine<bool(s32 row)> menu_item_selectable;

static auto& bindings_of(s32 player) { return chosen_bindings[player_inputs[player].port]; }
static Profile& profile_in(s32 player) { return **profile_of(player_inputs[player]); }
static bool is_anybody_in() { return std::any_of(is_open.begin(), is_open.begin() + view_count, std::identity()); }

GAME_ROUTINE(0x800D9058, void, setup_menu_lines)()
{
    select_font_locked(plain_font);
    const s32 lines = (panels[view_count - 1][0].height - title_height) / row_height;
    // A panel shows as many whole rows as fit below its title, up to 13. The front end has no
    // panels and takes 13 outright.
    visible_rows = in_front_end() ? most_lines : std::min(lines, most_lines);
}

static void open_panels()
{
    for (s32 view = 0; view < view_count; ++view) {
        const Panel& at = panels[view_count - 1][view];
        open_panel(at.left, at.top, at.left + at.width, at.top + at.height);
    }
    std::fill(was_open.begin() + view_count, was_open.end(), 0);
}

static void set_up()
{
    if (!in_front_end()) open_panels();
    setup_menu_lines();
    if (in_front_end()) open_group(elements, front_end_elements);
    else if (view_count == 1) open_group(elements, one_view_elements);
    else open_group(elements, split_screen_elements);
    lay_out_column();
    phase = 0;
    is_set_up = 1;
}

// The stick steers, and may work the pedals too: it has an axis for either.
static bool is_stick(s32 control)
{
    return PedalSource(control) == PedalSource::StickY || PedalSource(control) == PedalSource::StickYToo;
}

static s32 button_of(s32 control)
{
    // A shoulder can be bound as a button or by its analog reading. Both are counted as the
    // button, so that control 8 and AnalogLeft clash.
    if (PedalSource(control) == PedalSource::AnalogLeft) return left_shoulder;
    return PedalSource(control) == PedalSource::AnalogRight ? right_shoulder : control;
}

static void find_clashes(s32 player)
{
    const auto& bound = bindings_of(player);
    any_clash[player] = 0;
    for (u32 action = 0; action < control_count; ++action) {
        const auto is_same = [&](u8 other) { return button_of(other) == button_of(bound[action]); };
        // The count takes in the action itself, so a clash needs 2, and each action on that button
        // is marked. Sticks are left out, as one may steer and work the pedals together.
        clashes[player][action] = !is_stick(bound[action]) && std::ranges::count_if(bound, is_same) > 1;
        any_clash[player] |= clashes[player][action];
    }
}

GAME_ROUTINE(0x800D8154, bool, menu_item_selectable)(s32 row) { return is_listed(row); }

GAME_ROUTINE(0x800D8078, bool, menu_setting_allowed)(s8 player)
{
    const s32 row = cursors[player], control = bindings_of(player)[row];
    // Steer takes nothing but a stick, the actions after it anything but a stick, and those before
    // it either. The control tested is the one now bound in the cursor's row.
    return control != never_bound && can_be_bound[control] == 1 && (row < Steer || is_stick(control) == (row == Steer));
}

static void move_cursor(s32 player, u32 pressed)
{
    // While controls clash, it goes only where that can be mended.
    const auto can_rest_on = [=](s32 row) {
        if (row == Rumble) return !any_clash[player] && player_has_rumble_pak(player);
        // Defaults can be reached during a clash as well, since it replaces all the bindings at
        // once.
        return menu_item_selectable(row) && (row == Defaults || !any_clash[player] || clashes[player][row]);
    };
    s32 row = cursors[player];
    // A row can become forbidden without a press, as when a clash appears elsewhere or the rumble
    // pak is pulled out, so the cursor first moves on to one that is allowed.
    if (!can_rest_on(row)) row = next_choice(row, 1, row_count, can_rest_on);
    for (const u32 button : {button_up, button_down}) {
        if (!(pressed & button)) continue;
        play_menu_move_sound(button);
        row = next_choice(row, vertical_step(button), row_count, can_rest_on);
    }
    cursors[player] = row;
}

// A line stays between the cursor and either end of the panel.
static void scroll(s32 player)
{
    const s32 line = line_of(cursors[player]), last_first_line = line_of(row_count) - visible_rows;
    const s32 lowered = std::max<s32>(first_rows[player], line - visible_rows + 2);
    first_rows[player] = std::max(std::min({lowered, line - 1, last_first_line + (last_first_line >= Unlisted)}), 0);
}

static void change_control(s32 player, s32 step)
{
    Small<u8>& control = bindings_of(player)[cursors[player]];
    // menu_setting_allowed reads the binding itself, so each candidate is written there before it
    // is tested. If none will do, next_choice returns the number it started from, and the
    // assignment puts it back. From 25 a step of 1 goes round to 0.
    control = next_choice(control, step, control_masks.size(), [&](s32 other) {
        control = other;
        return menu_setting_allowed(player);
    });
}

static void change_row(s32 player, u32 pressed)
{
    if (cursors[player] == Defaults) {
        if (!(pressed & button_a)) return;
        play_menu_sound(deletion_sound);
        init_default_setting_bytes(address_of(bindings_of(player)));
    } else if (pressed & (button_left | button_right)) {
        play_menu_confirm_sound(pressed);
        const s32 step = sideways_step(pressed);
        if (cursors[player] != Rumble) return change_control(player, step);
        Small<s8>& level = profile_in(player).rumble;
        // Adding rumble_levels keeps a step down from 0 out of the negative: it leads to the
        // highest level. This changes the profile at once, unlike the controls, and the flag below
        // has save_race_profile store it.
        level = (u8(level) + rumble_levels + step) % rumble_levels;
        bindings_changed[player_inputs[player].port] = 1;
    }
}

static void enter(s32 player)
{
    cursors[player] = first_rows[player] = any_clash[player] = 0;
    std::ranges::fill(clashes[player], 0);
    take_stored_bindings(player);
    if (in_front_end()) create_menu_models(player);
}

static void leave(s32 player)
{
    is_open[player] = 0;
    free_menu_models(player);
    // phase is shared by all players, and run_controls_screen clears it again while anyone else is
    // still in.
    phase = page_closes;
}

static void keep_and_leave(s32 player, u32 pressed)
{
    if (any_clash[player]) return void(play_menu_sound(refusal_sound));
    play_menu_adjust_sound(pressed);
    // change_control raises no flag, so the bindings are compared with the profile here. A flag
    // already raised for the rumble stays up even if they are equal.
    if (!std::ranges::equal(bindings_of(player), profile_in(player).controls)) bindings_changed[player_inputs[player].port] = 1;
    save_race_profile(false);
    leave(player);
}

static bool has_pak_gone(s32 player)
{
    // A profile without a note has no port to ask about, so it never counts as gone.
    const NoteReference note = profile_in(player).note;
    return note && !get_pak_port_result(port_of(note));
}

static void run_menu(s32 player)
{
    const u32 pressed = player_inputs[player].input.pressed;
    // was_open still holds the state after the last call, so this is true just once for each
    // opening.
    if (!was_open[player]) enter(player);
    update_menu_models(player);
    move_cursor(player, pressed);
    scroll(player);
    change_row(player, pressed);
    // This has to follow the change and precede the leaving, so that keep_and_leave judges the
    // bindings as they now are. move_cursor sees the result in the next call.
    find_clashes(player);
    // When the pak has gone the menu closes without storing anything.
    if (in_front_end() && has_pak_gone(player)) leave(player);
    else if (pressed & (button_start | button_b)) keep_and_leave(player, pressed);
    was_open[player] = is_open[player];
}

}

namespace game {

using namespace controls;

GAME_ROUTINE(0x800D91A0, void, run_controls_screen)()
{
    if (!is_set_up) {
        // The front end waits for a player to come in; in a race the panels are set up at once,
        // with their invitations.
        if (in_front_end() && !is_anybody_in()) return;
        set_up();
    }
    for (s32 player = 0; player < port_count; ++player) {
        const PlayerInputRecord& record = player_inputs[player];
        if (record.port == no_port) continue;
        // A menu opened here first runs in the next call, so its rows do not get the press of this
        // one.
        if (is_open[player]) run_menu(player);
        else if (state_flags & race_stages && record.input.pressed & button_a) is_open[player] = 1;
    }
    if (is_anybody_in()) phase = 0;
    if (!front_end_aborted && !phase) return;
    close_controls_screen();
    if (in_front_end()) return;
    close_text_panels(0);
    set_menu_box_kind(MenuBox::Pause);
}

GAME_ROUTINE(0x800D7DC4, void, close_controls_screen)()
{
    for (s32 player = 0; player < port_count; ++player) {
        is_open[player] = was_open[player] = 0;
        free_menu_models(player);
    }
    close_group(elements);
    // The next call of run_controls_screen sets everything up again, for the number of views at
    // that time.
    is_set_up = 0;
}

}
