// The screen of records, and its pages.

#include "cartridge/elements.h"
#include "cartridge/menus/plates.h"
#include "cartridge/texts.h"
#include "cartridge/tracks/tracks.h"
#include "game/core/race_rules.h"
#include "game/frontend/records/labels.h"
#include "game/frontend/records/pages.h"

namespace cartridge {

using namespace game;
using namespace frontend::records;

// Questions and answers come in pairs. The text at 0 is for a profile and has a %s for its name;
// the text at 1 is for guests and takes nothing. The four lines from first_no_tracks_text on make
// up one message and need consecutive keys.
static const Words::Texts texts = {
    {title_text, "Records"},
    {frontend::totals_text, "Totals"},
    {backwards_text, "backwards"},
    {question_texts[0], "Erase all records of %s?"},
    {question_texts[1], "Erase all records of guests?"},
    {erased_texts[0], "The records of %s are erased."},
    {erased_texts[1], "The records of guests are erased."},
    {guests_text, "Guests"},
    {first_no_tracks_text, "No tracks have been earned yet."},
    {first_no_tracks_text + 1, "A series opens circuits,"},
    {first_no_tracks_text + 2, "tricks open parks,"},
    {first_no_tracks_text + 3, "and battles open arenas."},
    {no_cars_text, "Collect coins to earn more cars."},
    {no_parts_text, "Drive on to earn more parts."},
};

// The place of a text in its group is its meaning, so the order has to be kept. In page_names
// "Overview" stands six times, as the first page of each kind: circuits have four pages, battles
// one, tricks two, obstacles and series one each, and totals four.
static const Words::Groups groups = {
    {source_texts, {"Everybody", "Profiles on", "Erase"}},
    {page_row_texts, {"Records of", "Page"}},
    {page_names,
     {"Overview", "Best laps", "Best average laps", "Best ghost races", "Overview", "Overview", "Kinds of tricks", "Overview",
      "Overview", "Overview", "Earned tracks", "Earned cars", "Earned parts"}},
    {course_texts,
     {"Time driven", "Laps", "Average lap", "Races", "First places", "Second places", "Third places", "Times put back",
      "With final wrecks", "Of those survived", "", "Miles", "Silver coins", "Gold coins", "Kilometres"}},
    {battle_texts, {"Battles", "Won", "Cars wrecked"}},
    {trick_texts, {"Best combo", "Best minute", "All points", "Minutes", "", "", "Silver coins", "Gold coins"}},
    {obstacle_texts, {"Best time", "Time driven", "Attempts", "Got through"}},
    {series_texts,
     {"Completed", "First places", "Second places", "Third places", "With final wrecks", "Of those in top three", "Most points",
      "Best time"}},
    {total_texts,
     {"Miles", "Points for tricks", "Cars wrecked in battles", "Gold coins on circuits", "Silver coins on circuits",
      "Gold coins in parks", "Silver coins in parks"}},
    {part_headings, {"Engines", "Chassis", "Transmissions", "Tyres"}},
};

// It has to stand below texts and groups, as static variables of one file are initialised in the
// order of their definitions.
static const Words words(texts, groups);

// Of the plates this screen names, only this one is added here. "option plate" comes from the race
// options, and "port plate" and "message plate" from the profile screen.
static const MenuModels models([](ModelFile& file) { file.models["subject plate"] = plate(-114, 160); });

static void put_offers()
{
    const Ptr<u8> subjects = room(offered_subjects);
    for (const Track& track : tracks()) {
        const s32 number = s32(track.number);
        // A circuit has two subjects side by side, so circuit 3 takes 6 and 7. Any other track has
        // one, counted from first_battle_track, and its number must not be lower than that.
        if (number < circuits) subjects[2 * number] = subjects[2 * number + 1] = 1;
        else subjects[FirstBattle + number - first_battle_track] = 1;
    }
    // These subjects, Totals included, are offered whatever tracks there are.
    for (s32 other = FirstSeries; other <= Totals; ++other) subjects[other] = 1;

    // Each entry is the first page of a kind, and the next entry is where that kind ends. The
    // additional page_count at the end closes the last kind, so the loop below can read i + 1
    // without a special case. The pages of a kind have to be consecutive.
    constexpr Page first_pages[kind_count + 1] = {CoursePage, BattlePage, TricksPage, ObstaclesPage,
                                                  SeriesPage, TotalsPage, page_count};
    const auto offered = room(offered_pages);
    for (s32 i = 0; i < kind_count; ++i)
        for (s32 page = first_pages[i]; page < first_pages[i + 1]; ++page) offered[i][page] = 1;
}

// Only the form of the values is set here. The conversions have to fit what is passed with them: a
// distance comes as two whole numbers, so 12 and 5 give "12.5", and a time as three, so 1, 5 and
// 40 give "01:05.040".
static void put_formats()
{
    const auto put_each = [](std::span<const Text> formats, const char* text) {
        for (const Text format : formats) put_text(format, text);
    };
    for (const auto formats : std::initializer_list<std::span<const Text>>{course_formats, battle_formats, trick_formats,
                                                                           obstacle_formats, series_formats, score_formats})
        put_each(formats, "%d");
    put_each(coin_formats, "%d/%d");
    put_each({{distance_format, all_kilometres_format, all_miles_format}}, "%d.%d");
    put_each({{series_format, backwards_format, earned_series_format}}, "%s %s");
    put_text(trick_name_format, "%s");
    put_text(trick_count_format, "%d");
    put_text(no_time, "-");
    put_text(time_format, "%02d:%02d.%03d");
}

static const cartridge::Subject screen("records", Section::FrontEnd, [] {
    describe(*room(panel), drawn_by_itself, draw_profile_stats_panel);
    // Places in this list are the models' numbers in put_items below: 7 is "option plate" and 8
    // "subject plate". port_model and message_model have to agree with it too.
    put_names(room(model_names), {"plate", "narrow plate", "title plate", "cursor", "button", "choose", "back", "option plate",
                                  "subject plate", "port plate", "plate", "message plate"});
    put_items(room(items), {0, port_model, message_model, 0, 0, 0, 0, 0, 0, 0, 0, 7, 7, 0, 1, 8, 8, 2, 3, 4, 5, 4, 6});
    *room(layout) = {.scale = 1, .spacing = 36, .x = 0, .top = 118, .bottom = -134, .depth = 300, .cursor_depth = 205};
    *room(source_motion) = *room(page_motion) = {cursor_spin, plate_threshold, cursor_size, plate_speed, plate_out};
    put_images(fixture_images);
    *room(hints) = hints_at(low_hint_y);
    room(source_bounds)->pulsing = room(page_bounds)->pulsing = plate_threshold;
    // room is called for the variable first; after that its fields can be reached through the
    // variable itself.
    room(message_size)->width = 200, message_size->height = 100;
    for (const auto word : {room(colour), room(source_colour), room(page_colour)}) *word = 0xFFFFFFFF;
    for (const PlateImages& images : {source_images, erase_images, page_images}) put_images(images);
    put_offers();
    put_formats();
});

}
