/*
 * Runs the game's own drawing routines on a loaded race and checks what they write and show. Every
 * test starts from six cars on the first circuit, sets the state it needs and, where it needs a
 * HUD, calls begin to build viewports and panels for one to four views. After that written_by
 * turns the text drawn by one routine into a short string, while shown_by lists the pool elements
 * drawn for one update routine. Both read the game's globals afresh, so a test can change a clock,
 * a speed or a position and simply ask again.
 */
#include "game/core/clock.h"
#include "game/core/data/model_file.h"
#include "game/core/devices/rumble.h"
#include "game/core/game_state.h"
#include "game/core/profiles.h"
#include "game/core/race_rules.h"
#include "game/core/settings.h"
#include "game/hooks.h"
#include "game/hud/clocks.h"
#include "game/hud/hints.h"
#include "game/hud/instruments.h"
#include "game/hud/layout.h"
#include "game/hud/map.h"
#include "game/hud/notices.h"
#include "game/hud/radar.h"
#include "game/hud/setup.h"
#include "game/hud/standing.h"
#include "game/race/standings.h"
#include "game/scene/flat.h"
#include "game/scene/quads.h"
#include "game/scene/upwards.h"
#include "game/scene/viewports.h"
#include "game/scene/views.h"
#include "game/sound/system.h"
#include "game/text/element_table.h"
#include "game/text/text_bank.h"
#include "game/text/text_layer.h"
#include "game/text/text_style.h"
#include "game/vehicle/progress.h"
#include "game/vehicle/slots.h"
#include "tests/game/loaded_game.h"
#include "tests/game/picture_reader.h"
#include "tests/game/track/track.h"

#include <set>

using namespace game;

// Variables that their file keeps to itself.
const Global<Ptr<HudElement>[200]> element_pool{0x80149450};
// Entries of element_pool below this count are the ones in use, so shown_by walks no further.
const Global<s32> elements_in_use{0x80149788};

// Numbers of the sounds started since the list was last emptied. SetUp clears it, as it would
// otherwise carry over from one test to the next.
static std::vector<s32> sounds;

namespace models {

using namespace game;
constexpr Section section = Section::Added;
extern decltype(start_sound) note_sound;
// Takes the place of start_sound. Only the sound's number is kept, so the tests can tell which
// sounds start and how often, but not how they are played.
GAME_ROUTINE(0x80900F40, s32, note_sound)(s32 sound, u32, s32, u8)
{
    sounds.push_back(sound);
    return -1;
}

}

namespace {

// Six cars stand at the start of the first circuit, and all is switched on.
class RaceScreen : public LoadedGame {
protected:
    void SetUp() override
    {
        LoadedGame::SetUp();
        use(select_font, select_font_locked, set_font_fixed_width, set_text_depth, reset_text_state, register_2d_element);
        model(start_sound, models::note_sound);
        sounds.clear();
        current_font = no_font;
        init_text_bank();
        init_hud_element_pool();
        scene_reset();
        resource_load(file::race_screen, false, false, Storage::Fixed, nullptr);
        load_track(0);

        for (const auto* shown : {&map_shown, &radar_shown, &clock_shown, &time_left_shown, &gauge_shown, &speed_shown,
                                  &odometer_shown, &standing_shown, &gear_shown, &wrong_way_shown})
            *shown = 1;
        setting(Setting::ViewIcons) = 1;
        state_flags = state_race_runs;
        car_count = active_car_count = most_cars;
        race_laps = laps_left = 3;
        // Car and race position get the same number, so car 0 leads until a test says otherwise.
        // All six share one spot and one orientation, and tests that need distances move the cars
        // from there.
        for (s32 car = 0; car < most_cars; ++car) {
            cars[car].index = players[car].race_position = car;
            cars[car].in_race = 1;
            players[car].position = track_routes->main_points[0].place();
            players[car].orientation = initial_rotation;
        }
    }

    // The first count cars go to players and the rest to the computer. View, controller port and
    // car share one number, so index 1 in a test means the second player everywhere. The mode and
    // state flags that the HUD is to be built with must be set before this call.
    static void begin(s32 count)
    {
        view_count = player_count = player_car_count = count;
        for (s32 car = 0; car < most_cars; ++car) cars[car].driver = car < count ? Driver::Player : Driver::Computer;
        for (s32 view = 0; view < count; ++view) player_inputs[view].car = player_inputs[view].port = view;
        setup_race_viewports(0);
        setup_race_hud();
    }

