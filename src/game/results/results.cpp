#include "game/results/results.h"

#include "game/core/clock.h"
#include "game/core/game_state.h"
#include "game/core/settings.h"
#include "game/menus/menu_sounds.h"
#include "game/race/ending.h"
#include "game/results/best_times.h"
#include "game/results/code_page.h"
#include "game/results/ghost_page.h"
#include "game/results/names.h"
#include "game/results/record_updates.h"
#include "game/results/unlocks.h"
#include "game/saves/awards.h"
#include "game/saves/paks/pak_scan.h"
#include "game/saves/records.h"
#include "game/saves/series_state.h"
#include "game/vehicle/player.h"
#include "game/vehicle/progress.h"

#include <algorithm>

namespace game {

constexpr Global<u8> results_processed{0x801148A4}, has_series_code{0x80143CE8};
constexpr Global<ElementGroup> results_group{0x801148CC};

constexpr s32 results_music = 5;
constexpr f32 seconds_to_answer = 600, seconds_for_list = 15, seconds_for_only_list = 30;
constexpr u32 buttons_to_go_on = button_start | button_a;

extern Routine<void()> process_race_results, update_results_acknowledge, leave_results;

static void close_pages()
{
    std::ranges::for_each(results_panels, close_panel);
    close_code_page();
    close_ghost_page();
    close_best_times();
}

static void open_player_panels()
{
    for (s32 player = 0; player < player_count; ++player) {
        const ResultsArea& area = results_area(player);
        results_panels[player] = open_panel(area.x, area.y, area.x + area.width, area.y + area.height);
    }
}

static void show_best_times(s32 list)
{
    open_best_times(list);
    game_clock_start_timer(list == best_ghost_races ? seconds_for_only_list : seconds_for_list);
}

GAME_ROUTINE(0x800F1114, void, leave_results)()
{
    close_pages();
    keep_ghost_in_memory();
    results_processed = 0;
    requested_state_flags = state_race_menu;
}

GAME_ROUTINE(0x800F1210, void, show_results_page, s2)(ResultsPage page)
{
    if (page == results_page) return;
    close_group(results_group);
    close_pages();
    results_page = page;
    if (page == ResultsPage::None) return leave_results();

    game_clock_start_timer(seconds_to_answer);
    if (page == ResultsPage::Unlocks || page == ResultsPage::Names) open_player_panels();
    else if (page == ResultsPage::Code) open_code_page();
    else if (page == ResultsPage::Ghost) open_ghost_page();
    else if (page == ResultsPage::BestTimes) show_best_times(race_mode == RaceMode::Ghost ? best_ghost_races : best_laps);
    open_group(results_group, results_element);
}

static bool keeps_best_times()
{
    return race_mode == RaceMode::Single || race_mode == RaceMode::Ghost || race_mode == RaceMode::Series;
}

static ResultsPage page_after_unlocks()
{
    return has_series_code ? ResultsPage::Code : keeps_best_times() ? ResultsPage::Names : ResultsPage::None;
}

static void start_results_music()
{
    sound_post_unload_group();
    if (setting(Setting::Music) >= menu_music_off) return;
    sound_post_load_group(results_music, 1);
    sound_post_volume_fade(f32(setting(Setting::MusicVolume)) / 10, results_music_fade, 1, 0);
}

// A guest gets a code to go on with.
static void count_series_race()
{
    const Local<u8> places(most_cars);
    for (s32 car = 0; car < most_cars; ++car) places[car] = players[car].race_position;
    const s32 race = series_race_number;
    const bool has_arrived = result_laps[series_player] == race_laps;  // who doesn't is given the longest time there is
    record_series_race(places, has_arrived ? f32(players[series_player].finish_time) : seconds_for_race());
    series_race_number = race;

    has_series_code = !(*profile_of(player_inputs[series_player]))->note && race + 1 < series_length;
    if (has_series_code) make_series_code(series_code);
}

GAME_ROUTINE(0x800F5F90, void, process_race_results)()
{
    new_ghost = nullptr;
    start_results_music();
    remember_unlocks();
    update_mode_records();
    results_page = ResultsPage::None;
    results_processed = 1;
    has_series_code = 0;
    if (race_mode == RaceMode::Series && players[series_player].finished) count_series_race();
    update_award_tables();

    bool any_unlocks = false;
    for (s32 player = 0; player < player_count; ++player) {
        any_unlocks |= shows_unlocks[player] = have_unlocks_changed(player);
        enters_name[player] = 0;
    }
    results_course = selected_course();
    if (keeps_best_times()) prepare_name_entry();
    reset_player_inputs();

    const ResultsPage first = any_unlocks ? ResultsPage::Unlocks : page_after_unlocks();
    first == ResultsPage::None ? leave_results() : show_results_page(first);
}

static bool goes_on(u32 pressed)
{
    if (!(pressed & buttons_to_go_on) && !game_clock_timer_expired()) return false;
    play_menu_adjust_sound(pressed);
    return true;
}

GAME_ROUTINE(0x800F2718, void, update_results_acknowledge)()
{
    for (s32 player = 0; player < player_count; ++player) {
        if (shows_unlocks[player] != 1) close_panel(results_panels[player]);
        else if (goes_on(player_inputs[player].input.pressed)) shows_unlocks[player] = 0;
    }
    if (std::count(shows_unlocks.begin(), shows_unlocks.begin() + player_count, 1) == 0)
        show_results_page(page_after_unlocks());
}

static void run_code_page()
{
    for (s32 player = 0; player < player_count; ++player)
        if (goes_on(player_inputs[player].input.pressed)) show_results_page(ResultsPage::Names);
}

static void run_names_page()
{
    bool done = true;
    for (s32 player = 0; player < player_count; ++player) {
        if (enters_name[player] != 1) close_panel(results_panels[player]);
        else done = false, update_name_entry(player);
    }
    if (done) show_results_page(pack_recording() ? ResultsPage::Ghost : ResultsPage::BestTimes);
}

// Unless the players turn the page, the second list follows the first by itself.
static void run_best_times_page()
{
    const u32 pressed = menu_input_pressed;
    if (race_mode != RaceMode::Ghost && pressed & (button_left | button_right)) {
        play_menu_confirm_sound(pressed);
        show_best_times(shown_list == best_laps ? best_average_laps : best_laps);
    } else if (shown_list == best_laps && game_clock_timer_expired()) {
        show_best_times(best_average_laps);
    } else if (goes_on(pressed)) {
        show_results_page(ResultsPage::None);
    }
}

GAME_ROUTINE(0x800F64D4, void, update_results)()
{
    if (!results_processed) {
        process_race_results();
        pak_scan_game_notes(1, 0);
        write_dirty_pak_notes(0);
    }
    if (front_end_aborted) return show_results_page(ResultsPage::None);
    switch (results_page) {
    case ResultsPage::None: return;
    case ResultsPage::Unlocks: return update_results_acknowledge();
    case ResultsPage::Code: return run_code_page();
    case ResultsPage::Names: return run_names_page();
    case ResultsPage::Ghost: pak_scan_game_notes(0, 0); return update_save_screen();
    case ResultsPage::BestTimes: return run_best_times_page();
    }
}

}
