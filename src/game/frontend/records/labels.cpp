/*
 * Draws the words that lie over the plates. In the source step these are the title, the rows and
 * the erase word, or a message in the box. In the pages step they are the two choices with their
 * values, after which draw_page fills in the chosen page. Positions are taken from the plates' own
 * transforms, so the words follow the plates as they move. Font, colour, alignment and spacing
 * last until they are changed, so the order of calls decides how a text looks.
 */
#include "game/frontend/records/labels.h"

#include "game/frontend/lines.h"
#include "game/frontend/records/pages.h"
#include "game/saves/profiles/profile_files.h"
#include "game/text/composed.h"
#include "game/text/font.h"
#include "game/text/names.h"
#include "game/text/text_bank.h"
#include "game/text/text_layer.h"
#include "game/text/text_style.h"

namespace game::frontend::records {

constexpr s32 label_margin = 4, title_width = 140, name_width = 98, widest_spaced_name = 140;

extern Routine<void()> draw_profile_list_panel;

static LabelPlace begin_label(const MenuItem& plate, f32 pixels_to_the_right)
{
    return layout->begin_label(plate.transform.position, 0, pixels_to_the_right);
}

static LabelPlace begin_title(AlignH alignment)
{
    set_text_alignment(alignment, AlignV::Middle);
    select_font_locked(title_font);
    set_text_color(normal_colour);
    return begin_label(scene[TitlePlate], 0);
}

static void draw_message(s32 x, s32 y)
{
    // With a profile as the source, !source is 0 and picks the first text; without one it picks
    // the second. The name is the copy made when the question was raised.
    const Formatted text(text_bank_strings[(asking ? question_texts : erased_texts)[!source]], address_of(erased_name));
    const s32 width = message_size->width, line = get_line_height(), lines = measure_text_line(width, text);
    // The answers stand one empty line below the text. Two lines of 12 pixels put them at y + 36,
    // and the box ends at y + 52, or at y + 28 without a question.
    const s32 half = width / 2 + label_margin, answers_y = y + (lines + 1) * line;
    update_hud_element_group(box, x - half, y - label_margin, x + half,
                             (asking ? answers_y + line : y + lines * line) + label_margin);
    set_text_depth(0);
    set_text_alignment(AlignH::Centre, AlignV::Top);
    draw_text_wrapped(x, y, width, message_size->height, -1, 0, text);
    set_text_alignment(AlignH::Left, AlignV::Top);
    if (asking) draw_adjoining_answers(x, answers_y, answer_is_yes);
}

// The files are counted from the one under the cursor, or else from the first.
static void draw_file(s32 row, LabelPlace at)
{
    ProfileReference file = source;
    // Without a source the walk starts from null, so the first file already takes one step and the
    // third takes three. With one, a row two above the cursor gives -2 and walks back twice.
    const s32 distance = file ? row - source_cursor : row - FirstFile + 1;
    for (s32 i = 0; i < std::abs(distance); ++i)
        if (!(file = profiles::neighbour_on_port(file, distance < 0 ? -1 : 1, port))) return;
    const Text name = address_of((*file)->name);
    // A name wider than 140 is drawn with spacing 0. The -1 afterwards keeps that from reaching
    // the next row.
    if (measure_text_width(name, whole_text) > widest_spaced_name) set_letter_spacing(0);
    draw_text_fitted(at.x, at.y, name_width, name);
    set_letter_spacing(-1);
}

static void draw_source_row(s32 row)
{
    if (!begin_words(items[row], source_bounds->by_slide())) return;
    const s32 model = items[row].model;
    const LabelPlace at = begin_label(items[row], model == message_model ? 0.0f : model == port_model ? -65.0f : -45.0f);
    if (is_file_row(row)) return draw_file(row, at);
    if (row != PakMessage) draw_text(at.x, at.y, grouped_text(source_texts, row));
    if (row == Port) draw_text(begin_label(items[PortPlate], -25).x, at.y, pak_names[port]);
    // A positive status is the number of files. The others are counted from NoController, which
    // makes the difference an index into the texts.
    if (const s32 status = pak_status[port]; row == PakMessage && status <= 0) {
        set_text_color(shadow_colour);
        draw_centred(at.x, at.y, text_bank_strings[profiles::pak_status_texts[status - profiles::NoController]]);
    }
}

GAME_ROUTINE(0x803AA3D8, void, draw_profile_list_panel)()
{
    const auto [x, y] = begin_title(AlignH::Left);
    draw_centred(x, y, text_bank_strings[title_text]);
    // Measured while the title font is still selected, since the line height depends on the font.
    const s32 below_title = y + 2 * get_line_height();
    select_font_locked(large_font);
    // A message takes the place of the list and needs the box, so the box is hidden only past this
    // line.
    if (asking || erased) return draw_message(x, below_title + get_line_height());
    hide_panel(box);
    for (s32 row = 0; row < source_rows; ++row) draw_source_row(row);
    if (!begin_words(items[ErasePlate], source_bounds->by_slide())) return;
    select_font_locked(plain_font);
    const LabelPlace at = begin_label(items[ErasePlate], -45);
    draw_text(at.x, at.y, grouped_text(source_texts, erase_word));
}

// Below FirstBattle a track has two subjects, the even one forwards and the odd one backwards: 5
// is track 2 backwards.
static void draw_subject(s32 x, s32 y)
{
    if (subject == Totals) draw_text(x, y, text_bank_strings[totals_text]);
    else if (subject >= FirstSeries)
        draw_text(x, y, Formatted(series_format, grouped_text(series_names, series_kind), text_bank_strings[series_text]));
    else if (subject >= FirstBattle) draw_text(x, y, track_names[subject - FirstBattle + first_battle_track]);
    else if (subject % 2 == 0) draw_text(x, y, track_names[subject / 2]);
    else draw_text(x, y, Formatted(backwards_format, track_names[subject / 2], text_bank_strings[backwards_text]));
}

static void draw_page_rows()
{
    const ProfileReference profile = source;
    const LabelPlace title = begin_title(AlignH::Centre);
    draw_text_fitted(title.x, title.y, title_width, profile ? address_of((*profile)->name) : text_bank_strings[totals_text]);
    set_text_alignment(AlignH::Left, AlignV::Middle);
    select_font_locked(plain_font);
    for (s32 row = 0; row < page_rows; ++row) {
        if (!begin_words(items[FirstPageRow + row], page_bounds)) continue;
        const auto [x, y] = begin_label(items[FirstPageRow + row], -35);
        draw_text(x, y, grouped_text(page_row_texts, row));
        const s32 value_x = begin_label(items[FirstPageValue], -55).x;
        if (row == SubjectRow) draw_subject(value_x, y);
        else draw_text(value_x, y, grouped_text(page_names, pages[kind]));
    }
    end_labels();
}

GAME_ROUTINE(0x803AD57C, HudResult, draw_profile_stats_panel)(HudElement&)
{
    set_text_depth(0);
    if (step == Step::Source) {
        draw_profile_list_panel();
    } else {
        draw_page_rows();
        set_text_depth(0);
        draw_page(pages[kind]);
    }
    end_labels();
    return HudResult::Keep;
}

}
