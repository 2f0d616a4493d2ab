/*
 * Checks that settings reach the right bytes of the save block, pass between the game and the
 * players' profiles, and that a removed profile takes its records with it. Most tests work on a
 * guest profile in memory, and one of them swaps the game's dirty marking for a log of offsets and
 * sizes. The test with paks creates two profiles and loads them before it compares, so it also
 * shows whose settings win.
 */
#include "game/core/race_rules.h"
#include "game/loop/setup.h"
#include "game/saves/paks/pak_scan.h"
#include "game/saves/profiles/profile_block.h"
#include "game/saves/profiles/profile_files.h"
#include "game/saves/profiles/profile_settings.h"
#include "game/saves/records.h"
#include "tests/game/saves/with_paks.h"

using namespace game;

namespace models {

using namespace game;
constexpr Section section = Section::Added;
MODEL(0x80902700, void, mark_save_dirty)(NoteReference, Ptr<u8> first, u32 size)
{
    // Offsets count from the start of the first guest block: a section of 25 bytes that begins at
    // byte 28 adds "28+25".
    drawn += std::to_string(first.address - block_of(address_of(guest_profiles)).address) + '+' + std::to_string(size);
}

}

namespace {

class Profiles : public LoadedGame {
protected:
    const ProfileReference profile = address_of(guest_profiles);

    void SetUp() override
    {
        LoadedGame::SetUp();
        init_race_globals();
    }
};

}

TEST_F(Profiles, HaveAChecksumOfEachKindOfStep)
{
    EXPECT_EQ(save_checksum(put(first_text, "abc"), 3), 3u);
    // The sum is unsigned and wraps before the division: 14 - 16 gives 4294967294, times 12 gives
    // 4294967272, and that over 13 plus 7 is 330382104. Signed arithmetic would give 6.
    EXPECT_EQ(save_checksum(put(first_text, "\x0E\x10\x0C\x0D\x07"), 5), (14u - 16) * 12 / 13 + 7);
}

TEST_F(Profiles, KeepEachSettingInTheSectionOfItsKindOfTrack)
{
    // One setting can have several places: 23 lies at 0x52 for track 3, at 0x64 for track 8 and at
    // 0x88 for track 18.
    const struct {
        s32 track;
        u8 setting;
        u32 place;  // 0 for nowhere
        const char* dirty;
    } cases[] = {
        {14, 20, 0x34, "28+25"}, {3, 23, 0x52, "72+20"},   {24, 31, 0x59, "72+20"},  {8, 23, 0x64, "92+16"},
        {13, 40, 0x6B, "92+16"}, {14, 36, 0x7C, "108+20"}, {18, 23, 0x88, "128+12"}, {-1, 30, 0x8B, "128+12"},
        {0, 25, 0, ""},          {6, 32, 0, ""},
    };
    model(mark_save_dirty, models::model_mark_save_dirty);
    (*profile)->note = NoteReference(free_memory);
    const Ptr<u8> block = block_of(profile);
    for (const auto& expected : cases) {
        selected_track = expected.track;
        drawn.clear();
        // The second store brings the same value and must not mark the section again, or its entry
        // would stand twice in the text.
        for (int times = 0; times < 2; ++times) store_save_setting(profile, Setting(expected.setting), -7);
        EXPECT_EQ(drawn, expected.dirty) << s32(expected.setting);
        EXPECT_EQ(read_save_setting(profile, Setting(expected.setting)), expected.place ? -7 : 0);
        EXPECT_TRUE(!expected.place || block[expected.place] == u8(-7)) << s32(expected.setting);
    }
    // Each store has to renew the checksum of its section, so the stored ones must match sums
    // taken afresh.
    for (const ProfileSection& part : {general_section, controls_section, race_section, trick_section, car_section(12)})
        EXPECT_EQ(*(block + part.checksum).as<u32>(), save_checksum(block + part.data(), part.size));
}

