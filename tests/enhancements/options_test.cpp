/*
 * Runs the game under each choice of the options listed and turns what changes into a number,
 * which is held against the one expected for that choice. The fixture puts a display-list
 * interpreter behind the host's draw call, so a frame of a running race ends as a workload in one
 * shared picture. Methods that look at the screen set a scene, let time pass until a new picture
 * has been swapped in, and then read order, triangles or notes from it. A table joins options to
 * observers; two further tests follow a change of accessory and the sharing of a wide window among
 * the views.
 */
#include "enhancements/scenes.h"
#include "enhancements/wide_windows.h"
#include "game/core/devices/rumble.h"
#include "game/core/settings.h"
#include "game/frontend/profiles/state.h"
#include "game/hooks.h"
#include "game/hud/standing.h"
#include "game/saves/profiles/profile_files.h"
#include "game/scene/models.h"
#include "game/scene/quads.h"
#include "game/scene/viewports.h"
#include "game/scene/views.h"
#include "game/text/text_layer.h"
#include "game/vehicle/player.h"
#include "game/vehicle/simulation.h"
#include "os/paks.h"
#include "renderer/record/state.h"
#include "settings/settings.h"
#include "tests/enhancements/enhanced_races.h"

#include <gmock/gmock.h>

#include <set>

using namespace game;
using testing::ElementsAre;

namespace game::frontend::modes {
extern Routine<s32(s32 mode)> mode_is_available;
}

const Global<s32[36]> forces_felt{0x801163F8};  // one for each level of rumble

namespace {

// What a player notices of each option, told by numbers.
class Options : public EnhancedRaces, public Vantor::WorkloadSink {
    // A finished frame is swapped in here by finish, so a reader must let time pass after a change
    // before it looks.
    Vantor::Workload picture;  // the last one

    void finish(Vantor::Workload& finished, const Vantor::SyncInfo&) override { std::swap(picture, finished); }

    // In the order in which things are drawn: whose they are, and their triangles.
    std::vector<std::pair<u32, u32>> drawn() const
    {
        // The walk keeps the order of framebuffer pairs, projections and calls, which is the order
        // of drawing. Projections without indexed vertices are left out, and a node drawn in parts
        // gives several entries.
        std::vector<std::pair<u32, u32>> result;
        for (const auto& pair : picture.framebufferPairs)
            for (const auto& projection : pair.projections)
                for (const Vantor::DrawCall& call : projection.drawCalls)
                    if (projection.usesIndexedVertices())
                        result.emplace_back(picture.groupOfWorld(call.minWorldIndex).matrixId, call.triangleCount);
        return result;
    }

protected:
    // An id holds the node's number in its low ten bits and the model handle above them: node 5
    // with model 3 gives 0x10000C05. Numbers must stay below 1024, or they would run into the
    // handle.
    static constexpr u32 first_view = 1 << 28, is_quad = 1 << 27;
    static u32 id_of(Node node) { return first_view | u32(node->model_handle) << 10 | u32(node.number); }

    void SetUp() override
    {
        EnhancedRaces::SetUp();
        // The interpreter's state lives in the closure, so it lasts from one frame to the next.
        host.draw = [this, state = std::make_shared<Vantor::State>(Vantor::Rdram{memory, 16 << 20}, *this)](const auto& task) {
            // Outside a running race nothing is interpreted, so picture keeps the last frame drawn
            // before.
            if (!(state_flags & state_race_runs)) return;
            const auto physical = [](Ptr<void> place) { return place.address - memory_start; };
            state->notes = dravik::take_frame_notes(task.data);
            state->settings.enhancement.seeThroughSortDepth = dravik::see_through_sort_level;
            state->resetTask();
            state->setupUcode(physical(task.microcode), physical(task.microcode_data));
            state->runDisplayListHLE(physical(task.data));
        };
    }

