// How the player moves through the records.

#include "game/frontend/lines.h"
#include "game/frontend/records/labels.h"
#include "game/menus/backdrop.h"
#include "game/menus/menu_sounds.h"
#include "game/saves/paks/notes.h"
#include "game/saves/profiles/profile_files.h"
#include "game/saves/records.h"
#include "game/text/text_bank.h"

#include <algorithm>

namespace game::frontend::records {

constexpr Global<u8> is_shown{0x803B6528};
constexpr Global<ElementGroup> group{0x803B652C};
// Where the cursor may stop. It differs from source_shown in the pak's message, which can be seen
// but not chosen.
constexpr Global<u8[source_rows]> source_selectable{0x803BA7E0};
constexpr Global<u8[2 * page_rows]> page_row_flags{0x803BA7FC};  // offered, then shown: all of them always are

constexpr u32 sideways = button_left | button_right;

extern Routine<void()> records_build, records_tear_down, records_choose_source;
extern Routine<void()> records_count_pak_profiles, records_update_rows, records_select_group;
extern Routine<void(Step next)> records_set_step;

GAME_ROUTINE(0x803930B8, void, records_count_pak_profiles)()
{
    // A positive status is used as the number of files on the port's pak; 0 and below select a
    // message.
    for (s32 i = 0; i < port_count; ++i) pak_status[i] = profiles::status_of(i);
}

// With two files the first two file rows are shown. With a status of 0 or below no file row passes
// the test, and the message takes their place.
GAME_ROUTINE(0x80393004, void, records_update_rows)()
{
    const s32 files = pak_status[port];
    for (s32 row = 0; row < source_rows; ++row)
        source_shown[row] = source_selectable[row] = row <= Port || (is_file_row(row) && row - FirstFile < files);
    source_shown[PakMessage] = files < 1;
}

static void turn_page(s32 direction)
{
    pages[kind] =
        Page(next_choice(pages[kind], direction, page_count, [](s32 page) { return offered_pages[kind][page] != 0; }));
}

GAME_ROUTINE(0x80392F28, void, records_select_group)()
{
    // Finds the last kind that begins at or before the subject, which needs first_of_kind in
    // ascending order. With kinds beginning at 0, 10 and 20, subject 12 gives 2 - 1 = 1.
    kind = s32(std::ranges::upper_bound(first_of_kind, s32(subject)) - first_of_kind) - 1;
    if (first_of_kind[kind] == FirstSeries) series_kind = subject - FirstSeries;
    std::ranges::fill(page_row_flags, 1);
    // Each kind remembers its page. If that page isn't offered, the next one that is takes its
    // place.
    if (!offered_pages[kind][pages[kind]]) turn_page(1);
}

GAME_ROUTINE(0x803931C0, void, records_set_step)(Step next)
{
    step = next;
    state->snaps = 1;
    if (next == Step::Source) {
        records_count_pak_profiles();
        records_update_rows();
        asking = answer_is_yes = erased = erasing = 0;
    } else if (next == Step::Pages) {
        // Everybody has no subjects from Totals on, so one left over from a profile is replaced.
        // This must come before the kind is derived from the subject.
        if (!source && subject >= Totals) subject = FirstCircuit;
        records_select_group();
    }
}

GAME_ROUTINE(0x80393B3C, void, records_build)()
{
    // The source is reset before the step is set. is_shown comes last and keeps run from building
    // again until the screen is torn down.
    source_cursor = Everybody;
    source = nullptr;
    records_set_step(Step::Source);
    create_view_overlays();
    scene.build(hints->places());
    box = open_hidden_panel();
    open_group(group, panel);
    is_shown = 1;
}

GAME_ROUTINE(0x803932E4, void, records_tear_down)()
{
    scene.remove();
    close_panel(box);
    close_group(group);
    close_message_boxes();
    is_shown = 0;
}

// The source's pak may then be exchanged.
static void close_pages()
{
    const ProfileReference profile = source;
    // Undoes what open_pages did for a profile. In the source step nothing is held, so just the
    // step is set again.
    if (step == Step::Pages && profile) {
        set_note_in_use((*profile)->note, 0);
        pak_file_release(profile);
    }
    records_set_step(Step::Source);
}

static void leave()
{
    // Must come first, while the source still tells which profile to release.
    close_pages();
    records_tear_down();
    request_game_state(state_main_menu);
}

static void move_source_cursor(s32 direction)
{
    // The erase plate belongs to the row being left, so moving away disarms it.
    erasing = 0;
    profiles::FileWindow window{port, pak_status[port], source_cursor, source};
    window.move(direction, source_rows, [](s32 row) { return source_selectable[row] != 0; });
    source_cursor = window.row;
}

// A question takes the sideways buttons for its answer and ignores up and down. On the port's row
// and on a file, holding sideways also keeps the cursor from moving up or down.
static void read_source_directions()
{
    const u32 repeated = menu_input_repeat;
    const s32 aside = sideways_step(repeated);
    if (asking) {
        if (aside) play_menu_confirm_sound(repeated), answer_is_yes = !answer_is_yes;
    } else if (menu_input_held & sideways && source_cursor == Port) {
        if (!aside) return;
        play_menu_confirm_sound(repeated);
        // Adding port_count first keeps the number from going negative: with four ports, left from
        // port 0 gives (0 + 4 - 1) % 4 = 3.
        port = (port + port_count + aside) % port_count;
        records_update_rows();
        state->snaps = 1;
    } else if (menu_input_held & sideways && is_file_row(source_cursor)) {
        // Asks for a new press, so holding the button doesn't flip the plate again and again.
        if (menu_input_pressed & sideways) play_menu_confirm_sound(repeated), erasing = !erasing;
    } else if (const s32 direction = vertical_step(repeated)) {
        play_menu_move_sound(repeated);
        move_source_cursor(direction);
    }
}

// False when a profile can't be read. The best times have long been there: each race and each profile brought its own.
static bool sum_up_everybody()
{
    // The sums start from nothing each time, or opening the pages twice would count everything
    // double.
    reset_menu_state_tables();
    for (auto& guest : guest_profiles) accumulate_profile_stats(address_of(guest));
    for (ProfileReference profile = profiles::first_profile(); profile; profile = (*profile)->next) {
        // Profiles loaded here are released again, while one that was already loaded stays so for
        // whoever holds it.
        const bool was_loaded = bool(block_of(profile));
        if (!was_loaded && !load_profile(profile)) return false;
        accumulate_profile_stats(profile);
        if (!was_loaded) pak_file_release(profile);
    }
    return true;
}

static void open_pages()
{
    const ProfileReference profile = source;
    // If reading fails, the step stays at the source and the note is not marked as in use.
    if (!(profile ? load_profile(profile) : sum_up_everybody())) return;
    if (profile) set_note_in_use((*profile)->note, 1);
    records_set_step(Step::Pages);
}

// Without a profile those of all guests, which are on no pak.
static bool erase_records()
{
    if (const ProfileReference profile = source) return clear_profile_records(profile);
    for (auto& guest : guest_profiles) clear_profile_records(address_of(guest));
    return true;
}

// The player can arm only a profile's row. A mod may arm the others.
static void go_on_erasing()
{
    // Each press goes one stage further: raise the question, carry out the answer, put away the
    // message. The message appears only after a yes whose erasing succeeded.
    const ProfileReference profile = source;
    if (erased) {
        erased = 0;
    } else if (asking) {
        asking = 0;
        erased = answer_is_yes && erase_records();
    } else {
        copy_player_name(erased_name, profile ? address_of((*profile)->name) : text_bank_strings[guests_text]);
        asking = 1;
        // The question starts at no, so pressing the button twice erases nothing.
        answer_is_yes = 0;
    }
}

GAME_ROUTINE(0x8039338C, void, records_choose_source)()
{
    if (!erased) read_source_directions();
    const u32 pressed = menu_input_pressed;
    if (pressed & button_a) {
        // The port's row is no source in itself, so there is nothing to open.
        if (source_cursor == Port && !erasing) return;
        play_menu_adjust_sound(pressed);
        if (erasing) go_on_erasing();
        else open_pages();
    } else if (pressed & (button_start | button_b)) {
        play_menu_adjust_sound(pressed);
        // Going back first puts away a question or message, and leaves the screen only when there
        // is neither.
        if (asking || erased) asking = erased = 0;
        else leave();
    }
}

static void turn_subject(s32 direction)
{
    // Without a profile the choice ends before Totals.
    const s32 count = source ? subject_count : Totals;
    subject = next_choice(subject, direction, count, [](s32 other) { return offered_subjects[other] != 0; });
}

static void read_page_buttons()
{
    const u32 repeated = menu_input_repeat;
    if (!(menu_input_held & sideways)) {
        if (vertical_step(repeated)) play_menu_move_sound(repeated), page_cursor = !page_cursor;
    } else if (const s32 direction = sideways_step(repeated)) {
        play_menu_confirm_sound(repeated);
        if (page_cursor == SubjectRow) turn_subject(direction);
        else turn_page(direction);
        // Needed after either turn: a new subject may be of another kind, with its own pages.
        records_select_group();
    }
    if (!(menu_input_pressed & (button_start | button_a | button_b))) return;
    play_menu_adjust_sound(menu_input_pressed);
    close_pages();
}

// Its pak may have been taken out, or exchanged for one with other profiles.
static void watch_source()
{
    // Both updates come first, because the check below reads the fresh rows.
    records_count_pak_profiles();
    records_update_rows();
    if (!is_file_row(source_cursor) || (source_selectable[source_cursor] && profiles::is_open(source))) return;
    // The pages are closed while source is still set, since that names the profile to release. The
    // cursor then goes to the port's row, which can be chosen whatever the pak holds.
    close_pages();
    source = nullptr;
    source_cursor = Port;
}

static void run()
{
    if (!is_shown) records_build();
    // Runs before the input is read, so that a button press doesn't act on a profile whose pak is
    // gone.
    watch_source();
    if (front_end_aborted) leave();
    else if (step == Step::Source) records_choose_source();
    else read_page_buttons();
    records_draw();
}

}

namespace game::frontend {

GAME_ROUTINE(0x80394058, void, run_records_screen)() { records::run(); }

}
