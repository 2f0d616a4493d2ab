#include "input/profiles_file.h"

#include "input/controls.h"
#include "settings/settings.h"
#include "tests/folder.h"

#include <fstream>

#include <gmock/gmock.h>

using namespace zarninput;
using enum GameInput;
using testing::ElementsAre;

namespace {

class ProfilesFile : public testing::Test {
    const TestFolder folder;

protected:
    const base::Path path = folder.path / "controls.json";

    Profiles load(const std::string& text)
    {
        std::ofstream(path) << text;
        return load_input_config(path);
    }
};

}

TEST(Bindings, HaveTexts)
{
    const std::pair<InputField, const char*> cases[] = {
        {{}, ""},
        {key(4), "\uFF21"},
        {key(29), "\uFF3A"},
        {key(41), "\u242F"},
        {key(78), "\u2439"},
        {key(105), "F14"},
        {key(225), "L\u2429"},
        {key(56), "UNKNOWN"},
        {button(20), "\u21E7"},
        {positive(1), "\u21C2"},
        {negative(1), "\u21BE"},
    };
    for (const auto& [field, text] : cases) EXPECT_EQ(field.to_string(), text);
}

TEST_F(ProfilesFile, KeepsEverything)
{
    Profiles profiles;
    profiles[sp_controller_profile_index].bindings(Z) = {InputField{}, negative(3)};
    profiles.get_or_create_keyboard_mp_profile(1);
    const int custom = profiles.add_input_profile({"mine", "Mine", InputDevice::Keyboard, true});
    profiles[custom].reset_bindings();
    const int own = profiles.ensure_controller_profile({"AB12", 1118, 2835, 1, 0});
    ASSERT_TRUE(save_input_config(path, profiles));

    const Profiles loaded = load_input_config(path);
    EXPECT_EQ(loaded.all(), profiles.all());
    EXPECT_THAT(loaded.get_custom_profiles(InputDevice::Keyboard), ElementsAre(custom));
    EXPECT_EQ(loaded.get_controller_profile_index({"another serial", 1118, 2835, 1, 0}), own);
    EXPECT_EQ(loaded.get_controller_profile_index({"AB12", 1118, 2835, 2, 0}), no_profile);

    const std::string as_others_read_it =
        R"(.version == 3 and .profiles[1].device == "Controller" and .profiles[1].mappings.Z[1] == {input_type: 4, input_id: -4})"
        R"( and .controllers == [{guid: {serial: "AB12", vendor: 1118, product: 2835, version: 1, crc16: 0},)"
        R"( profile: "SERIAL_AB12_VID_1118_PID_2835_VERSION_1_CRC16_0"}])";
    EXPECT_EQ(std::system(("jq -e '" + as_others_read_it + "' " + path.string() + " > /dev/null").c_str()), 0);
}

TEST_F(ProfilesFile, FallsBackOnItsBackupAndThenOnTheDefaults)
{
    const std::string unusable[] = {"", R"({"version": 3, "prof)", "[]", R"({"version": 3})",
                                    R"({"version": 3, "profiles": {}})"};
    for (const std::string& text : unusable) EXPECT_EQ(load(text).all(), Profiles().all()) << text;

    Profiles changed;
    changed[sp_keyboard_profile_index].clear_input_binding(A);
    ASSERT_TRUE(save_input_config(path, changed));
    ASSERT_TRUE(save_input_config(path, Profiles()));
    for (const std::string& text : unusable) EXPECT_EQ(load(text).all(), changed.all()) << text;
}

