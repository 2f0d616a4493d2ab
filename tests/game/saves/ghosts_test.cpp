// Ghosts on their way from a recording to a pak or the table in memory, and back.
#include "game/saves/ghosts.h"

#include "game/core/clock.h"
#include "game/core/race_rules.h"
#include "game/hooks.h"
#include "game/race/recordings.h"
#include "game/results/ghost_page.h"
#include "game/results/results.h"
#include "game/saves/profiles/profile_files.h"
#include "game/saves/records.h"
#include "game/scene/upwards.h"
#include "game/text/font.h"
#include "game/text/text_bank.h"
#include "tests/game/saves/with_paks.h"

#include <gmock/gmock.h>

#include <random>

using namespace game;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

class Ghosts : public WithPaks {
protected:
    ProfileReference driver;

    void SetUp() override
    {
        WithPaks::SetUp();
        ticks_per_second = 60;
        driver = player_inputs[0].save_profile = create_profile(0, put(first_text, "ZOE"));
    }

    // Its driver steers at random, so that it hardly packs.
    InputStream& recording(f32 time, u32 ticks = 100)
    {
        InputStream& stream = *Ptr<InputStream>(free_memory + 0x1000);
        const u32 capacity = recording_capacity(0);
        stream.samples = heap_alloc(nullptr, bytes_per_tick * capacity).as<u8>();
        std::minstd_rand random;
        for (u32 i = 0; i < bytes_per_tick * capacity; ++i) stream.samples[i] = u8(random() >> 8);
        stream.length = ticks;
        stream.race_time = time;
        std::ranges::copy((*driver)->name, stream.name);
        std::ranges::copy((*driver)->identity, stream.identity);
        return stream;
    }

    GhostReference ghost_of(f32 time, u32 ticks = 100) { return compress_save_block(recording(time, ticks), first_text); }
    bool save(GhostReference ghost) { return save_game_data(0, driver, ghost, false); }
};

std::vector<f32> times_in_memory()
{
    std::vector<f32> times;
    for (s32 i = 0; i < best_ghosts_of_course; ++i) times.push_back(best_ghosts[i]->race_time);
    return times;
}

}

TEST_F(Ghosts, TheThreeFastestStayInMemory)
{
    const auto keep = [&](f32 time) { save_game_data(0, nullptr, ghost_of(time), true); };
    for (const f32 time : {50.0f, 40.0f, 60.0f}) keep(time);
    EXPECT_THAT(times_in_memory(), ElementsAre(60, 50, 40));
    const u32 free_memory = heap_free_total(nullptr);
    ASSERT_TRUE(reload_save_file(best_ghosts));
    for (const f32 time : {60.0f, 70.0f, 45.0f, 30.0f}) keep(time);
    EXPECT_THAT(times_in_memory(), ElementsAre(45, 40, 30));
    EXPECT_NEAR(heap_free_total(nullptr), free_memory, 128) << "but for the heads of blocks";
}

TEST_F(Ghosts, AnOldOneGoesOnlyWhenTheNewOneFits)
{
    ASSERT_TRUE(save(ghost_of(50, 6000)));
    const GhostReference too_long = ghost_of(45, 10000);
    EXPECT_FALSE(save(too_long));
    EXPECT_THAT(messages, ElementsAre(PakReport::PakFull));
    EXPECT_THAT(notes_on_disk(0), HasSubstr("ZOE, 50 s"));
    EXPECT_TRUE(load_save_file(too_long, true, false)) << "though noise grows when it is packed";

    ASSERT_TRUE(save(ghost_of(40, 9000)));
    EXPECT_THAT(notes_on_disk(0), HasSubstr("ZOE, 40 s"));
    EXPECT_EQ(open_ghosts->count, 1u);
    EXPECT_THAT(times_in_memory(), ElementsAre(0, 0, 50));
}

