/*
 * Loads a track's files and builds the scene from them. load_race_scene may be called again and
 * again until it returns true: fetch_track asks for four files in turn, the common files follow
 * once, and build_scene runs once. scene_load remembers between calls how far this has come.
 * rebuild_race_scene repeats just the building, while release_race_resources clears that memory
 * for the next race.
 */
#include "game/race/course/loading.h"

#include "base/errors.h"
#include "game/core/data/chunks.h"
#include "game/core/data/files.h"
#include "game/core/data/resources.h"
#include "game/core/game_state.h"
#include "game/core/race_rules.h"
#include "game/library/memory.h"
#include "game/race/cameras/onlookers.h"
#include "game/race/car_look/bursts.h"
#include "game/race/car_look/choice.h"
#include "game/race/course/hierarchy.h"
#include "game/race/course/objects.h"
#include "game/race/course/particles.h"
#include "game/race/course/triggers.h"
#include "game/race/small_memory.h"
#include "game/race/upwards.h"
#include "game/scene/models.h"
#include "game/scene/upwards.h"
#include "game/scene/views.h"
#include "game/track/geometry.h"
#include "game/track/sections.h"
#include "game/vehicle/drivers/computer_driver.h"
#include "game/vehicle/placement.h"

namespace game {

extern Routine<void()> setup_view_models, clear_view_follower_table;
extern Routine<void()> reload_track_sections, cycle_course_list_entry;

namespace {

// resource means nothing until requested is set. Only requested and published steer fetch; the
// other two flags are set along with published.
struct FileLoad {
    Small<u8> requested, ready, prepared, published;
    s32 resource;

