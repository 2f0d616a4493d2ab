/*
 * Shows the messages about controller paks and takes their answers. Each port has two places, and
 * draw_text_panel serves the upper one while it is open, otherwise the lower. It copies the menu
 * input into the message, and serve picks by kind how that input is read and what is drawn. Once
 * the message is answered, its place is freed, the answers are handed out and the controllers get
 * back the flags saved when it was opened.
 */
#include "game/menus/message_panels.h"

#include "game/core/clock.h"
#include "game/core/game_state.h"
#include "game/library/format.h"
#include "game/menus/menu_sounds.h"
#include "game/text/composed.h"
#include "game/text/font.h"
#include "game/text/text_bank.h"
#include "game/text/text_style.h"

namespace game {

constexpr s32 title_height = 20, title_room = 64;

extern Routine<void(u32, s32 port, s32 slot)> panel_ack_input;
extern Routine<void(s32 port, s32 slot)> panel_choice_input;
extern Routine<void(s32 port, s32 slot, Text text)> draw_panel_message;
extern Routine<void(u8 answer, s32 port, s32 slot, Text question)> draw_panel_yes_no;
extern Routine<void(u8 first, u8 second, s32 port, s32 slot, Text question, Text one, Text two, Text three)>
    draw_panel_three_way;
extern Routine<void(s32 port, s32 slot)> draw_panel_pak_question;

static s32 middle_of(const PanelMessage& message) { return message.left + message.width / 2; }
static Text bank_text(s32 number) { return text_bank_strings[number]; }
static Joined both(s32 first, Text join, s32 second) { return Joined{bank_text(first), join, bank_text(second)}; }

// In what remains of the box when these margins are left above and below.
static void draw_in_box(const PanelMessage& message, s32 above, s32 below, Text text)
{
    // With a box of height 180 at top 10 and margins of 20 on both sides, 140 remain and the text
    // is centred at 10 + 20 + 70 = 100.
    const s32 height = message.height - above - below;
    set_text_alignment(AlignH::Centre, AlignV::Middle);
    draw_text_wrapped(middle_of(message), message.top + above + height / 2, message.width, height, -1, 0, text);
    set_text_alignment(AlignH::Left, AlignV::Top);
}

// The flag doubles as the rise: the chosen one stands one pixel higher. The font stays selected,
// so a caller must measure its text after this call.
s32 select_choice_style(bool chosen)
{
    select_font_locked(chosen ? large_font : plain_font);
    set_text_color(choice_colour(chosen));
    return chosen;
}

// The box has three lines for choices at its foot.
static void draw_choice(const PanelMessage& message, s32 line, bool chosen, Text text)
{
    select_font_locked(plain_font);
    const s32 y = message.top + message.height - (3 - line) * get_line_height();
    const s32 rise = select_choice_style(chosen);
    draw_text(center_text_x(text, middle_of(message)), y - rise, text);
}

GAME_ROUTINE(0x800DC88C, void, draw_panel_message, s5, s6, s7)(s32 port, s32 slot, Text text)
{
    draw_in_box(panel_messages[port][slot], 0, 0, text);
}

GAME_ROUTINE(0x800DCDF4, void, draw_panel_yes_no, s5, s6, s7, fp)(u8 answer, s32 port, s32 slot, Text question)
{
    const PanelMessage& message = panel_messages[port][slot];
    draw_in_box(message, title_height, title_height, question);
    draw_choice(message, 0, answer, grouped_text(message_texts::try_again_group, 0));
    draw_choice(message, 1, !answer, bank_text(message_texts::go_on));
}

// The third choice has no flag of its own and counts as chosen when the first two are both clear.
GAME_ROUTINE(0x800DC99C, void, draw_panel_three_way, s5, fp, s6, s7, stack + 8, stack + 12, stack + 16, stack + 20)
(u8 first, u8 second, s32 port, s32 slot, Text question, Text one, Text two, Text three)
{
    const PanelMessage& message = panel_messages[port][slot];
    draw_in_box(message, title_height, title_height, question);
    draw_choice(message, 0, first, one);
    draw_choice(message, 1, second, two);
    draw_choice(message, 2, !first && !second, three);
}

static bool is_in_race() { return !(state_flags & front_end_states); }

// In a race the player gets a yes or no question. In the front end there is only the text, which
// then keeps the room at the foot of the box. serve reads the input to match.
GAME_ROUTINE(0x800DD0C0, void, draw_panel_pak_question, stack, stack + 4)(s32 port, s32 slot)
{
    using namespace message_texts;
    const PanelMessage& message = panel_messages[port][slot];
    const Joined text = both(no_pak, joins[0], is_in_race() ? put_pak_back : press_button);
    if (is_in_race()) draw_panel_yes_no(message.answer, port, slot, text);
    else draw_in_box(message, title_height, 0, text);
}

GAME_ROUTINE(0x800DCCE0, void, panel_ack_input)(u32, s32 port, s32 slot)
{
    PanelMessage& message = panel_messages[port][slot];
    if (!(message.pressed & (button_start | button_a | button_b))) return;
    play_menu_adjust_sound(message.pressed);
    message.answered = 1;
}

static void take_confirmation(PanelMessage& message)
{
    if (!(message.pressed & button_a)) return;
    play_menu_sound(confirm_sound);
    message.answered = 1;
}

// With two choices, up and down do the same: both flip the answer. Only the A button ends the
// message.
GAME_ROUTINE(0x800DCD58, void, panel_choice_input)(s32 port, s32 slot)
{
    PanelMessage& message = panel_messages[port][slot];
    if (message.pressed & (button_up | button_down)) {
        play_menu_confirm_sound(message.pressed);
        message.answer = !message.answer;
    }
    take_confirmation(message);
}

static void choose_one_of_three(PanelMessage& message)
{
    if (message.pressed & (button_up | button_down)) {
        play_menu_move_sound(message.pressed);
        // The two flags become an index and back again. Up adds 2, which is one step back modulo
        // 3: from the first choice, (0 + 2) % 3 = 2, so both flags are cleared and the third is
        // chosen.
        const s32 before = message.answer ? 0 : message.second_answer ? 1 : 2;
        const s32 choice = (before + (message.pressed & button_down ? 1 : 2)) % 3;
        message.answer = choice == 0;
        message.second_answer = choice == 1;
    }
    take_confirmation(message);
}

// In the kinds that take input, it is read before the drawing, so a changed choice shows in the
// same frame.
static void serve(s32 port, s32 slot)
{
    using namespace message_texts;
    PanelMessage& message = panel_messages[port][slot];
    const auto ask = [&](Text question) {
        panel_choice_input(port, slot);
        draw_panel_yes_no(message.answer, port, slot, question);
    };
    const auto tell = [&](Text text) {
        panel_ack_input(0, port, slot);
        draw_panel_message(port, slot, text);
    };

    switch (message.kind) {
    case PakReport::NoController:
        panel_choice_input(port, slot);
        return draw_in_box(message, title_height, 0, both(no_controller, joins[0], press_button));
    case PakReport::NoPak:
        is_in_race() ? panel_choice_input(port, slot) : panel_ack_input(0, port, slot);
        return draw_panel_pak_question(port, slot);
    case PakReport::OtherPak: return ask(both(message.has_rumble_pak ? rumble_pak : other_pak, joins[1], put_first_pak_back));
    case PakReport::Unusable: return tell(both(unusable, joins[2], go_on_without));
    case PakReport::Unreadable:
    case PakReport::BadNote: return ask(bank_text(failed));
    case PakReport::PakFull:
        panel_choice_input(port, slot);
        return draw_panel_message(port, slot, both(pak_full, joins[3], make_room));
    case PakReport::NoteExists: return ask(bank_text(note_exists));
    case PakReport::BadData: return tell(both(bad_data, joins[4], go_on_without));
    case PakReport::Damaged:
        choose_one_of_three(message);
        return draw_panel_three_way(message.answer, message.second_answer, port, slot, bank_text(repair), bank_text(go_on),
                                    grouped_text(repair_group, 0), grouped_text(repair_group, 1));
    case PakReport::ChangePak:
    case PakReport::NothingToRepair:
    case PakReport::NotRepaired:
        // The signed difference stays right when the tick counter wraps: a count of 5 against a
        // deadline of 0xFFFFFFFB gives 10, which is past. At the deadline itself it is 0, and the
        // message stays.
        message.answered = s32(retrace_count - message.deadline) > 0;
        // The distance from ChangePak is added to text 119, so these three kinds must keep the
        // order of their texts.
        return draw_panel_message(port, slot, bank_text(change_pak + s32(message.kind) - s32(PakReport::ChangePak)));
    case PakReport::Passing: message.answered = 1; return;
    case PakReport::Failed: return tell(both(failed, joins[5], press_button));
    case PakReport::None: return;
    }
}

static void draw_title(const PanelMessage& message, s32 port)
{
    select_font_locked(plain_font);
    const Local<u8> title(title_room);
    // Ports count from 0, but the player reads them from 1.
    game_sprintf(title, message_title_format, port + 1);
    draw_text_in_color(center_text_x(title, middle_of(message)), message.top, normal_colour, title);
}

// Restores the flags of all ports, not just the one that answered, because opening a message
// changes them for all. The inputs are then updated under the restored flags.
static void give_controllers_back(const PanelMessage& message)
{
    for (s32 port = 0; port < port_count; ++port) {
        set_player_flag_a(port, message.used_menus[port]);
        set_player_flag_b(port, message.stick_acted_as_buttons[port]);
    }
    update_player_inputs();
}

// The comparison gives the index: 1 if the upper place holds a message, otherwise 0. answered is
// left alone, so a message still waiting counts as open without a kind, and draw_text_panel then
// ends it with both answers at 0.
GAME_ROUTINE(0x800DD45C, void, clear_panel_message)(s32 port)
{
    panel_messages[port][panel_messages[port][1].kind != PakReport::None].kind = PakReport::None;
}

GAME_ROUTINE(0x800DD4AC, void, draw_text_panel)
(s32 port, Ptr<u8> answer, Ptr<u8> second_answer, Ptr<u8> finished, Ptr<MessageCheck> check)
{
    // This comes before the place is chosen, so a message that the check clears is finished in the
    // same call.
    if (check && check(port)) clear_panel_message(port);
    const auto is_open = [=](s32 slot) {
        return panel_messages[port][slot].kind != PakReport::None || !panel_messages[port][slot].answered;
    };
    // True becomes index 1, the upper place. If that is closed, the lower one is tried, and if
    // both are, nothing is written to the caller's results.
    const s32 slot = is_open(1);
    if (!is_open(slot)) return;

    PanelMessage& message = panel_messages[port][slot];
    // Cleared from outside: it ends as if the last of three choices had been taken.
    if (message.kind == PakReport::None) {
        message.answered = 1;
        message.answer = message.second_answer = 0;
    } else {
        message.pressed = menu_input_pressed;
        message.held = menu_input_held;
        draw_title(message, port);
        serve(port, slot);
    }

    *finished = message.answered;
    // Until there is an answer, only finished is written; the other two results keep what they
    // held.
    if (!message.answered) return;
    // With no kind and answered still set, the place now counts as closed.
    message.kind = PakReport::None;
    *answer = message.answer;
    *second_answer = message.second_answer;
    give_controllers_back(message);
}

}
