/*
 * Runs the pak manager, one call of run_manager at a time. The first call enters: it sets the port
 * step and opens the panel group; later calls pass control to the handler of the current step. All
 * changes of step go through pak_manager_set_step, which loads what the next step reads. An open
 * message takes the whole call, so no step handler sees the buttons pressed under it. leave clears
 * is_shown, which makes the next call enter again.
 */
#include "game/frontend/paks/manager.h"

#include "game/core/devices/rumble.h"
#include "game/menus/backdrop.h"
#include "game/menus/menu_sounds.h"
#include "game/menus/message_panels.h"
#include "game/menus/pak_messages.h"
#include "game/saves/paks/paks.h"

namespace game::frontend::paks {

constexpr Global<u8> is_shown{0x803B46A8};
constexpr Global<ElementGroup> group{0x803B46AC};
constexpr Global<PakReport> open_message{0x803B46B4};
constexpr Global<s32> rows_per_page{0x803B9BB4};
constexpr Global<s16> cursor_row{0x803B9E3C};

constexpr u32 delete_chord = 0x80 | 0x100;  // Z and L
constexpr u32 buttons_back = button_start | button_b;

extern Routine<void(Step next)> pak_manager_set_step;
extern Routine<void()> pak_manager_choose_port, pak_manager_note_list;
extern Routine<MessageCheck> pak_panel_poll;

// -1 for up, 1 for down, with its sound; else 0.
static s32 take_move(u32 buttons)
{
    const s32 step = vertical_step(buttons);
    if (step) play_menu_move_sound(buttons);
    return step;
}

// Whether one of these buttons was pressed, with its sound.
static bool take_press(u32 buttons)
{
    if (menu_input_pressed & buttons) play_menu_adjust_sound(menu_input_pressed & buttons);
    return menu_input_pressed & buttons;
}

// The notes are searched by their slot number, so the link is found anew for each slot. The result
// is null when no note has that slot.
GAME_ROUTINE(0x80398BF0, NoteReference, pak_manager_find_note_link)(s32 slot)
{
    return notes_of(chosen_port).find([=](const SaveFileHandle& note) { return note.slot == slot; });
}

GAME_ROUTINE(0x80398B40, void, pak_manager_set_step, s0)(Step next)
{
    // Read again on each entry, also after the question, since a deletion changes the free pages
    // and empties the slot. chosen_slot is kept, so the cursor stays where it was.
    if (next == Step::Notes) {
        rows_shown = rows_per_page = 8;
        slot_count = notes_on_pak;
        free_pages = get_pak_free_pages(chosen_port);
        chosen_note = pak_manager_find_note_link(chosen_slot);
    }
    // Each question starts on no, so a single press of A deletes nothing.
    if (next == Step::Question) delete_yes = 0;
    step = next;
}

static void show_message(PakReport kind)
{
    open_panel_message(chosen_port, kind, 10, 50, 300, 140);
    open_message = kind;
}

// The tests go from the missing controller to the kind of pak. The first two open a message over
// the port list and leave the step alone; the others change the step. A new pak starts at its
// first slot.
static void open_port(s32 port)
{
    if (!controllers[port].connected) return show_message(PakReport::NoController);
    if (!get_pak_port_result(port)) return show_message(PakReport::NoPak);
    if (get_pak_port_mode(port)) return pak_manager_set_step(Step::UnusablePak);
    if (pak_port_rumble_flag(port)) return pak_manager_set_step(Step::RumblePak);
    chosen_slot = cursor_row = first_row_slot = 0;
    pak_manager_set_step(Step::Notes);
}

static void leave()
{
    request_game_state(title_was_seen ? state_pak_check : state_boot_screen);
    is_shown = 0;
    close_group(group);
    close_message_boxes();
}

GAME_ROUTINE(0x80398E70, void, pak_manager_choose_port)()
{
    // port_count is added because the remainder of a negative number is negative: up from port 0
    // gives port_count - 1.
    chosen_port = (chosen_port + take_move(menu_input_pressed) + port_count) % port_count;
    if (take_press(button_a)) open_port(chosen_port);
    else if (take_press(buttons_back)) leave();
}

// At the window's edge the slots scroll instead of the cursor.
GAME_ROUTINE(0x80398C3C, void, pak_manager_note_list)()
{
    if (const s32 move = take_move(menu_input_repeat)) {
        // With 16 slots and 8 rows, down from slot 7 in row 7 gives slot 8, the row stays clamped
        // at 7 and the window starts at slot 1. Up from slot 0 in row 0 gives slot 15 at the top,
        // and the rows below it go on with slot 0.
        chosen_slot = (chosen_slot + move + slot_count) % slot_count;
        cursor_row = std::clamp(cursor_row + move, 0, rows_shown - 1);
        first_row_slot = (chosen_slot - cursor_row + slot_count) % slot_count;
        chosen_note = pak_manager_find_note_link(chosen_slot);
    }
    // One of the two buttons must be newly pressed while both are down, so holding the pair does
    // not ask again.
    if (menu_input_pressed & delete_chord && ((menu_input_held | menu_input_pressed) & delete_chord) == delete_chord) {
        play_menu_sound(deletion_sound);
        if (chosen_note) pak_manager_set_step(Step::Question);
    } else if (menu_input_pressed & buttons_back) {
        play_menu_adjust_sound(button_b);
        pak_manager_set_step(Step::Ports);
    }
}

static void answer_question()
{
    if (menu_input_pressed & (button_left | button_right)) {
        play_menu_confirm_sound(menu_input_pressed);
        delete_yes = !delete_yes;
    }
    // A deletes only on yes. A on no, B and Start all go back to the list, which is then loaded
    // afresh.
    if (take_press(button_a)) {
        if (delete_yes) delete_pak_note(chosen_note);
    } else if (!take_press(buttons_back)) {
        return;
    }
    pak_manager_set_step(Step::Notes);
}

// Handed to the message panel as its check. The mode of the port counts only while the message
// about a missing pak is open.
GAME_ROUTINE(0x8039A24C, bool, pak_panel_poll)(s32 port)
{
    return get_pak_port_state(port) || (open_message == PakReport::NoPak && get_pak_port_mode(port));
}

static void enter()
{
    pak_manager_set_step(Step::Ports);
    create_view_overlays();
    open_group(group, panel);
    set_player_flag_a(all_ports, 1);
    is_shown = 1;
}

static void run_manager()
{
    if (!is_shown) enter();
    step_is_shown = open_message == PakReport::None;
    if (!step_is_shown) {
        const Local<u8> answers(2), finished;
        draw_text_panel(chosen_port, answers, answers + 1, finished, pak_panel_poll);
        if (*finished) open_message = PakReport::None;
        return;
    }
    // Done before the step runs, so that a port with a state set brings back the port list and
    // chosen_note is not used in this call.
    for (s32 port = 0; port < port_count; ++port)
        if (get_pak_port_state(port)) pak_manager_set_step(Step::Ports);

    switch (step) {
    case Step::Ports: return pak_manager_choose_port();
    case Step::Notes: return pak_manager_note_list();
    case Step::Question: return answer_question();
    case Step::RumblePak:
    case Step::UnusablePak:
        if (take_press(button_a | buttons_back)) pak_manager_set_step(Step::Ports);
    }
}

}

namespace game::frontend {

GAME_ROUTINE(0x803990D0, void, run_pak_manager_screen)() { paks::run_manager(); }

}
