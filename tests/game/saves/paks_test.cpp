#include "game/core/race_rules.h"
#include "game/library/memory.h"
#include "game/menus/bindings.h"
#include "game/results/results.h"
#include "game/saves/awards.h"
#include "game/saves/coins.h"
#include "game/saves/ghost_files.h"
#include "game/saves/paks/note_names.h"
#include "game/saves/profiles/profile_block.h"
#include "game/saves/profiles/profile_files.h"
#include "game/saves/profiles/profile_settings.h"
#include "game/saves/records.h"
#include "game/text/element_table.h"
#include "game/text/font.h"
#include "game/text/text_bank.h"
#include "game/vehicle/player.h"
#include "game/vehicle/progress.h"
#include "tests/game/saves/with_paks.h"

#include <gmock/gmock.h>

using namespace game;
using enum PakReport;
using testing::ElementsAre;

using Paks = WithPaks;

static ProfileReference create(s32 port, const std::string& name) { return create_profile(port, put(first_text, name)); }
static ProfileReference first_profile() { return open_profiles->first.as<Ptr<Profile>>(); }

static std::string names()
{
    std::string all;
    for (const ProfileReference profile : Nodes<Profile>(open_profiles))
        all += get(address_of((*profile)->name)) + '@' + std::to_string(port_of((*profile)->note)) + ' ';
    return all;
}

static std::string bytes_at(Ptr<u8> first, u32 size)
{
    std::string bytes;
    for (u32 i = 0; i < size; ++i) bytes += char(first[i]);
    return bytes;
}

// The file of a ghost without samples.
static std::string ghost_file(f32 time, const std::function<void(InputStream&)>& damage = [](InputStream&) {})
{
    const Local<InputStream> head;
    head->version = ghost_version;
    head->race_time = time;
    head->head_checksum = head_checksum_of(*head);
    damage(*head);
    return bytes_at(head.as<u8>(), sizeof(InputStream));
}

TEST_F(Paks, KeepProfilesUnderNamesOfTheirOwn)
{
    for (const char* name : {"JOHNNY B", "JOHNNY A", "b_", "b?", "ABCDE F", "ABCDE G"}) ASSERT_TRUE(create(0, name));
    ASSERT_TRUE(create(2, "TWELVE SIGNS"));
    store_save_setting(first_profile(), Setting::Laps, 7);
    pak_file_release(first_profile());
    EXPECT_EQ(notes_on_disk(0), "[DRAVIK: JOHNNY] JOHNNY B, 3 laps\n"
                                "[DRAVIK: JOHNN1] JOHNNY A, 3 laps\n"
                                "[DRAVIK: **] b_, 3 laps\n"
                                "[DRAVIK: **0001] b?, 3 laps\n"
                                "[DRAVIK: ABCDE ] ABCDE F, 7 laps\n"
                                "[DRAVIK: ABCDE1] ABCDE G, 3 laps\n");
    restart();
    EXPECT_EQ(names(), "ABCDE F@0 ABCDE G@0 JOHNNY A@0 JOHNNY B@0 TWELVE SIGNS@2 b?@0 b_@0 ");
    ASSERT_TRUE(load_profile(first_profile()));
    EXPECT_EQ(read_save_setting(first_profile(), Setting::Laps), 7);

    const u32 free_memory = heap_free_total(nullptr);
    delete_profile((*first_profile())->next);
    EXPECT_EQ(heap_free_total(nullptr), free_memory);
    EXPECT_EQ(std::pair(get_pak_free_pages(0), count_free_pak_notes(0)), std::pair(123 - 5 * 9, 11));
    restart();
    EXPECT_EQ(names(), "ABCDE F@0 JOHNNY A@0 JOHNNY B@0 TWELVE SIGNS@2 b?@0 b_@0 ");
    EXPECT_THAT(messages, ElementsAre());
}