TEST_F(ProfilesFile, LeavesOutOnlyWhatMakesNoSense)
{
    const std::string deep = std::string(200'000, '[') + std::string(200'000, ']');
    const Profiles profiles =
        load(R"({"version": null, "profiles": [)" + deep + R"(, 7, {"key": 1, "name": "n", "device": "Keyboard"},
        {"key": "nameless", "name": "", "device": "Keyboard"}, {"key": "no device", "name": "n"},
        {"key": "keyboard_sp", "name": "other", "device": "Controller", "mappings": {
            "A": [{"input_type": 1, "input_id": 4294967300}, {"input_type": 1.0, "input_id": true}, 3],
            "B": [{"input_type": "1", "input_id": 5}, {"input_type": 1}], "Z": [{"input_type": 1, "input_id": 6}], "L": 0,
            "TOGGLE_MENU": [], "ACCEPT_MENU": [{"input_type": 3, "input_id": 0}]}},
        {"key": "bare", "name": "n", "device": 5, "custom": "yes"}],
      "controllers": [null, {"guid": {"serial": ""}, "profile": "bare"},
        {"guid": {"serial": "", "vendor": 1, "product": 0, "version": 0, "crc16": 0}, "profile": "keyboard_sp"},
        {"guid": {"serial": "", "vendor": 2, "product": 0, "version": 0, "crc16": 0}, "profile": "nobody's"},
        {"guid": {"serial": "", "vendor": 3, "product": 0, "version": 0, "crc16": 0}, "profile": "bare"}]})");

    Profiles expected;
    InputProfile& keyboard = expected[sp_keyboard_profile_index];
    keyboard.bindings(A) = {InputField{}, key(1)};
    keyboard.bindings(B) = {};
    keyboard.bindings(Z) = {key(6)};
    const int bare = expected.add_input_profile({"bare", "n", InputDevice::Controller});
    expected[bare].reset_bindings();
    EXPECT_EQ(profiles.all(), expected.all());
    EXPECT_EQ(profiles.controller_entries().size(), 1u);
    EXPECT_EQ(profiles.get_controller_profile_index({"", 3}), bare);
}

// K is the keyboard, A and B are twins, and C is another kind of controller.
TEST_F(ProfilesFile, BringsTheLastPlayersBackToTheirDevices)
{
    dravik::single_player_mode = false;
    const auto plug = [](Controls& controls, const std::string& names) {
        for (const char name : names)
            if (name != 'K') controls.add_controller(name, {std::string(1, name), name == 'C' ? 2 : 1});
    };
    const auto press = [](Controls& controls, const std::string& names) {
        for (const char name : names) {
            SDL_Event event{.cbutton = {SDL_CONTROLLERBUTTONDOWN, 0, name, 0, 0, 0, 0}};
            if (name == 'K') event = {.key = {SDL_KEYDOWN, 0, 0, 0, 0, 0, 0, {SDL_SCANCODE_SPACE, 0, 0, 0}}};
            controls.assign_player_device(event);
            controls.keyboard_plays |= name == 'K';
        }
    };
    const auto list = [](const Controls& controls) {
        std::string names;
        for (const PlayerAssignment& player : controls.current_players())
            names += player.device == InputDevice::Keyboard ? 'K' : char(player.controller);
        return names;
    };
    const struct {
        const char *assigned, *plugged, *pressed, *players;
    } cases[] = {
        {"BKA", "ABC", "B", "BKAC"}, {"CA", "BC", "C", "CB"},    // one of the same kind does as well
        {"CB", "AB", "B", "BA"},                                 // but not another kind
        {"BKA", "ABC", "A", "AKBC"}, {"CA", "ABC", "B", "BAC"},  // who presses first leads: the others may only be plugged in
        {"AK", "A", "A", "AK"},      {"KA", "A", "KA", "KA"},
        {"AK", "AB", "B", "BKA"},    {"KA", "AB", "KB", "KBA"},  // also with another controller than last time
        {"AK", "AC", "C", "CKA"},                                // even a guest's
        {"KA", "A", "A", "A"},                                   // who plays alone must be the first player
    };
    for (const auto& [assigned, plugged, pressed, players] : cases) {
        Controls before, now;
        plug(before, "ABC");
        before.start_player_assignment();
        press(before, assigned);
        before.confirm_player_assignment();
        before.change_bindings(before.get_keyboard_profile_for_menus(),
                               [](InputProfile& keys) { keys.bindings(A)[0] = key(SDL_SCANCODE_P); });
        before.profiles[sp_keyboard_profile_index].bindings(B)[0] = key(SDL_SCANCODE_J);  // older versions kept them apart
        ASSERT_TRUE(save_input_config(path, before.profiles));

        now.profiles = load_input_config(path);
        plug(now, plugged);
        const InputProfile& alone = now.profiles[now.get_player_profile_index(0, InputDevice::Keyboard)];
        EXPECT_EQ(alone.bindings(A)[0], key(SDL_SCANCODE_P)) << "what was set up among others still holds";
        EXPECT_EQ(alone.bindings(B)[0], key(SDL_SCANCODE_J)) << "and what was set up alone";
        press(now, pressed);
        EXPECT_EQ(list(now), players) << assigned;

        Controls next_day;
        next_day.profiles = now.profiles;
        plug(next_day, assigned);
        press(next_day, assigned);
        EXPECT_EQ(list(next_day), assigned) << "whoever led before";
    }
}
