/*
 * Runs the screen from one routine that is called in each frame: it builds the screen when it is
 * not yet shown, reads the buttons of the players who are not ready, and moves on once all are.
 * The buttons move a cursor over a player's options or change the one under it. is_ready and
 * ready_frames carry the end of the screen: the count begins again whenever a player becomes
 * ready, and the race starts when all are ready and it has reached frames_until_race. The ways out
 * share leave, which gives back what was loaded before it requests the next state.
 */
#include "game/frontend/car_setup/screen.h"

#include "game/frontend/car_setup/drum.h"
#include "game/frontend/car_setup/ghosts.h"
#include "game/frontend/car_setup/labels.h"
#include "game/frontend/car_setup/options.h"
#include "game/frontend/car_setup/parts.h"
#include "game/frontend/car_setup/turntables.h"
#include "game/menus/backdrop.h"
#include "game/menus/bindings.h"
#include "game/menus/menu_sounds.h"
#include "game/race/car_look/choice.h"
#include "game/race/rules.h"
#include "game/race/upwards.h"
#include "game/saves/profiles/profile_choices.h"
#include "game/saves/series_state.h"
#include "game/scene/viewports.h"
#include "game/sound/commands.h"
#include "game/sound/effects.h"
#include "game/vehicle/slots.h"

#include <algorithm>