TEST_F(Paks, BringBackTimesCoinsSettingsAndControls)
{
    for (const auto& [name, best] : {std::pair("A", 15.0f), std::pair("B", 10.0f)}) {
        const ProfileReference profile = player_inputs[0].save_profile = create(0, name);
        for (s32 place = 0; place < (best == 10 ? 5 : 2); ++place)
            records_of(profile)->courses[8].times[1][place] = best + 10 * f32(place);
        seal_record(profile, track_count + 2);
        store_save_setting(profile, Setting::MusicVolume, 4);
    }
    selected_track = 3;
    set_profile_course_bit(0, 9);
    player_count = bindings_changed[0] = 1;
    chosen_bindings[0][9] = chosen_bindings[1][0] = 0;
    save_race_profile(false);
    write_dirty_pak_notes(true);
    notes_on_disk(0);

    restart();
    const ProfileReference a = first_profile(), b = player_inputs[0].save_profile = (*a)->next;
    EXPECT_THAT(course_record_ram[8].times[1], ElementsAre(10, 15, 20, 25, 30));
    EXPECT_THAT(record_tables[8][1], ElementsAre(b.address, a.address, b.address, a.address, b.address));
    EXPECT_EQ(s32(setting(Setting::MusicVolume)), 4);
    EXPECT_TRUE((*b)->controls[9] == 0 && (*b)->rumble == 1);
    ASSERT_TRUE(load_profile(b));
    selected_track = 3;
    EXPECT_TRUE(profile_item_bit_test(0, 9) && !profile_item_bit_test(0, 8));
    EXPECT_EQ(s32(records_of(b)->courses[9].coins), 1 << 9);

    EXPECT_TRUE(clear_profile_records(b));
    restart();
    EXPECT_THAT(course_record_ram[8].times[1], ElementsAre(15, 25, 0, 0, 0));
}

TEST_F(Paks, ThatLoseAProfileGiveItsPlacesInTheListsToTheOthers)
{
    for (const auto& [port, name, best] : {std::tuple(0, "A", 10.0f), {0, "B", 20.0f}, {1, "C", 22.5f}}) {
        const ProfileReference profile = create(port, name);
        for (s32 place = 0; place < ranked_places; ++place)
            records_of(profile)->courses[0].times[best_laps][place] = best + f32(place);
        seal_record(profile, 0);
        pak_file_release(profile);
    }
    restart();
    const auto& times = course_record_ram[0].times[best_laps];
    EXPECT_THAT(times, ElementsAre(10, 11, 12, 13, 14));

    delete_profile(first_profile());
    pak_scan_game_notes(0, 0);
    EXPECT_THAT(times, ElementsAre(20, 21, 22, 22.5f, 23));
    EXPECT_TRUE(clear_profile_records(first_profile()));
    pak_scan_game_notes(0, 0);
    EXPECT_THAT(times, ElementsAre(22.5f, 23.5f, 24.5f, 25.5f, 26.5f));
    plug(1, false);
    EXPECT_THAT(times, ElementsAre(0, 0, 0, 0, 0));
}

TEST_F(Paks, GetWhatARaceHasAddedAsSoonAsItIsOver)
{
    create_lock(*Ptr<MessageQueue>(0x801497A8), Ptr<Message>(0x80152730));  // of the controllers
    player_inputs[0].save_profile = create(0, "A");
    player_count = 1;
    race_mode = RaceMode::Practice;
    update_award_tables();
    players[0].trip_distance = 5280;
    update_results();

    restart();
    ASSERT_TRUE(load_profile(first_profile()));
    EXPECT_EQ(records_of(first_profile())->courses[0].distance, 10u);
}

TEST_F(Paks, ThatComeAsARaceEndsLeaveItsTimesToWhoDrove)
{
    create_lock(*Ptr<MessageQueue>(0x801497A8), Ptr<Message>(0x80152730));  // of the controllers
    use(select_font_locked, select_font, register_2d_element);
    init_text_bank();
    init_hud_element_pool();
    const ProfileReference fast = create(1, "FAST");
    records_of(fast)->courses[0].times[best_laps][0] = 20;
    seal_record(fast, 0);
    pak_file_release(fast);
    plug(1, false);
    ASSERT_EQ(names(), "");

    for (auto& list : record_setters) std::ranges::fill(list, nobody);
    player_count = view_count = 1;
    profile_of(player_inputs[0]);
    update_award_tables();
    lap_times[0][0] = 30;
    result_laps[0] = 1;
    plug(1, true, false);
    update_results();
    ASSERT_EQ(names(), "FAST@1 ");
    ASSERT_EQ(results_page, ResultsPage::Names);
    player_inputs[0].input.pressed = button_start;
    update_results(), update_results();
    ASSERT_EQ(results_page, ResultsPage::BestTimes);
    EXPECT_THAT(course_record_ram[0].times[best_laps], ElementsAre(20, 30, 0, 0, 0));
    constexpr s32 first_name = 0;
    EXPECT_THAT(record_tables[0][best_laps], ElementsAre(first_profile().address, first_name, nobody, nobody, nobody));
}

