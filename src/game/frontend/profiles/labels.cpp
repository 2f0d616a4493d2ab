/*
 * Draws the words of each player's part of the profile screen. draw_player_panels goes through the
 * players, and draw_panel picks the drawing for the step each one is in: the menu, the deletion,
 * the keyboard, the waiting panel or a notice. Menu words hang on the items of the scene, whose
 * positions begin_label turns into places on the screen, while the other texts are laid out within
 * the player's area. The box behind a text is sized from that text after measuring, or hidden
 * where the step has none.
 */
#include "game/frontend/profiles/labels.h"

#include "game/core/race_rules.h"
#include "game/frontend/lines.h"
#include "game/text/composed.h"
#include "game/text/font.h"
#include "game/text/text_bank.h"
#include "game/text/text_layer.h"
#include "game/text/text_style.h"

namespace game::frontend::profiles {

constexpr s32 refused_colour = 4, notice_colour = 17, margin = 4;

extern Routine<void(s32 player)> draw_player_profile_menu, draw_player_delete_menu, draw_player_waiting_panel,
    draw_player_name_keyboard;

static s32 by_players(s32 one, s32 two, s32 more) { return player_count == 1 ? one : player_count == 2 ? two : more; }
// The areas depend on how many play, so player_count must be at least 1 here.
static const Area& area_of(s32 player) { return areas[player_count - 1][player]; }

// Sets font, colour and alignment together, and returns the place on the screen for the title item
// of this player. The callers set what differs afterwards.
static LabelPlace begin_title(s32 player, s32 font, AlignH alignment)
{
    select_font_locked(font);
    set_text_color(normal_colour);
    set_text_alignment(alignment, AlignV::Middle);
    return layout->list.begin_label(items[player][Title].transform.position, player, 0);
}

// The files in the rows are counted from the one under the cursor, or else from the end that the cursor is nearer to.
static ProfileReference file_in_row(s32 player, s32 row)
{
    const s32 cursor = current_row(player);
    ProfileReference file = nullptr;
    // Counted in steps from outside the list: FirstFile is 1 step and so the first profile on the
    // port, the row below it 2 steps.
    s32 distance = row - FirstFile + 1;
    // With the cursor in row 5, row 3 lies at -2, two profiles back, and row 5 at 0, the profile
    // under the cursor itself.
    if (is_file_row(cursor) && is_open(row_files[player])) file = row_files[player], distance = row - cursor;
    else if (cursor > LastFile && port_status[player] >= file_rows) distance = row - LastFile - 1;
    for (s32 i = 0; i < std::abs(distance); ++i)
        if (!(file = neighbour_on_port(file, distance < 0 ? -1 : 1, ports[player]))) break;
    return file;
}

static void draw_file(s32 player, s32 row, LabelPlace at)
{
    const ProfileReference file = file_in_row(player, row);
    if (!file) return;
    const Text name = address_of((*file)->name);
    const s32 width = by_players(98, 70, 55);
    if (measure_text_width(name, whole_text) > width) set_letter_spacing(0);
    // The later colour wins: in the deletion step a file that cannot be selected gets
    // refused_colour even if another player uses it.
    if (profile_in_use_by_other(file, player)) set_text_color(shadow_colour);
    if (steps[player] == Step::Deleting && !selectable[player][row]) set_text_color(refused_colour);
    draw_text_fitted(at.x, at.y, width, name);
    // Set back so that the next row does not inherit the spacing of a wide name.
    set_letter_spacing(-1);
}

// A full pak is mentioned only in the menu step, and there before all else. Statuses up to 0 are
// counted from NoController into pak_status_texts, so they must follow one another in the order of
// that table.
static Text pak_message(s32 player)
{
    if (steps[player] == Step::Menu && pak_full[ports[player]]) return text_bank_strings[pak_full_text];
    const s32 status = port_status[player];
    return status > 0 ? grouped_text(row_texts, PakMessage) : text_bank_strings[pak_status_texts[status - NoController]];
}

// The two steps have their own bounds, and an item for which begin_words returns false gets no
// words.
static bool begin_words_on(s32 player, const MenuRow& item)
{
    return begin_words(item, (steps[player] == Step::Menu ? menu_bounds : deleting_bounds)->by_slide());
}

static void draw_row(s32 player, s32 row)
{
    const MenuRow& item = items[player][row];
    if (!begin_words_on(player, item)) return;
    // The shift depends on the model, as the words start at the left of a plate but in the middle
    // of the message.
    const f32 pixels_to_the_right = item.model == message_model ? 0.0f : item.model == port_model ? -65.0f : -45.0f;
    const LabelPlace at = layout->list.begin_label(item.transform.position, player, pixels_to_the_right);
    // While controls_chosen is set, no row gets the colour of the choice. The cases below may
    // replace this colour before the text is drawn.
    set_text_color(choice_colour(row == current_row(player) && !controls_chosen[player]));
    if (is_file_row(row)) return draw_file(player, row, at);
    if (row == PakMessage) {
        set_text_color(shadow_colour);
        return draw_centred(at.x, at.y, pak_message(player));
    }
    // Dimmed while another player is busy with the same thing.
    if ((row == NewProfile && other_player_naming(player)) || (row == DeleteProfile && other_player_deleting(player)))
        set_text_color(shadow_colour);
    // The file rows share one place in the group of texts. With eight of them in rows 3 to 10, row
    // 11 takes text 11 - 8 + 1 = 4.
    draw_text(at.x, at.y, grouped_text(row_texts, row > LastFile ? row - file_rows + 1 : row));
    if (row != Port) return;
    const Vec3& value = items[player][PortPlate].transform.position;
    // Only x comes from the plate; y is that of the row, so both texts stand on one line.
    draw_text(layout->list.begin_label(value, player, -25).x, at.y, pak_names[ports[player]]);
}

static void draw_rows(s32 player)
{
    // The deletion, waiting and keyboard steps show this box, and it would stay behind the rows.
    hide_box(player);
    select_font_locked(player_count == 1 ? large_font : small_font);
    for (s32 row = 0; row < row_count; ++row) draw_row(player, row);
    if (const MenuRow& plate = items[player][ControlsPlate]; begin_words_on(player, plate)) {
        const auto [x, y] = layout->list.begin_label(plate.transform.position, player, -45);
        draw_text(x, y, text_bank_strings[controls_text]);
    }
}

GAME_ROUTINE(0x803A7B58, void, draw_player_profile_menu, s2)(s32 player)
{
    const LabelPlace at = begin_title(player, by_players(title_font, plain_font, small_font), AlignH::Left);
    draw_centred(at.x, at.y, Formatted(title_format, text_bank_strings[player_text], player + 1));
    if (cursors[player] == Guest) {
        select_font_locked(small_font);
        set_text_color(pulsing_colour);
        // The hint keeps its own height, 130 for one player and 115 for more, and takes only the
        // depth of the guest item.
        const Vec3 above{0, player_count == 1 ? 130.0f : 115.0f, items[player][Guest].transform.position.z};
        const auto [x, y] = layout->list.begin_label(above, player, 0);
        draw_centred(x, y, text_bank_strings[guest_hint_text]);
    }
    draw_rows(player);
}

// Shows the rows while a file is being chosen. Once the question is asked or the deletion is done,
// a text in a box takes their place, with the name read from delete_names in both cases.
GAME_ROUTINE(0x803A9088, void, draw_player_delete_menu, s2)(s32 player)
{
    const auto [x, title_y] = begin_title(player, player_count == 1 ? title_font : small_font, AlignH::Left);
    draw_centred(x, title_y, text_bank_strings[delete_title_text]);
    if (!delete_asking[player] && !delete_done[player]) return draw_rows(player);

    s32 y = title_y + get_line_height();
    select_font_locked(player_count == 1 ? large_font : small_font);
    // One title line and one text line are left below the title. With title_y 40, a title line of
    // 20 and a text line of 10, the text starts at 70 and the box at 66.
    const s32 line = get_line_height(), top = (y += line) - margin;
    const Area& area = area_of(player);
    const Text name = address_of(delete_names[player][0]);
    const Formatted text = delete_asking[player] ? Formatted(question_format, text_bank_strings[question_text], name,
                                                             text_bank_strings[question_end_text])
                                                 : Formatted(text_bank_strings[deleted_text], name);
    draw2d_set_depth_from_distance(0);
    set_text_alignment(AlignH::Centre, AlignV::Top);
    // The text may use what is left of the area below y.
    draw_text_wrapped(x, y, area.width, area.top + area.height - y, -1, 0, text);
    set_text_alignment(AlignH::Left, AlignV::Top);
    // The result is used as the number of wrapped lines, so y ends up below the text.
    y += line * measure_text_line(area.width, text);
    if (delete_asking[player]) {
        draw_adjoining_answers(x, y + line, delete_yes[player]);
        y += 2 * line;
    }
    // Comes last because the bottom is known only after the text and the answers have been added
    // to y.
    update_hud_element_group(boxes[player], x - area.width / 2 - margin, top, x + area.width / 2 + margin, y + margin);
}

GAME_ROUTINE(0x803A87D4, void, draw_player_waiting_panel, s3)(s32 player)
{
    const auto [x, title_y] = begin_title(player, player_count == 1 ? title_font : plain_font, AlignH::Centre);
    draw_text_fitted(x, title_y, 69, PlayerName(player));
    const s32 line = get_line_height(), y = title_y + 2 * line;
    set_text_alignment(AlignH::Left, AlignV::Top);
    draw2d_set_depth_from_distance(0);
    const Text waiting = text_bank_strings[waiting_text];
    draw_centred(x, y, waiting);

    // late ends as the last player who is not ready and is used as a name only if he is the only
    // one. With none or several, the text for the others is drawn instead.
    s32 late = 0, late_count = 0;
    for (s32 other = 0; other < player_count; ++other)
        if (steps[other] != Step::Ready) late = other, ++late_count;
    // Who is still choosing goes by his guest's name.
    const ProfileReference profile = player_inputs[late].save_profile;
    const Text awaited = late_count == 1 ? address_of((profile ? *profile : guest_profiles[late])->name[0])
                                         : Text(text_bank_strings[others_text]);
    if (late_count == 1) set_text_color(player_text_colours[late]);
    draw_centred(x, y + line, awaited);
    // The wider text decides: widths of 80 and 50 give 40 + 4 = 44 to each side of the middle.
    const s32 half = std::max(measure_text_width(waiting, whole_text), measure_text_width(awaited, whole_text)) / 2 + margin;
    const s32 middle = area_of(player).middle;
    update_hud_element_group(boxes[player], middle - half, y - margin, middle + half, y + 2 * line + margin);
}

GAME_ROUTINE(0x803A8B74, void, draw_player_name_keyboard, stack)(s32 player)
{
    const bool alone = player_count == 1;
    const LabelPlace title = begin_title(player, alone ? title_font : plain_font, AlignH::Centre);
    set_text_color(pulsing_colour);
    draw_text_fitted(title.x, title.y, alone ? 150 : 69, address_of(typed_names[player][0]));
    select_font_locked(plain_font);
    draw2d_set_depth_from_distance(0);
    set_text_alignment(AlignH::Left, AlignV::Top);
    set_text_color(normal_colour);
    // A single player gets a heading above the keys, hence the greater distance. With an area top
    // of 50 the box starts at 78 and the keys at 96; with more players they start at 66 and 70.
    const s32 x = area_of(player).middle, top = area_of(player).top + (alone ? 28 : 16), first_y = top + (alone ? 18 : margin);
    if (alone) draw_centred(x, top + margin, text_bank_strings[name_text]);

    select_font_locked(small_font);
    draw_keys(x, first_y, keys[player], wide_key_names);
    // The division drops the last, partly filled row and the 1 adds it again: 23 keys in 5 columns
    // make 5 rows.
    update_hud_element_group(boxes[player], x - 56, top, x + 56, first_y + key_height * (key_count / key_columns + 1) + margin);
}

static void draw_notice(s32 player, const Notice& notice)
{
    const Area& area = area_of(player);
    select_font_locked(by_players(title_font, large_font, plain_font));
    set_text_color(player_text_colours[player]);
    draw_centred(area.middle, area.top, Formatted(notice.title_format, text_bank_strings[player_text], player + 1));
    // Measured in the font of the title, before the smaller one is selected.
    const s32 y = area.top + 2 * get_line_height();
    select_font_locked(by_players(large_font, plain_font, small_font));
    set_text_color(notice_colour);
    draw_centred(area.middle, y, notice.text);
}

static void draw_panel(s32 player)
{
    switch (steps[player]) {
    case Step::Menu: return draw_player_profile_menu(player);
    case Step::Ready: return draw_player_waiting_panel(player);
    // Nothing is written in this step, but the box of an earlier one has to go.
    case Step::Controls: return hide_box(player);
    case Step::Naming: return draw_player_name_keyboard(player);
    case Step::Deleting: return draw_player_delete_menu(player);
    case Step::FirstNotice: return draw_notice(player, first_notice);
    case Step::SecondNotice: return draw_notice(player, second_notice);
    }
}

GAME_ROUTINE(0x803A9EEC, HudResult, draw_player_panels)(HudElement&)
{
    for (s32 player = 0; player < player_count; ++player) {
        set_text_depth(0);
        draw_panel(player);
        // Stands here once for all steps, since each case of draw_panel returns straight from its
        // drawing.
        end_labels();
    }
    return HudResult::Keep;
}

}