namespace game::frontend::car_setup {

constexpr Global<u8> is_shown{0x803B28A8};
constexpr Global<ElementGroup> elements{0x803B28AC};
constexpr Global<s32[4]> scroll_positions{0x803BA038};
constexpr Global<u8[4]> may_change{0x803BA048}, may_restore{0x803BA04C};
constexpr Global<s32[4]> preview_sounds{0x803BA1D0};  // for mods: they end with the screen

constexpr u32 button_restore = 0x80;
constexpr u8 chosen_slot = 0xA0;
constexpr f32 music_fade_seconds = 3;

extern Routine<void()> init_car_setup_screen, exit_car_setup_screen;

// Of those that races have.
static std::span<const u8> shared_files()
{
    // The answer must be the same at the end of the screen as at its start, since
    // exit_car_setup_screen asks again to learn what to unload. The order counts too: without
    // expansion memory the last entry is left out.
    static constexpr u8 all[]{file::effects, file::race_screen_parts, file::race_screen};
    static constexpr u8 few[]{file::effects, file::small_race_screen};
    if (!track_leaves_room()) return few;
    return std::span(all).first(expansion_memory_flag ? 3 : 2);
}

static void build_views()
{
    projection_angle = menu_projection_angle;
    reset_projection();
    // Three players get four views, one of them without a player. A ghost race has one view for
    // the player and one for each ghost. The count must be settled before the viewports are set up
    // from it.
    view_count = player_count == 3 ? 4 : s32(player_count);
    if (race_mode == RaceMode::Ghost) {
        ghost_count = expansion_memory_flag ? most_ghosts : 1;
        view_count = 1 + ghost_count;
    }
    setup_menu_viewports(view_count);
    lay_out_drums();
}

static void admit(s32 player)
{
    cursors[player] = is_ready[player] = 0;
    scroll_positions[player] = may_change[player] = 1;
    // exit_car_setup_screen stops the sound that is noted here, so a number from an earlier visit
    // must not remain.
    preview_sounds[player] = no_sound;
    // The turntable is built from the player's car list and his position in it, so his choices
    // come first.
    load_choices(player);
    build_turntable(player);
    build_option_drum_items(player);
}

GAME_ROUTINE(0x803A0FD8, void, init_car_setup_screen)()
{
    setup_players();
    pick_ghost_opponents();
    for (const u8 id : shared_files()) resource_load(id, false, false, Storage::Fixed, nullptr);
    for (auto& of_view : car_transforms) std::ranges::generate(of_view, std::ref(transform_slot_alloc));
    std::fill_n(car_start_options.begin(), port_count, 0);
    build_views();
    load_car_models(true);
    load_car_images(true);
    create_view_overlays();
    for (Ptr<TextPanel>& box : boxes) box = open_hidden_panel();
    all_are_ready = 0;
    for (s32 player = 0; player < player_count; ++player) admit(player);
    open_group(elements, element_descriptors);
    views_reset_all();
    views_update();
    reset_player_inputs();
    is_shown = 1;
}

GAME_ROUTINE(0x8039D05C, void, exit_car_setup_screen)()
{
    for (const u8 id : shared_files()) unload_resource_group(id);
    std::ranges::for_each(boxes, close_panel);
    for (s32 player = 0; player < player_count; ++player) {
        remove_drum(player);
        remove_turntable(player);
        stop_sound(preview_sounds[player]);
    }
    remove_parts();
    close_group(elements);
    close_message_boxes();
    return_to_one_view();
    is_shown = 0;
}

static void leave(u32 next_state)
{
    exit_car_setup_screen();
    if (race_mode == RaceMode::Ghost) close_ghosts();
    request_game_state(next_state);
    ready_frames = 0;
}

static void start_race()
{
    sound_post_volume_fade_simple(0, music_fade_seconds);
    leave(state_race_load);
    if (race_mode == RaceMode::Series) rebuild_series();
    save_race_profile(false);
}

static void become_ready(s32 player)
{
    CarSlot& slot = car_slots[player];
    slot.flags = chosen_slot;
    slot.type = chosen_cars[player];
    std::ranges::copy(paints_of(player, slot.type), slot.colours);
    is_ready[player] = 1;
    ready_frames = 0;
}

static void change(s32 player, u32 buttons)
{
    // A step of 0 is the case of button_restore, which needs may_restore as well as may_change.
    const s32 step = sideways_step(buttons);
    if (!may_change[player] || (!step && !may_restore[player])) play_menu_sound(refusal_sound);
    else if (change_option(player, chosen_option(player), step)) play_menu_confirm_sound(buttons);
}

static void read_buttons(s32 player)
{
    const Input& input = player_inputs[player].input;
    const s32 count = option_counts[player];
    if (input.pressed & (button_start | button_a)) {
        play_menu_adjust_sound(input.pressed);
        become_ready(player);
    } else if (input.repeated & (button_up | button_down)) {
        play_menu_move_sound(input.repeated);
        // Adding count keeps the sum from falling below 0: with 12 options, a step of -1 from 0
        // gives (0 + 12 - 1) % 12 = 11.
        cursors[player] = (cursors[player] + count + vertical_step(input.repeated)) % count;
    } else if (input.repeated & (button_left | button_right | button_restore)) {
        change(player, input.repeated);
    }
    // With 10 options, cursor 0 gives 1, cursor 5 gives 4 and cursor 9 gives 7. With fewer than 4
    // options it stays at 1.
    scroll_positions[player] = std::max(std::min(cursors[player] - 1, count - 3), 1);
    may_change[player] = 1;
}

static void choose(s32 player)
{
    hide_panel(boxes[player]);
    read_buttons(player);
    const s32 last = std::exchange<s16>(last_cars[player], chosen_cars[player]);
    // On the first pass last is -1, so the profile is written to only when the player really
    // changes his car.
    if (last >= 0 && last != chosen_cars[player]) set_class_byte1(profile_of(player_inputs[player]), chosen_cars[player]);
    if (race_mode == RaceMode::Ghost) fit_ghost_boxes();
    compute_car_stats(player);
}

static void run()
{
    check_ghosts();
    // The screen is not built in this case, so the ghost opponents that init_car_setup_screen
    // would pick are picked here.
    if (is_passed(state_race_load)) return pick_ghost_opponents();
    if (!is_shown) init_car_setup_screen();
    update_car_turntables();
    if (has_a_player_lost_his_pak()) return leave(state_profiles);
    if (front_end_aborted) return leave(state_start_screen);

    ready_frames += 1;
    for (s32 player = 0; player < player_count; ++player) {
        // The first press of B takes back a player's readiness, and B from one who is not ready
        // leaves the screen. Once all were ready at the end of the last frame, B no longer counts.
        if (!all_are_ready && player_inputs[player].input.pressed & button_b && !std::exchange<u8>(is_ready[player], 0)) {
            play_menu_adjust_sound(button_b);
            return leave(state_race_options);
        }
        if (!is_ready[player]) choose(player);
        update_option_drum(player);
    }
    for (s32 player = 0; player < player_count; ++player)
        if (is_ready[player]) fit_ready_box(player);
    all_are_ready = std::all_of(is_ready.begin(), is_ready.begin() + player_count, std::identity());
    // The frame in which the last player becomes ready ends with a count of 0, so the race starts
    // in the tenth frame after it.
    if (all_are_ready && ready_frames >= frames_until_race) start_race();
}

}

namespace game::frontend {

GAME_ROUTINE(0x803A1EAC, void, run_car_setup_screen)() { car_setup::run(); }

}