TEST_F(Paks, LeaveWhoLosesHisProfileTheGuestOfHisOwnPort)
{
    for (const u8 port : {u8(1), no_port}) {
        player_inputs[1].port = port;
        player_inputs[1].profile = 0;  // as the cartridge's own code may leave it
        player_inputs[1].save_profile = create(1, "ANN");
        pak_file_release(player_inputs[1].save_profile);
        EXPECT_EQ(get(PlayerName(1)), "ANN");
        plug(1, false);
        EXPECT_EQ(get(PlayerName(1)), "Player 2") << s32(port);
        EXPECT_TRUE(profile_of(player_inputs[1]) == address_of(guest_profiles) + 1) << s32(port);
        plug(1, true);
    }
}

TEST_F(Paks, BringOnlySettingsThatCanBeChosen)
{
    const ProfileReference forged = create(0, "FORGED");
    const std::pair<Setting, s8> cases[] = {{Setting::Radar, 127}, {Setting::MusicVolume, 55}, {Setting::ScreenX, 100}};
    for (const auto& [which, value] : cases) store_save_setting(forged, which, value);
    pak_file_release(forged);
    restart();
    ASSERT_EQ(names(), "FORGED@0 ");
    for (const auto& [which, value] : cases) EXPECT_EQ(s32(setting(which)), default_setting_value(which)) << s32(which);
}

TEST_F(Paks, OpenEverythingForOneName)
{
    for (const std::string& name : {std::string("OTHER"), get(name_that_opens_all)}) {
        all_cars_open = all_tracks_open = all_parts_open = 0;
        const ProfileReference profile = create(0, name);
        pak_file_release(profile);
        ASSERT_TRUE(load_profile(profile));
        EXPECT_EQ(all_cars_open + all_tracks_open + all_parts_open, name == "OTHER" ? 0 : 3);
    }
}

TEST_F(Paks, HaveOnlyTheDamagedSectionOfAProfileRenewed)
{
    const ProfileReference model = create(3, "MODEL");
    store_save_setting(model, Setting::Laps, 7);
    store_save_setting(model, Setting::LanguageChosen, 1);
    records_of(model)->obstacles.races = 14;
    seal_record(model, obstacle_track);
    const std::string sound = bytes_at(block_of(model), profile_size);
    delete_profile(model);

    // A section's last byte is damaged. Only two sections hold what a new profile doesn't.
    const u32 places[] = {0x03, 0x34, 0x46, 0x5B, 0x2CB, 0x60B, 0x66B, 0x683, 0x6F3, 0x73F, 0x80F};
    for (const u32 place : places) {
        std::string damaged = sound;
        damaged[place] += 6;
        put_note(0, "DRAVIK: " + std::to_string(place), "P", damaged);
    }
    restart();
    notes_on_disk(0);  // finds all checksums right
    ASSERT_EQ(open_profiles->count, std::size(places));
    for (const ProfileReference profile : Nodes<Profile>(open_profiles)) {
        const u32 place = places[(*(*profile)->note)->slot];
        std::string expected = sound;
        if (place == 0x683) expected.replace(0x66C, 24, 24, '\0');
        ASSERT_TRUE(load_profile(profile));
        if (place == 0x5B) EXPECT_EQ(read_save_setting(profile, Setting::Laps), 3);
        else EXPECT_TRUE(bytes_at(block_of(profile), profile_size) == expected) << place;
    }
}

