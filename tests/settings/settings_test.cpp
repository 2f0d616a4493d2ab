/*
 * Checks the program's real settings: their files, their defaults and the global variables that
 * the rest of the program reads. The fixture points the data folder at one that does not exist yet
 * and calls load_settings, so each test begins like a first start. Settings of the picture reach
 * their variables when they are applied or saved, while the general ones do so at once. The update
 * functions later adapt the options to the display and the cartridge. The first test needs jq to
 * be installed.
 */
#include "settings/settings.h"

#include "base/folders.h"
#include "tests/folder.h"
#include "tests/output_of.h"

using namespace dravik;
using namespace zarn::config;

namespace {

class Settings : public testing::Test {
    const TestFolder folder;

protected:
    void SetUp() override
    {
        base::data_folder = folder.path / "new";
        load_settings();
    }
};

}

// Another program agrees about the form of the files.
TEST_F(Settings, AreWrittenAtTheFirstStart)
{
    const auto option = [](const char* file, const char* id) {
        return output_of("jq -c ." + std::string(id) + " " + (base::data_folder / file).string()).str();
    };
    for (const char* file : {"general.json", "graphics.json", "sound.json"}) {
        const base::Path path = base::data_folder / file;
        // jq sorts the keys and indents by four, so equal text means that the files have that same
        // form. It ends its output with a newline that the files don't have.
        EXPECT_EQ(output_of("jq -S --indent 4 . " + path.string()).str(), base::read_file(path).value_or("") + "\n");
    }
    EXPECT_EQ(option("general.json", "accessory"), "\"Both\"\n");
    // The frame rate is stored by the name of its choice, but the downsampling as a bare number.
    EXPECT_EQ(option("graphics.json", "game_frame_rate"), "\"60\"\n");
    EXPECT_EQ(option("graphics.json", "ds_option"), "0\n");
    EXPECT_EQ(option("sound.json", "main_volume"), "100\n");
}

TEST_F(Settings, HaveTheirDefaultsInForce)
{
    const bool on[] = {
        accessory_is_both,          pak_size_large,       rewind_enabled,         save_ghosts_on,    race_players_up_to_four,
        race_position_always,       background_input,     reduced_input_lag,      hires_font,        hires_title,
        ghost_arrows_after_scenery, split_screen_widened, split_screen_map_large, menu_ratio_expand, orvane_mix_high_quality};
    const bool off[] = {accessory_is_rumble_pak,   single_player_mode, cursor_always_shown,
                        cursor_shown_while_moving, debug_mode,         split_screen_fills_window,
                        copy_frames_to_ram};
    // The difference of the addresses is the position in the list, which tells a failed check
    // which flag it was.
    for (const bool& flag : on) EXPECT_TRUE(flag) << &flag - on;
    for (const bool& flag : off) EXPECT_FALSE(flag) << &flag - off;
    EXPECT_EQ(game_frame_rate, 60);
    EXPECT_EQ(draw_distance_scale, 4);
    EXPECT_EQ(lod_distance_scale, 4);
    EXPECT_EQ(culling_radius, -1);
    EXPECT_EQ(see_through_sort_level, 2);
    EXPECT_EQ(rumble_strength, 25);
    EXPECT_EQ(joystick_deadzone, 5);
    EXPECT_EQ(main_volume, 100);
    EXPECT_EQ(pak_banks_for_game(), 62);
}

TEST_F(Settings, AreOnlyThoseThatTheGameHasAUseFor)
{
    const auto first_options = [](const Config& config) {
        std::string ids;
        for (const ConfigOption& option : config.get_options()) {
            // Stops at the first option that is there for every game, so what is left depends on
            // the features.
            if (option.id == "joystick_deadzone") break;
            ids += option.id + ' ';
        }
        return ids;
    };
    EXPECT_EQ(first_options(general_config()), "debug_mode rumble_strength ");
    EXPECT_TRUE(has_rumble_strength_option() && !has_mouse_sensitivity_option());
    // The three features stand for rumble, gyro and mouse. With none of them the debug option
    // alone remains.
    static const Config &all = create_general_tab({true, true, true}), &none = create_general_tab({});
    EXPECT_EQ(first_options(all), "debug_mode rumble_strength gyro_sensitivity mouse_sensitivity ");
    EXPECT_EQ(first_options(none), "debug_mode ");
}