    // A piece of track, which has a coarse model for where it is far, in the line of sight.
    static Node add_piece(f32 distance, u32 flags = 0)
    {
        // Any node with a model and a box will do. The same search runs for each piece, so pieces
        // added together share one model and their triangles can be compared.
        const auto is_piece = [](const ObjectNode& node) { return node.model_handle > 0 && node.box; };
        const NodeTransform& camera = views[0].camera;
        const Node node =
            node_alloc(std::ranges::find_if(nodes, is_piece)->model_handle, transform_slot_alloc(), Node(), flags);
        node->transform->position = camera.position + camera.rotation.forward * distance;
        return node;
    }

    // The place among all that is drawn, or -1.
    s32 place_of(u32 id) const
    {
        // A larger place means drawn later, and so over what came before. If a node has several
        // calls, the first one counts.
        const auto all = drawn();
        const auto found = std::ranges::find(all, id, &std::pair<u32, u32>::first);
        return found == all.end() ? -1 : s32(found - all.begin());
    }
    u32 triangles_of(Node node) const
    {
        // Summed, since one node may be spread over several draw calls. A node that was not drawn
        // gives 0.
        u32 sum = 0;
        for (const auto& [id, triangles] : drawn()) sum += id == id_of(node) ? triangles : 0;
        return sum;
    }

    // An option the general config does not know comes back as an empty ConfigValue, and is then
    // looked for among the graphics options.
    static dravik::Config& group_of(const char* id)
    {
        const bool is_general = dravik::general_config().get_option_value(id) != zarn::config::ConfigValue();
        return is_general ? dravik::general_config() : dravik::graphics_config();
    }

    static void choose(const char* id, u32 choice)
    {
        using namespace dravik;
        Config& config = group_of(id);
        config.set_option_value(id, choice);
        // Applied after it is stored, so that apply_option finds the new value.
        config.apply_option(id);
    }

