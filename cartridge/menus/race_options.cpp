// The screen on which a race's track and rules are chosen.

#include "cartridge/elements.h"
#include "cartridge/finer.h"
#include "cartridge/menus/plates.h"
#include "cartridge/menus/track_views.h"
#include "cartridge/texts.h"
#include "game/frontend/race_options/labels.h"
#include "game/frontend/race_options/preview.h"
#include "game/frontend/screens.h"
#include "game/saves/awards.h"
#include "game/text/names.h"

#include <cmath>
#include <numbers>

namespace cartridge {

using namespace game;
using namespace frontend::race_options;

// Options are told apart by their place in name_texts and not by their words, which is why "Goal"
// and "Minutes" can stand there twice. A new name in the middle would shift all that follow.
static const Words
    words({{title_text, "Race options"}, {memory_text, "This track needs more memory"}},
          {{name_texts,
            {"Track",  "Ghosts", "Laps",          "Goal",          "Variant",          "Points to reach", "Minutes",
             "Wrecks", "Goal",   "Points to win", "Minutes",       "Own faults count", "Backwards",       "Mirrored",
             "Fog",    "Wind",   "Gravity",       "Computer cars", "Difficulty",       "Handicap",        "Wrecks are final"}},
           {direction_texts, {"Off", "On", "Steering too"}},
           {ghost_texts, {"Nearest times", "Fastest"}},
           {trick_variant_texts, {"Usual", "Acrobatic"}}});

// The size of one strip. The image holds four of them, one below the other, and is 68 by 28
// texels.
constexpr u16 gauge_width = 68, gauge_height = 7;

// It widens to the right.
static Image gauge()
{
    // The strip's number comes from y, and height is measured up from that strip's foot. At y = 10
    // the strip is 1 and the height 14 - 10 = 4, which is shown where 4 < 2 + 5 * x / 68, so from
    // about x = 27 on. The wedge is thus 2 texels high at its left end and 7 at its right. y has
    // to stay below 28, or strips would be read past its end.
    const auto colour_at = [](f32 x, f32 y) {
        constexpr u32 strips[] = {0x14102C, 0xE0E0F0, 0x3C1030, 0xFFD050};
        const s32 strip = s32(y) / gauge_height;
        const f32 height = gauge_height * f32(strip + 1) - y;
        return rgb(strips[strip], height < 2 + (gauge_height - 2) * x / gauge_width);
    };
    return paint(gauge_width, 4 * gauge_height, PixelFormat::Colour, PixelSize::Bits32, colour_at, 3);
}

// Only the texels with x + y below 8 are shown, a triangle whose right angle lies in the image's
// first corner.
static Image arrow()
{
    return paint(8, 8, PixelFormat::Colour, PixelSize::Bits32, [](f32 x, f32 y) { return rgb(0xFFE860, x + y < 8); }, 3);
}

static std::string model_name(s32 track) { return "outline " + std::to_string(track); }
static std::string picture_name(s32 track) { return "picture " + std::to_string(track); }

static ModelFile own_file()
{
    ModelFile file{.images = {{"fog", fog_over_picture()}, {"gauge", gauge()}, {"arrow", arrow()}}};
    // The game makes the models of the circuits, and also looks for those of tracks that are missing here.
    for (s32 track = 0; track <= large_tube; ++track) file.models[model_name(track)] = {{}};
    for (const cartridge::Track& track : tracks()) {
        file.images[picture_name(s32(track.number))] = picture_of(track);
        // Taking part [0] is possible because the loop above has given each number up to
        // large_tube a model with one empty part. Tracks of another layout keep that empty part.
        if (track.layout == Layout::Square) file.models[model_name(s32(track.number))][0].mesh = model_of_square(track);
    }
    return file;
}

// The file is made at the first call and kept. The finer pictures and the resource both come from
// here, so they see the very same images, whichever asks first.
static const ModelFile& pictures()
{
    static const ModelFile file = own_file();
    return file;
}

// Pairs each track's picture with its finer counterpart. at() throws for an unknown name, so
// own_file has to give every track a picture.
static const FinerPack finer_pictures("menus", [] {
    std::vector<FinerImage> all;
    for (const cartridge::Track& track : tracks())
        all.push_back({pictures().images.at(picture_name(s32(track.number))), finer_picture_of(track)});
    return all;
});

// Both plates start at the same left edge, and the one for values reaches 8 units further right.
// The screen of records uses "option plate" too.
static const MenuModels models([](ModelFile& file) {
    file.models["option plate"] = plate(-76, 122);
    file.models["choice plate"] = plate(-76, 130);
});

// Sets flags in the mode's row and clears none, so an option that isn't listed keeps what the row
// held before.
static void offer(RaceMode mode, std::initializer_list<Option> options)
{
    const Ptr<s32> row = room<s32>(address_of(offered_in_mode[s32(mode)]).address, option_count);
    // Every mode has a track to choose. The enum's name is needed here, since Track alone would be
    // this namespace's own type.
    row[Option::Track] = 1;
    for (const Option option : options) row[option] = 1;
}

// The game adds what a goal needs, and on circuits the way round.
static void put_offers()
{
    // Computer cars and CatchUp are offered in single races alone, and laps in single races, ghost
    // races and series.
    offer(RaceMode::Single, {Laps, Direction, Fog, Wind, DriverLevel, ComputerCars, CatchUp, Damage, FinalWrecks});
    offer(RaceMode::Practice, {Direction, Fog, Wind, DriverLevel, Damage});
    offer(RaceMode::Ghost, {FastestGhosts, Laps, Fog});
    offer(RaceMode::Series, {Laps, Direction, Fog, Wind, FinalWrecks});
    offer(RaceMode::Tricks, {GoalOfTricks, TrickVariant, Direction, Wind, DriverLevel});
    offer(RaceMode::Obstacles, {Direction, DriverLevel});
    offer(RaceMode::Battle, {GoalOfBattle, Direction, Wind, DriverLevel});
    put(frontend::ghosts_are_offered, 1);
    const Ptr<u8> enabled = room(enabled_tracks);
    // The flag is set by the track's number, so numbers that tracks() doesn't list stay as they
    // were.
    for (const cartridge::Track& track : tracks()) enabled[track.number] = 1;
}

// Above the rows: the small models on the left, the large one in the middle, and the picture on the right.
static void put_track_models()
{
    constexpr f32 tilt = -1, large_size = 100;
    constexpr Vec3 origin{-255, 108, 300};
    const Ptr<TrackModel> all = room(track_models);
    const Ptr<Text> names = room(track_model_names), pictures = room(track_pictures);
    for (s32 track = 0; track <= large_tube; ++track) {
        const bool is_circuit = track < circuits;
        // Circuits fill rows of three: circuit 4 is in column 1 of row 1, at x = 44 and y = -52.
        // All other tracks share place 1 and get y = -26, halfway between the first two rows, at a
        // larger scale.
        const s32 place = is_circuit ? track : 1;
        all[track] = {.node = -1,
                      .x = f32(place % 3) * 44,
                      .y = is_circuit ? f32(place / 3) * -52 : -26,
                      .turn = 0,
                      .scale = is_circuit ? 0.028f : 0.5f,
                      .preview_scale = 1,
                      .transform = {}};
        names[track] = free_text(model_name(track));
        // The loop goes up to large_tube, but pictures are written only below track_count.
        if (track < track_count) pictures[track] = free_text(picture_name(track));
    }
    put(tube_sections, 48);
    put(loaded_outline, -1);
    put(preview_node, -1);
    put(tube_colour, 0xFFFFFFFF);
    *room(tube_shape) = {.preview_size = large_size, .last_lift = 0, .scale = 1};
    put(models_tilt, tilt);
    put(chosen_model_factor, 0.95);
    *room(models_origin) = *room(small_preview_place) = *room(first_preview_place) = origin;
    *room(large_preview_place) = {-55, 82, 300};
    *room(preview_motion) = {tilt, tilt, 2 * std::numbers::pi_v<f32>, tilt, tilt};
    put_text(fog_image, "fog");
}

// Fills a run of 17 elements: the panel, ten gauges and six marks. add moves on by one element
// each time, so the order of the calls decides which element gets what.
static void put_elements()
{
    Ptr<ElementDescriptor> element = room(elements);
    const auto add = [&](Text image, Ptr<UpdateElement> callback, s32 detail) {
        describe(*element, image, callback, detail);
        ++element;
    };
    add(drawn_by_itself, draw_race_settings_panel, 0);
    const Text gauge_name = free_text("gauge"), arrow_name = free_text("arrow");
    // Five options with two gauges each, first the one that isn't filling and then the one that
    // is.
    for (const Option option : {Fog, Wind, DriverLevel, CatchUp, Damage})
        for (const bool is_filling : {false, true})
            add(gauge_name, update_setting_gauge_element, gauge_detail(option, is_filling));

    put<Text>(address_of(mark_images).address, arrow_name, arrow_name);
    constexpr s16 places[][2] = {{150, 120}, {280, 120}, {160, 108}, {160, 172}, {16, 70}, {304, 70}, {160, 40}, {160, 100}};
    room(mark_places);
    // Places 0 to 3 go to the first group and 4 to 7 to the second: place 5 is mark_places[1][1],
    // at (304, 70). The last two places get no element below.
    for (s32 i = 0; const auto& [x, y] : places) {
        ScreenPoint& place = mark_places[i / 4][i % 4];
        place.x = x, place.y = y, ++i;
    }
    // Two fewer than there are places, for the room goes to the gauge of gravity. Without the scene, which always stands here,
    // nothing else shows the cursor.
    for (s32 i = 0; i < 6; ++i) add(arrow_name, update_setting_cursor_element, mark_detail(0, i / 4, Mark(i % 4), true));
}

static const Subject screen("race options", Section::FrontEnd, [] {
    put_names(room(model_names), {"option plate", "choice plate", "title plate", "cursor", "button", "choose", "back"});
    const Ptr<MenuRow> all = room(items);
    // The comparison gives 0 or 1, which are the places of "option plate" and "choice plate" in
    // the names above. Rows before first_value thus get the first, and the values the second.
    for (s32 i = 0; i < first_fixture; ++i) put_items(all + i, {i >= first_value});
    // The fixtures follow the rows directly: title plate, cursor, button, "choose", button and
    // "back".
    put_items(all + first_fixture, {2, 3, 4, 5, 4, 6});
    *room(layout) = {.scale = 1, .spacing = 34, .x = 40, .top = -16, .bottom = -118, .depth = 300, .cursor_depth = 210};
    *room(motion) = {cursor_spin, cursor_size, plate_threshold, plate_out, plate_speed, plate_speed};
    put_images(fixture_images);
    *room(fixture_places) = hints_at(hint_y).places();
    for (const auto bounds : {room(gauge_bounds), room(name_bounds), room(value_bounds)}) bounds->pulsing = plate_threshold;
    put(colour, 0xFFFFFFFF);
    put(row_colour, 0xFFFFFFFF);
    for (const PlateImages& images : {row_images, value_images}) put_images(images);
    for (const auto& format : number_formats) put_text(address_of(format[0]).address, "%d");
    put_offers();
    put_track_models();
    put_elements();
});

// A demonstration has neither tracks nor cars nor their parts to earn.
static const Subject choice("choice of tracks", [] {
    put_resource(file::race_options, pictures());
    put(all_tracks_open, 1);
    put(all_cars_open, 1);
    put(all_parts_open, 1);
    // A name's place in the list is its track's number, counted from 0: "Yard" is 6 and "Causeway"
    // 18.
    put_names(room(track_names),
              {"Bowl", "Hills", "Woods", "Bowl at dusk", "Hills at dusk", "Woods at dusk", "Yard", "Arena 2", "Arena 3",
               "Arena 4", "Arena 5", "Arena 6", "Arena 7", "Arena 8", "Park", "Park 2", "Park 3", "Park 4", "Causeway"});
});

}
