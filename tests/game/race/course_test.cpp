#include "cartridge/tracks/objects.h"
#include "cartridge/tracks/scenery.h"
#include "game/core/clock.h"
#include "game/core/game_state.h"
#include "game/core/race_rules.h"
#include "game/core/settings.h"
#include "game/race/car_look/bursts.h"
#include "game/race/course/fog.h"
#include "game/race/course/hierarchy.h"
#include "game/race/course/object_sounds.h"
#include "game/race/course/paths.h"
#include "game/race/course/sight_lines.h"
#include "game/race/course/textures.h"
#include "game/race/stand_in/course_objects.h"
#include "game/race/upwards.h"
#include "game/saves/coins.h"
#include "game/scene/models.h"
#include "game/scene/viewports.h"
#include "game/scene/views.h"
#include "game/sound/effects.h"
#include "game/sound/positions.h"
#include "game/text/elements.h"
#include "game/track/queries.h"
#include "game/track/sections.h"
#include "game/vehicle/placement.h"
#include "game/vehicle/progress.h"
#include "game/vehicle/upwards.h"
#include "tests/game/loaded_game.h"

using namespace game;

namespace course_models {

constexpr Section section = Section::Added;
using namespace battle;
constexpr Global<u32> found_coins{free_memory + 0x40000};
constexpr Global<s32> spawn_points{free_memory + 0x40004};

MODEL(0x8090BB10, s32, profile_item_bit_test)(s32, s32 bit) { return found_coins >> bit & 1; }
MODEL(0x8090BB14, void, set_profile_course_bit)(s32, s32 bit) { found_coins |= 1u << bit; }
MODEL(0x8090BB18, void, spawn_burst_effect)(Ptr<void>, s32, f32, s32) {}

// A sound's handle is its number.
std::string heard;
s32 playing = no_sound;
MODEL(0x8090BB1C, bool, sound_handle_playing)(s32 handle) { return handle != no_sound && handle == playing; }
MODEL(0x8090BB20, s32, sound3d_start_if_enabled)(const Vec3&, const Vec3&, f32, f32, f32, f32, s32 sound, u32, s32, u8)
{
    heard += std::to_string(sound) + ' ';
    return playing = sound;
}
MODEL(0x8090BB24, void, update_sound_locked)(s32, const Vec3&, const Vec3&, f32 volume, f32 pitch)
{
    heard += std::to_string(s32(1000 * volume)) + '/' + std::to_string(s32(1000 * pitch)) + ' ';
}

}

namespace {

void do_nothing(u8*, zarn_context*) {}

class Course : public LoadedGame {
    std::vector<std::unique_ptr<Instead>> others;

protected:
    void instead_of(const RoutineBase& routine, HostFunction* body)
    {
        others.push_back(std::make_unique<Instead>(routine, body));
    }

    void SetUp() override
    {
        LoadedGame::SetUp();
        using namespace course_models;
        model(profile_item_bit_test, model_profile_item_bit_test);
        model(set_profile_course_bit, model_set_profile_course_bit);
        model(spawn_burst_effect, model_spawn_burst_effect);
        for (const RoutineBase* const routine : std::initializer_list<const RoutineBase*>{
                 &battle::clear_pickup_spawn_count, &battle::build_pickup_spawn_table, &battle::apply_splash_damage})
            instead_of(*routine, do_nothing);
        instead_of(battle::count_pickup_spawn_point, [](u8*, zarn_context*) { spawn_points += 1; });
        instead_of(battle::apply_player_damage,
                   [](u8*, zarn_context* cpu) { Ptr<PlayerRecord>(u32(cpu->r[reg::a1]))->health -= s32(cpu->r[reg::a2]); });

        resource_load(0, false, false, Storage::Fixed, nullptr);  // the first bank has no handles
        player_count = view_count = 1;
        state_flags = state_race_load;
        clock_frame_seconds = 0.25f;
        for (s32 i = 0; i < 4; ++i) players[i].input = address_of(player_inputs[i]), car_teams[i] = i;
        scene_reset();
    }

    void TearDown() override
    {
        others.clear();
        LoadedGame::TearDown();
    }

    static void load(s32 track)
    {
        selected_track = track;
        ASSERT_TRUE(load_race_scene(track, false, true));
    }

