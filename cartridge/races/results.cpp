// The pages that follow a race, its menu and its tables.

#include "game/results/results.h"

#include "cartridge/elements.h"
#include "cartridge/texts.h"
#include "game/core/data/packed_data.h"
#include "game/results/best_times.h"
#include "game/results/ghost_page.h"
#include "game/results/names.h"
#include "game/results/pages.h"
#include "game/results/race_menu.h"
#include "game/results/tables.h"
#include "game/results/unlocks.h"
#include "game/saves/records.h"
#include "game/scene/flat.h"

namespace cartridge {

using namespace game;

// The texts by their numbers. Number 219 is also looked up further down, for the measure of the
// ghost page's title, so it can't be left out.
static const Words::Texts texts = {
    {0, "Lap times"},
    {12, "Wrecks"},
    {42, "Series"},
    {55, "Well done!"},
    {56, "You have opened"},
    {63, "Results"},
    {64, "Your code for this series"},
    {65, "Write it down to go on later"},
    {160, "Can't be read"},
    {210, "Best lap"},
    {213, "Best combo"},
    {215, "-"},
    {219, "Save ghost"},
    {220, "This race"},
    {221, "Replace your old ghost?"},
    {222, "The ghost is saved on %s."},
    {223, "This note holds the ghost of %s."},
};

static const Words::Groups groups = {
    {27, {"Best laps", "Best average laps", "Best ghost races"}},
    {37,
     {"Back flips", "Front flips", "Left rolls", "Right rolls", "Spins", "Twists", "Two wheels", "Wheelies", "Nose rides",
      "Big air"}},
    {45, {"Details", "Race again", "Other kind of race", "Other track", "Other car", "Go on with the series", "Main menu"}},
    {46, {"Save on", "No ghost yet", "Save", "Don't save"}},
    {54, {"1st", "2nd", "3rd", "4th", "5th", "6th"}},
};

// Objects of one file are initialised from top to bottom, so both tables must stand above this
// line.
static const Words words(texts, groups);

// Takes minutes, seconds and thousandths as whole numbers: 1, 2 and 45 become "1:02.045".
constexpr const char* time_format = "%d:%02d.%03d";

// Lays out the results for one to four views. The first index is the number of views less one, the
// second the player.
static void put_areas()
{
    const auto areas = room(results_areas);
    // Takes the centre and the size, and works out the upper left corner from them: the single
    // area around (160, 110), 160 by 108, begins at (80, 56).
    const auto set = [](ResultsArea& area, s32 x, s32 y, s32 width, s32 height) {
        area.x = x - width / 2, area.y = y - height / 2;
        area.width = width, area.height = height;
        area.centre_x = x, area.centre_y = y;
    };
    set(areas[0][0], 160, 110, 160, 108);
    // Two players have one area above the other, with centres at heights 55 and 165.
    for (s32 player = 0; player < 2; ++player) set(areas[1][player], 120, 55 + 110 * player, 160, 104);
    // Three views use the same quarters as four, and the fourth area is filled in for them too.
    // Players 0 and 1 are above, 2 and 3 below: player 3 has its centre at (240, 165).
    for (s32 views = 3; views <= 4; ++views)
        for (s32 player = 0; player < 4; ++player)
            set(areas[views - 1][player], 80 + 160 * (player % 2), 55 + 110 * (player / 2), 144, 104);
}

// Fills the tables of best times with invented drivers and with a time for each circuit in both
// directions.
static void put_made_up_drivers()
{
    constexpr const char* first_names[] = {"ADA", "BO", "CLEO", "DAN", "EMI", "FINN", "GUS", "HANA", "IVO", "JUNE", "KAI"};
    const Ptr<Text> drivers = room(made_up_drivers);
    // The eleven names and five initials go round at different paces, so a pair comes back only
    // after 55 drivers: number 0 is "ADA K.", number 11 "ADA M.".
    for (u32 i = 0; i < made_up_drivers.size(); ++i)
        drivers[i] = free_text(std::string(first_names[i % std::size(first_names)]) + ' ' + "KMRTV"[i % 5] + '.');

    // The first one's best lap on each track. A perfect one is faster, a clean one beats some of those behind.
    constexpr f32 forwards[] = {25.8f, 28.2f, 27.9f}, backwards[] = {26.4f, 28.2f, 27.9f};
    const auto times = room(made_up_times);
    // The times backwards follow those forwards at a distance of track_count, not of circuits.
    // Each list starts again after three tracks, so track 3 has 25.8 forwards and 26.4 backwards,
    // like track 0.
    for (u32 track = 0; track < circuits; ++track) {
        times[track] = forwards[track % std::size(forwards)];
        times[track_count + track] = backwards[track % std::size(backwards)];
    }
    put(made_up_seed_factor, 1000);
}

static void put_formats()
{
    using namespace table_texts;
    // These are filled with the three numbers of time_format, so its order of minutes, seconds and
    // thousandths holds for each of them.
    for (const Text format : {made_up_time_format, driven_time_format, new_ghost_time_format, old_ghost_time_format, race_total,
                              race_best_lap, laps_total, laps_best, laps_lap})
        put_text(format.address, time_format);
    for (const Text format : {rank_format, tricks_score, tricks_combo, battle_number, counts_score, counts_combo, counts_trick,
                              kills_score, kills_count})
        put_text(format.address, "%d");
    for (const Text name : {race_computer, tricks_computer, battle_computer}) put_text(name.address, "Rival");
    for (const Text format : unlock_formats) put_text(format.address, "%s %s");
}

static const Subject results("results", [] {
    describe(*room(results_element), drawn_by_itself, draw_results_page).depth = drawn_last;
    describe(*room(race_menu_element), drawn_by_itself, draw_hud_results_table).depth = drawn_last;
    room(race_menu_place)->x = 160, race_menu_place->y = 10;
    put(results_music_fade, 0.5f);
    put_areas();
    put_made_up_drivers();
    put_formats();

    put(last_name_numbers, nobody, nobody, nobody, nobody);
    put(banned_words, free_text("CHEAT"), free_text(""));
    // The order of the list gives the indices: 0 for "SPC", 1 for "DEL" and 2 for "END".
    for (s32 key = 0; const char* name : {"SPC", "DEL", "END"}) put_text(results_key_names[key++].address, name);
});

static const Subject ghosts("ghosts", [] {
    // Taken from the table of texts, so that the measured words stay the same as the title when
    // that is changed.
    put_text(ghost_title_measure.address, texts.at(219));
    put_text(ghost_name_format.address, "%s%d%s");
    put_text(forwards_mark.address, "F");
    put_text(backwards_mark.address, "B");
    put_text(ghost_extension.address, "G");
    // Only entry 9 is set here. Its numbers are those of zlib's own level 9, and 258 is the
    // longest match that deflate can express.
    PackingLevel& tightest = room(packing_levels)[9];
    tightest.good_length = 32, tightest.lazy_length = tightest.nice_length = 258, tightest.chain_length = 4096;
});

}
