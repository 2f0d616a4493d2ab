#include "game/results/ghost_page.h"

#include "game/core/data/resources.h"
#include "game/core/profiles.h"
#include "game/hooks.h"
#include "game/library/memory.h"
#include "game/menus/words.h"
#include "game/race/recordings.h"
#include "game/results/results.h"
#include "game/saves/paks/paks.h"
#include "game/text/font.h"
#include "game/text/names.h"
#include "game/text/text_bank.h"
#include "game/text/text_style.h"
#include "game/text/times.h"

namespace game {

namespace {

enum Row : s32 { Port, Status, Save, GoOn, row_count };

// What a port says to the new ghost.
enum class Room : s32 { Unreadable = -5, NoController, RumblePak, Refused, NoPak, Free, OwnGhost, OthersGhost };

}

constexpr Global<Ptr<TextPanel>> ghost_title_panel{0x80149798}, ghost_panel{0x8014979C}, ghost_choices_panel{0x801497A0};
constexpr Global<s32> save_row{0x80144DA0};
constexpr Global<s8> save_port{0x801460C0};
constexpr Global<Room[port_count]> ghost_rooms{0x801461C0};
constexpr Global<GhostReference[port_count]> old_ghosts{0x80146198};  // in the notes that the new one would need
constexpr Global<u8> asks_to_replace{0x801460FC}, wants_to_replace{0x80146131};
constexpr Global<u8> tells_of_saving{0x80146148}, tells_of_owner{0x801460F0};

constexpr s32 profile_note_name_length = 14, note_name_length = 16;

constexpr s32 barred_colour = 4, foreign_colour = 5;
constexpr s32 title_text = 219, heading_text = 220, replace_text = 221, saved_text = 222, owner_text = 223;
constexpr s32 trouble_texts[] = {160, 165, 169, 166, 168};  // from Room::Unreadable on
constexpr s32 row_texts = 46;                               // a group
constexpr s32 rows_left = 95, rows_right = 225, panel_margin = 4;
constexpr s32 ghost_top = 55, ghost_lines = 3, rows_top = 110, lines_of_rows = 5;

extern Routine<void(s32 port)> check_ghost_save;

static ProfileReference driver() { return player_inputs[0].save_profile; }
static NoteReference driver_note() { return driver() ? (*driver())->note : nullptr; }

// A ghost's record goes with its pak.
static Ptr<GhostRecord> shown_ghost() { return new_ghost ? *GhostReference(new_ghost) : nullptr; }
static bool is_unsaved() { return shown_ghost() && !shown_ghost()->note; }

void keep_ghost_in_memory()
{
    if (is_unsaved()) save_game_data(save_port, driver(), new_ghost, true);
    new_ghost = nullptr;
}

bool pack_recording()
{
    if (race_mode != RaceMode::Ghost || !recording_to_save) return false;
    unload_resource_group(file::track_collision + selected_track);
    const Ptr<InputStream> recording = recording_to_save;
    recording_to_save = nullptr;
    new_ghost = compress_save_block(*recording, Local<u8>());

    ghosts_may_be_saved = dravik::ghost_save_eligible_hook(ghosts_may_be_saved, bool(driver_note()));
    if (new_ghost && ghosts_may_be_saved && driver_note()) return true;
    keep_ghost_in_memory();
    return false;
}

static bool has_drivers_name(const GhostRecord& ghost)
{
    const Text name = address_of((*ghost.note)->name);
    return dravik::ghost_save_hook(game_strncmp(name, address_of((*driver_note())->name), profile_note_name_length) == 0,
                                   game_strncmp(name, GhostNoteName(driver_note(), ghost), note_name_length) == 0);
}

static Room room_on(s32 port)
{
    if (!controllers[port].connected) return Room::NoController;
    if (!pak_ports[port].ready || !driver_note()) return Room::NoPak;
    if (pak_ports[port].refused) return Room::Refused;
    if (pak_ports[port].has_rumble_pak) return Room::RumblePak;
    if (race_mode != RaceMode::Ghost) return Room::Free;

    for (const GhostReference other : Nodes<GhostRecord>(open_ghosts)) {
        const GhostRecord& ghost = **other;
        const bool is_of_course = ghost.track == selected_track && ghost.variant == track_variant;
        if (port_of(ghost.note) == port && is_of_course && has_drivers_name(ghost)) old_ghosts[port] = other;
    }
    if (!old_ghosts[port]) return Room::Free;
    GhostRecord& old = **old_ghosts[port];
    const bool is_own =
        game_strcmp(address_of(old.name), PlayerName(0)) == 0 && std::ranges::equal(old.identity, (*driver())->identity);
    return is_own ? Room::OwnGhost : Room::OthersGhost;
}

GAME_ROUTINE(0x800F0F44, void, check_ghost_save, fp)(s32 port)
{
    old_ghosts[port] = nullptr;
    ghost_rooms[port] = room_on(port);
}

static Ptr<TextPanel> open_panel_for(s32 top, s32 lines)
{
    return open_panel(rows_left - panel_margin, top - panel_margin, rows_right + panel_margin,
                      top + lines * get_line_height() + panel_margin);
}

void open_ghost_page()
{
    fit_page_title(ghost_title_panel, ghost_title_measure);
    select_font_locked(large_font);
    ghost_panel = open_panel_for(ghost_top, ghost_lines);
    ghost_choices_panel = open_panel_for(rows_top, lines_of_rows);

    save_row = Port;
    save_port = 0;
    asks_to_replace = tells_of_saving = 0;
    for (s32 port = 0; port < port_count; ++port) check_ghost_save(port);
}

void close_ghost_page()
{
    for (const auto* panel : {&ghost_title_panel, &ghost_panel, &ghost_choices_panel}) close_panel(*panel);
}

static bool can_save() { return ghost_rooms[save_port] == Room::Free || ghost_rooms[save_port] == Room::OwnGhost; }
static bool can_be_chosen(s32 row) { return row != Status && (row != Save || can_save()); }

static void move_row(s32 step)
{
    do save_row = (save_row + row_count + step) % row_count;
    while (!can_be_chosen(save_row));
}

static void save()
{
    if (is_unsaved()) tells_of_saving = save_game_data(save_port, driver(), new_ghost, false);
}

// Tells whether the page is done with.
static bool take_answer(bool confirms)
{
    if (asks_to_replace) {
        if (confirms && wants_to_replace == 1) save();
        asks_to_replace = 0;
    } else if (tells_of_saving) {
        tells_of_saving = 0;
        return true;
    } else if (confirms && save_row == Save) {
        if (ghost_rooms[save_port] == Room::Free) save();
        else asks_to_replace = 1, wants_to_replace = 0;
    }
    return save_row == GoOn;
}

GAME_ROUTINE(0x800F1930, void, update_save_screen)()
{
    constexpr u32 sideways = button_left | button_right;
    const u32 pressed = menu_input_pressed;
    if (!can_be_chosen(save_row)) move_row(-1);

    if (asks_to_replace && menu_input_held & sideways) {
        if (pressed & sideways) wants_to_replace = !wants_to_replace;
    } else if (save_row == Port && menu_input_held & sideways) {
        if (pressed & sideways && !tells_of_saving) save_port = (save_port + port_count + sideways_step(pressed)) % port_count;
    } else if (!asks_to_replace && pressed & (button_up | button_down)) {
        move_row(vertical_step(pressed));
    } else if (pressed & (button_start | button_a) && take_answer(pressed & button_a)) {
        keep_ghost_in_memory();
        show_results_page(ResultsPage::BestTimes);
    }
    check_ghost_save(save_port);
}

// Its name, and its time in the next line.
static void draw_ghost(s32 y, GhostRecord& ghost, Text time_format)
{
    select_font_locked(large_font);
    draw_centred(screen_middle, y, address_of(ghost.name));
    const s32 line = get_line_height();
    select_font_locked(time_font);
    draw_centred(screen_middle, y + line, TimeText(time_format, ghost.race_time));
    select_font_locked(large_font);
}

static void draw_notice(s32 lines, Text text)
{
    set_text_alignment(AlignH::Centre, AlignV::Top);
    draw_text_wrapped(screen_middle, rows_top, rows_right - rows_left, lines * get_line_height(), -1, 0, text);
    set_text_alignment(AlignH::Left, AlignV::Top);
}

static void draw_question()
{
    draw_notice(4, text_bank_strings[replace_text]);
    draw_answers(screen_middle, 15, rows_top + 2 * get_line_height(), wants_to_replace);
}

static void draw_status(s32 y)
{
    const Room room = ghost_rooms[save_port];
    set_text_color(room == Room::OthersGhost ? foreign_colour : normal_colour);
    if (room < Room::Free) draw_centred(screen_middle, y, text_bank_strings[trouble_texts[s32(room) - s32(Room::Unreadable)]]);
    else if (room == Room::Free) draw_centred(screen_middle, y, grouped_text(row_texts, Status));
    else if (const Ptr<GhostRecord> old = *old_ghosts[save_port]) draw_ghost(y, *old, old_ghost_time_format);
}

static void draw_rows()
{
    const s32 line = get_line_height();
    for (const Row row : {Port, Save, GoOn}) {
        const s32 y = rows_top + line * (row + (row > Status));
        set_text_color(can_be_chosen(row) ? choice_colour(row == save_row) : barred_colour);
        draw_text(rows_left, y, grouped_text(row_texts, row));
        if (row == Port) draw_text(right_align_text_x(pak_names[save_port], rows_right), y, pak_names[save_port]);
    }
    draw_status(rows_top + line);
}

GAME_ROUTINE(0x80104B14, void, draw_ghost_save_page)()
{
    draw_page_title(text_bank_strings[title_text]);
    select_font_locked(plain_font);
    draw_centred(screen_middle, ghost_top, text_bank_strings[heading_text]);
    select_font_locked(large_font);
    if (const Ptr<GhostRecord> ghost = shown_ghost()) draw_ghost(ghost_top + get_line_height(), *ghost, new_ghost_time_format);

    if (tells_of_owner && old_ghosts[save_port])
        draw_notice(6, Formatted(text_bank_strings[owner_text], address_of((*old_ghosts[save_port])->name)));
    else if (asks_to_replace) draw_question();
    else if (tells_of_saving) draw_notice(6, Formatted(text_bank_strings[saved_text], pak_names[save_port]));
    else draw_rows();
}

}