    static void leave()
    {
        release_race_resources();
        scene_reset();
    }

    static std::vector<SceneObject*> objects()
    {
        std::vector<SceneObject*> all;
        for (auto object = scene_objects->active.as<SceneObject>(); object; object = object->next)
            all.insert(all.begin(), &*object);
        return all;
    }

    static bool is_shown(const SceneObject& object) { return !(object.node()->flags & node_disabled); }

    static void drive_to(s32 car, const Vec3& place)
    {
        players[car].position = place;
        dispatch_object_updates(car);
    }
};

TEST_F(Course, EveryTrackStandsAsItWasPlanned)
{
    for (const cartridge::Track& track : cartridge::tracks()) {
        SCOPED_TRACE(track.name);
        load(track.number);
        const cartridge::Scenery scenery = scenery_of(track);
        for (const cartridge::Placed& place : scenery.places) {
            const Node node = node_find_by_model_name(put(first_text, place.model));
            ASSERT_TRUE(node) << place.model;
            EXPECT_EQ(vec3_length(node->transform->position - place.position), 0);
            EXPECT_EQ(node->box != 0, place.is_piece);
            Node child = node->first_child;
            for (const cartridge::Placed& planned : place.children) {
                ASSERT_TRUE(child) << planned.model;
                EXPECT_EQ(u16(child->model_handle), find_model(put(first_text, planned.model)));
                child = child->next_sibling;
            }
            EXPECT_FALSE(child);
        }
        for (const cartridge::Cut& cut : track.course.cuts) EXPECT_TRUE(find_zone_node(cut.at(0, 1)));
        EXPECT_EQ(bool(view_follower_table[0]), track.number != obstacle_track);

        const auto pickups = pickups_of(track);
        ASSERT_EQ(objects().size(), pickups.size());
        for (s32 i = 0; SceneObject* const object : objects()) {
            EXPECT_EQ(&*trigger_objects[i], object);
            Vec3 place = pickups[std::size_t(i++)].position, ground;
            Mat3 frame;
            EXPECT_EQ(vec3_length(object->world_position - place), 0);
            ASSERT_TRUE(track_ground_probe(place, ground, frame));
            EXPECT_NEAR(place.y - ground.y, 3.5, 0.5);
        }
        leave();
    }
}

TEST_F(Course, StandsInAWorldThatIsMarkedAsAModelFile)
{
    file_bank_types[file::track_world] = 1;
    load(0);
    EXPECT_EQ(objects().size(), pickups_of(cartridge::tracks()[0]).size());
}

TEST_F(Course, LoadsInTheBackgroundOneFileAfterTheOther)
{
    const Global<MessageQueue> requests{0x80156BB0};
    create_queue(requests, Ptr<Message>(0x80156BD4), 1);
    selected_track = 1, track_variant = 1;
    std::vector<s32> read;
    while (!load_race_scene(1, true, true) && !load_race_scene(1, true, true)) {
        receive(requests);
        const Resource resource{s16(Global<s32>(0x801569AC))};
        read.push_back(resource->id);
        resource_read_data(resource);
        send(resource_loader_idle, nullptr);
    }
    EXPECT_EQ(read, (std::vector{102, 121, 140, 178}));
    EXPECT_LT(track_sections->sections[0].direction.z, -0.9f);

    const s32 built = node_count;
    EXPECT_TRUE(load_race_scene(1, true, true));
    EXPECT_EQ(node_count, built);

    race_restart_flag = 1;
    const s32 first_start = demo_start_point;
    scene_reset();
    rebuild_race_scene();
    EXPECT_EQ(node_count, built);
    EXPECT_EQ(&*trigger_objects[15], objects()[15]);
    EXPECT_NE(demo_start_point, first_start);
}

TEST_F(Course, LeavingBeforeAnythingCameUnloadsNothingElse)
{
    leave();
    EXPECT_TRUE(resource_find(0, Storage::Any));
}

TEST_F(Course, AMissingTrackIsNamed)
{
    track_root_names[0] = put(first_text, "NOWHERE");
    EXPECT_DEATH(load(0), "no track \"NOWHERE\"");
}

TEST_F(Course, CoinsAreFoundOnceAndOnlyByPlayers)
{
    course_models::found_coins = 1 << 2;
    load(0);
    SceneObject &first = *objects()[0], &second = *objects()[1];
    EXPECT_FALSE(is_shown(second));

    drive_to(4, first.world_position);
    drive_to(0, first.world_position + Vec3{9, 0, 0});
    EXPECT_TRUE(is_shown(first));
    drive_to(0, first.world_position + Vec3{7, 0, 0});
    EXPECT_EQ(course_models::found_coins, 1 << 1 | 1 << 2);
    for (s32 frame = 0; frame < 100; ++frame) update_course();
    EXPECT_FALSE(is_shown(first));
}

TEST_F(Course, WeaponsComeBackAndSpawnPointsWait)
{
    race_mode = RaceMode::Battle;
    load(first_battle_track);
    EXPECT_EQ(course_models::spawn_points, 5);
    const std::vector<SceneObject*> all = objects();
    for (s32 weapon = 0; weapon < 8; ++weapon) {
        drive_to(0, all[std::size_t(5 + weapon)]->world_position);
        EXPECT_EQ(players[0].weapon, weapon);
        EXPECT_GT(players[0].ammunition, 0);
        EXPECT_EQ(cars[0].corner[FrontLeft].z, car_body_sizes[0].front + (weapon == 5 ? 3 : 0));
    }

    SceneObject& point = *all[0];
    drive_to(0, point.world_position);
    EXPECT_EQ(players[0].health, 0);
    for (const s16 item : {item_repair, item_translucency, item_shield}) {
        point.item = item, point.state |= SceneObject::armed;
        drive_to(0, point.world_position);
    }
    EXPECT_EQ(players[0].health, full_health);
    EXPECT_EQ(players[0].battle_flags, battle_translucent | battle_shielded | battle_shield_grows);

    for (s32 frame = 1; frame <= 60; ++frame) {
        update_course();
        ASSERT_EQ(is_shown(*all[5]), frame == 60);
    }
    EXPECT_FALSE(point.state & SceneObject::armed);
}

TEST_F(Course, MinesSpareTheirTeamAndLeaveNothingBehind)
{
    race_mode = RaceMode::Battle;
    load(first_battle_track);
    state_flags = state_race_runs;
    car_teams[1] = 0;
    const std::size_t before = objects().size();
    const Local<Vec3> place;
    *place = {200, 0, 0};
    const auto plant = [&] { build_model_hierarchy(put(first_text, "MINE"), parent_by_place, place, false, 0, true, false); };
    for (s32 round = 1; round <= 20; ++round) {
        plant();
        drive_to(1, *place);
        drive_to(2, *place);
        ASSERT_EQ(players[2].health, -280 * round);
    }
    EXPECT_EQ(players[1].health, 0);
    players[2].health = full_health;
    plant();
    for (f32 seconds = 0; seconds < 20; seconds += clock_frame_seconds) update_course();
    drive_to(2, *place);
    EXPECT_EQ(players[2].health, 0) << "it had time to charge";
    EXPECT_EQ(objects().size(), before);
    for (s32 i = 0; i < 200; ++i) plant();
    EXPECT_EQ(objects().size(), before + 14) << "the oldest make room";
}

// The type that fixtures change. It moves, and its routine does nothing.
ObjectType& moving_type()
{
    ObjectType& type = object_types[20];
    type.prefix = type.model_name = put(second_text, "TRAM");
    type.handler = ObjectType::moving, type.kind = kind_on_path, type.model_slot = -1;
    type.flags = ObjectType::has_own_data | ObjectType::needs_frame | ObjectType::has_game_object;
    Global<u8[8]>(0x80117510)[kind_on_path] = 16;
    return type;
}

TEST_F(Course, NamesAndFlagsDecideWhatIsBuilt)
{
    load(obstacle_track);
    ObjectType& type = moving_type();
    const struct {
        const char* name;
        u16 flags;
        s8 variant;
        s16 players;
        s32 is_typed, objects, nodes;
    } cases[] = {
        {"TRA", 0x8, 0, 1, 0, 0, 0},      {"TRAM1", 0x8, 0, 1, 1, 1, 1},  {"TRAM", 0x4, 0, 1, 1, 0, 0},
        {"TRAM~B", 0x8, 0, 1, 1, 0, 0},   {"TRAM~B", 0x8, 1, 1, 1, 1, 1}, {"TRAM~F", 0x8, 1, 1, 1, 0, 0},
        {"TRAM~B~F", 0x8, 0, 1, 1, 1, 1}, {"TRAM", 0x100, 0, 1, 1, 1, 1}, {"TRAM", 0x100, 0, 2, 1, 1, 0},
    };
    const Local<Vec3> place;
    path_headers->headers = Ptr<PathHeader>(free_memory);
    for (const auto& one : cases) {
        place->x += 10;
        SCOPED_TRACE(one.name);
        type.flags = one.flags, track_variant = one.variant, player_count = one.players;
        const s32 nodes_before = node_count, objects_before = s32(objects().size());
        EXPECT_EQ(build_model_hierarchy(put(first_text, one.name), {}, place, false, 0, true, false), one.is_typed);
        EXPECT_EQ(s32(objects().size()) - objects_before, one.objects);
        EXPECT_EQ(node_count - nodes_before, one.nodes);
        EXPECT_TRUE(!one.objects || scene_objects->active.as<SceneObject>()->world_position.x == place->x);
    }
}

TEST_F(Course, ObjectsOnPathsTakeTheirPolygonsAlongAndSlowCarsDown)
{
    load(obstacle_track);
    moving_type();
    const Ptr<PathHeader> paths(free_memory);
    const Ptr<PathPoint> points(free_memory + 0x100);
    points[0].flags = points[2].flags = PathPoint::has_object;
    path_headers->headers = paths, path_headers->count = 2;
    path_variants = Ptr<PathVariant>(free_memory + 0x400), path_variant_count = 2;
    for (s32 i = 0; i < 2; ++i) {
        put(address_of(paths[i].name), "TRAM");
        paths[i].flags = (i ? path_backwards : path_forwards) | path_takes_polygons;
        paths[i].point_count = 3, paths[i].points = points;
        paths[i].variant = path_variants[i].id = i + 1;
        path_variants[i].polygon = i, path_variants[i].frame[1][1] = 77;
    }

    for (const s32 again : {0, 1}) {
        race_restart_flag = again;
        reset_race_scene_state(0);
        build_scene_objects();
        ASSERT_EQ(objects().size(), 2u);
        EXPECT_EQ(objects()[0]->data.address - objects()[1]->data.address, 16u);
        EXPECT_EQ(*objects()[0]->data.as<Ptr<PathHeader>>(), paths);
        EXPECT_EQ(active_objects->data, address_of(*objects()[0]).address);
        EXPECT_EQ(track_polygons[0].surface(), Surface::Road);
        EXPECT_EQ(track_polygons[0].frame[1][1] == 77, again == 1);
        EXPECT_EQ(track_polygons[1].surface(), Surface::Absent);
    }

    cars[0].shown_orientation = initial_rotation;
    object_frames[1].position = {0, 0, 10};  // the last one
    for (const auto& [place, expected] :
         {std::pair(Vec3{10, 0, 100}, 0.75f), {{15, 0, 100}, 1}, {{0, 0, 185}, 0.9f}, {{0, 0, -1}, 1}}) {
        object_frames[0].position = place;
        f32 factor = 1;
        scan_objects_ahead(cars[0], factor);
        EXPECT_FLOAT_EQ(factor, expected);
    }

    object_frames[0].position = {10, 0, 100};
    expansion_memory_flag = 0, state_flags = state_demo_race;
    reset_race_scene_state(0);
    build_scene_objects();
    f32 factor = 1;
    scan_objects_ahead(cars[0], factor);
    EXPECT_EQ(factor, 1) << "by an object of an earlier race";
}

TEST_F(Course, AnObjectLetsItsLastSoundEndBeforeItLoops)
{
    using namespace course_models;
    model(sound_handle_playing, model_sound_handle_playing);
    model(sound3d_start_if_enabled, model_sound3d_start_if_enabled);
    model(update_sound_locked, model_update_sound_locked);
    load(0);
    SceneObject& object = *objects()[0];
    object.type().loop_sound = 1, object.type().trigger_sound = 2, object.type().release_sound = 3;
    const Ptr<f32> motor(free_memory);
    object.data = motor;

    heard.clear();
    for (s32 i = 0; i < 2; ++i) trigger_object_sound(object);
    for (s32 i = 0; i < 2; ++i) update_object_sound(object), trigger_object_sound(object);
    EXPECT_EQ(std::exchange(heard, ""), "2 3 ");

    playing = no_sound;
    for (s32 i = 0; i < 2; ++i) update_object_sound(object);
    motor[4] = -10.9f, motor[5] = 20;
    update_object_sound(object);
    EXPECT_EQ(heard, "1 0/1000 625/500 812/750 ");
}

TEST_F(Course, TriggersAreFoundByTheirQuadrant)
{
    load(0);
    const Ptr<TriggerNode> tree = trigger_tree = Ptr<TriggerNode>(free_memory);
    tree->flags = TriggerNode::divided;
    tree->min_x = tree->min_z = -4, tree->max_x = tree->max_z = 4;
    for (s32 i = 0; i < 4; ++i) {
        TriggerNode& leaf = tree[tree->contents[i] = i + 1];
        leaf.min_x = i & 1 ? 1 : -4, leaf.max_x = i & 1 ? 4 : 1, leaf.min_z = i & 2 ? -4 : 0, leaf.max_z = i & 2 ? 0 : 4;
        leaf.contents[0] = 1, leaf.contents[1] = i;
        trigger_objects[i]->world_position = {};
    }
    for (const auto& [place, coins] :
         {std::pair(Vec3{4, 0, 0}, 0u), {{1, 0, 0}, 0x4}, {{0, 0, -1}, 0xC}, {{0, 0, 1}, 0xE}, {{2, 0, -4}, 0x1E}}) {
        drive_to(0, place);
        EXPECT_EQ(course_models::found_coins, coins);
    }
}

TEST_F(Course, TheSignBlinksAndMissingImagesStayUnresolved)
{
    load(0);
    const Ptr<TextureSwap> swaps = texture_swaps[0] = Ptr<TextureSwap>(free_memory);
    swaps[0].name = put(first_text, "NONE"), swaps[1].name = put(second_text, cartridge::sign_names[1]);
    swaps[0].kind = swaps[1].kind = 9;
    resolve_track_texture_tables();
    EXPECT_FALSE(swaps[0].contents);

    u16 handle = 0;
    const TextureHeader& sign = *find_sprite_by_name(put(first_text, cartridge::sign_names[0]), handle, 0, -1);
    const Ptr<void> lit = sign.image, dark = swaps[1].contents;
    for (const Ptr<void> expected : {lit, dark, dark, lit}) {
        update_course();
        EXPECT_EQ(sign.image, expected);
    }
}

TEST_F(Course, FogThickensTowardsTheMiddleOfAZone)
{
    selected_track = 2;
    const struct {
        s8 level;
        f32 away;
        u16 near, far;
        f32 range;
    } cases[] = {
        {0, 0, 0, 0, 0}, {1, 300, 996, 1000, 1000}, {1, 0, 975, 998, 350}, {1, 150, 985, 999, 675}, {3, 150, 979, 999, 375}};
    for (const auto& one : cases) {
        fog_level = one.level;
        update_view_ranges(1, {150 + one.away, 0, -330});
        EXPECT_EQ(viewports[1].fog_near, one.near);
        EXPECT_EQ(viewports[1].fog_far, one.far);
        EXPECT_EQ(viewports[1].range, one.range);
    }
}

// A cartridge may show less of a track where several views have to be drawn.
TEST_F(Course, AGhostTakesNothingFromTheView)
{
    selected_track = 0, fog_level = 1;
    fog_ranges[1][fog_level] = 500;
    for (const auto& [mode, range] : {std::pair(RaceMode::Single, 500), {RaceMode::Ghost, 1000}}) {
        race_mode = mode, player_count = 2;
        update_view_ranges(0, {});
        EXPECT_EQ(viewports[0].range, range);
    }
}

TEST_F(Course, BlocksHidePlayersFromEachOther)
{
    race_mode = RaceMode::Battle;
    load(first_battle_track);
    player_count = 3, car_markers_shown = 1;
    players[0].position = {100, 1, 100}, players[1].position = {200, 1, 200}, players[2].position = {300, 1, 0};
    update_player_line_of_sight();
    EXPECT_TRUE(sight_is_blocked[0][1] && sight_is_blocked[1][0]);
    EXPECT_FALSE(sight_is_blocked[0][2] || sight_is_blocked[1][2]);
}

}