    // What a routine writes, without shadows and unlit digits. Texts of several letters end with a bar.
    static std::string written_by(const Routine<UpdateElement>& draw)
    {
        // The text left by earlier routines is dropped first, so the result belongs to this one
        // call.
        drawn.clear();
        text_depth = 0.0f;
        draw(*Local<HudElement>());
        std::string result;
        bool is_shadow = false;
        // The record is a run of colour marks such as <0> and of texts that end in @ with their
        // place behind it, up to a space. A colour holds until the next mark, and texts under <0>
        // are left out. "LAP 2/3" drawn in one go gives "LAP 2/3|", while 2, / and 6 drawn one by
        // one give "2/6". The @ is looked for before the space, so texts may contain spaces.
        for (std::size_t at = 0; at < drawn.size();) {
            const bool is_colour = drawn[at] == '<';
            const std::size_t end = drawn.find(is_colour ? '>' : '@', at);
            if (is_colour) is_shadow = drawn.substr(at, 3) == "<0>";
            else if (!is_shadow) result += drawn.substr(at, end - at) + (end - at > 1 ? "|" : "");
            at = (is_colour ? end : drawn.find(' ', end)) + 1;
        }
        return result;
    }

    // Runs the callbacks of all elements once before it looks, so what it finds reflects the state
    // just set by the test. That also makes each call a further step for anything that changes
    // with every update, such as a fading box.
    static std::vector<Ptr<HudElement>> shown_by(const Routine<UpdateElement>& update)
    {
        run_hud_element_callbacks();
        std::vector<Ptr<HudElement>> found;
        for (s32 i = 0; i < elements_in_use; ++i)
            if (element_pool[i]->update.address == update.address && flat_elements[element_pool[i]->place].state == Drawn)
                found.push_back(element_pool[i]);
        // Callers index the result by the element's detail, not by its place in the pool, for
        // example to get the odometer's drums from left to right.
        std::ranges::sort(found, {}, [](Ptr<HudElement> element) { return element->detail; });
        return found;
    }
};

}

TEST_F(RaceScreen, TellsTimesLapsAndPositions)
{
    begin(1);
    // Times below zero read as zero, hundredths are cut and not rounded up to the next minute, and
    // a full hour reads zero again.
    const std::pair<f32, const char*> times[] = {
        {75.43f, "01:15.43"}, {-3, "00:00.00"}, {3599.995f, "59:59.99"}, {3600, "00:00.00"}};
    for (const auto& [time, clock] : times) {
        race_clock = time;
        EXPECT_EQ(written_by(draw_hud_race_clock), clock);
    }
    EXPECT_EQ(shown_by(draw_hud_race_clock_box).size(), 1u);

    // Both counts start at zero: position 1 is shown as second of six, and one lap done means that
    // lap 2 of 3 is being driven.
    players[0].race_position = cars[0].laps_done = 1;
    EXPECT_EQ(written_by(draw_hud_race_position), "2/6");
    EXPECT_EQ(written_by(draw_hud_lap_counter), "LAP 2/3|");
    players[0].finished = 1;
    EXPECT_EQ(written_by(draw_hud_race_position) + written_by(draw_hud_lap_counter) + written_by(draw_hud_speed), "");
}