    // Looks at a race, which then is left.
    auto in_race(RaceMode mode, s32 players, const std::function<s32()>& look)
    {
        // Nothing runs yet: the race starts when the table calls this closure, which holds its own
        // copy of look. The number is taken before leave, while the race still stands.
        return [=, this] {
            setting(Setting::ComputerCars) = 5;
            start(mode, players);
            const s32 seen = look();
            leave();
            return seen;
        };
    }
    auto in_scene(const std::function<s32()>& look) { return in_race(RaceMode::Ghost, 1, look); }

public:
    // Public, because C++ lets a test derived from Options form &Options::free_pages only if that
    // member is not protected.
    s32 free_pages();
    s32 feel_motor();
    s32 find_finer_lettering();
    s32 save_ghost();
    s32 write_position_in_wreck();
    s32 see_far_pieces();
    s32 see_fine_pieces();
    s32 see_track();
    s32 see_tree_before_wall();
    s32 see_arrow_before_wall();
    s32 see_views_at_edges();
};

s32 Options::free_pages()
{
    constexpr s32 port = 3, page = 256;
    host.connected[port] = {miravon::ConnectedDevice::Controller, miravon::ConnectedPak::RumblePak};
    const Local<miravon::OSPfs> pak;
    const Local<s32> bytes;
    // If no pak is found on the port, bytes stays as Local made it, and the 0 in the table rests
    // on that. Otherwise free bytes become pages: 31488 bytes are 123 pages.
    if (miravon::osPfsInitPak(nullptr, *pak, port) == 0) osPfsFreeBlocks(*pak, *bytes);
    return *bytes / page;
}

s32 Options::feel_motor()
{
    simulation_gate = 0;  // a car at rest would ask for silence
    set_rumble_level(0, 40);
    pass(0.1f);
    // One start among the changes is enough. The queue is drained to its end, so that the next
    // choice does not find changes left from this one.
    bool has_run = false;
    while (const auto change = host.rumbles.try_pop()) has_run |= change->second;
    simulation_gate = 1;
    return has_run;
}

s32 Options::find_finer_lettering()
{
    pass(0.1f);
    // Without a list of images in the notes nothing finer was asked for, hence 0.
    return picture.notes.wantedImages ? s32(picture.notes.wantedImages->size()) : 0;
}

s32 Options::save_ghost()
{
    // Made once: a later choice finds the driver's profile still open and adds no other.
    if (!open_profiles->first) create_driver();
    start(RaceMode::Ghost);
    return finish_and_save();
}

s32 Options::write_position_in_wreck()
{
    // Static, because the replacement for queue_text captures nothing and could not reach a local.
    // It therefore keeps its value between calls and is cleared by hand.
    static bool is_written;
    is_written = false;
    cars[0].wrecked = 1;
    queue_text.instead = [](u8*, zarn_context*) { is_written = true; };
    draw_hud_race_position(*Local<HudElement>());
    // Taken out at once, or later frames would lose their text.
    queue_text.instead = nullptr;
    return is_written;
}

s32 Options::see_far_pieces()
{
    // The pieces lie at half, three and twelve times the range, so that each larger draw distance
    // brings one more into sight: 1, 2, 3. They share a model, so their ids differ by the node's
    // number alone.
    const f32 range = viewports[0].range;
    const Node pieces[] = {add_piece(0.5f * range), add_piece(3 * range), add_piece(12 * range)};
    pass(0.1f);
    EXPECT_EQ(viewports[0].range, range) << "what the game goes by stays as it was";
    return s32(std::ranges::count_if(pieces, [&](Node piece) { return place_of(id_of(piece)) >= 0; }));
}

s32 Options::see_fine_pieces()
{
    // The pieces stand at 190, 1140 and 2280 and share a model, so equal triangle counts mean
    // equal detail. The near one is the measure, hence the 1; a fine middle piece with a coarse
    // far one gives 2.
    constexpr f32 reach = 380;
    const Node near = add_piece(0.5f * reach), farther = add_piece(3 * reach), far = add_piece(6 * reach);
    pass(0.1f);
    // A piece that is not drawn counts 0 triangles and must not pass for a coarse one.
    EXPECT_GT(triangles_of(far), 0u);
    return 1 + (triangles_of(farther) == triangles_of(near)) + (triangles_of(far) == triangles_of(near));
}

s32 Options::see_track()
{
    // Counted by node and not by draw call, so that a piece drawn in parts is still one piece.
    std::set<u32> pieces;
    pass(0.1f);
    for (Node node{0}; node.number < node_count; ++node.number)
        if (node->box && place_of(id_of(node)) >= 0) pieces.insert(id_of(node));
    return s32(pieces.size());
}

s32 Options::see_tree_before_wall()
{
    // The tree is nearer, so it has to be drawn after the wall for the wall to show through it. If
    // the tree is not drawn at all, its place is -1 and the answer 0.
    const Node tree = add_piece(50, node_see_through), wall = add_piece(60);
    pass(0.1f);
    return place_of(id_of(tree)) > place_of(id_of(wall));
}

s32 Options::see_arrow_before_wall()
{
    const Node wall = add_piece(60);
    const Local<Vec3> corners(4);
    const Ptr<SpriteQuad> arrow = sprite_quad_alloc(4, corners, effect_images[marker_image], nullptr, all_views, 1);
    // A quad is known by its index in sprite_quads, which its distance from the array's start
    // gives. The is_quad bit keeps that index from being taken for a node's number.
    const u32 number = (arrow.address - address_of(sprite_quads).address) / u32(sizeof(SpriteQuad));
    pass(0.1f);
    return place_of(first_view | is_quad | number) > place_of(id_of(wall));
}

// 1 as far as the HUD goes, 2 in any window.
s32 Options::see_views_at_edges()
{
    pass(0.1f);
    // Filling the window counts only if a view's right origin is 1024 as well, so the result is 0
    // when none reaches the edge.
    const bool reaches = std::ranges::count(picture.viewportRightOrigins, 1024) > 0;
    return reaches + (reaches && picture.notes.fillsWindow);
}

}

