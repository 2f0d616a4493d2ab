/*
 * Plays scripted button presses into the running game and checks how its profile, race and pak
 * screens react while controller paks are filled, exchanged, damaged or forged. Each test hands
 * its script to play, walks to a screen, presses buttons and compares the game's own globals with
 * what it expects. A second argument to press picks another controller, and pass lets game time go
 * by so that the game can notice a change. A folder stands for the pak, so notes_on_disk shows
 * what was really saved, apart from what the game holds in memory.
 */
#include "game/core/devices/rumble.h"
#include "game/frontend/paks/check.h"
#include "game/frontend/paks/manager.h"
#include "game/frontend/profiles/state.h"
#include "game/library/memory.h"
#include "game/menus/message_panels.h"
#include "game/race/ending.h"
#include "game/saves/profiles/profile_block.h"
#include "game/saves/profiles/profile_files.h"
#include "game/saves/profiles/profile_settings.h"
#include "game/text/text_bank.h"
#include "game/vehicle/player.h"
#include "tests/game/played.h"
#include "tests/game/saves/with_paks.h"

#include <gmock/gmock.h>

using namespace game;
using namespace frontend::paks;

using PakScreens = Played;

TEST_F(PakScreens, AProfileIsTypedAndThenKeptByItsPak)
{
    play([&] {
        ASSERT_TRUE(walk_to(state_profiles));
        // The name AB comes from one press of A on the first letter, a step right and another
        // press. Start and the last A finish it and choose the new profile.
        press_each({pad_down, pad_down, pad_a, pad_a, pad_right, pad_a, pad_start, pad_a});
        ASSERT_EQ(state_flags, state_race_kinds);
        EXPECT_TRUE(player_inputs[0].save_profile == open_profiles->first.as<Ptr<Profile>>() && pak_ports[0].in_use);
    });
    EXPECT_EQ(notes_on_disk(0), "[DRAVIK: AB] AB, 3 laps\n");
}

// Stands in for get_pak_port_state while an Instead lives. The 1 in v0 is its return value, so
// every look at a port during that time reports a changed pak.
static void report_change(u8*, zarn_context* cpu) { cpu->r[reg::v0] = 1; }
// A player without a profile holds a null reference, which must not be followed; "nobody" keeps
// such a case readable in a failed comparison.
static std::string name_of(ProfileReference profile) { return profile ? get(address_of((*profile)->name)) : "nobody"; }

static void create_profiles(char last_name)
{
    // The names are single letters, so 'C' makes A, B and C. Each reference is released at once,
    // or the profile would still count as held when a player comes to choose it.
    for (char name = 'A'; name <= last_name; ++name) pak_file_release(create_profile(0, put(first_text, {name})));
}

TEST_F(PakScreens, TwoPlayersShareAPakButNeverAProfile)
{
    namespace profiles = frontend::profiles;
    play([&] {
        ASSERT_TRUE(walk_to(state_main_menu));
        connect(2);
        create_profiles('C');
        press(pad_start);
        press_each({pad_down, pad_down, pad_a});
        // The same presses lead to A when nobody holds it. Here the first player has it, so the
        // second player's cursor must land on B.
        press_each({pad_down, pad_left, pad_down}, 1);
        EXPECT_EQ(name_of(profiles::row_files[1]), "B") << "A is taken";

        // The third press of A takes the answer that is lit first, so all three profiles remain.
        // Only the step left before the next answer deletes one.
        press_each({pad_down, pad_down, pad_down, pad_a, pad_a, pad_a}, 1);
        EXPECT_EQ(profiles::pak_status[0], 3) << "the first answer is no";
        // He gives A back and moves one row down to B, the very profile that the other player is
        // about to delete.
        press_each({pad_b, pad_down});
        press_each({pad_a, pad_left, pad_a, pad_a}, 1);
        EXPECT_EQ(profiles::cursors[0], profiles::Port) << "the profile under his cursor is gone";

        press_each({pad_down, pad_a});
        press_each({pad_up, pad_up, pad_a}, 1);
        ASSERT_EQ(state_flags, state_race_kinds);
        EXPECT_EQ(name_of(player_inputs[0].save_profile) + name_of(player_inputs[1].save_profile), "AC");
    });
    EXPECT_EQ(notes_on_disk(0), "[DRAVIK: A] A, 3 laps\n[DRAVIK: C] C, 3 laps\n");
}