TEST_F(RaceScreen, TellsEachViewItsSpeedAndGear)
{
    begin(3);
    // 89 feet a second are 89 * 3600 / 5280 = 60.7 miles an hour, shown as 060. Driving backwards
    // at 15 gives 010 without a sign, and 1810 would be 1234, of which the last three digits
    // remain.
    const s32 speeds[] = {4 * 89, -4 * 15, 4 * 1810};  // in quarters of feet a second
    // The formula gives -1, 0 and 2, and the next line raises the last to 3. Gear -1 is shown as R
    // and 0 as N.
    for (s32 view = 0; view < 3; ++view) players[view].speed = speeds[view], cars[view].wanted_gear = 3 * view / 2 - 1;
    cars[2].wanted_gear = 3;
    EXPECT_EQ(written_by(draw_hud_speed), "060MPH|010MPH|234MPH|");
    speed_in_kilometres = 1;
    EXPECT_EQ(written_by(draw_hud_speed).substr(0, 8), "097KM/H|");
    EXPECT_EQ(written_by(draw_hud_gear), "GEAR|RGEAR|NGEAR|3");

    // A gauge consists of two halves that meet without a gap. The automatic car shows none, so the
    // four halves belong to views 1 and 2, in this order. At 3500 the second half ends in the
    // middle of its width, at -9000 at its full width.
    cars[0].automatic = 1;
    cars[1].shown_engine_speed = 3500;
    cars[2].shown_engine_speed = -9000;
    const auto halves = shown_by(update_hud_gauge);
    ASSERT_EQ(halves.size(), 4u);
    EXPECT_EQ(halves[0]->bottom + 1, halves[1]->top);
    EXPECT_EQ(halves[1]->right, (halves[1]->width - 1) / 2);
    EXPECT_EQ(halves[3]->right, halves[3]->width - 1);
}

TEST_F(RaceScreen, OdometerDrumsTakeEachOtherAlong)
{
    begin(1);
    // Each digit takes 8 rows of a drum. In 123.457 the tenths stand at 4.57, which is row 36, and
    // the other drums rest on whole digits. A drum moves only while the one to its right passes
    // from 9 to 0: at 9.957 the tenths are at 9.57, so the units stand at 9.57 (row 76) and the
    // tens at 0.57 (row 4). At 18.957 the units are at 8, so the tens stay on row 8.
    const std::pair<f32, std::vector<s32>> cases[] = {
        {0, {0, 0, 0, 0}},         {123.457f, {8, 16, 24, 36}}, {9.957f, {0, 4, 76, 76}},
        {18.957f, {0, 8, 68, 76}}, {99.957f, {4, 76, 76, 76}},
    };
    for (const auto& [miles, expected] : cases) {
        // The trip is kept in feet, 5280 to the mile.
        players[0].trip_distance = miles * 5280;
        std::vector<s32> rows;
        for (const auto drum : shown_by(draw_hud_odometer_digit)) rows.push_back(drum->top);
        EXPECT_EQ(rows, expected) << miles;
    }
}

TEST_F(RaceScreen, TimeLeftWarnsAtThirtyAndInTheLastFiveSeconds)
{
    race_mode = RaceMode::Ghost;
    begin(1);
    std::vector<s32> warned;
    // Goes down in half seconds from 125.75 to -1.25. The added quarter keeps the time away from
    // whole seconds, where rounding could decide the outcome. Every second from 125 to 1 is met
    // twice, so a warning that sounded on each frame would appear twice in the list.
    for (s32 halves = 251; halves > -4; --halves) {
        game_clock_start_timer(f32(halves) / 2 + 0.25f);
        const std::string time = written_by(draw_hud_time_remaining);
        if (halves == 251 || halves < 0) { EXPECT_EQ(time, halves < 0 ? "0:00" : "2:05"); }
        // Emptying the list here ties a sound to the step that caused it. Halves 61 and 60 both
        // divide to 30, but only one of them may add an entry.
        if (!std::exchange(sounds, {}).empty()) warned.push_back(halves / 2);
    }
    EXPECT_EQ(warned, (std::vector{30, 5, 4, 3, 2, 1, 0}));
    race_mode = RaceMode::Single;
    EXPECT_EQ(written_by(draw_hud_time_remaining), "");
}

TEST_F(RaceScreen, LapTimeFadesAndWaitsInAPause)
{
    begin(2);
    record_lap_time(1, 75.4321f);
    clock_frame_seconds = 1.5f;
    // The box keeps its full alpha for two passes and has lost half of it in the third.
    for (const s32 alpha : {192, 192, 96}) {
        EXPECT_EQ(written_by(draw_hud_lap_time), "01:15.432");
        EXPECT_EQ(shown_by(draw_hud_lap_time_box).at(0)->alpha, alpha);
    }
    // With a menu open the time is still written, and the first call after the menu closes finds
    // it gone, together with its box. Without the pause it would have run out one call earlier.
    open_menu_number = 1;
    EXPECT_NE(written_by(draw_hud_lap_time), "");
    open_menu_number = 0;
    EXPECT_EQ(written_by(draw_hud_lap_time), "");
    EXPECT_TRUE(shown_by(draw_hud_lap_time_box).empty());
}

