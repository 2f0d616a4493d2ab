// The program's own options, and what they come to.
#pragma once

#include "settings/options.h"

#include <atomic>

namespace dravik {

using zarn::config::Config;

// Each is complete from its first use on.
Config& general_config();
Config& graphics_config();  // what the player chooses there is pending until it is saved
Config& sound_config();

// What a game has a use for. This one only rumbles.
struct GeneralTabOptions {
    bool has_rumble_strength = false, has_gyro_sensitivity = false, has_mouse_sensitivity = false;
};
Config& create_general_tab(const GeneralTabOptions& wanted);
bool has_rumble_strength_option();
bool has_mouse_sensitivity_option();
double get_mouse_sensitivity();  // in percent; 0 without the option

// Reads all settings. Once, when the folder is known and everyone who follows the settings has said so.
void load_settings();

// The full screen can be switched at any time, beside what is pending in the menu.
void toggle_fullscreen();

// What only the renderer finds out.
void update_refresh_rate_description(int rate);
void update_msaa_availability(bool sample_positions, std::uint32_t levels);  // a bit for each: 2 for 2X, 4 for 4X

// Once the player's own cartridge is there: some options then depend on code that nobody here has seen.
void update_scene_availability();

// What follows may be read by any thread at any time. It changes as soon as the player's choice holds, and is set from the
// first use of its group on.

inline std::atomic<bool> accessory_is_rumble_pak, accessory_is_both, pak_size_large;
inline std::atomic<bool> single_player_mode;  // every controller drives player 1
inline std::atomic<bool> rewind_enabled, save_ghosts_on, race_players_up_to_four, race_position_always;
inline std::atomic<bool> cursor_always_shown, cursor_shown_while_moving;
inline std::atomic<bool> debug_mode, background_input;
inline std::atomic<double> rumble_strength, joystick_deadzone, main_volume;  // in percent

enum class Resolution : std::uint32_t { Original, Double, OfWindow };
enum class FrameRate : std::uint32_t { OfGame, OfDisplay, Manual };
enum class HudPlacement : std::uint32_t { Original, Wide, OfWindow };
enum class Precision : std::uint32_t { Automatic, High, Standard };
enum class GraphicsApi : std::uint32_t { Automatic, D3D12, Vulkan };
inline std::atomic<Resolution> resolution;
inline std::atomic<std::uint32_t> downsampling;  // so many pixels in each direction become one, where it is not 0
inline std::atomic<std::uint32_t> antialiasing;  // 0 for none, 1 for 2X, 2 for 4X
inline std::atomic<Precision> precision;
inline std::atomic<GraphicsApi> graphics_api;
inline std::atomic<FrameRate> frame_rate;  // of what is shown
inline std::atomic<double> manual_frame_rate;
inline std::atomic<HudPlacement> hud_placement;
inline std::atomic<bool> full_screen, picture_fills_window, developer_mode;

inline std::atomic<std::uint32_t> game_frame_rate;  // pictures a second; 0 for as many as are shown
inline std::atomic<bool> reduced_input_lag;
inline std::atomic<bool> hires_font, hires_title;
inline std::atomic<float> draw_distance_scale, lod_distance_scale;
inline std::atomic<float> culling_radius;  // 0 as the game culls, negative for not at all
inline std::atomic<std::uint32_t> see_through_sort_level;
inline std::atomic<bool> ghost_arrows_after_scenery;
inline std::atomic<bool> split_screen_widened, split_screen_fills_window, split_screen_map_large, menu_ratio_expand;
inline std::atomic<bool> copy_frames_to_ram;  // holds from the game's next start on

inline std::atomic<bool> orvane_mix_high_quality;

// Banks of each controller's pak; 0 for none.
inline int pak_banks_for_game() { return accessory_is_rumble_pak ? 0 : pak_size_large ? 62 : 1; }

}
