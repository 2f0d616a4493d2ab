#include "game/loop/game_loop.h"

#include "game/core/clock.h"
#include "game/core/devices/controllers.h"
#include "game/core/devices/scheduler.h"
#include "game/core/display_list.h"
#include "game/core/frame.h"
#include "game/core/game_state.h"
#include "game/core/race_rules.h"
#include "game/hooks.h"
#include "game/library/format.h"
#include "game/library/memory.h"
#include "game/loop/picture.h"
#include "game/loop/race_frame.h"
#include "game/loop/screens.h"
#include "game/loop/states.h"
#include "game/saves/paks/notes.h"
#include "game/scene/flat.h"
#include "game/scene/game_objects.h"
#include "game/scene/nodes.h"
#include "game/scene/views.h"
#include "game/text/elements.h"
#include "game/text/font.h"
#include "game/text/text.h"
#include "game/text/text_bank.h"
#include "game/text/text_style.h"
#include "game/vehicle/player.h"

namespace game {

constexpr Global<u32> frame_counter{0x80142AFC};
constexpr Global<u8> game_frame_started{0x801146EC};

// Shown when nobody has touched a controller for long.
constexpr f32 idle_time = 300;
constexpr u32 states_without_idling = state_start | state_boot_screen | state_pak_check | state_start_screen | state_demo_race;
constexpr Global<ElementDescriptor> idle_overlay_descriptor{0x801146C4};

// A line that runs across the screen while a player's controller is missing.
constexpr s32 warning_start = 320;
constexpr u32 states_without_warning = state_start | state_boot_screen;
constexpr u32 states_with_warning_on_top = state_pak_check | state_start_screen | state_demo_race;
constexpr Global<s32> warning_x{0x801146F8};
constexpr Global<s32> warned_player{0x801613B0};
constexpr Text warning_number_format{0x80120308}, warning_format{0x8012030C};
constexpr s32 first_warning_text = 124;

extern Routine<void()> draw_controller_warning;
extern Routine<f32()> seconds_since_input;

// Reached only by their addresses.
extern Routine<void()> wait_next_frame_if_frame_thread;
extern Routine<f32(const Vec3& v, const Mat3& axes)> vec3_dot_mat3_row1;

GAME_ROUTINE(0x800FD41C, f32, seconds_since_input)() { return f32(retrace_count - last_input_tick) * seconds_per_tick; }

static void update_idle_overlay()
{
    const bool idle = seconds_since_input() > idle_time && !(state_flags & states_without_idling);
    if (idle == bool(idle_overlay)) return;
    if (idle) open_group(idle_overlay, idle_overlay_descriptor);
    else close_group(idle_overlay);
}

// For a frame after a change of state: what the last one drew is dropped, and the clock stands still.
static void start_frame_at_once()
{
    while (gfx_tasks_in_flight != 0) yield_hook();
    screen_list.start(nullptr);
    begin_gfx_frame();
    frame_commands = scene_list.position();
    update_player_inputs();
}

void draw_scene_between_hooks()
{
    dravik::scene_hook(true);
    draw_frame(0);
    dravik::scene_hook(false);
}

static void draw()
{
    run_hud_element_callbacks();
    game_objects_update();
    views_update();
    draw_scene_between_hooks();
}

GAME_ROUTINE(0x800FD464, bool, game_frame)()
{
    if (!game_frame_started) frame_counter = 0, game_frame_started = 1;
    if (requested_state_flags == state_flags) wait_next_frame();
    else start_frame_at_once();
    dravik::frame_start_hook();
    dravik::reset_rewind_hook();
    update_idle_overlay();
    write_dirty_pak_notes(true);  // what a player has changed or won stays, whenever he ends the program

    update_game_mode();
    if (state_flags & screen_states) dispatch_screen();
    if (state_flags & (state_countdown | state_race_runs)) {
        update_race_flow();
        if (open_menu_number != 0) {
            draw();
            return true;
        }
    }
    if (state_flags & race_states) race_frame();

    const bool stays = requested_state_flags == state_flags;
    if (stays) {
        dravik::rewind_frame_hook();
        draw_controller_warning();
        draw();
    }
    frame_counter += 1;
    return stays;
}

static s32 find_missing_controller(s32 players)
{
    s32 player = 0;
    while (player < players && controllers[player].connected) ++player;
    return player;
}

GAME_ROUTINE(0x800FBC30, void, draw_controller_warning)()
{
    const s32 players = std::max(players_at_screen(), 0);
    warned_player = find_missing_controller(players);
    if (warned_player == players) {
        warning_x = warning_start;
        return;
    }

    const Local<u8> number(8), line(256);
    const Ptr<Text> texts = Ptr<Text>(text_bank_strings) + first_warning_text;
    game_sprintf(number, warning_number_format, warned_player + 1);
    const Text shown_number = number;
    game_sprintf(line, warning_format, texts[0], shown_number, texts[1], shown_number, texts[2], players, texts[3]);
    game_strcat(line, texts[4]);

    select_font_locked(plain_font);
    set_text_color(pulsing_colour);
    if (!(state_flags & states_without_warning)) draw_text(warning_x, state_flags & states_with_warning_on_top ? 8 : 205, line);
    warning_x -= begun_console_frames();
    if (warning_x < -measure_text_width(line, whole_text)) warning_x = warning_start;
}

GAME_ROUTINE(0x800FBBFC, void, wait_next_frame_if_frame_thread)()
{
    if (osGetThreadId(nullptr) == frame_thread_id) wait_next_frame();
}

GAME_ROUTINE(0x800FD724, f32, vec3_dot_mat3_row1)(const Vec3& v, const Mat3& axes) { return dot(v, axes.up); }

}