TEST_F(RaceScreen, LapTimeStandsBelowTheTimeLeft)
{
    // The time left is written in this mode but not in RaceMode::Single, so the two texts can only
    // meet here.
    race_mode = RaceMode::Ghost;
    begin(1);
    record_lap_time(0, 75);
    game_clock_start_timer(100);
    EXPECT_NE(written_by(draw_hud_time_remaining), "");
    const s32 end = place_in(time_left_places).y + get_line_height() * 4 / 5;  // digits have no tails
    EXPECT_GE(shown_by(draw_hud_lap_time_box).at(0)->y, end);
}

TEST_F(RaceScreen, WrongWayIsToldAfterTwoSecondsWithoutABreak)
{
    begin(1);
    // The right bearing at 1.95 starts the count anew. At 3.9 the car has gone wrong for 1.95
    // seconds, which is too short, and at 4 for 2.05, which is enough. Without the new start the
    // notice would already stand at 3.9. Bearings of 3 and -3 count as wrong alike, 1 does not.
    const std::tuple<f32, f32, bool> steps[] = {
        {0, 0, false}, {1.9f, 3, false}, {1.95f, 1, false}, {3.9f, -3, false}, {4, -3, true}};
    for (const auto& [time, bearing, told] : steps) {
        clock_timer_seconds = time;
        players[0].bearing = bearing;
        EXPECT_EQ(written_by(draw_hud_wrong_way), told ? "Wrong way|" : "") << time;
    }
}

TEST_F(RaceScreen, RadarTurnsWithTheCarAndTheMirror)
{
    radar_scale = mirrored_radar_scale = 0.005f;
    players[0].orientation = {{0, 0, -1}, {0, 1, 0}, {1, 0, 0}};  // heading along x
    players[1].position += {-52, 0, -27};                         // behind it, to its right
    // Out of the radar's reach, so that just the player's own blip and that of car 1 remain.
    for (s32 car = 2; car < most_cars; ++car) players[car].position.x += 500;
    begin(1);
    for (const s32 side : {1, -1}) {
        track_mirror_flag = side < 0;
        const auto blips = shown_by(draw_hud_radar_blip);
        ASSERT_EQ(blips.size(), 2u);
        // Both distances shrink to about 0.24: 27 to the side become 6.5 and 52 behind become 12.
        // The mirror turns the sign of x and leaves y as it is.
        EXPECT_NEAR(blips[1]->x - blips[0]->x, side * 6.5, 0.6);
        EXPECT_EQ(blips[1]->y - blips[0]->y, 12);
        EXPECT_EQ(blips[1]->left, computer_blip * blips[1]->width / blip_cells);
    }
}

TEST_F(RaceScreen, RadarReachesARivalAFewLengthsAhead)
{
    players[0].orientation = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
    for (s32 car = 1; car < most_cars; ++car) players[car].position.z += car == 1 ? 70 : 500;
    begin(1);
    EXPECT_EQ(shown_by(draw_hud_radar_blip).size(), 2u);
}