TEST_F(Paks, AreNotTrusted)
{
    pak_banks = [](s32) { return 62; };
    restart();
    const std::string sound = bytes_at(block_of(create(1, "GOOD")), profile_size);
    const auto with = [&](std::size_t place, const std::string& bytes) {
        return std::string(sound).replace(place, bytes.size(), bytes);
    };
    put_note(0, "DRAVIK: SHORT", "P", sound.substr(0, 256));
    put_note(0, "DRAVIK: LONG", "P", sound + std::string(1 << 20, 'x'));
    put_note(0, "DRAVIK: OLD", "P", with(12, "\x0F"));
    put_note(0, "DRAVIK: ENDLESS", "P", with(13, '\xFF' + std::string(14, 'X')));
    put_note(0, "ANOTHER GAME", "P", "what it has saved");
    put_note(0, "DRAVIK: OLD", "G", ghost_file(1, [](InputStream& head) { head.version = 0x10; }));
    put_note(0, "DRAVIK: FORGED", "G", ghost_file(2, [](InputStream& head) { head.track = 6; }));
    put_note(0, "DRAVIK: CUT", "G", ghost_file(30, [](InputStream& head) {
                 head.packed_size = 0xFFFFFFF0;
                 head.head_checksum = head_checksum_of(head);
             }));
    put_note(0, "DRAVIK: FAST", "G", ghost_file(20));
    put_note(0, "DRAVIK: HUGE", "G", ghost_file(10) + std::string(1 << 18, 'x'));
    restart();
    EXPECT_EQ(names(), "*XXXXXXXXXXX@0 GOOD@1 ");
    EXPECT_EQ(count_free_pak_notes(0), 16 - 7) << "those of another version or with a damaged head are deleted";
    ASSERT_EQ(open_ghosts->count, 2u);

    const GhostReference cut = (*open_ghosts->first.as<Ptr<GhostRecord>>())->next;
    const NoteReference note = (*cut)->note;
    EXPECT_EQ((*cut)->race_time, 30);
    read_whole_pak_note(note);
    (*cut)->stream = (*note)->buffer.as<Ptr<InputStream>>();
    EXPECT_TRUE(check_save_header(cut, false, true));
    delete_pak_note(note);
    EXPECT_TRUE(open_ghosts->count == 1 && !*cut);

    const NoteReference huge = notes_of(0).find([](const SaveFileHandle& other) { return other.slot == 1; });
    heap_alloc(nullptr, game_heap_largest_free(nullptr) - (1 << 19));
    read_whole_pak_note(huge);
    EXPECT_FALSE((*huge)->buffer);
    EXPECT_THAT(messages, ElementsAre());
}

TEST_F(Paks, SpellAllTheirCharacters)
{
    pak_characters[70] = 0x146;
    const Local<u8> characters(4), text(12);
    for (const auto& [given, spelled] : {std::pair<std::string, std::string>("AB  ", "AB"),
                                         {"a1_Z", "1Z"},
                                         {"ABCDE", "ABCD"},
                                         {std::string("\xFF\0A\1F\0", 6), std::string("\xFF\0A\1F\0", 6)}}) {
        game_memset(text, '!', 12);
        text_to_pak_chars(characters, put(first_text, given), 4);
        pak_chars_to_text(text, characters, 4);
        EXPECT_EQ(get(text), spelled);
    }
}

TEST_F(Paks, GetOnlyTheBlocksThatWereMarked)
{
    const NoteReference note = create_pak_note(0, put(first_text, "N"), second_text, 700, 1, 1);
    mark_save_dirty(note, *(*note)->buffer, 1);
    ASSERT_TRUE(flush_save_file(note, false));
    game_memset(*(*note)->buffer, 'x', 768);
    for (const auto& [offset, size] : {std::pair(0x5C, 16), {0xE0, 32}, {0x140, 33}, {0x2FF, 500}, {-64, 8}})
        mark_save_dirty(note, *(*note)->buffer + offset, size);
    ASSERT_TRUE(flush_port_notes(0, false));
    EXPECT_FALSE(pak_ports[0].dirty);

    free_save_file_buffer(note);
    read_whole_pak_note(note);
    std::string blocks;
    for (s32 i = 0; i < 768; i += 32) blocks += (*(*note)->buffer)[i] ? 'x' : '.';
    EXPECT_EQ(blocks, "..xx...x..xx...........x");
}