TEST_F(PakScreens, WhoDeletesTheOnlyProfileReadsThatItIsGone)
{
    namespace profiles = frontend::profiles;
    play([&] {
        ASSERT_TRUE(walk_to(state_main_menu));
        create_profiles('A');
        press(pad_start);
        // The limit of ten presses ends the loop even if the cursor never reaches the row; the
        // checks below then fail instead of the test hanging.
        for (s32 i = 0; i < 10 && profiles::cursors[0] != profiles::DeleteProfile; ++i) press(pad_down);
        press_each({pad_a, pad_a, pad_left, pad_a});
        pass(1);
        EXPECT_FALSE(open_profiles->first);
        // The step stays at Deleting after the work is done, so that the player can read the
        // message. Only his next A brings the menu back.
        EXPECT_TRUE(profiles::steps[0] == profiles::Step::Deleting && profiles::delete_done[0]);
        press(pad_a);
        EXPECT_TRUE(profiles::steps[0] == profiles::Step::Menu);
    });
}

namespace {

// Two players with a pak that holds the profiles A and B. One with YOURS takes its place.
struct ExchangedPak : Played {
    const TestFolder other;

    // The second that passes lets the game see the empty port. Without it, pulling and inserting
    // would be one change between two looks.
    void pull()
    {
        host.connected[0].connected_pak = ConnectedPak::None;
        pass(1);
    }

    // Expects an empty port, so call pull first. The folder changes before the pak is reported as
    // connected, or the game could start reading the previous one.
    void insert(const base::Path& folder)
    {
        pak_folder = folder;
        host.connected[0].connected_pak = ConnectedPak::RumblePak;  // as a PC's controllers have one, too
        pass(1);
    }

    // Leaves the game in the main menu with the usual pak inserted and A and B on it. YOURS has to
    // be created through the game while the other folder is in the port, hence the two exchanges
    // before the players connect.
    void begin(s32 players = 2)
    {
        ASSERT_TRUE(walk_to(state_main_menu));
        // A copy, since insert assigns to pak_folder and a reference would then name the other
        // folder.
        const base::Path usual = pak_folder;
        pull();
        insert(other.path);
        pak_file_release(create_profile(0, put(first_text, "YOURS")));
        pull();
        insert(usual);
        connect(players);
        create_profiles('B');
    }

    // Lists the profiles the game knows of now, whatever the folder holds. Each name is followed
    // by a space: two profiles give "A B " and an empty list gives "".
    static std::string open_names()
    {
        std::string names;
        for (const ProfileReference profile : Nodes<Profile>(open_profiles)) names += name_of(profile) + ' ';
        return names;
    }
};

}

TEST_F(ExchangedPak, IsReadAfterTheOtherPlayerHasLeftWhoeverSetHisControls)
{
    play([&] {
        begin();
        press(pad_start);
        // Two rows down is A, and the step right chooses its controls instead of the profile
        // itself, so the profile is in use although nobody has picked it for a race.
        press_each({pad_down, pad_down, pad_right, pad_a});
        ASSERT_EQ(frontend::profiles::steps[0], frontend::profiles::Step::Controls);
        // The second player leaves for both. The first player's hold on A must end with it, or the
        // pak inserted next would not be read.
        press(pad_b, 1);
        ASSERT_EQ(state_flags, state_main_menu);
        pull();
        insert(other.path);
        EXPECT_EQ(open_names(), "YOURS ");
    });
}

TEST_F(ExchangedPak, IsReadAfterTheOtherPlayersProfileCouldNotBe)
{
    play([&] {
        begin();
        press(pad_start);
        press_each({pad_down, pad_down, pad_a});
        // The second note belongs to B, which was created after A. Deleting it through the library
        // call goes past the game, whose list still offers B, so the second player's choice fails
        // when it is loaded.
        const Ptr<OSPfsState> file = address_of(pak_ports[0].notes[1].file);
        osPfsDeleteFile(pak_ports[0].pak, file->company_code, file->game_code, address_of(file->game_name),
                        address_of(file->extension));
        press_each({pad_down, pad_left, pad_down, pad_a}, 1);
        press_each({pad_down, pad_a});
        // The failed load must bring the first player back to his menu as well, with nothing still
        // held on the pak.
        ASSERT_TRUE(state_flags == state_profiles && frontend::profiles::steps[0] == frontend::profiles::Step::Menu);
        pull();
        insert(other.path);
        EXPECT_EQ(open_names(), "YOURS ");
    });
}