TEST_F(Settings, OfThePictureHoldOnceTheyAreApplied)
{
    Config& graphics = graphics_config();
    graphics.set_option_value("game_frame_rate", 2u);
    EXPECT_EQ(game_frame_rate, 60);
    graphics.revert_temp_config();
    EXPECT_EQ(game_frame_rate, 60);
    // Choice 2 turns into a frame rate of 0, but not before save_config.
    graphics.set_option_value("game_frame_rate", 2u);
    EXPECT_TRUE(graphics.save_config());
    EXPECT_EQ(game_frame_rate, 0);

    graphics.set_option_value("game_frame_rate", 0u);
    // Switching to full screen saves its own option and must not apply the frame rate that is
    // still pending.
    toggle_fullscreen();
    EXPECT_EQ(graphics.get_option_value("wm_option"), ConfigValue(1u));
    EXPECT_EQ(game_frame_rate, 0) << "the rest stays pending";
    graphics.revert_temp_config();
    toggle_fullscreen();
    EXPECT_EQ(graphics.get_option_value("wm_option"), ConfigValue(0u));

    general_config().set_option_value("accessory", 1u);
    // The size of the pak counts only with an accessory that has one: choice 1 gives no banks.
    // With choice 0, the smaller size gives 1 bank instead of the default 62.
    EXPECT_EQ(pak_banks_for_game(), 0);
    general_config().set_option_value("accessory", 0u);
    general_config().set_option_value("pak_size", 0u);
    EXPECT_EQ(pak_banks_for_game(), 1);
}

TEST_F(Settings, ExplainWhatCantBeChosen)
{
    Config& graphics = graphics_config();
    // A leading \"-\" in the result means disabled, since the reason may also hold a mere
    // explanation for an option that can be used.
    const auto downsampling = [&](std::uint32_t resolution, std::uint32_t factor) {
        graphics.set_option_value("res_option", resolution);
        graphics.set_option_value("ds_option", factor);
        const ConfigOption option = graphics.get_option("ds_option");
        return (option.disabled ? "-" : "") + option.disabled_reason;
    };
    EXPECT_EQ(graphics.get_option("ds_option").disabled_reason, "Downsampling is not available at auto resolution");
    // The factor multiplies the lines: 240 * 4 = 960. From 480 lines it gives 1920, which the text
    // calls 4K.
    EXPECT_EQ(downsampling(0, 4), "Rendered in 960p and scaled to 240p");
    EXPECT_EQ(downsampling(1, 4), "Rendered in 4K and scaled to 480p");
    EXPECT_EQ(downsampling(1, 0), "");
    // Resolution 2 is the automatic one, whose height isn't fixed, so no factor can be chosen.
    EXPECT_EQ(downsampling(2, 2), "-Downsampling is not available at auto resolution");

    EXPECT_TRUE(graphics.get_option("rr_manual_value").hidden);
    graphics.set_option_value("rr_option", 2u);
    EXPECT_FALSE(graphics.get_option("rr_manual_value").hidden);

    update_refresh_rate_description(144);
    EXPECT_TRUE(graphics.get_option("rr_option").description.ends_with("rate: 144hz</zarn-color>"));
    // Each bit allows the choice of its number: 0b011 lacks bit 2 and 0b101 lacks bit 1.
    for (const auto& [levels, missing] : {std::pair(0b011u, 2u), {0b101u, 1u}}) {
        update_msaa_availability(true, levels);
        EXPECT_EQ(graphics.get_option("msaa_option").disabled_values, std::set{missing});
    }
    update_msaa_availability(false, 1);
    EXPECT_TRUE(graphics.get_option("msaa_option").disabled);

    update_scene_availability();
    EXPECT_TRUE(graphics.get_option("scenery_culling").disabled);
    // The draw distance stays usable and its reason serves as a warning.
    EXPECT_FALSE(graphics.get_option("draw_distance").disabled);
    EXPECT_EQ(graphics.get_option("draw_distance").disabled_reason, "Not tried with this cartridge: it may change nothing.");
    // None of these choices was saved, so reverting drops them.
    graphics.revert_temp_config();
}

TEST_F(Settings, BeginAnUntriedCartridgeWithItsOwnDetail)
{
    EXPECT_EQ(lod_distance_scale, 4);
    graphics_config().set_option_value("game_frame_rate", 0u);
    update_scene_availability();
    // Nobody has chosen a level of detail yet, so the scale falls from 4 to 1. This change must
    // take effect without applying the pending frame rate.
    EXPECT_EQ(lod_distance_scale, 1);
    EXPECT_EQ(game_frame_rate, 60) << "the rest stays pending";
    graphics_config().revert_temp_config();

    // Choice 1 gives the same scale as the default, 4, but now it is saved as the player's own. It
    // must survive both the loading and the update that lowered the scale before.
    graphics_config().set_option_value("level_of_detail", 1u);
    EXPECT_TRUE(graphics_config().save_config());
    load_settings();
    update_scene_availability();
    EXPECT_EQ(lod_distance_scale, 4) << "the player has chosen it";
}