// Each choice in its turn. The options that have no row here have tests of their own, where their work is done.
TEST_F(Options, MakeTheirDifference)
{
    const auto races_offered = [&] {
        connect(3);
        return frontend::modes::mode_is_available(s32(RaceMode::Single)) +
               frontend::modes::mode_is_available(s32(RaceMode::Practice)) +
               frontend::modes::mode_is_available(s32(RaceMode::Ghost));
    };
    constexpr s32 fonts_of_hud = 5;
    const auto count_cars = [] { return s32(car_count); };
    const auto map_width = [] { return *Ptr<s32>(0x801161C4); };
    const auto sides_of_menu = [] {
        Vantor::FrameNotes notes;
        dravik::describe_sides(notes);
        return s32(notes.sides == Vantor::FrameNotes::Sides::Mirrored);
    };
    // A label at the outer edge moves by an eighth of the screen more than its view's middle.
    const auto icon_beside_label = [] {
        // The label at 10 goes to -30, a shift of 40, which is an eighth of 320. The widening is
        // put back to 0 before the return, or it would still hold in later rows.
        dravik::set_hud_widening(0.5f);
        const s32 x = dravik::hud_x_hook(0, 10);
        dravik::set_hud_widening(0);
        return x;
    };
    const auto goes_back = [&] {
        // Sixty ticks are driven first, so that there is something to go back to. The count from
        // ticks_in is negative when the race has run backwards.
        drive_to(60);
        is_held = true;
        const s32 ticks = ticks_in(0.5f);
        is_held = false;
        return s32(ticks < 0);
    };
    const auto look = [&](s32 (Options::*work)()) { return [=, this] { return (this->*work)(); }; };
    // With less_equal, is_sorted asks for a strict rise: 5, 5 fails because 5 <= 5 counts as out
    // of order, while 5, 6 passes.
    const auto grows =
        testing::Truly([](const std::vector<s32>& seen) { return std::ranges::is_sorted(seen, std::less_equal()); });

    // A row expects one number for each choice, in the order in which the option lists its values.
    // An option has several rows where it shows in several ways.
    const struct {
        const char* option;
        std::function<s32()> observe;
        testing::Matcher<std::vector<s32>> expected;
    } cases[] = {
        {"accessory", look(&Options::free_pages), ElementsAre(7748, 0, 7748)},
        {"accessory", in_race(RaceMode::Single, 1, look(&Options::feel_motor)), ElementsAre(0, 1, 1)},
        {"pak_size", look(&Options::free_pages), ElementsAre(123, 7748)},
        {"rewind", in_race(RaceMode::Single, 1, goes_back), ElementsAre(0, 1)},
        {"save_ghosts", look(&Options::save_ghost), ElementsAre(0, 1)},
        {"race_players", races_offered, ElementsAre(0, 2)},
        {"race_players", in_race(RaceMode::Single, 3, count_cars), ElementsAre(3, 6)},
        {"race_players", in_race(RaceMode::Single, 4, count_cars), ElementsAre(4, 5)},
        {"race_position", in_race(RaceMode::Single, 1, look(&Options::write_position_in_wreck)), ElementsAre(0, 1)},
        {"hires_font", in_scene(look(&Options::find_finer_lettering)), ElementsAre(0, testing::Ge(fonts_of_hud))},
        {"draw_distance", in_scene(look(&Options::see_far_pieces)), ElementsAre(1, 2, 3)},
        {"level_of_detail", in_scene(look(&Options::see_fine_pieces)), ElementsAre(1, 2, 3)},
        {"scenery_culling", in_scene(look(&Options::see_track)), grows},
        {"see_through_order", in_scene(look(&Options::see_tree_before_wall)), ElementsAre(0, 1)},
        {"ghost_arrows", in_scene(look(&Options::see_arrow_before_wall)), ElementsAre(0, 1)},
        {"split_screen_map", in_race(RaceMode::Single, 4, map_width), ElementsAre(64, 32)},
        {"split_screen_ratio", in_race(RaceMode::Single, 4, look(&Options::see_views_at_edges)), ElementsAre(1, 2, 0)},
        {"split_screen_ratio", in_race(RaceMode::Single, 4, icon_beside_label), ElementsAre(-30, -30, 10)},
        {"menu_ratio", sides_of_menu, ElementsAre(1, 0)},
    };
    // The first port gets a real motor, which feel_motor and the host's rumble queue depend on.
    host.connected[0].connected_pak = miravon::ConnectedPak::RumblePak;
    play_enhanced([&] {
        for (const auto& row : cases) {
            // Held as a copy, because data refers into it for the whole row.
            const auto option = group_of(row.option).get_option(row.option);
            const auto& data = std::get<zarn::config::EnumOptionData>(option.data);
            std::vector<s32> seen;
            for (const auto& choice : data.values) {
                // The choice is made before the observer starts its race, so that what is settled
                // at a start follows it too.
                choose(row.option, choice.value);
                seen.push_back(row.observe());
            }
            EXPECT_THAT(seen, row.expected) << row.option;
            // Back to the default, so that the next row sees the effect of its own option alone.
            choose(row.option, data.default_value);
        }
    });
}