TEST_F(ExchangedPak, IsReadWhenTheOtherWentWhileItsRecordsWereShown)
{
    play([&] {
        begin();
        press_each({pad_down, pad_a, pad_down, pad_down, pad_a});
        // The records screen has to hold the pak at this point, or the exchange below would prove
        // nothing about giving it up.
        ASSERT_TRUE(state_flags == state_records && pak_ports[0].in_use);
        pull();
        insert(other.path);
        EXPECT_EQ(open_names(), "YOURS ");
    });
}

TEST_F(ExchangedPak, LetsItsPlayerChooseAgainWhileHeWaitsForTheOther)
{
    play([&] {
        begin();
        press(pad_start);
        // With nobody on A, these presses choose A for the second player, who then waits for the
        // first.
        press_each({pad_down, pad_left, pad_down, pad_a}, 1);
        ASSERT_EQ(name_of(player_inputs[1].save_profile), "A");
        const base::Path usual = pak_folder;
        pull();
        // The same pak returns, but pulling it has already ended the second player's choice. The
        // first player's A must therefore not start the game for both.
        insert(usual);
        press(pad_a);
        EXPECT_EQ(state_flags, state_profiles) << "he would be a guest, and lose what he wins";
        EXPECT_EQ(frontend::profiles::steps[1], frontend::profiles::Step::Menu);
    });
}

// As a mod does it, without a word to the game.
TEST_F(ExchangedPak, NeverGetsTheOthersProfile)
{
    const base::Path usual = pak_folder;
    play([&] {
        begin(1);
        press(pad_start);
        press_each({pad_down, pad_down, pad_a, pad_a});
        ASSERT_EQ(state_flags, state_race_options);
        // The step right in the race options raises the laps from 3 to 4, which marks the profile
        // that should be saved.
        press_each({pad_down, pad_right});
        // Only the folder changes. The controller goes on reporting a pak, so the game has to find
        // out from the contents.
        pak_folder = other.path;
        press(pad_a);
        ASSERT_EQ(state_flags, state_car_setup);
        ASSERT_TRUE(reach(state_profiles, 2));
        pass(1);
        EXPECT_EQ(open_names(), "YOURS ");
    });
    // YOURS must keep its 3 laps. A's 4 laps would show up here if the game wrote its open profile
    // to whatever pak is in the port.
    EXPECT_EQ(notes_on_disk(0), "[DRAVIK: YOURS] YOURS, 3 laps\n");
    pak_folder = usual;
    EXPECT_EQ(notes_on_disk(0), "[DRAVIK: A] A, 4 laps\n[DRAVIK: B] B, 3 laps\n");
}

TEST_F(ExchangedPak, StillGetsWhatItsPlayerWinsInHisRace)
{
    // Each case names the exchange, the profiles listed while it lasts and the laps to store. The
    // laps differ, 5 and 7, so the second round can't pass on what the first one saved.
    const struct {
        const char* what;
        std::function<void()> exchange;
        const char* names;
        s8 laps;
    } cases[] = {
        {"another pak", [&] { pak_folder = other.path; }, "YOURS ", 5},
        {"a rumble pak", [] { pak_banks = [](s32) { return 0; }; }, "", 7},
    };
    const base::Path usual = pak_folder;
    play([&] {
        begin(1);
        for (const auto& [what, exchange, names, laps] : cases) {
            ASSERT_TRUE(walk_to(state_profiles));
            press_each({pad_down, pad_down, pad_a});
            ASSERT_TRUE(walk_to(state_race_load) && reach(state_race_runs, 10));
            exchange();
            // Eight seconds hold at least two of these looks, so the game knows that the pak is
            // gone before the setting is stored.
            pass(8);  // a race looks for paks every three seconds
            // The profile's pak is away now. The value has to wait in memory and reach the pak
            // once it is back.
            store_save_setting(player_inputs[0].save_profile, Setting::Laps, laps);
            race_end_request = 1;
            ASSERT_TRUE(pass_until([] { return state_flags & (state_results | state_race_menu); }, 5));
            leave_results();
            pass(2);
            EXPECT_EQ(open_names(), names) << what;
            // Both are put back whichever case ran, and the two seconds after that give the game
            // time to read the pak and write the waiting laps.
            pak_folder = usual;
            pak_banks = [](s32) { return 1; };
            pass(2);
            EXPECT_EQ(open_names(), "A B ") << what;
            EXPECT_EQ(notes_on_disk(0), "[DRAVIK: A] A, " + std::to_string(laps) + " laps\n[DRAVIK: B] B, 3 laps\n") << what;
        }
    });
}

