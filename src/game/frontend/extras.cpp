/*
 * Runs the screen on which extras are unlocked by button sequences and then set to a level. The
 * cursor is the number of an extra, and the same number selects its sequence, its entry in
 * codes_entered, its level and its words. While an extra is locked, the frame's buttons go to the
 * sequence matcher, and afterwards left and right change its level. A change is written at once to
 * where the race reads it, so leaving the screen has nothing to save.
 */
#include "game/frontend/extras.h"

#include "game/core/devices/controllers.h"
#include "game/core/extras.h"
#include "game/frontend/codes.h"
#include "game/frontend/lines.h"
#include "game/menus/backdrop.h"
#include "game/menus/menu_sounds.h"
#include "game/race/start.h"
#include "game/text/composed.h"
#include "game/text/font.h"
#include "game/text/text_bank.h"
#include "game/text/text_style.h"

namespace game::frontend::extras {

namespace {

// Where the race finds an extra. Its first level is stored as 0, and the others from some number on.
struct Extra {
    const Global<u8>* place = nullptr;  // without one the race reads its level
    s32 levels = 2, second_level = 1;
};

}

constexpr Global<u8> is_shown{0x803B308C};
constexpr Global<ElementGroup> group{0x803B3090};
constexpr Global<s32> cursor{0x803B3094};

// Only the cartridge's own code reads these.
constexpr Global<u8> extra_0{0x8017A4D8}, extra_4{0x801403D0}, extra_5{0x801427A1}, extra_8{0x8014061A};
constexpr Global<u8> extra_11{0x80143F1C}, extra_17{0x801407B0};

// As they are shown. Those that the race reads here have names of their own, such as all_cars_open.
constexpr Ptr<s16> levels{0x801164A4};

// clang-format off
constexpr Extra all[extra_count] = {
    {&extra_0}, {&first_model_option}, {&second_model_option}, {}, {&extra_4}, {&extra_5},
    {&players_never_wreck}, {&all_cars_blink}, {&extra_8}, {&brakes_fail}, {&tyre_option, 2, all_terrain_tyres},
    {&extra_11, 3}, {&box_wreck_rule, 3}, {}, {}, {}, {}, {&extra_17}, {&car_height, 4}, {&wheel_sizes_are_free},
    {&backdrop_row, 9, track_count},
};
// clang-format on

constexpr s32 shown_as_number = 18, rows_on_either_side = 6, most_rows = 2 * rows_on_either_side + 1;
constexpr s32 title_colour = 12, locked_colour = 4, changeable_colour = 11;

// Adding count once is enough for steps of -1: with 3 levels, going down from 0 gives (-1 + 3) % 3
// = 2.
static s32 around(s32 number, s32 count) { return (number + count) % count; }

// The first text is the extra's name, and the one at 1 + level describes that level.
static Ptr<Text> words_of(s32 extra) { return Ptr<Text>(option_texts) + option_first_text[option_group_first[0] + extra]; }

// Those without a name are not offered: the demonstration lacks some.
static bool is_offered(s32 extra) { return *words_of(extra)[0] != 0; }

static s32 next_offered(s32 extra, s32 step)
{
    // The search ends after one full round, so it cannot hang when nothing is offered. If just the
    // current extra is offered, it comes back to that one.
    for (s32 i = 0; i < extra_count; ++i)
        if (extra = around(extra + step, extra_count); is_offered(extra)) break;
    return extra;
}

static void open()
{
    for (s32 i = 0; i < extra_count; ++i) {
        if (!all[i].place) continue;
        // For backdrop_row, a stored track_count + 2 becomes level 3. A stored value that matches
        // no level, such as 0 or one too high, is shown as level 0.
        const s32 level = *all[i].place - all[i].second_level + 1;
        levels[i] = level > 0 && level < all[i].levels ? level : 0;
    }
    create_view_overlays();
    open_group(group, panel);
    // Starting from -1 lets extra 0 be the first that is tried.
    cursor = next_offered(-1, 1);
    select_button_sequence(cursor);
    is_shown = 1;
}

static void leave()
{
    close_group(group);
    close_message_boxes();
    is_shown = 0;
    request_game_state(front_end_aborted ? state_start_screen : state_main_menu);
}

static void change(s32 step)
{
    const Extra& extra = all[cursor];
    const s32 level = around(levels[cursor] + step, extra.levels);
    levels[cursor] = level;
    // This is the reverse of the sum in open: level 3 of backdrop_row is stored as track_count + 3
    // - 1. Without a place, the entry in levels is all that changes.
    if (extra.place) *extra.place = level == 0 ? 0 : extra.second_level + level - 1;
}

static void run()
{
    if (!is_shown) open();
    const u32 pressed = menu_input_pressed;
    const bool leaves = pressed & (button_start | button_b);
    if (leaves) {
        play_menu_toggle_sound(pressed);
    } else if (const s32 step = vertical_step(menu_input_repeat)) {
        play_menu_move_sound(menu_input_repeat);
        cursor = next_offered(cursor, step);
        select_button_sequence(cursor);
    }
    // The matcher has to be called once in each frame until the code is complete. The frame that
    // completes it does not change the level too, since that is the other branch.
    if (!codes_entered[cursor]) {
        codes_entered[cursor] = match_button_sequence();
    } else if (const s32 step = sideways_step(pressed)) {
        play_menu_confirm_sound(pressed);
        change(step);
    }
    if (leaves || front_end_aborted) leave();
}

// The cursor's row has larger letters, which begin a pixel higher.
static void draw_row(s32 extra, s32 y)
{
    const bool chosen = extra == cursor, changeable = chosen && codes_entered[extra];
    const Ptr<Text> words = words_of(extra);
    select_font_locked(chosen ? plain_font : small_font);
    set_text_color(choice_colour(chosen));
    draw_text(right_align_text_x(words[0], 150), y - chosen, words[0]);
    select_font_locked(changeable ? plain_font : small_font);
    set_text_color(!codes_entered[extra] ? locked_colour : chosen ? changeable_colour : normal_colour);
    const Formatted number(number_format, s32(levels[extra]));
    // Entry 18 is car_height, whose level is printed as a number and not looked up among the
    // words.
    draw_text(166, y - changeable, extra == shown_as_number ? Text(number) : words[1 + levels[extra]]);
}

GAME_ROUTINE(0x803A5358, HudResult, draw_unlockable_options)(HudElement&)
{
    set_text_depth(0);
    select_font_locked(large_font);
    set_text_color(title_colour);
    draw_centred(151, (18 - get_font_height()) / 2 + 6, text_bank_strings[title_text]);
    s32 extra = cursor, offered = 0;
    for (s32 i = 0; i < extra_count; ++i) offered += is_offered(i);
    // Going back six offered extras puts the cursor's row seventh of 13. With only 5 offered, six
    // steps back wrap round to the one before the cursor, which is then drawn second.
    for (s32 row = 0; row < rows_on_either_side; ++row) extra = next_offered(extra, -1);
    // Stopping at the number offered keeps the list, which wraps round, from showing an extra
    // twice.
    for (s32 rows = std::min(most_rows, offered), y = 47; rows > 0; --rows, y += get_line_height()) {
        draw_row(extra, y);
        extra = next_offered(extra, 1);
    }
    set_text_depth(-1);
    return HudResult::Keep;
}

}

namespace game::frontend {

GAME_ROUTINE(0x8039C910, void, run_unlockable_options_screen)() { extras::run(); }

}