TEST_F(Paks, TellWhyTheyTakeNoNote)
{
    const auto create_note = [](u32 pages) {
        return create_pak_note(0, put(first_text, "SIXTEEN LETTERS."), put(second_text, "FOUR"), 256 * pages, 1, 1);
    };
    ASSERT_TRUE(create_note(100));
    EXPECT_FALSE(create_note(120));
    answer = [](PakReport) { return PakAnswer{1, 0}; };
    EXPECT_TRUE(create_note(120));
    EXPECT_FALSE(create(0, "LATE"));
    EXPECT_THAT(messages, ElementsAre(NoteExists, NoteExists, PakReport::PakFull));
    EXPECT_EQ(get_pak_free_pages(0), 3);
}

TEST_F(Paks, ThatFailToWriteHoldNoNewProfile)
{
    const Instead failing(osPfsReadWriteFile, [](u8*, zarn_context* cpu) { cpu->r[reg::v0] = 4; });
    answer = [](PakReport) { return PakAnswer{messages.size() < 2, 0}; };
    EXPECT_FALSE(create(0, "LOST"));
    EXPECT_THAT(messages, ElementsAre(Unreadable, Unreadable));
    EXPECT_TRUE(names().empty() && count_free_pak_notes(0) == 16);
}

TEST_F(Paks, AreForgottenWhenTakenOutUnlessTheyAreNeeded)
{
    create(0, "IDLE");
    const ProfileReference profile = create(1, "BUSY");
    store_save_setting(profile, Setting::Laps, 7);
    for (const s32 port : {0, 1}) {
        plug(port, false);
        EXPECT_TRUE(get_pak_port_state(port) && !get_pak_port_result(port));
    }
    EXPECT_EQ(names(), "BUSY@1 ");
    EXPECT_FALSE(flush_port_notes(1, true));

    for (const s32 port : {0, 1}) plug(port, true);
    EXPECT_EQ(names(), "BUSY@1 IDLE@0 ");
    EXPECT_EQ(notes_on_disk(1), "[DRAVIK: BUSY] BUSY, 7 laps\n");
    EXPECT_THAT(messages, ElementsAre());
}

TEST_F(Paks, NeverGetWhatWasMeantForAnother)
{
    const ProfileReference profile = create(0, "MINE");
    notes_on_disk(0);
    const base::Path own_folder = pak_folder, other_folder = pak_folder / "other";
    std::filesystem::create_directory(other_folder);
    std::filesystem::copy(pak_file(0), other_folder);

    set_note_in_use((*profile)->note, 1);
    store_save_setting(profile, Setting::Laps, 7);
    plug(0, false);
    pak_folder = other_folder;
    plug(0, true);
    EXPECT_TRUE(flush_save_file((*profile)->note, false));
    EXPECT_EQ(notes_on_disk(0), "[DRAVIK: MINE] MINE, 3 laps\n") << "which is only a copy";
    pak_folder = own_folder;
    EXPECT_EQ(notes_on_disk(0), "[DRAVIK: MINE] MINE, 7 laps\n");
    EXPECT_THAT(messages, ElementsAre());
}

TEST_F(Paks, HaveMovedOnlyWhenTheirOldSlotIsEmpty)
{
    create(2, "TWIN");
    restart([] { std::filesystem::copy(pak_file(2), pak_file(0)); });
    for (s32 i = 0; i < 2; ++i) pak_scan_game_notes(0, 0);
    EXPECT_EQ(names(), "TWIN@0 TWIN@2 ");
    EXPECT_FALSE(get_pak_port_state(0) || get_pak_port_state(2));

    const ProfileReference profile = (*first_profile())->next;
    set_note_in_use((*profile)->note, 1);
    for (const s32 port : {0, 2}) plug(port, false);
    plug(0, true);
    EXPECT_TRUE(first_profile() == profile && pak_ports[0].in_use && get_pak_port_state(2));
    plug(2, true);
    EXPECT_EQ(names(), "TWIN@0 TWIN@2 ");
}