TEST_F(PakScreens, TheNinthProfileIsReachedAndEveryScreenGivesItUpWithItsPak)
{
    play([&] {
        ASSERT_TRUE(walk_to(state_main_menu));
        create_profiles('J');
        press(pad_start);
        // Two presses reach the first profile, A, so ten reach the ninth, I. J is left below it.
        for (s32 i = 0; i < 10; ++i) press(pad_down);
        for (const u32 screen : {state_race_kinds, state_race_options}) {
            ASSERT_TRUE(walk_to(screen));
            EXPECT_EQ(name_of(player_inputs[0].save_profile), "I");
            // Lives for one round only, so the walk to the next screen sees a steady pak again.
            const Instead exchanged(get_pak_port_state, report_change);
            ASSERT_TRUE(reach(state_profiles, 1));
        }
    });
}

// Whoever forges a profile can give it the right checksums. The sanitizers see an index that leaves its table.
struct ForgedProfile : Played, testing::WithParamInterface<u8> {};
// As signed bytes these are 127, -128 and -1: the ends of the range and the value just below the
// first index.
INSTANTIATE_TEST_SUITE_P(, ForgedProfile, testing::Values(0x7F, 0x80, 0xFF));

TEST_P(ForgedProfile, DrivesARace)
{
    play([&] {
        // A forged song number ends up in a0. Read as unsigned, a negative one becomes huge and
        // fails the same comparison with 12.
        const Instead song(sound_post_load_group, [](u8*, zarn_context* cpu) { EXPECT_LT(u32(cpu->r[reg::a0]), 12u); });
        ASSERT_TRUE(pass_until([] { return pak_ports[0].current != 0; }, 2));
        const ProfileReference forged = create_profile(0, put(first_text, "FORGED"));
        // The bytes before the general checksum stay as created, while the rest of the profile,
        // checksums included, takes the forged value.
        game_memset(block_of(forged) + general_section.checksum, GetParam(), profile_size - general_section.checksum);
        game_memset(address_of((*forged)->controls), GetParam(), controls_section.size);
        // Sealing has to follow the filling, which has just overwritten the checksums. Records and
        // cars have their own, so each track and each car type is sealed as well.
        for (const auto& section : {general_section, controls_section, race_section, series_section}) seal(forged, section);
        for (s32 track = 0; track < track_count; ++track) seal_record(forged, track);
        for (u32 type = 0; type < car_types; ++type) seal(forged, car_section(type));
        // The bytes were changed behind the game's back, so the whole profile is marked for saving
        // while the reference is still held.
        mark_save_dirty((*forged)->note, block_of(forged), profile_size);
        pak_file_release(forged);
        pak_ports[0].pulled = 1;

        ASSERT_TRUE(walk_to(state_profiles));
        press_each({pad_down, pad_down, pad_a});
        ASSERT_TRUE(player_inputs[0].save_profile == forged);
        ASSERT_TRUE(walk_to(state_race_load));
        ASSERT_TRUE(reach(state_race_runs, 10));
        press(pad_a);
        EXPECT_EQ(CameraMode(players[0].camera_mode), CameraMode::Chase);
    });
}

