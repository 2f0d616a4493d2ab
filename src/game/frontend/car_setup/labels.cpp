/*
 * Draws the words of the setup screen and sizes the boxes behind the ready message and the ghosts.
 * For a player with a drum, draw_player writes the title, in a ghost race the ghosts, and then
 * either the ready message or the rows of options. The fit functions count on the same lines as
 * draw_ready and draw_ghost, so a change to one side needs the other.
 */
#include "game/frontend/car_setup/labels.h"

#include "game/core/profiles.h"
#include "game/frontend/car_setup/drum.h"
#include "game/frontend/car_setup/gauges.h"
#include "game/frontend/car_setup/ghosts.h"
#include "game/frontend/car_setup/options.h"
#include "game/text/font.h"
#include "game/text/names.h"
#include "game/text/text_bank.h"
#include "game/text/text_layer.h"
#include "game/text/text_style.h"
#include "game/text/times.h"
#include "game/vehicle/player.h"

namespace game::frontend::car_setup {

namespace {

// Who is not ready yet.
struct Awaited {
    s32 count = 0, player = 0;

    // With nobody awaited player stays 0, and with several it is the last of them, so it tells
    // something only when count is 1.
    Awaited()
    {
        for (s32 other = 0; other < player_count; ++other)
            if (!is_ready[other]) ++count, player = other;
    }
};

}

constexpr s32 box_margin = 4;

// The width depends on the font selected at the time, so callers select it first.
static s32 width_of(Text text) { return measure_text_width(text, whole_text); }
static void select_title_font() { select_font_locked(view_count == 1 ? title_font : small_font); }
static const Vec3& title_of(s32 player) { return items[player][Title].transform.position; }
static Text name_of(Ghost ghost) { return address_of((*ghost)->name); }
static Text no_ghost() { return text_bank_strings[ghosts_are_offered ? no_ghost_text : ghosts_withheld_text]; }

static LabelPlace ghost_place(s32 view)
{
    const Vec3& title = title_of(0);
    // The ghosts stand across zero from the title at half its distance: a title at y 80 puts them
    // at -40.
    return label_place({title.x, -title.y / 2, title.z}, view);
}

// The place is the middle of its first line.
static void fit_box(s32 view, LabelPlace at, s32 width, s32 lines)
{
    // With a width of 60, two lines of height 10 and the place (100, 50), half is 34 and top is
    // 45, so the box runs from 66 to 134 across and from 41 to 69 down.
    const s32 half = width / 2 + box_margin, top = at.y - get_line_height() / 2;
    update_hud_element_group(boxes[view], at.x - half, top - box_margin, at.x + half,
                             top + lines * get_line_height() + box_margin);
}

void fit_ready_box(s32 player)
{
    select_title_font();
    const auto [x, y] = label_place(ready_box_place, player);
    const Awaited awaited;
    if (awaited.count == 0) return fit_box(player, {x, y}, width_of(ready_measure), 1);
    const s32 width = width_of(awaited.count == 1 ? Text(PlayerName(awaited.player)) : text_bank_strings[others_text]);
    // As in draw_ready, the upper line stands one line above the place. The wider of the two sets
    // the width.
    fit_box(player, {x, y - get_line_height()}, std::max(width, width_of(text_bank_strings[waiting_text])), 2);
}

void fit_ghost_boxes()
{
    select_font_locked(small_font);
    for (s32 view = 1; view <= ghost_count; ++view) {
        const Ghost ghost = car_ghosts[view];
        const s32 width = width_of(ghost ? name_of(ghost) : no_ghost());
        // A name wider than the first measure sets the width itself; otherwise the second measure
        // does. Without a ghost the message alone counts, on a single line.
        fit_box(view, ghost_place(view), !ghost || width_of(time_measures[0]) < width ? width : width_of(time_measures[1]),
                ghost ? 2 : 1);
    }
}

static void draw_ghost(s32 view)
{
    const LabelPlace title = label_place(title_of(0), view), at = ghost_place(view);
    draw_centred(title.x, title.y, Formatted(ghost_title_format, view));
    const Ghost ghost = car_ghosts[view];
    if (!ghost) return draw_centred(at.x, at.y, no_ghost());

    set_text_color(player_text_colours[view]);
    draw_centred(at.x, at.y, name_of(ghost));
    // The colour goes back before the time is drawn, which also keeps the next ghost's title from
    // taking over this one's.
    set_text_color(normal_colour);
    draw_centred(at.x, at.y + get_line_height(), TimeText(time_format, (*ghost)->race_time));
}

// Options with their own kind of text are sorted out first. The rest is looked up in value_texts,
// which ends at Horn, so that bound is tested before the lookup; a 0 there, as for the paints,
// draws nothing.
static void draw_value(s32 player, Option option, LabelPlace at)
{
    const auto draw = [=](Text text) { draw_text(at.x, at.y, text); };
    if (option == Car) draw(car_names[chosen_cars[player]]);
    else if (option == Decal) draw_text_formatted(at.x, at.y, decal_format, decals[player] + 1);
    else if (option >= FirstGhost) draw(ghost_of(option) ? name_of(ghost_of(option)) : grouped_text(no_ghost_texts, 0));
    else if (option <= Horn && value_texts[option])
        draw(grouped_text(value_texts[option], option == Team ? s32(car_teams[player]) : value_of(player, option)));
}

static void draw_option(s32 player, Option option)
{
    const MenuRow& row = items[player][option];
    const PlateLimits& limits = plate_limits;
    if (!begin_words(row, SlideBounds{limits.labels.from, limits.labels.to, limits.pulsing_from})) return;
    const auto [x, y] = drum->list.begin_label(row.transform.position, player, -45);
    draw_text(x, y, grouped_text(view_count == 1 ? option_names : short_option_names, option));
    draw_value(player, option,
               drum->list.place_beside(items[player][FirstValue + s32(option)].transform.position, player, -50));
}

static void draw_ready(s32 player)
{
    const auto [x, y] = label_place(ready_label_place, player);
    const Awaited awaited;
    if (awaited.count == 0) return draw_centred(x, y, ready_label);
    draw_centred(x, y - get_line_height(), text_bank_strings[waiting_text]);
    if (awaited.count > 1) return draw_centred(x, y, text_bank_strings[others_text]);
    set_text_color(player_text_colours[awaited.player]);
    draw_centred(x, y, PlayerName(awaited.player));
}

static void draw_player(s32 player)
{
    set_text_depth(0);
    select_title_font();
    set_text_color(normal_colour);
    set_text_alignment(AlignH::Centre, AlignV::Middle);
    const auto [x, y] = label_place(title_of(player), player);
    draw_text_fitted(x, y, view_count == 1 ? 140 : 69, PlayerName(player));
    set_text_alignment(AlignH::Left, AlignV::Middle);
    for (s32 view = 1; race_mode == RaceMode::Ghost && view <= ghost_count; ++view) draw_ghost(view);
    // The title font is still selected here, the one that fit_ready_box measures with. The rows
    // select theirs after this.
    if (is_ready[player]) return draw_ready(player);
    select_font_locked(view_count == 1 ? plain_font : small_font);
    for (s32 line = 0; line < option_counts[player]; ++line) draw_option(player, option_lists[player][line]);
}

GAME_ROUTINE(0x803A44FC, HudResult, draw_player_setup_labels)(HudElement&)
{
    for (s32 player = 0; player < player_count; ++player) {
        if (has_drum[player]) draw_player(player);
        end_labels();
    }
    return HudResult::Keep;
}

}
