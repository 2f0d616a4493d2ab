/*
 * Draws the pak manager: its title, and under it whatever the current step needs.
 * draw_pak_manager_panel sets up the text state, and draw_step hands over to the port list, the
 * note list, the deletion question or a message. The drawing only reads the state that the
 * manager's step handlers keep, such as chosen_port, chosen_slot and chosen_note. Helpers turn a
 * port into a PortLine and a note link into a name, so that an empty slot gets words too.
 */
#include "game/frontend/paks/labels.h"

#include "game/core/devices/rumble.h"
#include "game/frontend/paks/manager.h"
#include "game/frontend/profiles/labels.h"
#include "game/menus/column.h"
#include "game/menus/message_panels.h"
#include "game/saves/ghost_files.h"
#include "game/saves/paks/paks.h"
#include "game/saves/profiles/profile_files.h"
#include "game/text/composed.h"
#include "game/text/font.h"
#include "game/text/text_bank.h"
#include "game/text/text_style.h"

namespace game::frontend::paks {

constexpr s32 note_font = 14, title_colour = 12;
constexpr s32 slot_x = 23, name_x = 35, size_x = 255, message_y = 130;

extern Routine<void()> draw_pak_port_list, draw_pak_note_list, draw_note_delete_question;

static Text bank_text(s32 number) { return text_bank_strings[number]; }

// The caller picks the dot, since the list and the question use different ones. It is left out
// when the extension is empty, so that no name ends in a dot.
static Joined full_name(NoteReference note, Text dot)
{
    if (!note) return Joined{bank_text(empty_slot_text)};
    const Text extension = address_of((*note)->extension);
    return Joined{address_of((*note)->name), *extension ? dot : nullptr, extension};
}

template <class Record> static bool has_one_on(const List& list, s32 port)
{
    // A record without a note belongs to no port; it is tested first so that port_of gets no null
    // note.
    return bool(Nodes<Record>(list).find([=](const Record& record) { return record.note && port_of(record.note) == port; }));
}

// The first case that holds wins, so the order matters: a pak from which a profile or ghost is
// open is named as such even if it also has room or is full.
static const PortLine& line_of(s32 port)
{
    if (!controllers[port].connected) return no_controller;
    if (!get_pak_port_result(port)) return no_pak;
    if (get_pak_port_mode(port)) return unusable_pak;
    if (pak_port_rumble_flag(port)) return rumble_pak;
    if (has_one_on<Profile>(open_profiles, port) || has_one_on<GhostRecord>(open_ghosts, port)) return pak_of_game;
    return has_room_for_profile(port) ? pak_with_room : full_pak;
}

GAME_ROUTINE(0x803A7620, void, draw_pak_port_list)()
{
    for (s32 port = 0; port < port_count; ++port) {
        // Ports stand 36 apart, so port 0 is at 64 and port 1 at 100. The shift of the chosen port
        // is taken off once here and so moves both of its lines together.
        const s32 y = 64 + 36 * port - select_choice_style(port == chosen_port);
        const PortLine& line = line_of(port);
        draw_centred(screen_middle, y, Formatted(port_format, bank_text(port_text), port + 1));
        draw_centred(screen_middle, y + 12, Formatted(line.format, bank_text(line.text)));
    }
}

static void draw_hint()
{
    const Text second = grouped_text(hint_texts, 1);
    // Where the group has no second text, its joining text is dropped as well.
    draw_centred(screen_middle, 45, Joined{grouped_text(hint_texts, 0), second ? hint_join : nullptr, second});
    draw_centred(screen_middle, 65, Joined{bank_text(hint_end_text)});
    select_font_locked(note_font);
    draw_centred(screen_middle, 55, full_name(chosen_note, list_dot));
}

static void draw_slot(s32 slot, s32 y)
{
    const NoteReference note = pak_manager_find_note_link(slot);
    set_text_color(choice_colour(slot == chosen_slot));
    draw_centred(slot_x, y, Formatted(slot_format, slot + 1));
    draw_text(name_x, y, full_name(note, list_dot));
    // An empty slot has no note to read from and shows 0 pages.
    draw_centred(size_x, y, Formatted(size_format, note ? (*note)->pages : 0));
}

GAME_ROUTINE(0x803A7180, void, draw_pak_note_list)()
{
    select_choice_style(false);
    draw_text(name_x, 65, bank_text(name_head_text));
    draw_centred(size_x, 65, bank_text(size_head_text));
    const bool is_one = free_pages == 1;
    draw_centred(screen_middle, 182,
                 Joined{Formatted(free_format, s32(free_pages)), bank_text(is_one ? page_text : pages_text),
                        bank_text(is_one ? is_free_text : are_free_text)});
    draw_centred(screen_middle, 192,
                 Formatted(needs_format, bank_text(profile_text), bank_text(needs_text), s32(profile_pages_needed),
                           bank_text(pages_text), bank_text(needs_end_text)));
    if (chosen_note) draw_hint();

    select_font_locked(note_font);
    // The window may run over the end of the ring: with 16 slots and first_row_slot 14 the rows
    // show slots 14, 15, 0, 1 and so on, which draw_slot numbers from 1 as 15, 16, 1, 2.
    for (s32 row = 0; row < rows_shown; ++row) draw_slot((first_row_slot + row) % slot_count, 80 + 12 * row);
}

GAME_ROUTINE(0x803A6F2C, void, draw_note_delete_question)()
{
    if (!chosen_note) return;
    select_choice_style(false);
    // Measured before note_font is selected, so both lines of the question are spaced by the same
    // height.
    const s32 line = get_line_height();
    set_text_alignment(AlignH::Centre, AlignV::Middle);
    draw_text(screen_middle, message_y - 3 * line, bank_text(profiles::question_text));
    select_font_locked(note_font);
    draw_text(screen_middle, message_y - 2 * line,
              Joined{full_name(chosen_note, question_dot), bank_text(profiles::question_end_text)});
    set_text_alignment(AlignH::Left, AlignV::Top);

    const Text yes = grouped_text(answer_texts, 0), no = grouped_text(answer_texts, 1);
    // Worked out ahead of the drawing call, because select_choice_style must have set the style
    // before the text is aligned and drawn.
    const s32 no_y = message_y - select_choice_style(!delete_yes);
    // No ends at 145 and yes starts at 175, which keeps 30 between them however long the words
    // are.
    draw_text(right_align_text_x(no, 145), no_y, no);
    draw_text(175, message_y - select_choice_style(delete_yes), yes);
}

static void draw_message(s32 text, Text join)
{
    select_choice_style(false);
    set_text_alignment(AlignH::Centre, AlignV::Middle);
    draw_text_wrapped(screen_middle, message_y, 300, 160, -1, 0,
                      Joined{bank_text(text), join, bank_text(message_texts::press_button)});
}

static void draw_step()
{
    switch (step) {
    case Step::Ports: return draw_pak_port_list();
    case Step::Notes: return draw_pak_note_list();
    case Step::Question: return draw_note_delete_question();
    case Step::RumblePak: return draw_message(message_texts::rumble_pak, rumble_pak_join);
    case Step::UnusablePak: return draw_message(unusable_text, unusable_pak_join);
    }
}

GAME_ROUTINE(0x803A7918, HudResult, draw_pak_manager_panel)(HudElement&)
{
    begin_texts(AlignH::Left);
    select_font_locked(title_font);
    set_text_color(title_colour);
    draw_centred(screen_middle, 10, bank_text(title_text));
    // While a message is open the manager clears step_is_shown, and only the title is drawn
    // beneath it.
    if (step_is_shown) draw_step();
    end_texts();
    return HudResult::Keep;
}

}
