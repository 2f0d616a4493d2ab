// The screen on which the players set up their cars. Each view has the car above and the column below it.

#include "cartridge/cars/showroom.h"
#include "cartridge/cars/styles.h"
#include "cartridge/elements.h"
#include "cartridge/menus/plates.h"
#include "cartridge/texts.h"
#include "game/core/data/files.h"
#include "game/frontend/car_setup/drum.h"
#include "game/frontend/car_setup/gauges.h"
#include "game/frontend/car_setup/labels.h"
#include "game/frontend/car_setup/options.h"
#include "game/frontend/car_setup/parts.h"
#include "game/frontend/car_setup/screen.h"
#include "game/frontend/car_setup/shown_cars.h"
#include "game/frontend/car_setup/turntables.h"

#include <numbers>

namespace cartridge {

using namespace game;
using namespace frontend::car_setup;

// The same step goes into both plate_limits and wheel_steps, so that the two cannot drift apart.
constexpr f32 wheel_step = 0.05f;
constexpr const char *gauge_name = "wheel gauge", *bars_name = "figures";

// The rims repeat.
static std::vector<const char*> rim_words()
{
    // Three names go in at a time, so the list ends at exactly 21 after seven rounds. A limit that
    // is no multiple of three would be overshot.
    std::vector<const char*> all;
    while (all.size() < 21) all.insert(all.end(), {"Five spokes", "Eight spokes", "Three spokes"});
    return all;
}

// The place of a text in its list is the number of the value, and put_factors counts the same way:
// engine 8 is "6.0 V12" and gets the highest factor. The long and the short option names must keep
// one order for the same reason.
static const Words words(
    {{no_ghost_text, "No ghost"}, {ghosts_withheld_text, "No ghosts here"}},
    {{option_names,
      {"Car", "Transmission", "Tuning", "Engine", "Tyres", "Chassis", "Wings", "Body paint", "Stripes and roof",
       "Sills and spoilers", "Team", "Rims", "Horn", "Front wheels", "Rear wheels", "Decal", "First ghost", "Second ghost",
       "Third ghost"}},
     {short_option_names,
      {"Car", "Gears", "Tuning", "Engine", "Tyres", "Chassis", "Wings", "Body", "Stripes", "Sills", "Team", "Rims", "Horn",
       "Front wheels", "Rear wheels", "Decal", "Ghost 1", "Ghost 2", "Ghost 3"}},
     {value_texts[Transmission],
      {"Automatic", "Manual", "Long auto", "Long manual", "Racing auto", "Racing manual", "Battle auto", "Battle manual"}},
     {value_texts[Tuning], {"Standard", "Mild", "Sharp"}},
     {value_texts[Engine],
      {"2.0 Four", "2.2 Four", "2.5 Five", "2.8 Six", "3.2 Six", "4.0 V8", "4.6 V8", "5.2 V10", "6.0 V12"}},
     {value_texts[Tyres], {"Road", "Sport", "Slick", "Mixed", "Gravel"}},
     {value_texts[Chassis], {"Standard", "Light", "Lightest", "Sturdy", "Heavy", "Heaviest"}},
     {value_texts[Wings], {"Straight", "Swept", "Glider"}},
     {value_texts[Team], {"Blue", "Red", "Yellow", "Green"}},
     {value_texts[Rims], rim_words()},
     {figure_texts, {"Top speed", "Power", "Road grip", "Dirt grip"}},
     {no_ghost_texts, {"None"}}});

// Strips one above the other, each with a bar of this height at its top.
static Image strips(u16 width, s32 count, s32 strip_height, s32 bar_height, std::initializer_list<u32> colours)
{
    // The lambda copies only the list's handle; the colours themselves live until the caller's
    // statement ends, so the function must not be kept for later.
    return paint(width, u16(count * strip_height), PixelFormat::Colour, PixelSize::Bits16, [=](f32, f32 y) {
        // The quotient picks the strip and its colour, and the remainder tells whether the row
        // lies in the bar. With strips of 9 and bars of 5, row 13 is row 4 of strip 1: second
        // colour, still bar. Row 14 is already gap. Colours start again when there are more strips
        // than colours, so the list must not be empty.
        return rgb(colours.begin()[std::size_t(s32(y) / strip_height) % colours.size()], s32(y) % strip_height < bar_height);
    });
}

static const MenuModels plates([](ModelFile& file) {
    // put_drum asks for both plates by these names.
    file.models["set-up plate"] = plate(-105, 116, 34);
    file.models["part plate"] = plate(-116, 150, 34);
    // Fading rows reach below the hints, which must stay whole.
    for (const char* name : {"set-up plate", "part plate"}) file.models[name][0].see_through = true;
});

static File models()
{
    ModelFile file = showroom();
    // Bar and strip are both 4 high, so the gauge has no gaps. The figures' strips below keep four
    // clear rows under each bar.
    file.images[gauge_name] = strips(48, gauge_strips, 4, 4, {0x100E30, 0xC8C0E0, 0x100E30, 0xFFE860});
    file.images[bars_name] = strips(48, bar_strips, 9, 5, {0xFF9A40, 0x3A3480});
    return file.write();
}

static void put_elements()
{
    // Slots are filled in the order of the calls. Each player takes seven, three swatches and four
    // gauges, so player 1 starts at slot 7 and the bars of the figures at slot 28.
    Ptr<ElementDescriptor> next = room(element_descriptors);
    const auto add = [&](Text image, Ptr<UpdateElement> callback, s32 detail = 0) -> ElementDescriptor& {
        // Hands out the current slot and moves on to the next in one step. The reference lets the
        // caller add to what describe has set, as the swatches do with their size.
        return describe(*std::exchange(next, next + 1), image, callback, detail);
    };
    // Made once, so that the gauges of all four players share one text.
    const Text gauge = free_text(gauge_name);
    for (s32 player = 0; player < 4; ++player) {
        for (const Option paint : {FirstPaint, SecondPaint, ThirdPaint}) {
            ElementDescriptor& swatch = add(box_element, update_colour_swatch_element, swatch_detail(player, paint));
            swatch.width = 48, swatch.height = 6;
        }
        // Front before rear, and for each the ground before its filling.
        for (const Option wheels : {FrontWheels, RearWheels})
            for (const bool is_filling : {false, true})
                add(gauge, update_option_gauge_element, gauge_detail(player, wheels, is_filling));
    }
    // The text behind bar_image is put by put_labels.
    for (s32 figure = 0; figure < figure_count; ++figure)
        for (const bool is_filling : {false, true}) add(bar_image, update_stat_bar_element, bar_detail(figure, is_filling));
    add(drawn_by_itself, draw_stat_bar_labels);
    add(drawn_by_itself, draw_player_setup_labels);
}

static void put_drum()
{
    // These are places in the list of names on the next line, so both must change together:
    // OptionValue is 1, the "part plate".
    enum Model : s32 { OptionName, OptionValue, TitleModel, CursorModel, Button, Choose, Back };
    put_names(room(model_names), {"set-up plate", "part plate", "title plate", "cursor", "button", "choose", "back"});
    const auto all = room(items);
    for (s32 player = 0; player < 4; ++player) {
        // Each player has a block of rows of their own, and the places below count from its start.
        const Ptr<MenuRow> own = address_of(all[player][0]);
        // Rows before FirstValue show names of options, those from there up to Title show values.
        for (s32 plate = 0; plate < Title; ++plate) put_items(own + plate, {plate < FirstValue ? OptionName : OptionValue});
        // Six items in a row from Title on. The button's model stands there twice, once before
        // each of the words choose and back.
        put_items(own + Title, {TitleModel, CursorModel, Button, Choose, Button, Back});
    }
    *room(drum_motion) = {cursor_spin, cursor_size, plate_threshold, plate_out, plate_speed, plate_speed};
    put(drum_sizes, DrumSize{0.04f, -3.2f, -6.4f}, DrumSize{0.05f, -2.5f, -6.5f});
    put_hints(hints);
    *room(plate_limits) = {{}, {}, plate_threshold, {wheel_step, wheel_step}, plate_threshold, {}};
    put(title_nearness, 1);
    // The four must have one type, or the list in braces does not compile.
    for (const auto* white : {&item_colour, &row_colour, &colour_without_parts, &frontend::shown_car_colour})
        put(*white, 0xFFFFFFFF);
    put_images(fixture_images);
    put_images(row_images);
}

static void put_labels()
{
    // Box and label share one place, so the word stays on its box.
    for (const auto* place : {&ready_box_place, &ready_label_place}) *room(*place) = {0, -70, 200};
    for (const Text text : {ready_label, ready_measure}) put_text(text, "Ready");
    // This is what time_format makes of three zeros, "0:00.000". A change to that format needs the
    // same change here.
    for (const Text text : time_measures) put_text(text, "0:00.000");
    put_text(ghost_title_format, "Ghost %d");
    put_text(time_format, "%d:%02d.%03d");
    put_text(bar_image, bars_name);
}

// A pedestal is no mirror here: the reflection lies beyond what is seen.
static void put_turntables()
{
    // In radians, about 143 degrees.
    constexpr f32 three_quarters = 2.5f, side = pi / 2;
    TurntableMotion& motion = *room(turntable_motion);
    motion.least_angle = -pi, motion.most_angle = pi, motion.full_turn = 2 * pi;
    // All three rests equal first_angle below, so the car starts out in the position to which it
    // returns.
    motion.rest = motion.before_rest = motion.after_rest = three_quarters;
    motion.before_side = motion.after_side = motion.forwards_above = side, motion.backwards_below = -side;
    motion.forwards = motion.backwards = motion.down = motion.up = {1, 1};
    motion.speed = 0.8f;
    motion.tilt = motion.pedestal_tilts[0] = motion.pedestal_tilts[1] = 0.35f;
    motion.heights[0] = 7, motion.heights[1] = 9.5f;
    // Tall cars lie lower than the others, by 0.4 in the first case and by 1.4 in the second.
    motion.tall_car_heights[0] = 6.6f, motion.tall_car_heights[1] = 8.1f;
    motion.pedestal_heights[0] = 5.2f, motion.pedestal_heights[1] = 6.7f;
    motion.reflection_distance = 1000;
    put(first_angle, three_quarters);
    // Written through the bare address as eight words in a row, whatever shape the array is
    // declared with.
    put<s32>(address_of(pedestals).address, -1, -1, -1, -1, -1, -1, -1, -1);
    put(decals, -1, -1, -1, -1);
    put_text(pedestal_models[0], turntable_model);
    put_text(pedestal_models[1], pedestal_model);
}

static void put_parts()
{
    const Ptr<Text> formats = room(part_name_formats);
    // Each name becomes a format that takes a number: a name "x" gives "x%d". The copy is a
    // std::string so that + joins the two.
    for (s32 kind = 0; const std::string name : part_names) formats[kind++] = free_text(name + "%d");
    put(kinds_of_parts, 4, 0, 2, 2, 2, 2, 3, 3, 3, 3, 1);
    const Ptr<Part> all = room(parts);
    for (s32 i = 0; i < part_count; ++i) all[i].node = Node(), all[i].model = -1;
    // The game lets the red of the second one throb.
    constexpr u32 lights[2][2]{{0x404058FF, 0x707080FF}, {0x00A0C0FF, 0x606060FF}};
    // Seen as plain words, since only the colours at the start of each light are set here.
    const Ptr<u32> words_of_lights = room(part_lights).as<u32>();
    for (u32 light = 0; light < 2; ++light)
        for (u32 i = 0; i < 4; ++i) words_of_lights[light * u32(sizeof(PartLight) / 4) + i] = lights[light][i / 2];
    *room(light_direction) = {1, 3, -2};
    put(part_root, -1);
    put(colour_around_parts, 0x9090A0FF);
    put(part_throb, 0.06f);
    put(left_part_turns, pi, pi);
    put_text(part_root_model, pedestal_model);
}

// They tell which way a part changes the car, and exaggerate.
static void put_factors()
{
    // Fills one row for each value the table has. The arrays in the functions below are indexed
    // without a check, so a table that grows needs longer arrays too.
    const auto fill = [](const auto& table, const auto& factors_of) {
        const auto rows = room(table);
        for (u32 value = 0; value < table.size(); ++value) std::ranges::copy(factors_of(value), rows[value]);
    };
    using Factors = std::array<f32, figure_count>;
    // The factors stand in the order of figure_texts: top speed, power, road grip, dirt grip.
    // Halving the kind gives an automatic and its manual the same row: kinds 0 and 1 get 0.82 and
    // 1, kinds 6 and 7 get 1 and 0.85.
    fill(transmission_factors,
         [](u32 kind) { return Factors{0.82f + 0.06f * f32(kind / 2), 1 - 0.05f * f32(kind / 2), 1, 1}; });
    fill(tuning_factors, [](u32 tuning) { return Factors{1, std::array{0.92f, 0.84f, 1.0f}[tuning], 1, 1}; });
    // Nine engines in steps of 0.04 lead from 0.68 to 0.68 + 8 * 0.04 = 1.
    fill(engine_factors, [](u32 engine) { return Factors{0.68f + 0.04f * f32(engine), 0.68f + 0.04f * f32(engine), 1, 1}; });
    fill(tyre_factors, [](u32 tyres) {
        // The two grips pull against each other: slicks have 1 on the road and 0.25 on dirt,
        // gravel tyres 0.5 and 1.
        return Factors{1, 1, std::array{0.7f, 0.85f, 1.0f, 0.6f, 0.5f}[tyres],
                       std::array{0.55f, 0.4f, 0.25f, 0.75f, 1.0f}[tyres]};
    });
    // Only power changes, and the lighter chassis get more of it: 1 for the lightest, 0.7 for the
    // heaviest.
    fill(chassis_factors,
         [](u32 chassis) { return Factors{1, std::array{0.88f, 0.94f, 1.0f, 0.82f, 0.76f, 0.7f}[chassis], 1, 1}; });
}

static const Subject screen("car set-up", Section::FrontEnd, [] {
    // Built on the first run only, and kept after this function returns.
    static const File file = models();
    put_resource(file::car_setup, file, cartridge::Bank::Models);
    put_elements();
    put_drum();
    put_labels();
    put_turntables();
    put_parts();
    put_factors();
    *room(wheel_steps) = {wheel_step, smallest_wheel, largest_wheel, wheel_step, smallest_wheel};
    // One byte for each type of car in both tables.
    const Ptr<u8> order = room(car_order), paints = room(offered_paints);
    for (s32 type = 0; type < car_types; ++type) {
        const u32 extras = styles[type].extras;
        order[type] = type;
        // One bit for each paint. The body's is set for every car; the others need something to be
        // painted. The casts turn any number of matching extras into a single 1 before the shift.
        // A car with nothing but a lip gets 1 | 0 | 4 = 5, so it has no second paint.
        paints[type] = 1 | bool(extras & (Stripes | PaintedRoof | OpenSeats)) << 1 |
                       bool(extras & (PaintedSills | Lip | Spoiler | RoofSpoiler)) << 2;
    }
});

}