TEST_F(PakScreens, AFullPakLeadsToTheManagerWhichMakesRoom)
{
    play([&] {
        ASSERT_TRUE(pass_until([] { return pak_ports[0].current != 0; }, 2));
        for (char name = 'A'; name < 'A' + notes_on_pak; ++name)
            ASSERT_TRUE(create_pak_note(0, put(first_text, {name}), second_text, 1, 1, 1));
        ASSERT_TRUE(reach(state_pak_check, 5));
        // A text this long checks that the panel shows all of it between its title and its last
        // line.
        const std::string long_text(400, 'x');
        text_bank_strings[no_saving_text] = put(first_text, long_text);
        EXPECT_THAT(words_on_screen(),
                    testing::HasSubstr("|No controller pak has room.\n" + long_text + "A profile needs 9 pages|"));

        press_each({pad_b, pad_down, pad_a});
        ASSERT_EQ(state_flags, state_pak_manager);

        // Up from the first port wraps to the last, where no controller is connected, so a message
        // appears and the step is not shown.
        press_each({pad_up, pad_a});
        EXPECT_TRUE(panel_messages[3][0].kind == PakReport::NoController && !step_is_shown);
        // Up from slot 0 wraps to 15, up again gives 14 and down returns to 15. The list scrolled
        // to put 14 on top and stays there, as 15 is visible below it.
        press_each({pad_a, pad_down, pad_a, pad_up, pad_up, pad_down});
        EXPECT_TRUE(step == Step::Notes && chosen_slot == 15 && first_row_slot == 14);

        press_each({pad_z, pad_left, pad_a, u16(pad_z | pad_l), pad_a});
        EXPECT_EQ(count_free_pak_notes(0), 0) << "half the chord is nothing, and the first answer is no";
        press_each({u16(pad_z | pad_l), pad_left});
        {
            constexpr s32 damaged_lists = 3;  // of its files
            // The deletion fails only inside these braces; afterwards the real routine works
            // again.
            const Instead failing(osPfsDeleteFile, [](u8*, zarn_context* cpu) { cpu->r[reg::v0] = damaged_lists; });
            press(pad_a);
            EXPECT_THAT(words_on_screen(), testing::HasSubstr("|The controller pak can't be used.\nPress A to go on"));
        }
        press_each({pad_a, u16(pad_z | pad_l)});
        // The chosen slot is empty now, so the chord asks nothing. Fifteen notes of one page each
        // remain, which leaves 108 of 123 pages free.
        EXPECT_TRUE(step == Step::Notes && !chosen_note && free_pages == 123 - 15);

        press_each({pad_up, u16(pad_z | pad_l)});
        ASSERT_EQ(step, Step::Question);
        {
            const Instead exchanged(get_pak_port_state, report_change);
            pass(0.1f);
        }
        EXPECT_EQ(step, Step::Ports) << "the answer must not count for another pak";
        press(pad_b);
        ASSERT_EQ(state_flags, state_start_screen);
    });
}

TEST_F(PakScreens, ADeviceThatIsNoPakStopsTheGameUntilItsPlayerAnswers)
{
    pak_banks = [](s32) { return 0; };
    host.connected[1].connected_device = ConnectedDevice::Controller;
    host.inputs[1].emplace();
    play([&] {
        const PanelMessage& message = panel_messages[0][0];
        ASSERT_TRUE(pass_until([&] { return message.kind == PakReport::Damaged; }, 2));
        // The message belongs to the first player. An A from the second must leave it standing, as
        // the loop below relies on it.
        press(pad_a, 1);
        // Neither choice solves anything here: its reply still shows after 2.5 seconds, and one
        // second later the question is back.
        for (const auto& [button, reply] : {std::pair(pad_up, PakReport::ChangePak), {pad_down, PakReport::NotRepaired}}) {
            press_each({button, pad_a});
            pass(2.5f);
            EXPECT_EQ(message.kind, reply);
            pass(1);
            ASSERT_EQ(message.kind, PakReport::Damaged);
        }
        EXPECT_FALSE(get_player_flag_b(1));

        // Start is set directly, not pressed, so that it is still held when the A below closes the
        // question; that leads to the manager.
        host.inputs[0]->buttons = pad_start;  // for the manager
        press(pad_a);
        EXPECT_TRUE(get_pak_port_mode(0) && get_player_flag_b(1));
        host.inputs[0]->buttons = 0;
        ASSERT_TRUE(reach(state_pak_manager, 1));
        press(pad_a);
        EXPECT_THAT(words_on_screen(), testing::HasSubstr("|This pak can't be used.\nPress A to go on.|"));
        press_each({pad_a, pad_b});
        ASSERT_TRUE(reach(state_pak_check, 5));
        press_each({pad_down, pad_a});
        EXPECT_EQ(state_flags, state_start_screen) << "without a pak there is no room to make";
    });
    // The function is global and outlives the test, so the next one would find no pak without
    // this.
    pak_banks = [](s32) { return 1; };
}