TEST_F(Ghosts, OneThatCouldNotBeWrittenIsNotSavedAndNotLost)
{
    const GhostReference ghost = ghost_of(50);
    {
        const Instead failing(miravon::osPfsReadWriteFile, [](u8*, zarn_context* cpu) { cpu->r[reg::v0] = 4; });
        EXPECT_FALSE(save(ghost));
    }
    EXPECT_TRUE(open_ghosts->count == 0 && pak_notes[0].count == 1);
    EXPECT_TRUE(save(ghost));
    EXPECT_THAT(notes_on_disk(0), HasSubstr("ZOE, 50 s"));
}

TEST_F(Ghosts, AForgedFileIsNotDriven)
{
    const struct {
        void (*forge)(InputStream& head);
        bool loads, stays;
    } cases[] = {
        {[](InputStream&) {}, true, true},
        {[](InputStream& head) { head.plain_size = 3; }, false, true},
        {[](InputStream& head) { head.plain_size += 3; }, false, true},
        {[](InputStream& head) { head.plain_size = 0x7FFFFFFE; }, false, true},
        {[](InputStream& head) { head.plain_checksum += 1; }, false, true},
        {[](InputStream& head) { head.track = 200; }, false, true},
        {[](InputStream& head) { head.packed_size = 0xFFFFFFF0; }, false, false},
    };
    for (const auto& expected : cases) {
        SCOPED_TRACE(&expected - cases);
        const GhostReference ghost = ghost_of(50);
        ASSERT_TRUE(save(ghost));
        const NoteReference note = (*ghost)->note;
        const u32 free_memory = heap_free_total(nullptr);
        read_whole_pak_note(note);
        InputStream& head = *(*note)->buffer->as<InputStream>();
        expected.forge(head);
        head.head_checksum = head_checksum_of(head);

        EXPECT_EQ(bool(reload_save_file(ghost)), expected.loads);
        ASSERT_EQ(notes_of(0).contains(note), expected.stays);
        if (expected.stays) close_save_file(ghost), delete_pak_note(note);
        EXPECT_EQ(heap_free_total(nullptr), free_memory);
    }
}

TEST_F(Ghosts, ThePageAsksBeforeItReplacesOneAndKeepsWhatIsNotSaved)
{
    use(select_font_locked, select_font);
    init_text_bank();
    init_hud_element_pool();
    race_mode = RaceMode::Ghost;
    player_count = view_count = 1;
    const auto eligible_hook = std::exchange(dravik::ghost_save_eligible_hook, [](bool, bool) { return true; });
    const auto name_hook = std::exchange(dravik::ghost_save_hook, [](bool, bool has_whole_name) { return has_whole_name; });

    const struct {
        f32 time;
        std::vector<u32> buttons;
        f32 on_pak, in_memory;
        u32 namesake = 0;
    } visits[] = {
        {50, {button_down, button_a, button_down, button_a}, 50, 0},
        {45, {button_down, button_a, button_a, button_down, button_start}, 50, 45},  // the first answer is no
        {40, {button_down, button_a, button_left, button_down, button_a, button_a}, 40, 45},
        {30, {button_left, button_right, button_up, button_a}, 40, 30},
        {20, {button_down, button_a}, 40, 20, 1},  // who may not replace it
    };
    for (const auto& visit : visits) {
        (*driver)->identity[0] += visit.namesake;
        recording_to_save = address_of(recording(visit.time));
        ASSERT_TRUE(pack_recording());
        show_results_page(ResultsPage::Ghost);
        for (const u32 button : visit.buttons) {
            ASSERT_EQ(results_page, ResultsPage::Ghost) << visit.time;
            menu_input_pressed = menu_input_held = button;
            update_save_screen();
            draw_ghost_save_page();
        }
        EXPECT_EQ(results_page, ResultsPage::BestTimes);
        EXPECT_EQ((*open_ghosts->first.as<Ptr<GhostRecord>>())->race_time, visit.on_pak);
        EXPECT_EQ(times_in_memory().back(), visit.in_memory);
    }
    dravik::ghost_save_eligible_hook = eligible_hook;
    dravik::ghost_save_hook = name_hook;
}