TEST_F(RaceScreen, DotsAndFlagLieOnTheRoadThatTheMapShows)
{
    laps_left = 1;
    for (const s32 views : {1, 4}) {
        track_mirror_flag = views == 4;
        begin(views);
        // The reference leads to the element in the pool, so it outlives the vector that shown_by
        // returned.
        const HudElement& map = *shown_by(draw_hud_track_map).at(0);
        const auto colour_below = [&](s32 screen_x, s32 screen_y) {
            // The picture's rows run from the bottom up, and the map is square, so its width
            // serves as its height too.
            const s32 x = screen_x - map.x, row = map.width - 1 - (screen_y - map.y);
            // Two pixels share a byte, the even one in the upper half. In a map 64 wide, x 3 of
            // row 1 is pixel 67, the lower half of byte 33.
            return map.picture.as<TextureHeader>()->image.as<u8>()[(row * map.width + x) / 2] >> (x % 2 ? 0 : 4) & 0xF;
        };
        for (s32 point = 0; point < track_routes->main_point_count; point += 5) {
            players[0].position = track_routes->main_points[point].place();
            // Dots are sorted with car 0 last, so this one is the player's.
            const HudElement& dot = *shown_by(draw_hud_track_map_car).at(most_cars - 1);
            EXPECT_EQ(colour_below(dot.x + (dot.height + 1) / 2, dot.y + (dot.height + 1) / 2), map_road_colour) << point;
        }
        const HudElement& flag = *shown_by(draw_hud_track_map_finish).at(0);
        EXPECT_EQ(colour_below(flag.x + flag.width / 2, flag.y + flag.width / 2), map_road_colour);
        // The middle of the map has no road. This keeps the checks above from passing on a picture
        // that is filled with the road's colour.
        EXPECT_EQ(colour_below(map.x + map.width / 2, map.y + map.width / 2), 0);
        close_race_panels();
    }
}

TEST_F(RaceScreen, MapTakesTheSizeThatIsChosenInTheRace)
{
    // Static, so that the hook's lambda can read it without a capture.
    static u32 chosen;
    const auto usual = std::exchange(dravik::split_screen_map_hook, [](u32) { return chosen; });
    chosen = small_map.address;
    begin(4);
    for (const auto& [image, width] : {std::pair(small_map, 32), {large_map, 64}, {small_map, 32}}) {
        chosen = image.address;
        const HudElement& map = *shown_by(draw_hud_track_map).at(0);
        EXPECT_EQ(map.width, width);
        // The map stays centred when its size changes: x is 144 at a width of 32 and 128 at 64.
        EXPECT_EQ(map.x + width / 2, 160);
    }
    dravik::split_screen_map_hook = usual;
}

TEST_F(RaceScreen, MapSurvivesATrackWithoutAnAreaAndMorePlayersThanCars)
{
    track_bounds_max->x = track_bounds_min->x;
    active_car_count = 1;
    begin(4);
    EXPECT_TRUE(shown_by(draw_hud_track_map_car).empty());
    // A write one place in front of the table would land in this word.
    EXPECT_EQ(*Ptr<u32>(0x80142DB0), 0u) << "before the table of the dots";
}

TEST_F(RaceScreen, ResultsNameThePlayersAndTheWinner)
{
    begin(2);
    // A player's profile is reached through a pointer to a pointer, so both are laid out in free
    // memory, the profile 16 bytes behind its pointer.
    const Ptr<Ptr<Profile>> reference{free_memory + 0x1000};
    *reference = Ptr<Profile>(free_memory + 0x1010);
    put(address_of((*reference)->name), std::string(300, 'x'));
    player_inputs[1].save_profile = reference;

    // Car 1 leads the standings, so its player gives the winner's name, although race_position
    // still calls it second.
    players[1].finished = standings[0] = 1;
    players[1].finish_time = 125.25f;
    cars[1].laps_done = 3;
    const std::string second = "xxxxxxxxxxxx|2nd place|Time 2:05.250|";
    EXPECT_EQ(written_by(draw_race_over_panels), second);
    // Player 0 has finished without having driven the laps, hence no time.
    players[0].finished = 1;
    EXPECT_EQ(written_by(draw_race_over_panels), "xxxxxxxxxxxx wins!|1st place|Did not finish|" + second);
    wrecks_are_final = tied_with_leader = 1;
    EXPECT_EQ(written_by(draw_race_over_panels), "2 players tie|" + second);
    cars[2].driver = Driver::Computer;
    // A computer's car in first place goes before the tie, which is still set.
    players[2].race_position = 0;
    EXPECT_EQ(written_by(draw_race_over_panels), "The computer wins|" + second);
}