TEST_F(WithPaks, ProfilesKeepTheirSettingsUntilAPlayerChangesSome)
{
    using enum Setting;
    const ProfileReference ann = create_profile(0, put(first_text, "ANN")), bob = create_profile(0, put(first_text, "BOB"));
    store_save_setting(ann, EffectVolume, 4);
    store_save_setting(bob, EffectVolume, 7);
    const auto let_play = [](ProfileReference first, ProfileReference second = nullptr) {
        player_count = second ? 2 : 1;
        player_inputs[0].save_profile = first;
        player_inputs[1].save_profile = second;
        take_settings_of_players();
    };
    // Loads the profile first, because Ann's is released during the test.
    const auto volumes = [](ProfileReference profile) {
        EXPECT_TRUE(load_profile(profile));
        return std::pair(read_save_setting(profile, EffectVolume), read_save_setting(profile, MusicVolume));
    };
    // The guest brings no settings, so Ann's 4 counts although she is the second player. Below,
    // Bob comes first and his 7 wins.
    let_play(address_of(guest_profiles), ann);
    EXPECT_EQ(setting(EffectVolume), 4);
    let_play(bob, ann);
    EXPECT_EQ(setting(EffectVolume), 7);
    pak_file_release(ann);  // as a demonstration race does
    change_setting(MusicVolume, 3);
    EXPECT_EQ(volumes(ann), std::pair(4, 3));
    EXPECT_EQ(volumes(bob), std::pair(7, 3));

    let_play(address_of(guest_profiles));
    change_setting(MusicVolume, 5);
    EXPECT_EQ(volumes(ann), std::pair(4, 3)) << "it could as well be Bob's";
    let_play(ann);
    let_play(bob);
    EXPECT_EQ(volumes(ann), std::pair(4, 5)) << "the next who plays wants what was changed";
    EXPECT_EQ(volumes(bob), std::pair(7, 3));

    restart();
    change_setting(EffectVolume, 2);
    plug(0, false), plug(0, true);
    EXPECT_EQ(setting(EffectVolume), 2) << "until they play, the profiles of a pak that is put in change nothing";
}

TEST_F(Profiles, BringOnlySettingsThatCanBeChosen)
{
    using enum Setting;
    // A value out of range is replaced, not moved to the nearest limit: -1 becomes 10 for the
    // music, and 33 becomes 0 for ScreenY.
    constexpr struct {
        Setting which;
        s8 stored, taken;
    } cases[] = {{Map, 0, 0},     {Radar, 127, 1},  {MusicVolume, -1, 10}, {EffectVolume, 11, 10},
                 {Music, 13, 13}, {Language, 6, 0}, {ScreenX, -32, -32},   {ScreenY, 33, 0}};
    for (const auto& one : cases) store_save_setting(profile, one.which, one.stored);
    take_settings(profile);
    for (const auto& one : cases) EXPECT_EQ(s8(setting(one.which)), one.taken) << s32(one.which);
}

TEST_F(Profiles, TakeTheirRecordsAlongWhenTheyGo)
{
    const NoteReference note{free_memory};
    (*(profile + 1))->note = note;
    for (s32 i = 0; i < 2; ++i) list_insert(open_profiles, profile + i, nullptr);
    player_count = 1;
    player_inputs[0].save_profile = profile + 1;
    for (s32 place = 0; place < ranked_places; ++place) {
        // Place 2 belongs to 7 and the other places to the profile that goes. Afterwards 7 stands
        // first with its time of 62, and the places set free hold -1 and a time of 0.
        record_tables[11][2][place] = place % 3 == 2 ? 7 : s32((profile + 1).address);
        course_record_ram[11].times[2][place] = f32(60 + place);
    }

    remove_profile_by_key(note);
    EXPECT_TRUE(open_profiles->count == 1 && !player_inputs[0].save_profile);
    EXPECT_TRUE(record_tables[11][2][0] == 7 && record_tables[11][2][1] == -1 && record_tables[11][2][4] == -1);
    EXPECT_TRUE(course_record_ram[11].times[2][0] == 62 && course_record_ram[11].times[2][1] == 0);
}
