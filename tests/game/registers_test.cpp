// Routines whose arguments travel in unusual registers, called as the cartridge's code calls them. Between two routines of ours
// a wrong address or register never shows, since both sides use the same declaration.
#include "game/battle/shots/shot_looks.h"
#include "game/core/data/overlays.h"
#include "game/core/devices/scheduler.h"
#include "game/core/display_list.h"
#include "game/core/profiles.h"
#include "game/frontend/paks/manager.h"
#include "game/frontend/profiles/scene.h"
#include "game/frontend/series/state.h"
#include "game/library/memory.h"
#include "game/loop/setup.h"
#include "game/menus/controls/scene.h"
#include "game/menus/message_panels.h"
#include "game/race/course/object_sounds.h"
#include "game/results/names.h"
#include "game/results/results.h"
#include "game/saves/ghost_files.h"
#include "game/saves/ghosts.h"
#include "game/saves/paks/notes.h"
#include "game/saves/profiles/profile_block.h"
#include "game/saves/profiles/profile_cars.h"
#include "game/saves/profiles/profile_settings.h"
#include "game/scene/flat.h"
#include "game/scene/game_objects.h"
#include "game/scene/upwards.h"
#include "game/scene/viewports.h"
#include "game/sound/commands.h"
#include "game/sound/library/sounds.h"
#include "game/sound/sequences.h"
#include "game/sound/slots/slots.h"
#include "game/sound/slots/voices.h"
#include "game/text/font.h"
#include "game/text/text_bank.h"
#include "game/text/text_style.h"
#include "game/track/queries.h"
#include "os/video.h"
#include "tests/game/battle/arena.h"
#include "tests/game/track/track.h"
#include "tests/game/vehicle/race.h"

#include <gmock/gmock.h>

using namespace guest::reg;
using testing::ContainsRegex;
using testing::HasSubstr;

namespace {

// The registers that it doesn't name hold what is no address and no number.
struct Call {
    u32 address;
    std::vector<u8> registers;

    zarn_context operator()(const auto&... values) const
    {
        constexpr u64 nonsense = 0x7FF5A5A57FF5A5A5;
        Frame frame(0);
        std::ranges::fill(frame.f, nonsense);
        std::fill(&frame.r[1], &frame.r[sp], nonsense);
        frame.r[fp] = nonsense;
        EXPECT_EQ(sizeof...(values), registers.size());
        auto place = registers.begin();
        (write(frame, *place++, values), ...);
        zarn::overlays::call_function(memory, &frame, address);
        return frame;
    }
};

struct Row {
    const char* name;
    Call call;
    void (*check)(const Call& call);
};

struct Registers : ParkedCars {
    using ParkedCars::park;
};

}

static s32 integer(const zarn_context& registers) { return s32(registers.r[v0]); }
static f32 real(const zarn_context& registers, u8 place = f0) { return std::bit_cast<f32>(u32(registers.f[place - f0])); }

template <class T> static Ptr<T> make(u32 count = 1) { return allocate_records<T>(s32(count)); }
static Ptr<Vec3> place(f32 x, f32 y, f32 z)
{
    const auto made = make<Vec3>();
    *made = {x, y, z};
    return made;
}
static bool is_near(const Vec3& one, const Vec3& other) { return dot(one - other, one - other) < 0.01f; }
static Ptr<SoundCommand> posted() { return try_receive(sound_thread_queue).value().as<SoundCommand>(); }

static Ptr<SoundVoice> a_voice()
{
    create_voices(4);
    sound_system_started = 1;
    voice_generation = 1;
    return alloc_sound_handle();
}

static GameObject& an_object()
{
    Registers::park({0});
    GameObject& object = *game_object_create();
    object.node = node_alloc_with_transform(0, all_views, Node(), 0, 0, shared_transform, true);
    object.node->transform = make<NodeTransform>();
    return object;
}

// It has just left the third car, and no track is in its way.
static Ptr<battle::ModeShot> a_shot(s8 kind)
{
    const Instead cast(track_segment_cast, [](u8*, zarn_context* cpu) { cpu->r[v0] = 0; });
    Arena::start_battle();
    return Arena::fire(2, kind);
}

// It runs straight, high above a track.
static Ptr<RoutePoint> a_branch()
{
    constexpr s32 count = 6;
    load_track(0);
    const auto points = make<RoutePoint>(count);
    for (s32 i = 0; i < count; ++i) points[i].x = 30 * i, points[i].y = 300, points[i].z = 40 * i;
    track_routes->branch_count = 1;
    track_routes->branches = make<TrackBranch>();
    track_routes->branches->points = points;
    track_routes->branches->point_count = count;
    return points;
}

static ProfileReference a_profile()
{
    init_race_globals();
    return address_of(guest_profiles);
}

// The second note of the fourth port, loaded and all zeros. Its pak has been taken out.
static NoteReference a_note(u32 size = 256)
{
    init_note_handles();
    const NoteReference note = make<Ptr<SaveFileHandle>>();
    *note = make<SaveFileHandle>();
    (*note)->port = 3, (*note)->slot = 1;
    (*note)->size = size, (*note)->pages = bytes_to_pak_pages(size);
    (*note)->buffer = heap_alloc_tracked(nullptr, 2 * size).as<Ptr<u8>>();
    game_memset(*(*note)->buffer, 0, 2 * size);
    return note;
}

static GhostReference a_ghost()
{
    ticks_per_second = 60;
    const auto recording = make<InputStream>();
    recording->samples = make<u8>(bytes_per_tick * recording_capacity(0));
    recording->length = 10;
    return compress_save_block(*recording, make<u8>());
}