TEST_F(Options, AnAccessoryTakesThePlaceOfAnotherWhoseMotorRuns)
{
    // The numbers are handed to choose as they are, so their order must be that of the option's
    // own values.
    enum Accessory : u32 { ControllerPak, RumblePak, Both };
    host.connected[0].connected_pak = miravon::ConnectedPak::RumblePak;
    play_enhanced([&] {
        start(RaceMode::Practice);
        std::ranges::fill(forces_felt, 0);  // the road is as rough as a wall
        // Kept across the rounds: the queue holds changes alone, and a motor that simply runs on
        // may send none.
        bool motor_runs = false;
        // Six steps that take in each switch from one of the three to another exactly once, such
        // as Both to ControllerPak and, later, ControllerPak to Both.
        for (const Accessory accessory : {Both, ControllerPak, RumblePak, ControllerPak, Both, RumblePak, Both}) {
            choose("accessory", accessory);
            pass(8);
            while (const auto change = host.rumbles.try_pop()) motor_runs = change->second;
            EXPECT_EQ(motor_runs, accessory != ControllerPak) << accessory;
            // The profile status tells whether a pak is there: it must be zero or more whenever
            // the choice includes a ControllerPak.
            EXPECT_EQ(frontend::profiles::status_of(0) >= 0, accessory != RumblePak) << accessory;
        }
    });
}

// From the countdown on, so that no HUD jumps at the start.
TEST_F(Options, AWideWindowIsSharedAsTheViewsLie)
{
    // A panel_left of -1 means that no panel is expected, as with one or four players.
    const struct {
        s32 players, widened, panel_left, menu_shift;
    } cases[] = {{1, 0, -1, 0}, {2, 240, 240, 40}, {3, 320, 160, 0}, {4, 320, -1, 0}};
    const auto describe = [] {
        Vantor::FrameNotes notes;
        dravik::describe_sides(notes);
        return notes;
    };
    dravik::set_hud_widening(0.25f);
    play_enhanced([&] {
        choose("split_screen_ratio", 0);
        for (const auto& [players, widened, panel_left, menu_shift] : cases) {
            // The race is begun directly, so that the countdown can be looked at before the race
            // runs. Both stages must give the same numbers.
            race_mode = RaceMode::Single;
            ASSERT_TRUE(begin_race(players));
            for (const u32 stage : {state_countdown, state_race_runs}) {
                ASSERT_TRUE(reach(stage, 5));
                const Vantor::FrameNotes notes = describe();
                EXPECT_EQ(notes.hud.size(), u32(players));
                EXPECT_EQ(notes.widened, widened) << players;
                EXPECT_EQ(notes.panel ? notes.panel->left : -1, panel_left) << players;
                EXPECT_EQ(notes.menuShift, menu_shift) << players;
            }
            // Counted while the race runs, so that the boxes of the pause can be told from those
            // already there.
            const std::size_t boxes = describe().boxes.size();
            press(pad_start);
            EXPECT_EQ(describe().boxes.size(), boxes + 2) << "the pause has a title and a menu";
            press(pad_start);
            leave();
        }
    });
    // The widening would outlast this test. A failed ASSERT above returns from its lambda alone,
    // so this line is not jumped over by one.
    dravik::set_hud_widening(0);
}