    Ptr<void> data() const { return resource_data({s16(resource)}); }
};

struct SceneLoadState {
    Small<u8> built;
    GAP(0x01, 0x04)
    FileLoad models, world, geometry, sections, common;
};
// Four bytes and five loads of eight. The size must hold because the state lies at a fixed
// address.
static_assert(sizeof(SceneLoadState) == 44);

}

constexpr Global<SceneLoadState> scene_load{0x80143A10};
constexpr Global<u32> trigger_tree_size{0x80149790};
constexpr Global<s16[12]> demo_start_turns{0x801613D0};

static Resource load(s32 number, bool in_background = false)
{
    return resource_load(number, false, in_background, Storage::Fixed, nullptr);
}

// Asks for a file once, and tells whether it has come. Then `publish` runs once.
static bool fetch(FileLoad& file, s32 number, bool in_background, void (*publish)(Ptr<void> data))
{
    if (!file.requested) {
        file.resource = load(number, in_background).number;
        file.requested = true;
    }
    if (!resource_is_ready({s16(file.resource)})) return false;
    if (!file.published) publish(file.data());
    file.ready = file.prepared = file.published = true;
    return true;
}

static void open_world(Ptr<void> data)
{
    const Local<ChunkDirectory> file;
    chunk_directory_open(file, data.as<ChunkFile>());
    const Ptr<SceneRoots> roots = chunk_get(file, tag("WHDR"), nullptr).as<SceneRoots>();
    if (!roots) base::fail("The world file of track %d is damaged", s32(selected_track));
    scene_root_chunk = roots;
    scene_roots = (roots + 1).as<SceneRoot>();
    // In the file, first is an offset: 0x40 in a file at 0x80200000 becomes 0x80200040. Values
    // from memory_start upwards are addresses already and stay as they are.
    for (s32 i = 0; i < roots->count; ++i)
        if (u32& first = scene_roots[i].first.address; first < memory_start) first += data.address;

    trigger_tree = chunk_get(file, tag("GDAT"), address_of(trigger_tree_size)).as<TriggerNode>();
    // These entries still hold keys; prepare_once in objects.cpp later puts pointers in their
    // place.
    trigger_objects = chunk_get(file, tag("GTLD"), address_of(trigger_object_count).as<u32>()).as<Ptr<SceneObject>>();
}

static bool fetch_track(s32 track, bool in_background)
{
    SceneLoadState& state = scene_load;
    const s32 sections = track_variant ? file::backward_sections : file::track_sections;
    // Each && stops at a file that hasn't come, so the next one isn't asked for until the one
    // before it is ready.
    return fetch(state.models, file::track_models + track, in_background, [](Ptr<void>) {}) &&
           fetch(state.world, file::track_world + track, in_background, open_world) &&
           fetch(state.geometry, file::track_collision + track, in_background,
                 [](Ptr<void> data) { track_geometry_file = data.as<TrackGeometry>(); }) &&
           fetch(state.sections, sections + track, in_background,
                 [](Ptr<void> data) { track_section_file = data.as<TrackSectionTable>(); });
}

static void load_scenery(s32 track)
{
    load(file::races);
    // Without expansion memory a circuit takes the small roads; with it, the full roads and a file
    // of its own. The obstacle track takes the full roads either way.
    if (track < circuits && !expansion_memory_flag) load(file::small_roads);
    else if (track < circuits || track == obstacle_track) load(file::roads);
    if (track < circuits && expansion_memory_flag) load(file::circuit + selected_track);
    load(file::scenery);
}

// Their order gives the banks their numbers, and of two models with one name the first is found.
static void load_common_files(s32 track)
{
    if (race_mode == RaceMode::Battle || (track >= first_battle_track && track < first_trick_track)) load(file::battle_tracks);
    if (course_has_objects()) load_scenery(track);
    load(file::effects);
    if (track_leaves_room()) {
        load(file::race_screen_parts);
        load(file::race_screen);
    } else {
        load(file::small_race_screen);
    }
    load(file::more_effects);
    if (view_count >= 2) {
        load(file::split_screen);
        if (track_leaves_room()) load(file::more_split_screen);
    }
    if (race_mode == RaceMode::Battle) load(file::battles);
    if (race_mode == RaceMode::Tricks) load(file::tricks);
}

GAME_ROUTINE(0x800B90F8, void, clear_view_follower_table)()
{
    for (s32 view = 0; view < view_count; ++view) view_follower_table[view] = nullptr;
}

// Each view has a sky of its own, which follows its camera. Fog would hide it, and some tracks have a roof.
GAME_ROUTINE(0x800BB69C, void, setup_view_models)()
{
    // Each bit stands for a track: 0x7F << 7 covers 7 to 13, and the other two are 17 and the
    // obstacle track.
    constexpr u32 tracks_without_sky = 0x7F << 7 | 1 << 17 | 1 << obstacle_track;
    if (fog_level >= 1 || tracks_without_sky >> selected_track & 1) return clear_view_follower_table();
    for (s32 view = 0; view < view_count; ++view) {
        view_follower_table[view] = transform_slot_alloc();
        // Node and table share one transform, so moving the table's entry moves the sky. 1 << view
        // shows it to its own view alone.
        node_alloc_in_views(find_model(sky_model_name), view_follower_table[view], 1 << view, {}, 0);
    }
}

GAME_ROUTINE(0x800BAF64, void, reload_track_sections)()
{
    car_orbit_state[0] = car_orbit_state[1] = Orbit::None;
    load_track_sections();
}

GAME_ROUTINE(0x800B9284, void, cycle_course_list_entry)()
{
    // Backward courses follow the forward ones: with six circuits, track 2 backwards is course 8.
    // The turn moves on before it is used, and with 3 starts it goes 0, 1, 2, 0.
    const s32 course = selected_track + (track_variant ? circuits : 0), next = demo_start_turns[course] + 1;
    demo_start_turns[course] = next < 0 || next >= demo_start_counts[course] ? 0 : next;
    demo_start_point = demo_start_lists[course][demo_start_turns[course]];
}

static void build_scene(s32 track, bool without_cars)
{
    // This empties the object pool and the counts, so it must come before build_scene_tree, which
    // fills them.
    reset_race_scene_state(track);
    setup_view_models();
    build_scene_tree(track_root_names[track], {});
    setup_track_data();
    reset_game_object_pool();
    load_scene_model_handles();

    if (!(state_flags & state_car_setup) && !without_cars) load_car_models(0);
    load_car_images(!(state_flags & state_car_setup));

    reload_track_sections();
    setup_track_sections();
    // The lists of starts cover only the circuits.
    if (selected_track < circuits) cycle_course_list_entry();
    skid_marks_clear();
    init_race_sprite_pool();
    reset_burst_effects();
    if (track_leaves_room()) battle::reset_ground_marks();
}

GAME_ROUTINE(0x800BB9B0, s32, load_race_scene)(s32 track, s32 in_background, s32 without_cars)
{
    if (!fetch_track(track, in_background)) return false;
    FileLoad& common = scene_load->common;
    if (!common.requested) {
        // Marked even when state_car_setup skips the files, so that later calls don't come back
        // here.
        common.requested = true;
        if (!(state_flags & state_car_setup)) load_common_files(track);
        common.ready = common.prepared = common.published = true;
    }
    if (!scene_load->built) {
        scene_load->built = true;
        build_scene(track, without_cars);
    }
    return true;
}

GAME_ROUTINE(0x800BC1E8, void, rebuild_race_scene)()
{
    // The files' flags stay set, so the call below doesn't ask for the track's files again and
    // goes on to build_scene.
    scene_load->built = false;
    load_race_scene(selected_track, false, true);
}

// A race that is left while it loads has not asked for all files yet.
GAME_ROUTINE(0x800B912C, void, release_race_resources)()
{
    clear_scene_roots();
    clear_view_follower_table();
    for (const FileLoad* const file : {&scene_load->models, &scene_load->world, &scene_load->geometry})
        if (file->requested) resource_unload({s16(file->resource)});
    // With the flags at zero the next load_race_scene asks for the files anew.
    game_memset(address_of(scene_load), 0, sizeof(SceneLoadState));
}

}
