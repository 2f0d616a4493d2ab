// How the player moves through the screen of the series.

#include "game/core/data/heap.h"
#include "game/frontend/lines.h"
#include "game/frontend/series/code_entry.h"
#include "game/frontend/series/labels.h"
#include "game/menus/backdrop.h"
#include "game/menus/menu_sounds.h"
#include "game/saves/awards.h"
#include "game/saves/profiles/profile_block.h"
#include "game/saves/profiles/profile_choices.h"

namespace game::frontend::series {

constexpr Global<ElementGroup> group{0x803B3408};
constexpr Global<u8> is_shown{0x803B340C};
constexpr Global<Decision> decision{0x803B3410};

constexpr s32 kind_for_more_memory = 2;
constexpr s32 first_earned_circuit = 4;  // comes with the second kind of series, and the next one with the third

extern Routine<void()> open_series_screen, close_series_screen, update_series_items, run_series_code_entry;

static ProfileReference own_profile() { return profile_of(player_inputs[series_player]); }

// NewSeries is enabled without condition, so a search for an enabled row has at least that one to
// find. A code can be entered just while the player's profile has no note.
GAME_ROUTINE(0x8039A448, s32, series_item_enabled)(s32 row)
{
    if (row == EnterCode) return !(*own_profile())->note;
    return row == Continue ? can_continue != 0 : row != Standings || has_standings;
}

// Who has come to a series, as by a code, has earned it and those before it.
GAME_ROUTINE(0x8039B120, void, update_series_items)()
{
    const s32 reached = record->kind;
    for (s32 kind = 1; kind <= reached; ++kind) {
        // Without the expansion memory this kind is passed over together with its circuit, while
        // the loop still goes on to a higher kind.
        if (kind == kind_for_more_memory && !expansion_memory_flag) continue;
        open_series[0][kind] = series_reached[kind - 1] = 1;
        // Kind 1 opens circuit 4, and kind 2 opens circuit 5. The loop starts at 1, so nothing is
        // marked for kind 0.
        if (const s32 track = first_earned_circuit + kind - 1; track < circuits) open_tracks[0][track] = 1;
    }
    has_standings = record->in_progress != 0;
    can_continue =
        has_standings && record->races_run < series_length && (expansion_memory_flag || reached != kind_for_more_memory);
}

// The order matters: update_series_items reads the rebuilt record, and measure_series_panel needs
// the flags which that sets.
GAME_ROUTINE(0x8039BE48, void, open_series_screen)()
{
    for (s32 player = 0; player < player_count; ++player) set_profile_class(profile_of(player_inputs[player]), mode_number());
    rebuild_series();  // first, for it clears what no series can be
    // A series without a single race run is dropped and the change stored, before has_standings is
    // derived from in_progress.
    if (record->in_progress && record->races_run == 0) {
        record->in_progress = 0;
        store_profile_entry76(own_profile());
    }
    new_kind = 0;
    // Starts on the totals, which come after the last race run.
    shown_race = record->races_run;
    shows_trophy = record->in_progress && record->races_run >= series_length;
    // shows_trophy holds for lower places too. Then no cup is made, but the words about the end of
    // the series are still shown until a button is pressed.
    if (shows_trophy) create_trophy(series_entries[0].standing);
    update_series_items();
    // This row may be disabled. run() then moves the cursor on before the buttons are read.
    cursor = Continue;
    entering_code = asking = answer_is_yes = 0;
    measure_series_panel();
    create_view_overlays();
    build_series_scene();
    box = open_hidden_panel();
    open_group(group, panel);
    is_shown = 1;
}

GAME_ROUTINE(0x8039B00C, void, close_series_screen)()
{
    scene.remove();
    remove_trophy();
    close_group(group);
    close_panel(box);
    close_message_boxes();
    is_shown = 0;
}

GAME_ROUTINE(0x8039B214, void, run_series_code_entry)()
{
    if (read_code_keys()) {
        // An accepted code can change the record, so the enabled rows and the shown race are
        // worked out again.
        update_series_items();
        shown_race = record->races_run;
    }
    if (!entering_code) state->snaps = 1;
}

static void close_question()
{
    asking = answer_is_yes = 0;
    state->snaps = 1;
}

static void go_on()
{
    rebuild_series();
    decision = Decision::Confirm;
}

// A series that could go on is given up only after a question.
static void begin_series()
{
    // While a series can go on this takes two calls: the first asks, and the second begins anew on
    // yes or closes the question on no. If none can go on, the first call begins at once.
    if (answer_is_yes || !can_continue) {
        reset_profile_record(new_kind);
        go_on();
    } else if (asking) {
        close_question();
    } else {
        asking = 1;
    }
}

static void read_sideways(s32 step)
{
    if (!asking && cursor != NewSeries && cursor != Standings) return;
    play_menu_confirm_sound(menu_input_pressed);
    // One page for each race run, and one for the totals. After 4 races there are 5, so a step of
    // 1 from the totals gives (4 + 5 + 1) % 5 = 0, the first race.
    const s32 pages = record->races_run + 1;
    if (asking) answer_is_yes = !answer_is_yes;
    else if (cursor == NewSeries) new_kind = next_choice(new_kind, step, series_kinds, any_player_byte_set);
    else shown_race = (shown_race + pages + step) % pages;
}

static void read_buttons(u32 pressed)
{
    if (pressed & (button_start | button_a | button_b)) play_menu_adjust_sound(pressed);
    if (pressed & button_start) {
        // Start drops the question, whichever answer is chosen. The answer is taken with A.
        if (asking) return close_question();
        if (can_continue) return go_on();
        // run() picks the next state by the row of the cursor, so it has to stand here before the
        // series begins. can_continue is 0 at this point, so no question follows.
        cursor = NewSeries;
        begin_series();
    } else if (pressed & button_a) {
        if (cursor == Continue) go_on();
        else if (cursor == NewSeries) begin_series();
        else if (cursor == EnterCode) begin_code_entry();
    } else if (pressed & button_b) {
        if (asking) close_question();
        else decision = Decision::Back;
    } else if (vertical_step(pressed) && !asking) {
        play_menu_move_sound(pressed);
        cursor = next_choice(cursor, vertical_step(pressed), row_count, series_item_enabled);
    } else if (sideways_step(pressed)) {
        read_sideways(sideways_step(pressed));
    }
}

// Turns the cup until a button is pressed. run() does not call read_buttons in the same frame, so
// that press does not also choose a row.
static void show_trophy()
{
    turn_trophy();
    if (!(menu_input_pressed & (button_start | button_a | button_b))) return;
    remove_trophy();
    play_menu_toggle_sound(menu_input_pressed);
    shows_trophy = 0;
    state->snaps = 1;
}

static void leave(u32 next_state)
{
    close_series_screen();
    // The decision outlives the screen, and if it stayed set the next visit would leave at once.
    decision = Decision::None;
    request_game_state(next_state);
}

static void run()
{
    // Fetched anew in each frame and before all else, since the rest of the screen works through
    // this pointer.
    record = current_series();
    if (is_passed(state_race_options)) return;
    if (!record || has_a_player_lost_his_pak()) return leave(state_profiles);
    if (!is_shown) open_series_screen();
    if (!series_item_enabled(cursor)) cursor = next_choice(cursor, 1, row_count, series_item_enabled);
    if (shows_trophy) show_trophy();
    else if (entering_code) run_series_code_entry();
    else read_buttons(menu_input_pressed);

    // An abort goes before the player's own decision. Each way out returns here, so the scene is
    // not animated after it has been removed.
    if (front_end_aborted) return leave(state_start_screen);
    if (decision == Decision::Back) return leave(state_race_kinds);
    // As the game does: from the other two rows Start only opens the screen anew.
    if (decision == Decision::Confirm)
        return leave(cursor == Continue || cursor == NewSeries ? state_race_options : state_series);
    animate_series_scene();
}

}

namespace game::frontend {

GAME_ROUTINE(0x8039C140, void, run_series_screen)() { series::run(); }

}