// Returns its slot on the third port.
static s32 a_message()
{
    panel_messages[2][1].width = 300, panel_messages[2][1].height = 180;
    return 1;
}

static std::string texts_of(const std::function<void()>& draw)
{
    const Instead noted(render_text_glyphs, [](u8*, zarn_context* cpu) {
        drawn += get(read<Text>(*cpu, s2)) + '@' + std::to_string(text_x) + ',';
    });
    init_text_bank();
    select_font(11);
    set_text_depth(0);
    drawn.clear();
    draw();
    return drawn;
}

static std::string texts_in_front_end(const std::function<void()>& draw)
{
    frontend_overlay_load();
    const std::string texts = texts_of(draw);
    frontend_overlay_unload();
    return texts;
}

static void check_series_line(const Call& call, const char* line)
{
    texts_in_front_end([&] {
        frontend::series::record = make<SeriesRecord>();
        frontend::series::record->races_run = 1;
        series_length = 8;
        call(first_text);
    });
    EXPECT_EQ(get(first_text), line);
}

// Only the last player's panel has these words.
static void check_player_panel(const Call& call, const char* words)
{
    using namespace frontend::profiles;
    a_profile();
    player_count = view_count = 4;
    setup_menu_viewports(view_count);
    views_reset_all();
    player_inputs[3].save_profile = address_of(guest_profiles) + 3;
    const auto draw = [&] {
        put(address_of(typed_names[3][0]), "ZOE");
        items[3][Title].transform.position = {0, 100, 200};
        delete_asking[3] = 1;
        call(3);
    };
    EXPECT_THAT(texts_in_front_end(draw), ContainsRegex(words));
}

static void start_race()
{
    load_track(0);
    bare_race::line_up(1, 1);
}

static void check_object_sound(const Call& call, ObjectSound before, ObjectSound after)
{
    const auto object = make<SceneObject>();
    object->sound = no_sound;
    object->sound_state = before;
    call(object);
    EXPECT_TRUE(object->sound_state == after);
}

static void check_wing(const Call& call, s32 first_object)
{
    Registers::park({0, 1, 2});
    GameObject& wing = players[2].objects[first_object + 1];
    wing.update = nullptr;
    call(2, 1);
    EXPECT_TRUE(wing.update);
}

// Gives the words of a wheel's record, with a mark that begins under the second car's third wheel.
static Ptr<u32> open_skid_mark(const Call& call)
{
    Registers::park({0, 1});
    const auto skid = make<u32>(23), colour = make<u32>();
    *colour = 0x11223300;
    const s32 mark = integer(call(1, 2, colour, skid));
    EXPECT_EQ(mark, s32(skid[0]));
    return skid;
}

static void check_skid_mark(Ptr<u32> skid, s32 car, s32 wheel, u32 colour)
{
    EXPECT_TRUE(is_near(*(skid + 4).as<Vec3>(), players[car].world_mount[wheel]));
    EXPECT_EQ(Ptr<u32>(skid[0])[7] & ~0xFFu, colour);
}

// The first polygon of a track, and places before and behind its middle.
struct Polygon {
    Ptr<TrackPolygon> polygon;
    Ptr<Mat3> frame = make<Mat3>();
    Ptr<u16> path_node = make<u16>(2);
    Vec3 middle{}, normal{};

    Polygon()
    {
        load_track(0);
        polygon = track_polygons;
        Mat3 axes;
        unpack_q14_matrix(axes, polygon->packed_frame());
        const Outline outline(*polygon);
        middle = out_of_axes((outline.corner(1) + outline.corner(2)) * (1.0f / 3), axes) + outline.origin();
        normal = axes.up;
        *path_node = ~outline.path_node;
    }

    Ptr<Vec3> at(f32 height) const
    {
        const Vec3 point = middle + normal * height;
        return place(point.x, point.y, point.z);
    }
    bool was_looked_at() const { return is_near(frame->up, normal) && *path_node == Outline(*polygon).path_node; }
};

using ProfileStep = frontend::profiles::Step;

template <auto check> static void on_profile_screen(const Call& call)
{
    frontend_overlay_load();
    player_count = 2;
    check(call);
    frontend_overlay_unload();
}

template <ProfileStep step> static void check_other_player(const Call& call)
{
    frontend::profiles::steps[1] = step;
    EXPECT_TRUE(integer(call(0)) && !integer(call(1)));
}

template <ProfileStep step> static void check_step_without_pak(const Call& call)
{
    frontend::profiles::pak_status[0] = frontend::profiles::NoPak;
    frontend::profiles::steps[1] = step;
    call(1);
    EXPECT_EQ(frontend::profiles::steps[1], ProfileStep::Menu);
}

