// The options of the game, the controllers and the sound.

#include "settings/table.h"

namespace dravik {

static std::atomic<double> mouse_sensitivity;
double get_mouse_sensitivity() { return mouse_sensitivity; }

static std::vector<OptionRow> general_options()
{
    return {
        {{"debug_mode", "Debug Mode", "Enables debugging features.", BoolOptionData{false}, true}, {sets(debug_mode)}},
        {{"rumble_strength", "Rumble Strength",
          "Controls the strength of rumble when using a controller that supports it. <b>Setting this to zero will disable "
          "rumble.</b>",
          percent(25)},
         {sets(rumble_strength)}},
        {{"gyro_sensitivity", "Gyro Sensitivity",
          "Controls the sensitivity of gyro aiming when using items in first person for controllers that support it.<b>Setting "
          "this to zero will disable gyro.</b><br /><br /><b>Note: To recalibrate controller gyro, set the controller down on "
          "a still, flat surface for 5 seconds.</b>",
          percent(25)}},
        {{"mouse_sensitivity", "Mouse Sensitivity",
          "Controls the sensitivity of mouse aiming when using items in first person. <b>Setting this to zero will disable "
          "mouse aiming.</b><br /><br /><b>Note: This option does not allow mouse buttons to activate items. Mouse aiming is "
          "intended to be used with inputs that are mapped to mouse movement, such as gyro on Steam Deck.</b>",
          percent(0)},
         {sets(mouse_sensitivity)}},
        {{"joystick_deadzone", "Joystick Deadzone", "Applies a deadzone to joystick inputs.", percent(5)},
         {sets(joystick_deadzone)}},
        {{"background_input_mode", "Background Input Mode",
          "Allows the game to read controller input when out of focus.<br/><b>This setting does not affect keyboard input.</b>",
          one_of({"Off", "On"}, 1)},
         {sets(background_input, {false, true})}},
        {{"accessory", "Controller Accessory",
          "What is plugged into each controller. A real controller has one accessory slot, so the game was made for either "
          "saving or rumble.<br/><b>Controller Pak:</b> saves players, records and ghosts. <b>Rumble Pak:</b> rumble, but the "
          "game can't save. <b>Both:</b> saves, and rumble in races.",
          one_of({"Controller Pak", "Rumble Pak", "Both"}, 2)},
         {sets(accessory_is_rumble_pak, {false, true, false}), sets(accessory_is_both, {false, false, true})}},
        {{"controllers", "Controllers",
          "How controllers and the keyboard map to players.<br/><b>Per Player:</b> each controller is a player of its own, as "
          "on the console. Whoever presses a button first is player 1, the others follow in the order they were plugged in, "
          "and the keyboard drives player 1. Assign Players on the Controls tab puts them in another order or gives the "
          "keyboard to another player. <b>One Player:</b> every controller and the keyboard drive player 1.",
          one_of({{"PerPlayer", "Per Player"}, {"OnePlayer", "One Player"}}, 0)},
         {sets(single_player_mode, {false, true})}},
        {{"pak_size", "Controller Pak Size",
          "How much each Controller Pak holds. A player profile takes 9 of a pak's pages, and a pak holds 16 files whatever "
          "its size.<br/><b>Original:</b> Nintendo's 32 KiB pak, 123 pages, about 13 profiles. <b>Large:</b> 62 banks, 7748 "
          "pages, the most libultra can address, so it never fills up. Emulators that only take 32 KiB paks can't read "
          "it.<br/>Saves are moved to the new size the next time the game starts. A pak whose saves don't fit in 32 KiB stays "
          "large.",
          one_of({{"Original", "Original (32 KiB)"}, {"Large", "Large (1.9 MB)"}}, 1)},
         {sets(pak_size_large, {false, true})}},
        {{"rewind", "Rewind",
          "Hold <zarn-color primary>Rewind</zarn-color> (Controls tab) in a single-player race and the race runs backwards: "
          "every car, the clock, the laps and the ghost. Let go to drive on from there. Goes back up to about a minute, and "
          "uses up to 128 MB of memory for it.",
          one_of({"Off", "On"}, 1)},
         {sets(rewind_enabled, {false, true})}},
        {{"save_ghosts", "Save Ghosts",
          "Whether a Ghost Race you finish inside the time limit can be saved to the Controller Pak, to race against in later "
          "sessions as GHOST 2 to 4.<br/><b>On:</b> the game's own SAVE GHOST prompt comes up after every such race. "
          "<b>Original:</b> as the game shipped, a ghost lasts only until you quit, as GHOST 1 on the same track. The game "
          "saves one only for a developer's profile.",
          one_of({"Original", "On"}, 1)},
         {sets(save_ghosts_on, {false, true})}},
        {{"race_players", "Race Players",
          "How many players can race each other in Single Race and Practice. The game's split screen draws four views, and "
          "Stunt and Battle take four players.<br/><b>Up to 4:</b> 3 and 4 players can race too, each in a quarter of the "
          "screen; with 3, the fourth quarter shows the track map and the clock. Computer cars fill the field as they do for 1 "
          "and 2 players: 3 of them with 3 players, and 1 with 4. <b>Original:</b> as the game shipped, Select Mode offers a "
          "race to 1 or 2 players only.",
          one_of({"Original", {"UpToFour", "Up to 4"}}, 1)},
         {sets(race_players_up_to_four, {false, true})}},
        {{"race_position", "Race Position",
          "When each player's race position (3/5) is on the race HUD.<br/><b>Always:</b> through the whole race, a crash too. "
          "<b>Original:</b> as the game shipped, it goes off the screen while the car is wrecked and for 5 seconds after it is "
          "put back on the track.",
          one_of({"Original", "Always"}, 1)},
         {sets(race_position_always, {false, true})}},
        {{"mouse_cursor", "Mouse Cursor",
          "Whether the mouse cursor stays on screen while you play with a controller or the keyboard.<br/><b>Original:</b> "
          "hidden as soon as a controller or a key is pressed, and shown again when the mouse moves. <b>Always Shown:</b> "
          "stays where you left it, for pointing at things in a recording. <b>Shown While Moving:</b> shown whenever the mouse "
          "moves, with a controller too, and hidden once it has been still for two seconds.",
          one_of({"Original", {"Shown", "Always Shown"}, {"Moving", "Shown While Moving"}}, 0)},
         {sets(cursor_always_shown, {false, true, false}), sets(cursor_shown_while_moving, {false, false, true})}},
    };
}

Config& create_general_tab(const GeneralTabOptions& wanted)
{
    std::vector<OptionRow> rows = general_options();
    const std::pair<const char*, bool> choices[] = {{"rumble_strength", wanted.has_rumble_strength},
                                                    {"gyro_sensitivity", wanted.has_gyro_sensitivity},
                                                    {"mouse_sensitivity", wanted.has_mouse_sensitivity}};
    for (const auto& [id, is_wanted] : choices)
        if (!is_wanted) std::erase_if(rows, [&](const OptionRow& row) { return row.option.id == id; });
    return make_config("General", "general", false, std::move(rows));
}

Config& general_config()
{
    static Config& config = create_general_tab({.has_rumble_strength = true});
    return config;
}

bool has_rumble_strength_option() { return general_config().has_option("rumble_strength"); }
bool has_mouse_sensitivity_option() { return general_config().has_option("mouse_sensitivity"); }

static std::vector<OptionRow> sound_options()
{
    return {
        {{"main_volume", "Main Volume", "Controls the main volume of the game.", percent(100)}, {sets(main_volume)}},
        {{"orvane_mix", "Orvane Mixing",
          "<b>High Quality</b> mixes the game's music and sound effects at 44.1 kHz with a sharper interpolator, so sounds "
          "played above their recorded pitch keep their treble and loud passages don't clip. <b>Original</b> plays the game's "
          "own 22 kHz mix.",
          one_of({"Original", {"HighQuality", "High Quality"}}, 1)},
         {sets(orvane_mix_high_quality, {false, true})}},
    };
}

Config& sound_config()
{
    static Config& config = make_config("Sound", "sound", false, sound_options());
    return config;
}

}
