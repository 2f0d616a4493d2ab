// The options of the picture.

#include "settings/table.h"

namespace dravik {

static std::string framerate_description(int rate)
{
    return "Sets the game's output framerate. This option does not affect gameplay.<br /><br />Note: If you have issues with "
           "<zarn-color primary>Display</zarn-color> mode while using an external frame limiter, use <zarn-color "
           "primary>Manual</zarn-color> mode instead and configure it to that same frame limit.<br /><br /><zarn-color "
           "primary>Detected display refresh rate: " +
           std::to_string(rate) + "hz</zarn-color>";
}

static std::vector<OptionRow> graphics_options()
{
    return {
        {{"developer_mode", "Dev Mode", "Enables developer features.", BoolOptionData{false}, true}, {sets(developer_mode)}},
        {{"res_option", "Resolution",
          "Sets the output resolution of the game. <zarn-color primary>Original</zarn-color> matches the game's original 240p "
          "resolution. <zarn-color primary>Original 2x</zarn-color> will render at 480p. <zarn-color primary>Auto</zarn-color> "
          "will scale based on the game window's resolution.",
          one_of({"Original", {"Original2x", "Original 2x"}, "Auto"}, 2)},
         {sets(resolution)}},
        {{"ds_option", "Downsampling Quality",
          "Renders at a higher resolution and scales it down to the output resolution for increased quality. Only available in "
          "<zarn-color primary>Original</zarn-color> and <zarn-color primary>Original 2x</zarn-color> resolution.<br /><br "
          "/>Note: <zarn-color primary>4x</zarn-color> downsampling quality at <zarn-color primary>Original 2x</zarn-color> "
          "resolution may cause performance issues on low end devices, as it will cause the game to render <zarn-color "
          "warning>at almost 4k internal resolution</zarn-color>.",
          EnumOptionData{{{0, "Off", "Off"}, {2, "2x", "2x"}, {4, "4x", "4x"}}, 0, true}},
         {sets(downsampling)}},
        {{"ar_option", "Aspect Ratio",
          "Sets the horizontal aspect ratio. <zarn-color primary>Original</zarn-color> uses the game's original 4:3 aspect "
          "ratio. <zarn-color primary>Expand</zarn-color> will adjust to match the game window's aspect ratio.",
          one_of({"Original", "Expand"}, 1)},
         {sets(picture_fills_window, {false, true})}},
        {{"wm_option", "Window Mode",
          "Sets whether the game should display <zarn-color primary>Windowed</zarn-color> or <zarn-color "
          "primary>Fullscreen</zarn-color>. You can also use <zarn-color primary>F11</zarn-color> or <zarn-color primary>Alt + "
          "Enter</zarn-color> to toggle this option.",
          one_of({"Windowed", "Fullscreen"}, 0)},
         {sets(full_screen, {false, true})}},
        {{"rr_option", "Framerate", framerate_description(60), one_of({"Original", "Display", "Manual"}, 1)},
         {sets(frame_rate)}},
        {{"rr_manual_value", "", framerate_description(60), NumberOptionData{.min = 20, .max = 240, .default_value = 60}},
         {sets(manual_frame_rate)}},
        {{"msaa_option", "MS Anti-Aliasing",
          "Sets the multisample anti-aliasing (MSAA) quality level. This reduces jagged edges in the final image at the "
          "expense of rendering performance.<br /><br /><zarn-color primary>Note: This option won't be available if your GPU "
          "does not support programmable MSAA sample positions, as it is currently required to avoid rendering "
          "glitches.</zarn-color>",
          one_of({"None", {"MSAA2X", "2X"}, {"MSAA4X", "4X"}}, 1)},
         {sets(antialiasing)}},
        {{"hr_option", "HUD Placement",
          "Adjusts the placement of HUD elements to fit the selected aspect ratio. <zarn-color primary>Expand</zarn-color> "
          "will use the aspect ratio of the game's output window.",
          one_of({"Original", {"Clamp16x9", "16:9"}, "Expand"}, 1)},
         {sets(hud_placement)}},
        {{"api_option", "Graphics API", "Selects the graphics API to use.", one_of({"Auto", "D3D12", "Vulkan"}, 0), true},
         {sets(graphics_api)}},
        {{"hpfb_option", "High Precision Framebuffer", "Sets whether to use a high precision framebuffer.",
          one_of({"Auto", "On", "Off"}, 2), true},
         {sets(precision)}},
        {{"game_frame_rate", "Game Frame Rate",
          "How often the game draws a new frame. The original draws on every other screen refresh, 30 times a second. Car "
          "physics and timers follow real time, so a race runs at the same speed at any rate.<br/><b>Match Framerate:</b> a "
          "new frame for every frame <zarn-color primary>Framerate</zarn-color> above presents, so Display draws at the "
          "monitor's refresh rate and Manual at its value (60 at least).",
          one_of({{"Original", "30 FPS (Original)"}, {"60", "60 FPS"}, {"MatchFramerate", "Match Framerate"}}, 1)},
         {sets(game_frame_rate, {30, 60, 0})}},
        {{"input_lag", "Input Lag",
          "<b>Reduced:</b> each frame is drawn as soon as the game has worked it out, so what you press shows on screen one "
          "frame sooner (17 ms at 60 fps). At 30 FPS (Original) Game Frame Rate it changes nothing.<br/><b>Original:</b> each "
          "frame waits for the next refresh before it is drawn, as on the console.",
          one_of({"Reduced", "Original"}, 0)},
         {sets(reduced_input_lag, {true, false})}},
        {{"hires_font", "Hi-res Font",
          "Draws the menu and HUD text from smooth, 4x upscaled copies of the game's fonts instead of the blocky originals. "
          "The copies are made from your ROM as each font first appears, and kept in the app folder.<br/>Texture packs you "
          "enable take priority.",
          one_of({"Off", "On"}, 1)},
         {sets(hires_font, {false, true})}},
        {{"hires_title", "Hi-res Title Screen",
          "Draws the title screen from a smooth, 4x upscaled copy of its picture instead of the 240p original. The copy is "
          "made from your ROM when the title first appears, and kept in the app folder.<br/>Texture packs you enable take "
          "priority.",
          one_of({"Original", "On"}, 1)},
         {sets(hires_title, {false, true})}},
        {{"draw_distance", "Draw Distance",
          "How far away scenery is still drawn, as a multiple of the original distance. Farther scenery, like a building far "
          "down the road, appears sooner instead of popping in. Most of what the original leaves out is hidden behind "
          "something nearer anyway, so the difference shows only in places.",
          one_of({"Original", {"Far", "4x"}, {"Farthest", "16x"}}, 1)},
         {sets(draw_distance_scale, {1, 4, 16})}},
        {{"level_of_detail", "Level of Detail",
          "How far away models keep their detailed versions before the game swaps in simpler ones. The original simplifies "
          "them close to the car: curves go blocky and small details like traffic lights disappear.<br/><b>High:</b> four "
          "times the original distances. <b>Highest:</b> always the most detailed version.",
          one_of({"Original", "High", "Highest"}, 1)},
         {sets(lod_distance_scale, {1, 4, 1e30f})}},
        {{"scenery_culling", "Scenery Culling",
          "The original game leaves out the scenery it reckons can't be seen from the stretch of road you are on, so "
          "buildings, signs and roadside pieces pop in and out as you drive from one stretch into the next, some of them close "
          "to the car.<br/><b>Reduced:</b> what can be seen from the stretches of road around you is drawn too, and the "
          "tallest towers and any building that already looks more than a sliver tall from where you are, wherever they are in "
          "view, so scenery comes in while it is still small, for much less than Off costs. <b>Off:</b> all of the track's "
          "scenery is drawn wherever you are, and only <zarn-color primary>Draw Distance</zarn-color> decides how far.",
          one_of({"Original", "Reduced", "Off"}, 2)},
         {sets(culling_radius, {0, 500, -1})}},
        {{"see_through_order", "See-Through Order",
          "Trees, lamps, sails and glass are see-through pictures, and the original game draws each one wherever it comes in "
          "its list, so solid scenery behind one that is drawn after it covers it: a tree goes missing in front of some walls "
          "and not others.<br/><b>Sorted:</b> see-through scenery is drawn after the rest of the scene, farthest first, so it "
          "shows over whatever is behind it, a sail over the boats behind it as well as over a wall. Your car's flame, the "
          "smoke and the ghosts' arrows are drawn over it as they were.",
          one_of({"Original", "Sorted"}, 1)},
         {sets(see_through_sort_level, {0, 2})}},
        {{"ghost_arrows", "Ghost Arrows",
          "The arrow over a ghost is drawn before part of the scenery in the original game, so buildings far behind a ghost "
          "can cover its arrow while the ghost is in plain view.<br/><b>After Scenery:</b> the arrows are drawn after the "
          "scenery, so only what is between you and an arrow covers it, and only the part of it behind that.",
          one_of({"Original", {"AfterScenery", "After Scenery"}}, 1)},
         {sets(ghost_arrows_after_scenery, {false, true})}},
        {{"split_screen_ratio", "Split-Screen Aspect Ratio",
          "How the 2- and 4-player views fit a wide window. The original game splits a 4:3 screen, so at 16:9 the views sit "
          "inside a 4:3 area with bars at the sides.<br/><b>Expand:</b> each view widens to fill its share of the window, and "
          "its HUD moves with it, as far as <zarn-color primary>HUD Placement</zarn-color> lets the HUD go: at 16:9, a wider "
          "window keeps bars at the sides.<br/><b>Full Window:</b> the same, out to the window's edges whatever HUD Placement "
          "says, which then only sets where a single player's HUD sits.<br/>Both need <zarn-color primary>Aspect "
          "Ratio</zarn-color> at Expand and <zarn-color primary>HUD Placement</zarn-color> at something other than Original.",
          one_of({"Expand", {"Full", "Full Window"}, "Original"}, 0)},
         {sets(split_screen_widened, {true, true, false}), sets(split_screen_fills_window, {false, true, false})}},
        {{"split_screen_map", "Split-Screen Map",
          "The track map in the middle of a 4-player split screen, where the four views meet. The original game draws a "
          "smaller picture of the track there than 1 to 3 players see, 32 pixels square on a dark square, with the cars' "
          "markers on top of each other.<br/><b>Large:</b> the 64-pixel map 1 to 3 players see, see-through as theirs, with no "
          "dark square behind it.",
          one_of({"Large", "Original"}, 0)},
         {sets(split_screen_map_large, {true, false})}},
        {{"menu_ratio", "Menu Aspect Ratio",
          "How the menus fit a wide window. The original game draws them on a 4:3 picture, so at 16:9 there are bars at the "
          "sides.<br/><b>Expand:</b> the menu stays where it is and the background picture is mirrored out to the window's "
          "edges (up to about 21:9). Needs <zarn-color primary>Aspect Ratio</zarn-color> at Expand.",
          one_of({"Expand", "Original"}, 0)},
         {sets(menu_ratio_expand, {true, false})}},
        {{"met_cartridge", "", "Whether the player's own cartridge has been there.", BoolOptionData{false}, true}},
        {{"copy_frames_to_ram", "Copy Frames to RAM",
          "Whether every frame is also copied back into the console's memory, as the N64 leaves it there for the game to read. "
          "The copy is a second draw of each frame at 320x240.<br/><b>Off:</b> no copy. The game isn't known to read its "
          "frames back. <b>Original:</b> every frame is copied, as on the console. Try it if something looks or behaves "
          "wrong.<br/>Takes effect the next time the game is started.",
          one_of({"Off", "Original"}, 0)},
         {sets(copy_frames_to_ram, {false, true})}},
    };
}

// Tells below the option what the pending choices come to.
static void update_downsampling_reason(Config& config)
{
    static constexpr const char* reasons[][3] = {
        {"", "Rendered in 480p and scaled to 240p", "Rendered in 960p and scaled to 240p"},
        {"", "Rendered in 960p and scaled to 480p", "Rendered in 4K and scaled to 480p"},
    };
    const auto chosen = std::get<std::uint32_t>(config.get_temp_option_value("res_option"));
    const auto factor = std::get<std::uint32_t>(config.get_temp_option_value("ds_option"));
    const bool is_available = Resolution(chosen) != Resolution::OfWindow;
    config.set_option_disabled_reason("ds_option", is_available ? reasons[chosen][factor / 2]
                                                                : "Downsampling is not available at auto resolution");
}

static std::uint32_t number(auto choice) { return std::uint32_t(choice); }

static Config& make_graphics_config()
{
    Config& config = make_config("Graphics", "graphics", true, graphics_options());
    config.add_option_disable_dependency("ds_option", "res_option", {number(Resolution::OfWindow)});
    config.add_option_hide_dependency("rr_manual_value", "rr_option",
                                      {number(FrameRate::OfGame), number(FrameRate::OfDisplay)});
    for (const char* id : {"res_option", "ds_option"})
        config.add_option_change_callback(id, [&config](auto&&...) { update_downsampling_reason(config); });
    return config;
}

Config& graphics_config()
{
    static Config& config = make_graphics_config();
    return config;
}

void toggle_fullscreen()
{
    Config& config = graphics_config();
    const bool fills_screen = std::get<std::uint32_t>(config.get_temp_option_value("wm_option"));
    config.set_option_value("wm_option", std::uint32_t(!fills_screen));
    config.apply_option("wm_option");
}

void update_refresh_rate_description(int rate)
{
    for (const char* id : {"rr_option", "rr_manual_value"})
        graphics_config().set_option_description(id, framerate_description(rate));
}

void update_msaa_availability(bool sample_positions, std::uint32_t levels)
{
    Config& config = graphics_config();
    if (!sample_positions) {
        config.set_option_disabled_reason("msaa_option", "Not available (missing sample positions support)");
        config.set_option_disabled("msaa_option", true);
        return;
    }
    for (const std::uint32_t level : {1u, 2u})
        config.set_enum_option_value_disabled("msaa_option", level, !(levels >> level & 1));
}

// What this option changes in a cartridge that nobody has tried is a guess, so there it begins with what changes nothing.
static void begin_with_original_detail(Config& config)
{
    if (config.get_option_value("met_cartridge") == ConfigValue(true)) return;
    if (config.get_option_value("level_of_detail") == config.get_option("level_of_detail").default_value()) {
        config.set_option_value("level_of_detail", 0u);
        config.apply_option("level_of_detail");
    }
    config.set_option_value("met_cartridge", true);
    std::ignore = config.save_option("met_cartridge");  // if that fails, it is done again at the next start
}

void update_scene_availability()
{
    Config& config = graphics_config();
    for (const char* id : {"draw_distance", "level_of_detail", "ghost_arrows"})
        config.set_option_disabled_reason(id, "Not tried with this cartridge: it may change nothing.");
    config.set_option_disabled_reason("scenery_culling",
                                      "Not available: this cartridge's own code decides which scenery is drawn.");
    config.set_option_disabled("scenery_culling", true);
    begin_with_original_detail(config);
}

}