// clang-format off
static const Row rows[] = {
    {"scale_and_clamp", {0x800C9590, {a0, f12, f14}}, [](const Call& call) { EXPECT_EQ(real(call(3, 2.0f, 8.0f)), 0.75f); }},
    {"fast_asinf", {0x8009C3F8, {f16, a0}}, [](const Call& call) { EXPECT_NEAR(real(call(0.5f, 0)), 0.5236f, 0.001f); }},
    {"interpolate_clamped", {0x800F92C8, {f12, f14, f16, f18, f20}}, [](const Call& call) {
        EXPECT_EQ(real(call(1.0f, 5.0f, 2.0f, 10.0f, 50.0f)), 20);
    }},

    {"game_heap_init", {0x800E7B44, {t2, a0, a1}}, [](const Call& call) {
        const auto heap = make<Heap>(100);
        heap->end = heap + 100;
        call(heap, 7, 3);
        EXPECT_TRUE(heap->more_handles == 7 && heap->table.count == 3);
    }},
    {"heap_alloc_unlocked", {0x80097384, {a0, a2, t0, t1}}, [](const Call& call) {
        const auto handle = make<Ptr<void>>();
        const HeapBlock& block = Ptr<HeapBlock>(u32(integer(call(64, Ptr<Heap>(heap_list), handle, 1))))[-1];
        EXPECT_TRUE(block.size == 64 && block.handle == handle && block.use == BlockUse::Heap);
    }},
    {"heap_free_unlocked", {0x80095FD8, {a1, a2}}, [](const Call& call) {
        const u32 before = heap_free_total(nullptr);
        call(heap_alloc(nullptr, 64), 0);
        EXPECT_EQ(heap_free_total(nullptr), before);
    }},
    {"overlay_load", {0x800A11E4, {s0, a2, s2, s1, s3, s4}}, [](const Call& call) {
        constexpr Ptr<u32> start{0x8038A400}, variables{0x803B9A50};
        const auto loaded = make<u8>(4);
        variables[0] = variables[1] = 1;
        call(start, 0x803BB380, variables, variables + 1, loaded, 0xB5C534);
        EXPECT_TRUE(*loaded == 1 && variables[0] == 0 && variables[1] == 1);
        EXPECT_EQ(heap_block_size(start), 0x30F80u);
    }},
    {"ensure_resource_loaded", {0x800C9334, {t0}}, [](const Call& call) {
        call(s32(file::song));
        EXPECT_TRUE(resource_find(file::song, Storage::Any));
    }},
    {"resource_read_data", {0x80097164, {fp}}, [](const Call& call) {
        const Resource song = resource_load(file::song, false, false, Storage::Fixed, nullptr);
        song->loaded = 0;
        call(song);
        EXPECT_TRUE(song->loaded);
    }},
    {"resource_postprocess", {0x80096CA8, {fp, t0}}, [](const Call& call) {
        const Resource models = resource_find(file::effects, Storage::Any);
        const Resource song = resource_load(file::song, false, false, Storage::Fixed, nullptr);
        models->ready = song->ready = 0;
        call(models, 0);  // they never move, so only fresh ones are prepared
        call(song, 0);
        EXPECT_TRUE(!models->ready && song->ready);
    }},
    {"scheduler_create", {0x80000450, {a0, a1, a2, a3}}, [](const Call& call) {
        static u32 mode;
        const auto record = make<Scheduler>();
        const Instead setting(miravon::osViSetMode, [](u8*, zarn_context* cpu) { mode = u32(cpu->r[a0]); });
        call(record, free_memory, 3, 0);
        const u32 first = mode;
        call(record, free_memory, 3, 2);
        EXPECT_EQ(mode - first, 2 * 0x50u);
        EXPECT_EQ(record->thread.priority, 3);
    }},
    {"scheduler_add_client", {0x800005D4, {a0, a1, a2}}, [](const Call& call) {
        const auto record = make<Scheduler>();
        const auto client = make<SchedulerClient>();
        call(record, client, free_memory);
        EXPECT_EQ(record->clients, client);
        EXPECT_EQ(client->queue.address, free_memory);
    }},

    {"sound_post_volume_fade", {0x800C9210, {f20, f22, s1, s2}}, [](const Call& call) {
        call(0.5f, 2.0f, 1, 0);
        const auto& fade = posted()->as<SoundCommand::Fade>();
        EXPECT_TRUE(fade.volume == 0.5f && fade.seconds == 2 && fade.music == 1 && fade.effects == 0);
    }},
    {"set_sound_params", {0x80091CA4, {a0, f22, f24, f26, f28}}, [](const Call& call) {
        call(a_voice()->handle, 0.1f, 0.2f, 0.3f, 0.4f);
        const auto& levels = posted()->as<SoundLevels>();
        EXPECT_TRUE(levels.volume == 0.1f && levels.pan == 0.2f && levels.span == 0.3f && levels.pitch == 0.4f);
    }},
    {"requeue_sound_voice", {0x800959DC, {s0}}, [](const Call& call) {
        const auto voice = a_voice();
        call(voice);
        EXPECT_EQ(voice->state, VoiceState::Waiting);
    }},
    {"release_sound_voice", {0x80095800, {s0}}, [](const Call& call) {
        const auto voice = a_voice();
        const s32 handle = voice->handle;
        call(voice);
        EXPECT_FALSE(lookup_sound_handle(handle));
    }},
    {"free_sequence", {0x80098874, {s0}}, [](const Call& call) {
        create_sequences();
        const auto sequence = sound_sequences.take();
        call(sequence);
        EXPECT_TRUE(sequence->is_free);
    }},
    {"queue_slot_change", {0x800953CC, {s4}}, [](const Call& call) {
        setup_voice_slots(4);
        const auto first = make<u32>(8), second = make<u32>(8);
        call(first);
        call(second);
        EXPECT_EQ(second[0], first.address);
    }},
    {"start_slot_sound", {0x80097AFC, {s0, f20, f22}}, [](const Call& call) {
        static u8 volume, pan;
        const Instead starting(sound_start_fx, [](u8*, zarn_context* cpu) { cpu->r[v0] = 1; });
        const Instead loudness(sound_set_volume, [](u8*, zarn_context* cpu) { volume = u8(cpu->r[a1]); });
        const Instead direction(sound_set_pan, [](u8*, zarn_context* cpu) { pan = u8(cpu->r[a1]); });
        EXPECT_EQ(integer(call(make<u32>(16), 1.0f, -1.0f)), 1);
        EXPECT_TRUE(volume == 127 && pan == 0);
    }},
    {"start_race_music", {0x800D6160, {t0}}, [](const Call& call) {
        setting(Setting::MusicVolume) = 5;
        setting(Setting::Music) = 100;
        call(0);
        EXPECT_NE(posted()->as<SoundCommand::Fade>().seconds, 1);
        call(1);
        EXPECT_EQ(posted()->as<SoundCommand::Fade>().seconds, 1);
    }},

    {"free_kind0_flash_nodes", {0x8038A95C, {s4}}, [](const Call& call) {
        a_shot(weapon::cannon);
        const s32 before = node_count;
        call(2);
        EXPECT_LT(node_count, before);
    }},
    {"update_shot_visual", {0x8038D200, {a0, s1}}, [](const Call& call) {
        const auto shot = a_shot(weapon::grenade);
        call(1, shot);
        EXPECT_EQ(shot->visual->transform.rotation.up.y, 1);
    }},
    {"create_shot_visual", {0x8038D328, {s1, s2, s3, s4}}, [](const Call& call) {
        const Node parent = a_shot(weapon::grenade)->visual->node;
        battle::shot_models[3] = 7;
        const Node node = Ptr<battle::ShotVisual>(u32(integer(call(3, parent, node_coloured, 0))))->node;
        EXPECT_TRUE(node == Node(parent->first_child) && node->model_handle == 7 && node->flags == node_coloured && node->transform);
    }},
    {"apply_ring_damage", {0x8038D498, {s2}}, [](const Call& call) {
        const auto wave = a_shot(weapon::shock_wave);
        players[1].position = wave->position;
        call(wave);
        EXPECT_TRUE(cars[1].wrecked);
    }},
    {"find_shot_car_hit", {0x8038DA78, {s1, s2}}, [](const Call& call) {
        EXPECT_EQ(u32(integer(call(a_shot(weapon::shock_wave), place(500, 1.2f, 0)))), address_of(players[1]).address);
    }},
    {"free_shot_visuals", {0x8038E088, {s1}}, [](const Call& call) {
        call(a_shot(weapon::grenade));
        EXPECT_FALSE(battle::shot_visuals->active);
    }},
    {"update_player_shield", {0x8038F938, {s0, s2, s3, s5}}, [](const Call& call) {
        Arena::start_battle();
        players[1].battle_flags = battle_shielded | battle_shield_grows;
        call(address_of(players[1].battle_flags), address_of(players[1]), address_of(cars[1]), 1);
        EXPECT_EQ(nodes[node_count - 1].transform->position.x, players[1].position.x);
    }},

    {"init_profile_defaults", {0x800CCCCC, {s5}}, [](const Call& call) {
        const ProfileReference profile = a_profile();
        (*profile)->rumble = 0;
        call(profile);
        EXPECT_TRUE((*profile)->rumble);
    }},
    {"clear_pak_port_record", {0x800A3724, {a3}}, [](const Call& call) {
        pak_ports[2].known = 1;
        call(2);
        EXPECT_FALSE(pak_ports[2].known);
    }},
    {"push_port_handle", {0x800A2D0C, {a1}}, [](const Call& call) {
        const NoteReference note = a_note();
        call(note);
        EXPECT_TRUE(notes_of(3).contains(note));
    }},
    {"set_dirty_blocks", {0x800A1DD4, {a0, a1, a2, t3}}, [](const Call& call) {
        const auto note = make<NoteReference>();
        *note = a_note();
        const Ptr<u8> data = *(**note)->buffer;
        data[256] = 0xFF;
        call(note, data + 0x5C, 16, 0);
        EXPECT_EQ(s32(data[256]), 0xF3);
    }},
    {"find_dirty_run", {0x800A1C6C, {a0, a1, t1, t2}}, [](const Call& call) {
        const auto note = make<NoteReference>();
        *note = a_note();
        const Ptr<u8> data = *(**note)->buffer;
        data[256] = 0x5C;
        const auto run = make<u32>(3);
        EXPECT_EQ(integer(call(note, run, run + 1, run + 2)), 1);
        EXPECT_TRUE(run[0] == 96 && run[1] == 64 && run[2] == data.address + 64);
    }},
    {"write_dirty_blocks", {0x800A1F18, {a2, stack + 4}}, [](const Call& call) {
        const NoteReference note = a_note();
        mark_save_dirty(note, *(*note)->buffer, 1);
        EXPECT_EQ(integer(call(note, 1)), 0);
        EXPECT_TRUE(pak_ports[3].notes[1].dirty);
    }},
    {"open_save_profile", {0x800C7EC8, {s0}}, [](const Call& call) {
        const NoteReference note = a_note(9 * 256);
        game_memcpy(*(*note)->buffer, block_of(a_profile()), profile_size);
        EXPECT_EQ(u32(integer(call(note))), 0x8013C128 + 64 * 3 + 4);
    }},
    {"validate_save_blocks", {0x800C7818, {fp, stack + 4}}, [](const Call& call) {
        const ProfileReference profile = a_profile();
        for (const auto& [repairs, is_damaged] : {std::pair(0, 1), {1, 1}, {0, 0}}) EXPECT_EQ(integer(call(profile, repairs)), is_damaged);
    }},
    {"check_save_header", {0x800C7110, {t0, t1, t2}}, [](const Call& call) {
        const GhostReference ghost = alloc_save_file_cell();
        (*ghost)->note = a_note();
        (*ghost)->stream = (*(*ghost)->note)->buffer.as<Ptr<InputStream>>();
        InputStream& head = **(*ghost)->stream;
        head.version = ghost_version;
        head.head_checksum = head_checksum_of(head);
        head.packed_checksum = 1;
        for (const s32 with_samples : {0, 1}) EXPECT_EQ(integer(call(ghost, 0, with_samples)), with_samples);
    }},
    {"store_class_a_setting", {0x800B4738, {t0, a0, a2}}, [](const Call& call) {
        const ProfileReference profile = a_profile();
        call(profile, Setting::Laps, 7);
        EXPECT_EQ(read_save_setting(profile, Setting::Laps), 7);
    }},
    {"write_default_record_entries", {0x800C760C, {s1, s2}}, [](const Call& call) {
        static u32 profile, type;
        const ProfileReference guest = a_profile();
        const Instead storing(save_block_set_entry, [](u8*, zarn_context* cpu) {
            profile = u32(cpu->r[a0]), type = u32(cpu->r[a1]);
        });
        call(guest, 4);
        EXPECT_TRUE(profile == guest.address && type == 4);
    }},

    {"draw_settings_row", {0x8010A7A4, {a0, s1, s2, s3, s4}}, [](const Call& call) {
        static std::vector<u32> seen;
        const Instead colouring(set_text_color, [](u8*, zarn_context* cpu) { seen = {u32(cpu->r[a0])}; });
        const Instead drawing(draw_text, [](u8*, zarn_context* cpu) {
            for (const u8 place : {a0, a1, a2}) seen.push_back(u32(cpu->r[place]));
        });
        call(0, 160, 50, first_text, second_text);
        EXPECT_EQ(seen, (std::vector<u32>{pulsing_colour, 55, 50, first_text.address, 200, 50, second_text.address}));
    }},
    {"create_menu_models", {0x800D8C58, {stack}}, [](const Call& call) {
        scene_reset();
        call(2);
        EXPECT_TRUE(controls::has_items[2]);
    }},
    {"update_menu_models", {0x800D816C, {t2}}, [](const Call& call) {
        scene_reset();
        controls::create_menu_models(2);
        view_count = 1;
        controls::lay_out_column();
        call(2);
        EXPECT_EQ(controls::items[2][0].alpha, 255);
    }},
    {"free_menu_models", {0x800D7D40, {s4}}, [](const Call& call) {
        controls::has_items[2] = 1;
        call(2);
        EXPECT_FALSE(controls::has_items[2]);
    }},
    {"draw_controls_menu_3d", {0x800FFDE8, {stack}}, [](const Call& call) {
        player_inputs[2].port = no_port;
        controls::is_open[0] = controls::is_open[1] = controls::is_open[2] = controls::is_open[3] = 1;
        text_depth = 7;
        call(2);
        EXPECT_EQ(text_depth, 7);
    }},
    {"place_car_wheels", {0x80390A28, {a0, s3}}, [](const Call& call) {
        const Node node = an_object().node;
        for (NodeWord& wheel : car_models[15].wheels) wheel = node;
        rear_wheel_sizes[2][2] = 1.25;
        frontend_overlay_load();
        call(15, 1);
        EXPECT_EQ(node->transform->rotation.up.y, 1.25);
        frontend_overlay_unload();
    }},

    {"object_set_node_hidden", {0x8008B26C, {a3, s0}}, [](const Call& call) {
        const GameObject& object = an_object();
        const u32 before = object.node->flags;
        EXPECT_EQ(integer(call(address_of(object), 0)), 0);
        EXPECT_NE(object.node->flags, before);
    }},
    {"node_update_flags_by_state", {0x8008D8D8, {a3, t0, s0}}, [](const Call& call) {
        const GameObject& object = an_object();
        object.node->flags = 0;
        call(2, address_of(object), 0);
        EXPECT_EQ(object.node->flags, 0x400u);
    }},
    {"node_orient_to_direction", {0x8008B640, {a0, f12, f14, f16, f20, f22, f24}}, [](const Call& call) {
        const Node node = an_object().node;
        call(node, 2.0f, 3.0f, 6.0f, 7.0f, 8.0f, 9.0f);
        EXPECT_TRUE(is_near(node->transform->rotation.forward * 7, {2, 3, 6}) && is_near(node->transform->position, {7, 8, 9}));
    }},

    {"select_font", {0x800B4200, {s2}}, [](const Call& call) {
        call(3);
        EXPECT_EQ(integer(call(5)), 3);
    }},
    {"build_glyph_table", {0x800B3D18, {t0}}, [](const Call& call) {
        select_font(3);
        line_spacing = 77;
        call(0);
        EXPECT_TRUE(line_spacing == 77);
        call(1);
        EXPECT_FALSE(line_spacing == 77);
    }},
    {"render_text_glyphs", {0x800B6788, {s2, s0}}, [](const Call& call) {
        static s32 glyphs;
        const Instead drawing(draw_textured_rect, [](u8*, zarn_context*) { ++glyphs; });
        select_font(11);
        frame_dl_begin();
        glyphs = 0;
        call(put(first_text, "123456"), 4);
        EXPECT_EQ(glyphs, 3);
    }},
    {"reset_text_state", {0x800B6748, {a0, a1, a2, a3, t0, t1, t2}}, [](const Call& call) {
        const auto words = make<u32>(4);
        const auto bytes = words.as<u8>();
        words[2] = 0x11111111;
        call(words, words + 1, bytes + 8, bytes + 10, bytes + 12, bytes + 13, bytes + 14);
        EXPECT_TRUE(words[0] == 0xE6E6E6FF && words[1] == 0xBF800000 && words[2] == 0 && words[3] == 0xFFFFFF00);
    }},

    {"frame_point_to_local", {0x800ACB74, {a1, a2, a3, t0}}, [](const Call& call) {
        const auto local = make<Vec3>();
        const auto frame = make<Mat3>();
        *frame = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
        call(local, frame, place(5, 7, 9), place(4, 5, 6));
        EXPECT_TRUE(is_near(*local, {1, 2, 3}));
    }},
    {"edge_distance_xz", {0x800AD4C8, {a0, a1, a2, f18}}, [](const Call& call) {
        const auto to_edge = make<Vec3>();
        EXPECT_EQ(integer(call(place(10, 0, 0), place(5, 0, 2), to_edge, 4.5f)), 1);
        EXPECT_TRUE(is_near(*to_edge, {0, 0, -2}));
    }},
    {"polygon_segment_test", {0x800AD734, {a3, s1, s2, fp, s3, s5, s6, s7, f24}}, [](const Call& call) {
        const Polygon first;
        const auto hit = make<Vec3>(), to_edge = make<Vec3>(), start = first.at(2), end = first.at(-1);
        const auto test = [&](s32 exact) {
            return Hit(integer(call(first.polygon, start, end, first.frame, hit, first.path_node, exact, to_edge, 1e12f)));
        };
        EXPECT_EQ(test(1), Hit::Inside);
        EXPECT_TRUE(is_near(*hit, first.middle) && first.was_looked_at());
        *start += first.frame->forward * 5000;
        *end += first.frame->forward * 5000;
        EXPECT_EQ(test(1), Hit::None);
        EXPECT_EQ(test(0), Hit::NearEdge);
        EXPECT_FALSE(is_near(*to_edge, {}));
    }},
    {"polygon_probe_test", {0x800C3AD0, {s4, s2, s0, s7, s5, fp, f20, s6}}, [](const Call& call) {
        const Polygon first;
        const auto local = make<Vec3>();
        const auto height = make<f32>();
        const auto test = [&](f32 lowest, Ptr<Vec3> earlier) {
            *height = 5;
            return Hit(integer(call(first.polygon, first.at(2), local, first.frame, first.path_node, height, lowest, earlier)));
        };
        first.polygon->flags = u16(Surface::Wall);
        EXPECT_EQ(test(3, nullptr), Hit::None);
        EXPECT_EQ(test(1, first.at(1)), Hit::None);
        EXPECT_EQ(test(1, first.at(4)), Hit::Inside);
        EXPECT_TRUE(std::abs(*height - 2) < 0.1f && local->y == *height && first.was_looked_at());
    }},
    {"find_nearest_route_point", {0x800B9B64, {t0, t1, t2, a0, a1}}, [](const Call& call) {
        const auto point = a_branch() + 3;
        const auto found = make<s32>(2);
        call(point, -1, 0, found, found + 1);
        EXPECT_TRUE(found[0] == 0 && found[1] == 3);
        call(point, 0, 0, found, found + 1);  // a branch doesn't find itself
        EXPECT_NE(found[0], 0);
    }},

    {"route_point_frame", {0x800C46D0, {a0, a1, a2, s0}}, [](const Call& call) {
        a_branch();
        const auto frame = make<Mat3>();
        call(1, 3, 0, frame);
        EXPECT_TRUE(is_near(frame->forward, {0.6f, 0, 0.8f}));
    }},
    {"find_nearest_lane_point", {0x800E4300, {a1, a2, t0, t2, t5}}, [](const Call& call) {
        load_track(0);
        const TrackSection& gate = track_sections->sections[2];
        const s32 wanted = gate.list_point[1] + 2;
        track_lanes[1].points[wanted] = track_lanes[0].points[gate.list_point[0] - 2];  // so the lanes answer differently
        EXPECT_EQ(integer(call(2, track_lanes[1].points + wanted, 1, 0, s32(gate.list_point[0]))), wanted);
    }},
    {"computer_driver_route", {0x800E451C, {a0, s5, s6}}, [](const Call& call) {
        start_race();
        const auto route = make<RouteState>();
        route->point = 5;
        cars[1].world_position = track_lanes[0].points[6].place();
        call(0, address_of(cars[1]), route);
        EXPECT_GT(route->along, 0);
        EXPECT_NEAR(route->along, route->segment_length, 0.01f);
    }},
    {"computer_driver_steer", {0x800E398C, {s7}}, [](const Call& call) {
        start_race();
        players[1].following.target_speed = 0;
        call(1);
        EXPECT_EQ(players[1].following.target_speed, 100);
    }},
    {"update_car", {0x800E56F8, {s4}}, [](const Call& call) {
        start_race();
        cars[1].tick_scale = -1;
        call(1);
        EXPECT_GE(cars[1].tick_scale, 0);
    }},
    {"car_apply_contact", {0x800C36A0, {s1, s2}}, [](const Call& call) {
        start_race();
        const auto contact = make<Ptr<TrackPolygon>>(12);  // begins with its polygon
        *contact = track_polygons;
        cars[1].state = 0;
        call(address_of(cars[1]), contact);
        EXPECT_TRUE(cars[1].state & car_touches_track);
    }},
    {"reset_car_sound_state", {0x800D5BB0, {s2}}, [](const Call& call) {
        constexpr Ptr<f32> trigger_levels{0x80140BE0};
        trigger_levels[2] = 1;
        EXPECT_EQ(real(call(2), f20), 0);
        EXPECT_EQ(trigger_levels[2], 0);
    }},

    {"skid_mark_open", {0x800AFB38, {s3, s4, s5, s6}}, [](const Call& call) {
        check_skid_mark(open_skid_mark(call), 1, 2, 0x11223300);
    }},
    {"skid_mark_extend", {0x800AF8C0, {s0, s4, s5, t1}}, [](const Call& call) {
        const auto skid = open_skid_mark({0x800AFB38, {s3, s4, s5, s6}}), colour = make<u32>();
        *colour = 0x44556600;
        call(skid, 3, colour, 0);
        check_skid_mark(skid, 0, 3, 0x44556600);
    }},
    {"car_effect_node_update", {0x8008B69C, {a0, a1, s1, s2, f20, f22, f24}}, [](const Call& call) {
        GameObject& sparks = an_object();
        sparks.detail = 1;
        call(1, 0, address_of(sparks), s32(model::sparks), 7.0f, 8.0f, 9.0f);
        EXPECT_EQ(sparks.detail, 0);
        call(1, 1, address_of(sparks), s32(model::sparks), 7.0f, 8.0f, 9.0f);
        EXPECT_TRUE(is_near(sparks.node->transform->position, {7, 8, 9}));
    }},
    {"setup_car_effect_slots", {0x800B0A88, {s1, s2}}, [](const Call& call) { check_wing(call, WingObjects); }},
    {"setup_car_effect_child_slots", {0x800B08FC, {t0, t3}}, [](const Call& call) { check_wing(call, CarriedObjects); }},
    {"create_car_object", {0x80090308, {stack}}, [](const Call& call) {
        Registers::park({0, 1});
        call(1);
        EXPECT_EQ(active_objects->car, 1);
    }},
    {"setup_scene_object", {0x800AB7D8, {s1}}, [](const Call& call) {
        const auto object = make<SceneObject>();
        const Node node = an_object().node;
        object->type().flags = 0;
        object->node_number = node.number;
        node->transform = address_of(object->transform);
        object->model_slot = 5;
        model_handles[5] = 77;
        call(object);
        EXPECT_EQ(node->model_handle, 77);
    }},
    {"trigger_object_sound", {0x800BF1C8, {s0}}, [](const Call& call) {
        check_object_sound(call, ObjectSound::Loop, ObjectSound::Trigger);
    }},
    {"play_object_release_sound", {0x800BF394, {s0}}, [](const Call& call) {
        check_object_sound(call, ObjectSound::Loop, ObjectSound::Release);
    }},
    {"update_object_sound", {0x800BF45C, {s0}}, [](const Call& call) {
        check_object_sound(call, ObjectSound::Release, ObjectSound::Loop);
    }},
    {"pak_manager_set_step", {0x80398B40, {s0}}, [](const Call& call) {
        frontend_overlay_load();
        call(2);
        EXPECT_TRUE(frontend::paks::step == frontend::paks::Step::Question);
        frontend_overlay_unload();
    }},

    {"show_results_page", {0x800F1210, {s2}}, [](const Call& call) {
        init_hud_element_pool();
        call(ResultsPage::Code);
        EXPECT_EQ(results_page, ResultsPage::Code);
    }},
    {"update_name_entry", {0x800F207C, {s0}}, [](const Call& call) {
        enters_name[2] = 1;
        player_inputs[2].input.pressed = button_start;
        call(2);
        EXPECT_EQ(enters_name[2], 0);
    }},
    {"draw_name_entry_keyboard", {0x80104704, {s5}}, [](const Call& call) {
        view_count = 4;
        put(Text(0x80143A50) + 13 * 3, "ZOE");
        EXPECT_THAT(texts_of([&] { call(3); }), HasSubstr("ZOE"));
    }},
    {"check_ghost_save", {0x800F0F44, {fp}}, [](const Call& call) {
        call(2);
        EXPECT_EQ(Ptr<s32>(0x801461C0)[2], -4);
    }},
    {"open_race_menu_page", {0x800F857C, {s0}}, [](const Call& call) {
        call(2);
        EXPECT_EQ(*Ptr<s32>(0x80138870), 2);
    }},
    {"draw_filled_box", {0x80100D5C, {t1, t2, t3, t4, a2}}, [](const Call& call) {
        const auto colour = make<u32>();
        *colour = 0x11223344;
        screen_list.start(screen_list_start());
        call(1, 2, 4, 8, colour);
        const Ptr<u32> words = screen_list_start().as<u32>();
        EXPECT_THAT(std::vector(&words[2], &words[10]), testing::ElementsAre(0xEE000000, 0x00100000, 0xFA000000, 0x11223344,
                                                                             0xFCFFFFFF, 0xFFFDF6FB, 0xF600C030, 0x00004010));
    }},
    {"load_save_file", {0x800CBF2C, {s1, s0, s3}}, [](const Call& call) {
        const GhostReference ghost = a_ghost();
        EXPECT_TRUE(integer(call(ghost, 0, 1)) && !(*ghost)->samples);
        EXPECT_TRUE(integer(call(ghost, 1, 0)) && (*ghost)->samples);
    }},
    {"inflate_ghost", {0x800CBE08, {s1, s0}}, [](const Call& call) {
        const GhostReference ghost = a_ghost();
        call(ghost, *(*ghost)->stream);
        EXPECT_TRUE((*ghost)->samples && (*(*ghost)->stream)->length == 10);
    }},
    {"draw_panel_message", {0x800DC88C, {s5, s6, s7}}, [](const Call& call) {
        EXPECT_THAT(texts_of([&] { call(2, a_message(), put(first_text, "Hello")); }), ContainsRegex("Hello@1..,"));
    }},
    {"draw_panel_yes_no", {0x800DCDF4, {s5, s6, s7, fp}}, [](const Call& call) {
        EXPECT_THAT(texts_of([&] { call(0, 2, a_message(), put(first_text, "Why")); }), ContainsRegex("Why@1..,.*<22>Go on"));
    }},
    {"draw_panel_three_way", {0x800DC99C, {s5, fp, s6, s7, stack + 8, stack + 12, stack + 16, stack + 20}}, [](const Call& call) {
        const Text text = put(first_text, "dcba");
        EXPECT_THAT(texts_of([&] { call(0, 1, 2, a_message(), text, text + 1, text + 2, text + 3); }),
                    ContainsRegex("dcba@1..,.*<1>cba@.*<22>ba@.*<1>a@"));
    }},
    {"draw_panel_pak_question", {0x800DD0C0, {stack, stack + 4}}, [](const Call& call) {
        EXPECT_THAT(texts_of([&] { call(2, a_message()); }), ContainsRegex("no controller pak.@[0-9]"));
    }},
    {"format_race_time", {0x803AC330, {a0, f12}}, [](const Call& call) {
        texts_in_front_end([&] { call(first_text, 1925.25f); });
        EXPECT_EQ(get(first_text), "32:05.250");
    }},
    {"draw_stats_page_times", {0x803ACF5C, {s4}}, [](const Call& call) {
        EXPECT_THAT(texts_in_front_end([&] { call(2); }), ContainsRegex("Best ghost races"));
    }},
    {"format_points_line", {0x8039B908, {s0, s1}}, [](const Call& call) {
        series_entries[1].points = 42;
        texts_in_front_end([&] { call(first_text, 1); });
        EXPECT_EQ(get(first_text), "42 Points");
    }},
    {"format_place_line", {0x8039B988, {s0, s2}}, [](const Call& call) {
        series_entries[1].standing = 2;
        texts_in_front_end([&] { call(first_text, 1); });
        EXPECT_EQ(get(first_text), "You are in 3rd place");
    }},
    {"format_races_left_line", {0x8039BA28, {s0}}, [](const Call& call) { check_series_line(call, "7 races to go"); }},
    {"format_races_run_line", {0x8039BAE0, {s0}}, [](const Call& call) { check_series_line(call, "1 race driven"); }},
    {"draw_player_profile_menu", {0x803A7B58, {s2}}, [](const Call& call) { check_player_panel(call, "Player 4"); }},
    {"draw_player_delete_menu", {0x803A9088, {s2}}, [](const Call& call) { check_player_panel(call, "Yes"); }},
    {"draw_player_waiting_panel", {0x803A87D4, {s3}}, [](const Call& call) { check_player_panel(call, "Player 4"); }},
    {"draw_player_name_keyboard", {0x803A8B74, {stack}}, [](const Call& call) { check_player_panel(call, "ZOE"); }},
    {"profile_screen_set_step", {0x80394B00, {s0, s1}}, on_profile_screen<[](const Call& call) {
        call(1, ProfileStep::Naming);
        EXPECT_EQ(frontend::profiles::steps[1], ProfileStep::Naming);
    }>},
    {"profile_menu_build", {0x80394564, {a1}}, on_profile_screen<[](const Call& call) {
        call(1);
        EXPECT_TRUE(frontend::profiles::shown_counts[0] == 0 && frontend::profiles::shown_counts[1] == 4);
    }>},
    {"profile_in_use_by_other", {0x80395E24, {a0, a2}}, on_profile_screen<[](const Call& call) {
        const ProfileReference profile = player_inputs[1].save_profile = address_of(guest_profiles);
        EXPECT_TRUE(integer(call(profile, 0)) && !integer(call(profile, 1)));
    }>},
    {"other_player_naming", {0x80396F44, {a1}}, on_profile_screen<check_other_player<ProfileStep::Naming>>},
    {"other_player_deleting", {0x80396EE8, {a1}}, on_profile_screen<check_other_player<ProfileStep::Deleting>>},
    {"profile_menu_step", {0x80396FA0, {s0}}, on_profile_screen<[](const Call& call) {
        frontend::profiles::profile_menu_build(1);
        frontend::profiles::cursors[1] = frontend::profiles::DeleteProfile;
        call(1);
        EXPECT_EQ(frontend::profiles::cursors[1], frontend::profiles::NewProfile);
    }>},
    {"profile_delete_step", {0x80395E8C, {s0}}, on_profile_screen<check_step_without_pak<ProfileStep::Deleting>>},
    {"name_entry_step", {0x803968C0, {s3}}, on_profile_screen<check_step_without_pak<ProfileStep::Naming>>},
    {"profile_screen_build_player", {0x80397AD8, {stack}}, on_profile_screen<[](const Call& call) {
        call(1);
        EXPECT_TRUE(frontend::profiles::snaps[1] && !frontend::profiles::snaps[0]);
    }>},
    {"profile_screen_draw_player", {0x80394DD8, {stack}}, on_profile_screen<[](const Call& call) {
        Call{0x80397AD8, {stack}}(1);
        frontend::profiles::layout = ViewColumn{1, {1, 40, 0, 69, -120, 300, 225}};
        call(1);
        EXPECT_FALSE(frontend::profiles::snaps[1]);
    }>},
    {"race_option_available", {0x8038ACB0, {a1}}, [](const Call& call) {
        frontend_overlay_load();
        selected_track = 0;
        EXPECT_EQ(integer(call(12)), 1) << "a circuit can be driven backwards";
        selected_track = first_battle_track;
        EXPECT_EQ(integer(call(12)), 0);
        frontend_overlay_unload();
    }},
};
// clang-format on

TEST_F(Registers, BringTheArgumentsOfEachRoutine)
{
    use(select_font, set_font_fixed_width, render_text_glyphs, reset_text_state);
    const std::span words(&*Ptr<u32>(memory_start), (free_memory - memory_start) / 4);
    const std::vector<u32> at_first(words.begin(), words.end());
    for (const Row& row : rows) {
        SCOPED_TRACE(row.name);
        row.check(row.call);
        std::ranges::copy(at_first, words.begin());
    }
}
