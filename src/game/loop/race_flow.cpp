#include "game/loop/race_flow.h"

#include "game/core/clock.h"
#include "game/core/devices/controllers.h"
#include "game/core/race_rules.h"
#include "game/frontend/screens.h"
#include "game/hud/setup.h"
#include "game/loop/states.h"
#include "game/menus/controls/screen.h"
#include "game/menus/menu_sounds.h"
#include "game/menus/pause_box.h"
#include "game/menus/settings/settings_screens.h"
#include "game/race/course/loading.h"
#include "game/race/course/objects.h"
#include "game/race/ending.h"
#include "game/race/feedback.h"
#include "game/race/recordings.h"
#include "game/saves/paks/pak_scan.h"
#include "game/scene/game_objects.h"
#include "game/scene/upwards.h"
#include "game/scene/viewports.h"
#include "game/sound/listeners.h"
#include "game/vehicle/car.h"
#include "game/vehicle/car_sounds.h"
#include "game/vehicle/slots.h"

namespace game {

constexpr Global<f32> pause_fade{0x801242A8};
constexpr f32 seconds_without_question = 15;  // a race that has hardly begun is given up at once
constexpr u32 buttons_back = button_start | button_b;

static u32 pressed() { return player_inputs[race_menu_player].input.pressed; }

static void pause(s32 player)
{
    race_menu_player = player;
    race_menu_pad_missing = !controllers[player].connected;
    race_menu_cursor = PauseItem::Resume;
    set_menu_box_kind(MenuBox::Pause);
    game_clock_pause();
    race_stop_all_sounds();
    sound_post_volume_fade(0, pause_fade, 1, 0);
    free_player_sound_slots();
    pause_race_feedback();
    reset_state_record_list();
    set_player_flag_b(all_ports, 1);
    play_menu_sound(pause_sound);
}

static void close_menu()
{
    set_menu_box_kind(MenuBox::None);
    game_clock_resume();
}

static void resume()
{
    close_menu();
    restore_player_listeners();
    race_resume_all_sounds();
    start_race_music(1);
    if (!(state_flags & state_countdown)) start_race_music(0);  // As the game does: it starts twice.
    resume_race_feedback();
    set_player_flag_b(all_ports, 0);
}

static void leave(bool restarts)
{
    race_restart_flag = restarts;
    close_menu();
    race_stop_all_sounds();
    leave_race();
}

// A race that has started goes on to its results.
static void give_up(MenuBox question)
{
    if (question == MenuBox::Restart || !(state_flags & state_race_runs)) return leave(question == MenuBox::Restart);
    race_end_request = 1;
    close_menu();
    race_stop_all_sounds();
}

static void ask(MenuBox question)
{
    if (race_clock >= seconds_without_question) return set_menu_box_kind(question);
    race_restart_flag = question == MenuBox::Restart;
    give_up(question);
}

static void choose(PauseItem item)
{
    switch (item) {
    case PauseItem::Resume: return resume();
    case PauseItem::Settings: return set_menu_box_kind(MenuBox::Settings);
    case PauseItem::Controls: controls::is_open[race_menu_player] = 1; return set_menu_box_kind(MenuBox::Controls);
    case PauseItem::Sound: return set_menu_box_kind(MenuBox::Sound);
    case PauseItem::ScreenPosition: return set_menu_box_kind(MenuBox::ScreenPosition);
    case PauseItem::RumblePaks: return set_menu_box_kind(MenuBox::RumblePaks);
    case PauseItem::Restart: return ask(MenuBox::Restart);
    case PauseItem::Leave: return ask(MenuBox::Leave);
    }
}

static void run_items()
{
    if (pressed() & button_a) {
        play_menu_sound(confirm_sound);
        choose(race_menu_cursor);
    } else if (pressed() & (button_up | button_down)) {
        play_menu_move_sound(pressed());
        const s32 step = pressed() & button_up ? pause_item_count - 1 : 1;
        race_menu_cursor = PauseItem((s32(PauseItem(race_menu_cursor)) + step) % pause_item_count);
    } else if (pressed() & buttons_back) {
        play_menu_adjust_sound(pressed());
        resume();
    }
}

static void go_back_on(u32 buttons)
{
    if (!(pressed() & buttons)) return;
    play_menu_adjust_sound(pressed());
    set_menu_box_kind(MenuBox::Pause);
}

static void run_question()
{
    if (pressed() & (button_left | button_right)) {
        race_menu_confirm = !race_menu_confirm;
        play_menu_confirm_sound(pressed());
    }
    if (!(pressed() & button_a)) go_back_on(buttons_back);
    else if (race_menu_confirm) give_up(open_menu_box());
    else set_menu_box_kind(MenuBox::Pause);
}

static void watch_for_pause()
{
    for (s32 player = 0; player < view_count; ++player)
        if (player_inputs[player].input.pressed & button_start || !controllers[player].connected) return pause(player);
}

static void follow_controller()
{
    const bool missing = !controllers[race_menu_player].connected;
    if (missing == bool(race_menu_pad_missing)) return;
    race_menu_pad_missing = missing;
    if (open_menu_box() < MenuBox::Sound || open_menu_box() > MenuBox::Settings) update_title_panel();
}

GAME_ROUTINE(0x800DB81C, void, update_race_flow)()
{
    if (open_menu_box() != MenuBox::None) pak_scan_game_notes(0, 0);
    switch (open_menu_box()) {
    case MenuBox::None: watch_for_pause(); break;
    case MenuBox::Pause: run_items(); break;
    case MenuBox::Sound: run_sound_screen(); break;
    case MenuBox::ScreenPosition: screen_position_menu_update(); break;
    case MenuBox::Controls: run_controls_screen(); break;
    case MenuBox::Settings: run_settings_screen(); break;
    case MenuBox::RumblePaks: go_back_on(button_a | buttons_back); break;
    case MenuBox::Restart:
    case MenuBox::Leave: run_question(); break;
    }
    if (open_menu_box() == MenuBox::None) return;
    follow_controller();
    if (front_end_aborted) leave(false);
}

GAME_ROUTINE(0x800D5A04, void, leave_race)()
{
    update_countdown_display(0);
    close_race_panels();
    close_race_message_group();
    for (s32 i = 0; i < active_car_count; ++i) reset_car_feedback_state(cars[i].index);
    pause_race_feedback();
    free_player_sound_slots();
    game_objects_clear();
    race_stop_all_sounds();

    if (race_restart_flag) {
        request_game_state(state_race_load);
    } else {
        finish_mode2_recordings();
        sound_post_unload_group();  // or its music, which a pause in the countdown starts, would go on in the menus
        release_race_resources();
        view_count = 1;
        setup_race_viewports(1);
        request_game_state(state_start_screen);
        update_game_mode();
        frontend::run_start_screen();
    }
    reset_player_inputs();
}

}
