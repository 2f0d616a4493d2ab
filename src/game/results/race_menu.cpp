#include "game/results/race_menu.h"

#include "game/core/devices/controllers.h"
#include "game/core/game_state.h"
#include "game/core/series.h"
#include "game/hud/setup.h"
#include "game/menus/menu_sounds.h"
#include "game/race/course/loading.h"
#include "game/race/snapshot.h"
#include "game/results/tables.h"
#include "game/results/upwards.h"
#include "game/scene/game_objects.h"
#include "game/scene/viewports.h"
#include "game/text/font.h"
#include "game/text/panels.h"
#include "game/text/text.h"
#include "game/text/text_bank.h"
#include "game/text/text_style.h"
#include "game/vehicle/player.h"

namespace game {

namespace {

enum Entry : s32 { Details, Again, OtherKind, OtherTrack, OtherCar, NextInSeries, MainMenu, entry_count };
enum class MenuPage : s32 { None, Entries, Details };

}

constexpr Global<u8> race_menu_open{0x80114728};
constexpr Global<ElementGroup> race_menu_group{0x8011472C};
constexpr Global<MenuPage> race_menu_page{0x80138870};
constexpr Global<s32> race_menu_selection{0x801391E0};

// Where each entry leads. A ghost race has given up its track to make room for packing the ghost, so it is loaded anew.
constexpr u32 next_screens[entry_count] = {
    0, state_race_load, state_race_kinds, state_race_options, state_car_setup, state_series, state_main_menu};

constexpr s32 lap_times_text = 0, menu_title_text = 63, entry_texts = 45;
constexpr s32 entries_top = 118;
constexpr u16 black = 0x0001;

extern Routine<bool(s32 entry)> race_mode_allows;
extern Routine<void(MenuPage page)> open_race_menu_page;
extern Routine<void()> close_race_menu, race_menu_input, draw_results_list;

GAME_ROUTINE(0x800F84B0, bool, race_mode_allows)(s32 entry)
{
    if (race_mode == RaceMode::Series)
        return entry == NextInSeries ? players[series_player].finished != 0 : entry < Again || entry > OtherCar;
    if (race_mode == RaceMode::Practice && (entry == Details || entry == Again)) return false;
    return entry != OtherKind && entry != NextInSeries;
}

GAME_ROUTINE(0x800F857C, void, open_race_menu_page, s0)(MenuPage page)
{
    if (page == race_menu_page) return;
    if (race_menu_page == MenuPage::Entries) close_text_panels(0);
    race_menu_page = page;
    if (page != MenuPage::Entries) return;

    select_font_locked(title_font);
    open_panel_behind(race_menu_place->x, race_menu_place->y,
                      measure_text_width(text_bank_strings[menu_title_text], whole_text), 1);
    select_font_locked(large_font);
    s32 width = 0, lines = 0;
    for (s32 entry = 0; entry < entry_count; ++entry) {
        if (!race_mode_allows(entry)) continue;
        width = std::max(width, measure_text_width(grouped_text(entry_texts, entry), whole_text));
        ++lines;
    }
    open_panel_behind(race_menu_place->x, entries_top, width, lines);
}

GAME_ROUTINE(0x800F8754, void, close_race_menu)()
{
    open_race_menu_page(MenuPage::None);
    close_text_panels(1);
    close_group(race_menu_group);
    race_menu_open = 0;
}

// The way to every screen leads through the start screen.
static void leave_for(u32 screen)
{
    sound_post_unload_group();
    release_race_resources();
    game_objects_clear();
    view_count = 1;
    setup_race_viewports(1);
    close_race_message_group();
    close_race_menu();
    target_screen_flags = screen;
    requested_state_flags = state_start_screen;
}

static void restart()
{
    close_race_menu();
    race_restart_flag = 1;
    sound_post_stop_all();
    leave_race();
}

static void move_selection(s32 step)
{
    do race_menu_selection = (race_menu_selection + entry_count + step) % entry_count;
    while (!race_mode_allows(race_menu_selection));
}

GAME_ROUTINE(0x800F87A0, void, race_menu_input)()
{
    if (menu_input_pressed & (button_start | button_a)) {
        play_menu_adjust_sound(menu_input_pressed);
        if (race_menu_selection == Details) open_race_menu_page(MenuPage::Details);
        else if (race_menu_selection == Again && race_mode != RaceMode::Ghost) restart();
        else if (u32(race_menu_selection) < entry_count) leave_for(next_screens[race_menu_selection]);
    } else if (menu_input_repeat & (button_up | button_down)) {
        play_menu_move_sound(menu_input_repeat);
        move_selection(vertical_step(menu_input_repeat));
    }
}

GAME_ROUTINE(0x800F8B70, void, run_race_menu_state)()
{
    if (!race_menu_open) {
        open_race_menu_page(MenuPage::Entries);
        race_menu_selection = MainMenu;
        move_selection(1);
        open_group(race_menu_group, race_menu_element);
        race_menu_open = 1;
    }
    cars_update_state_counters();

    if (front_end_aborted) {
        leave_for(state_start);
        clear_frame_buffer_dl(black);
    } else if (race_menu_page == MenuPage::Entries) {
        race_menu_input();
    } else if (menu_input_pressed & (button_start | button_a | button_b)) {
        play_menu_adjust_sound(button_b);
        open_race_menu_page(MenuPage::Entries);
    }
}

GAME_ROUTINE(0x8010221C, void, draw_results_list)()
{
    begin_texts();
    select_font_locked(title_font);
    draw_text_in_color(race_menu_place->x, race_menu_place->y, normal_colour, text_bank_strings[menu_title_text]);
    select_font_locked(large_font);
    for (s32 entry = 0, y = entries_top; entry < entry_count; ++entry) {
        if (!race_mode_allows(entry)) continue;
        const bool names_laps = entry == Details && !races_in_arena();
        draw_text_in_color(race_menu_place->x, y, choice_colour(entry == race_menu_selection),
                           names_laps ? text_bank_strings[lap_times_text] : grouped_text(entry_texts, entry));
        y += get_line_height();
    }
    end_texts();
    draw_race_summary();
}

GAME_ROUTINE(0x80102F30, HudResult, draw_hud_results_table)(HudElement&)
{
    if (race_menu_page == MenuPage::Entries) draw_results_list();
    else if (race_menu_page == MenuPage::Details) draw_race_details();
    return HudResult::Keep;
}

}