TEST_F(RaceScreen, RumbleNoticeStandsOnlyBeforeTheStartAndNothingIsLeftBehind)
{
    state_flags = state_countdown;
    // Ports and views share their numbers, so view 0 needs no notice and the other two get one
    // each.
    pak_ports[0].has_rumble_pak = 1;
    begin(3);
    view_icons_update(0);
    EXPECT_EQ(written_by(draw_hud_rumble_notice), "Insert rumble pak|Insert rumble pak|");
    EXPECT_TRUE(!hud_panel_slots[0] && hud_panel_slots[1]);
    state_flags = state_race_runs;
    run_hud_element_callbacks();
    EXPECT_FALSE(hud_panel_slots[1]);

    players[2].finished = 1;
    // Called only for the panels that it opens, which must be gone again after the two calls
    // below.
    written_by(draw_race_over_panels);
    close_race_panels();
    close_race_message_group();
    EXPECT_EQ(elements_in_use, 0);
    EXPECT_FALSE(Node(first_root));
}

TEST_F(RaceScreen, PanelsRunOutWithoutHarm)
{
    // Only the first panel has 1 as its last argument, so close_text_panels(0) leaves it open. Its
    // five elements are what one panel costs.
    for (s32 i = 0; i < 16; ++i) ASSERT_TRUE(open_text_panel(100, 80, 20, 40, 192, nullptr, 0, i == 0));
    EXPECT_FALSE(open_text_panel(0, 0, 9, 9, 192, nullptr, 0, 0));
    close_text_panels(0);
    ASSERT_EQ(elements_in_use, 5);
    const HudElement& inside = *element_pool[2];
    // The arguments start with the size and go on with the corner. The inner box lies one pixel
    // inside on each side: 20 + 1 = 21 and 100 - 2 = 78.
    EXPECT_EQ((std::vector<s32>{inside.x, inside.y, inside.width, inside.height}), (std::vector{21, 41, 78, 38}));

    while (elements_in_use < 197) create_hud_element(box_element, 0, 0);
    // Three of the 200 elements are left, too few for a panel. It must be refused as a whole,
    // without keeping the three.
    EXPECT_FALSE(open_text_panel(0, 0, 9, 9, 192, nullptr, 0, 0));
    EXPECT_EQ(elements_in_use, 197);
}

TEST_F(RaceScreen, CountdownSoundsOnceForAllViews)
{
    begin(2);
    std::set<u16> images;
    // Numbers repeat as they do over several frames, and a repeated one must not sound again. At 4
    // the quads are there but hidden, and nothing sounds.
    for (const s32 number : {4, 4, 3, 3, 2, 1, 1}) {
        start_countdown_value = number;
        update_countdown_display(1);
        EXPECT_EQ(bool(sprite_quads[0].flags & quad_hidden), number == 4);
        EXPECT_EQ(sprite_quads[0].image, sprite_quads[1].image);
        images.insert(sprite_quads[0].image);
    }
    EXPECT_EQ(sounds, (std::vector{75, 76, 77}));
    EXPECT_EQ(images.size(), 3u);
    update_countdown_display(0);
    EXPECT_EQ(sprite_quad_count, 0);
}

TEST_F(RaceScreen, HintsTakeTurnsWithinTheirPanels)
{
    use(render_text_glyphs, set_text_color, set_text_rgba);
    state_flags = state_demo_race;
    demo_hints_enabled = 1;
    std::set<std::size_t> lengths;
    // One pass more than there are hints, so the step from the last hint back to the first is
    // drawn too.
    for (s32 hint = 0; hint <= hint_count; ++hint) {
        begin(1);
        // The index of the panel below depends on the order in which begin creates these six
        // elements.
        ASSERT_EQ(elements_in_use, 6);
        frame_dl_begin();
        reset_text_layer();
        draw_frame(0);
        draw_text_layer(true);
        PictureReader picture;
        picture.read(frame_dl_end());
        // The number of letters serves to tell hints apart. Two hints may have equally many, so
        // the test ends by asking for more than six different counts and not for one per hint.
        lengths.insert(picture.rectangles.size());
        const HudElement& panel = *element_pool[3];
        for (const Rectangle& letter : picture.rectangles)
            EXPECT_TRUE(letter.left >= panel.x && letter.right <= panel.x + panel.width && letter.top >= panel.y &&
                        letter.bottom <= panel.y + panel.height)
                << hint;
        clock_timer_seconds = clock_timer_seconds + 7;
    }
    EXPECT_GT(lengths.size(), 6u);
}
