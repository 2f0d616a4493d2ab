#include "game/loop/states.h"

#include "game/core/clock.h"
#include "game/core/data/files.h"
#include "game/core/data/heap.h"
#include "game/core/data/overlays.h"
#include "game/core/data/resources.h"
#include "game/core/devices/controllers.h"
#include "game/core/frame.h"
#include "game/core/game_state.h"
#include "game/core/race_rules.h"
#include "game/core/settings.h"
#include "game/library/memory.h"
#include "game/loop/demo_race.h"
#include "game/race/rules.h"
#include "game/saves/paks/pak_scan.h"
#include "game/saves/profiles/profile_files.h"
#include "game/saves/records.h"
#include "game/scene/nodes.h"
#include "game/scene/viewports.h"
#include "game/sound/system.h"
#include "game/text/font.h"

#include <algorithm>

namespace game {

namespace {

struct GameState {
    u32 bit;
    void (*enter)() = [] {};
    void (*leave)() = nullptr;
};

}

constexpr u8 front_end_files[] = {file::front_end, file::front_end_panels, file::front_end_cursors};

constexpr Global<u32> front_end_wanted{0x801174C0};
constexpr Global<u8[3]> background{0x80114691};

// Until the sounds have their new volume.
constexpr Global<f32> front_end_fade{0x80123FB4}, start_screen_fade{0x80123FB8}, menu_music_fade{0x80123FBC};
constexpr s32 menu_music = 6;

// Before the game begins anew.
constexpr Global<u8> unread_start_flag{0x80146205}, other_unread_start_flag{0x80149774};
constexpr f32 start_seconds = 30;

extern Routine<void()> leave_game_state;
extern Routine<void(bool loaded)> set_frontend_overlay;
extern Routine<void()> release_frontend_resources, load_frontend_resources, release_font_resources;
extern Routine<void(u8 id)> ensure_resource_loaded;
extern Routine<void()> reset_frontend_state;

GAME_ROUTINE(0x800C8FA4, void, set_frontend_overlay)(bool loaded)
{
    if (bool(front_end_wanted) == loaded) return;
    if (loaded) {
        mode_overlay_unload();
        frontend_overlay_load();
    } else {
        frontend_overlay_unload();
    }
    front_end_wanted = loaded;
}

static Resource load(u8 id) { return resource_load(id, false, false, Storage::Fixed, nullptr); }

static void release(u8 id)
{
    if (const Resource resource = resource_find(id, Storage::Any)) resource_release(resource);
}

GAME_ROUTINE(0x800C70BC, void, release_frontend_resources)()
{
    for (const u8 id : front_end_files) release(id);
}

GAME_ROUTINE(0x800C9334, void, ensure_resource_loaded, t0)(u8 id)
{
    if (!resource_find(id, Storage::Any)) resource_retain(load(id));
}

GAME_ROUTINE(0x800C937C, void, load_frontend_resources)()
{
    for (const u8 id : front_end_files) ensure_resource_loaded(id);
}

GAME_ROUTINE(0x800C90E0, void, release_font_resources)()
{
    for (u8 font = 0; font < font_count; ++font) {
        release(file::font_glyphs + font);
        release(file::font_pages + font);
    }
}

GAME_ROUTINE(0x800C9480, void, reset_frontend_state)()
{
    reset_menu_state_tables();
    clear_best_times();
    for (auto& name : name_table) std::ranges::fill(name, 0);
    std::ranges::fill(name_ages, 0);
}

// Without the memory expansion, the sound system is as large as the state leaves room for.
static void start_menu_sound()
{
    if (expansion_memory_flag) return;
    start_sound_system(32, 16, 16, 5, 64, 1.0f, 200.0f, 0);
    sound_free_slot_pools();
}

static void start_race_sound()
{
    if (!expansion_memory_flag) start_sound_system(8, 8, 0, 0, 0, 1.0f, 200.0f, 0);
}

static void unload_front_end()
{
    release_frontend_resources();
    release_font_resources();
    unload_scene();
}

static void load_front_end(f32 fade)
{
    release_font_resources();
    unload_scene();
    start_menu_sound();
    sound_post_volume_fade(f32(setting(Setting::EffectVolume)) / 10, fade, 0, 1);
    set_frontend_overlay(true);
    track_mirror_flag = 0;  // or the menus' models would be read for the mirrored race that has just ended
    load_frontend_resources();
}

static void first_controller_uses_menus()
{
    set_player_flag_a(all_ports, 0);
    set_player_flag_a(0, 1);
}

static void show_menu()
{
    first_controller_uses_menus();
    set_player_flag_b(all_ports, 1);
}

static void show_menu_to_all_players()
{
    for (s32 player = 0; player < player_count; ++player) {
        set_player_flag_a(player, 1);
        set_player_flag_b(player, 1);
    }
    for (s32 port = std::max<s32>(player_count, 0); port < port_count; ++port) set_player_flag_a(port, 0);
}

static void enter_start()
{
    menu_was_open = title_was_seen = paks_started = start_completed = 0;
    unread_start_flag = other_unread_start_flag = 0;
    unload_scene();
    start_menu_sound();
    set_frontend_overlay(true);
    player_count = view_count = 1;
    setup_players();
    game_clock_start_timer(start_seconds);
    for (int frames = 0; frames < 3; ++frames) wait_next_frame();
    reset_frontend_state();
    requested_state_flags = state_boot_screen;
}

static void enter_front_end()
{
    load_front_end(front_end_fade);
    show_menu();
}

static void return_profiles()
{
    for (s32 i = 0; i < player_count; ++i)
        if (const ProfileReference profile = player_inputs[i].save_profile; profile && (*profile)->note)
            set_note_in_use((*profile)->note, 0);
}

static void start_menu_music()
{
    if (!expansion_memory_flag || target_screen_flags & race_stages || setting(Setting::Music) >= menu_music_off) return;
    sound_post_volume_fade(f32(setting(Setting::MusicVolume)) / 10, menu_music_fade, 1, 0);
    sound_post_load_group(menu_music, 1);
}

static void enter_start_screen()
{
    constexpr u32 screens_with_profiles = 0x7CDFC0;
    load_front_end(start_screen_fade);
    if (!(target_screen_flags & screens_with_profiles)) return_profiles();
    show_menu();
    start_menu_music();
    steering_mirrored = 0;
}

static void release_open_profiles()
{
    for (const ProfileReference profile : Nodes<Profile>(open_profiles)) pak_file_release(profile);
}

static void enter_demo_race()
{
    release_open_profiles();
    unload_front_end();
    start_race_sound();
    set_frontend_overlay(false);
    if (expansion_memory_flag) mode_overlay_load();
}

static void select_race_fonts()
{
    for (const s32 font : {13, 10, 11, 12, 4, 1, 2, 3, 9, 8, 5, 6, 7}) select_font_locked(font);
}

// A race that is driven again keeps its scene.
static void enter_race_load()
{
    const bool needs_overlay = race_mode >= RaceMode::Tricks && race_mode <= RaceMode::Battle;
    if (!race_restart_flag) unload_front_end();
    set_frontend_overlay(false);
    if (!race_restart_flag) {
        if (!needs_overlay) start_race_sound();
        if (!expansion_memory_flag && race_mode == RaceMode::Battle) sound_alloc_slot_pools(5, 64, 1.0f, 200.0f, 0);
    }
    if (needs_overlay || expansion_memory_flag) mode_overlay_load();
    if (!race_restart_flag) select_race_fonts();
    set_player_flag_b(all_ports, 0);
}

// The first one whose bit is set counts.
constexpr GameState states[] = {
    {state_start, enter_start},
    {state_boot_screen, enter_front_end},
    {state_pak_check},
    {state_start_screen, enter_start_screen},
    {state_demo_race, enter_demo_race, end_demo_race},
    {state_main_menu, show_menu},
    {state_profiles, show_menu_to_all_players},
    {state_race_kinds, first_controller_uses_menus},
    {state_settings | state_controls | state_sounds | state_screen_position | state_records | state_unlockable_options},
    {state_series, [] { load(file::series); }, [] { unload_resource_group(file::series); }},
    {state_car_setup,
     [] {
         load(file::car_setup);
         show_menu_to_all_players();
     },
     [] {
         unload_resource_group(file::car_setup);
         unload_scene();
     }},
    {state_race_options,
     [] {
         load(file::race_options);
         first_controller_uses_menus();
     },
     [] { unload_resource_group(file::race_options); }},
    {state_race_load, enter_race_load},
    {state_race_end, [] { set_player_flag_b(all_ports, 1); }},
    {state_race_menu, [] { pak_scan_game_notes(1, 0); }},
    {state_unused_models,
     [] {
         release_frontend_resources();
         unload_scene();
         load(file::unused_models);
     },
     [] {
         unload_resource_group(file::unused_models);
         load_frontend_resources();
     }},
    {state_unused_texts, [] {}, [] { release_font_resources(); }},
};

GAME_ROUTINE(0x800CA300, void, leave_game_state)()
{
    for (const GameState& state : states)
        if (state.leave && state_flags & state.bit) return state.leave();
}

GAME_ROUTINE(0x800CA3B4, void, update_game_mode)()
{
    if (state_flags == requested_state_flags) return;
    leave_game_state();
    state_flags = requested_state_flags;
    const u32 entered = state_flags;
    const auto state = std::ranges::find_if(states, [=](const GameState& state) { return entered & state.bit; });
    if (state != std::end(states)) state->enter();

    if (!(state_flags & screen_states)) return;
    for (s32 view = 0; view < 2; ++view) set_viewport_params(1000, 999, background[0], background[1], background[2], 255, view);
}

}
