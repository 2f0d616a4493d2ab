#include "game/frontend/race_options/outlines.h"

#include "game/core/clock.h"
#include "game/core/data/heap.h"
#include "game/core/devices/scheduler.h"
#include "game/core/settings.h"
#include "game/menus/column.h"
#include "game/saves/awards.h"
#include "game/scene/models.h"
#include "game/track/sections.h"

#include <algorithm>
#include <cmath>

namespace game::frontend::race_options {

// A tube takes the place of what its model had. Those of the circuits come first, and then the large one.
constexpr s32 tube_count = circuits + 1;
constexpr Global<ObjectSlot[tube_count]> tubes{0x803BAAE8}, replaced_slots{0x803BAB58};
constexpr Global<Ptr<void>[tube_count]> command_blocks { 0x803BABC8 }, vertex_blocks{0x803BABE8};
constexpr Global<u8> models_are_built{0x803BAAE0};

constexpr Global<f32> trick_tilt{0x803B932C}, battle_tilt{0x803B9330}, circuit_tilt{0x803B934C}, large_tube_tilt{0x803B9350};
constexpr Global<Vec3> circuit_place{0x803B8358}, large_tube_place{0x803B8364}, trick_place{0x803B8370},
    battle_place{0x803B837C};

constexpr s32 no_node = -1, no_resource = -1;
constexpr s32 corner_count = 4;
constexpr f32 half_width = 100, half_height = 50, steps_in_unit = 16;
constexpr f32 seconds_of_highlight = 3;  // for one round
constexpr GraphicsCommand solid_in_fog{0xE200001C, 0xC8112230}, shade_alone{0xFCFFFFFF, 0xFFFE7C38};

static u32 vertex_bytes() { return u32(corner_count * (tube_sections + 1)) * sizeof(Vertex); }
static u32 command_bytes() { return u32(5 * tube_sections + 7) * sizeof(GraphicsCommand); }
static Ptr<Vertex> vertices_of(s32 tube) { return tubes[tube]._0c.as<Vertex>(); }
static s32 model_of(s32 tube) { return tube < circuits ? tube : large_tube; }
static Ptr<ObjectHeader> header_of(s32 tube) { return model_header(find_model(track_model_names[model_of(tube)])); }

void wait_for_graphics()
{
    while (gfx_tasks_in_flight) yield_hook();
}

void pose_model(NodeTransform& transform, f32 scale, f32 tilt, const Vec3& position)
{
    mat3_scale(initial_rotation, transform.rotation, scale);
    rotate_matrix_x(tilt, transform.rotation);
    transform.position = position;
}

static void create_node(s32 number, f32 tilt, const Vec3& position)
{
    TrackModel& model = track_models[number];
    if (model.node != no_node) return;
    model.node = node_alloc_short(find_model(track_model_names[number]), address_of(model.transform), Node(), 0).number;
    pose_model(model.transform, 1, tilt, position);
}

// Each cross-section is joined to the next, and the last one to the first.
static void write_commands(s32 tube, bool mirrored)
{
    // Of two cross-sections, each with two corners above and two below.
    constexpr u32 faces[2][corner_count][2] = {
        {{gfx::corners(0, 4, 1), gfx::corners(5, 1, 4)},
         {gfx::corners(1, 5, 2), gfx::corners(6, 2, 5)},
         {gfx::corners(2, 6, 3), gfx::corners(7, 3, 6)},
         {gfx::corners(3, 7, 0), gfx::corners(4, 0, 7)}},
        {{gfx::corners(0, 4, 3), gfx::corners(7, 3, 4)},
         {gfx::corners(3, 7, 2), gfx::corners(6, 2, 7)},
         {gfx::corners(2, 6, 1), gfx::corners(5, 1, 6)},
         {gfx::corners(1, 5, 0), gfx::corners(4, 0, 5)}},
    };
    Ptr<GraphicsCommand> end = tubes[tube].commands;
    const auto add = [&](const auto&... commands) { ((*end = commands, ++end), ...); };
    const Ptr<Vertex> vertices = vertices_of(tube);
    const GraphicsCommand load_behind_them =
        gfx::command(gfx::LoadVertices, corner_count << 12 | 2 * corner_count << 1, vertices.address);
    add(gfx::use_texture(false), gfx::sync, solid_in_fog, shade_alone);
    for (s32 section = 0; section < tube_sections; ++section) {
        const u32 first = (vertices + corner_count * section).address;
        if (section + 1 < tube_sections) add(gfx::load_vertices(first, 2 * corner_count));
        else add(gfx::load_vertices(first, corner_count), load_behind_them);
        for (const auto& [one, other] : faces[mirrored]) add(gfx::triangles(one, other));
    }
    add(gfx::use_texture(true), gfx::end);
}

// The microcode reads from multiples of eight.
static Ptr<void> allocate(Ptr<void>& block, u32 size)
{
    block = heap_alloc(nullptr, size + 7);
    return Ptr<void>((block.address + 7) & ~7u);
}

static bool create_tube(s32 tube)
{
    const Ptr<ObjectHeader> header = header_of(tube);
    if (!header || tube_sections <= 0) return false;
    ObjectSlot& slot = tubes[tube];
    slot.image = slot.flags = 0;
    slot.distance = 0;
    slot._0c = allocate(vertex_blocks[tube], vertex_bytes());
    slot.commands = allocate(command_blocks[tube], command_bytes()).as<GraphicsCommand>();
    *slot.commands = gfx::end;
    replaced_slots[tube] = header->slots[0];
    header->slots[0] = slot;
    return true;
}

// Seen from above, half the tube's width to the right of a way.
static Vec3 beside(const Vec3& from, const Vec3& to)
{
    const f32 x = to.x - from.x, z = to.z - from.z, length = std::sqrt(x * x + z * z);
    return length > 0 ? Vec3{z, 0, -x} * (half_width / length) : Vec3{};
}

static void write_section(Ptr<Vertex> corners, const Vec3& before, const Vec3& point, const Vec3& after, f32 lift)
{
    const Vec3 side = (beside(before, point) + beside(point, after)) * 0.5f;
    for (s32 i = 0; i < corner_count; ++i) {
        const Vec3 height{0, lift + (i < 2 ? half_height : -half_height), 0};
        const Vec3 place = (point + side * (i == 0 || i == 3 ? 1.0f : -1.0f) + height) * tube_shape->scale * steps_in_unit;
        Vertex& corner = corners[i];
        corner.x = truncate(place.x), corner.y = truncate(place.y), corner.z = truncate(place.z);
        corner.flags = another_follows;
        corner.s = corner.t = 0;
        corner.colour = tube_colour;
    }
}

// Along the route that is loaded, with its middle at the origin.
static void write_vertices(Ptr<Vertex> vertices)
{
    const RoutePoint &low = track_bounds_min, &high = track_bounds_max;
    const Vec3 middle{f32((low.x + high.x) / 2), f32((low.y + high.y) / 2), f32((low.z + high.z) / 2)};
    const s32 count = tube_sections, last = count - 1;
    const auto point = [&](s32 number) { return track_routes->main_points[number].place() - middle; };
    const auto section = [&](s32 number) { return point(number * track_routes->main_point_count / count); };

    const Vec3 end = point(section_main_point_index(track_sections->loop_entry_section));
    for (s32 i = 0; i < count; ++i) {
        const Vec3 here = section(i), next = i < last ? section(i + 1) : end;
        write_section(vertices + corner_count * i, i > 0 ? section(i - 1) : here * 2 - next, here, next,
                      i < last ? 0 : tube_shape->last_lift);
    }
    write_section(vertices + corner_count * count, section(last), end, end * 2 - section(last), 0);
}

static void build_circuit(s32 track)
{
    const Resource outline = resource_load(u8(file::track_sections + track), false, false, Storage::Fixed, nullptr);
    loaded_outline = outline.number;
    track_section_file = resource_data(outline).as<TrackSectionTable>();
    load_track_sections();
    build_track_sections();
    const s32 extent = std::max(track_bounds_max->x - track_bounds_min->x, track_bounds_max->z - track_bounds_min->z);
    if (track_routes->main_point_count > 0 && extent > 0 && create_tube(track)) {
        track_models[track].preview_scale = tube_shape->preview_size / f32(extent);
        write_vertices(vertices_of(track));
        write_commands(track, false);
        create_node(track, circuit_tilt, circuit_place);
    }
    resource_unload(outline);
    loaded_outline = no_resource;
}

GAME_ROUTINE(0x8038CD14, void, build_track_preview_models)()
{
    const u8 chosen = selected_track;
    const TrackRange tracks = tracks_of_mode();
    for (s32 track = tracks.first; track < tracks.end; ++track) {
        if (!any_player_record_flag_set(track)) continue;
        selected_track = track;
        if (track < circuits) build_circuit(track);
        else if (race_mode == RaceMode::Tricks) create_node(track, trick_tilt, trick_place);
        else if (race_mode == RaceMode::Battle) create_node(track, battle_tilt, battle_place);
    }
    selected_track = chosen;
    if (tracks.first < circuits && create_tube(circuits)) create_node(large_tube, large_tube_tilt, large_tube_place);
    models_are_built = 1;
    highlight_phase = 0;
}

void free_track_models()
{
    if (!models_are_built) return;
    for (TrackModel& model : track_models)
        if (model.node != no_node) node_free(Node(s16(std::exchange(model.node, no_node))));
    wait_for_graphics();
    for (s32 tube = 0; tube < tube_count; ++tube) {
        if (!vertex_blocks[tube]) continue;
        header_of(tube)->slots[0] = replaced_slots[tube];
        heap_free(std::exchange(vertex_blocks[tube], nullptr));
        heap_free(std::exchange(command_blocks[tube], nullptr));
    }
    models_are_built = 0;
}

// As the game does: unless it is mirrored, the large tube goes on drawing the vertices of the small one.
void fill_large_tube(s32 track, bool mirrored)
{
    if (!vertex_blocks[circuits]) return;
    if (!vertex_blocks[track]) {
        *tubes[circuits].commands = gfx::end;
        return;
    }
    game_memcpy(vertices_of(circuits), vertices_of(track), vertex_bytes());
    if (mirrored) write_commands(circuits, true);
    else game_memcpy(tubes[circuits].commands, tubes[track].commands, command_bytes());
}

// Each track has a colour of its own, which on the chosen one fades from white behind the highlight.
static u32 section_colour(s32 track, s32 section, bool highlighted)
{
    constexpr s32 longest_fade = 64;
    const s32 count = tube_sections;
    const s32 behind = truncate(highlight_phase * f32(count) + f32(setting(Setting::Backwards) ? section : -section));
    const s32 fade = std::min(2 * ((behind + count) % count), longest_fade);
    const u32 strong = highlighted ? u32(255 - fade) : 0x7F, weak = highlighted ? u32(255 - 3 * fade) : 0x1F;
    u32 colour = 0xFF;
    for (s32 channel = 0; channel < 3; ++channel) colour |= ((track + 1) >> channel & 1 ? strong : weak) << 8 * (channel + 1);
    return colour;
}

static void colour_tube(s32 tube, s32 track, bool highlighted)
{
    constexpr u32 black = 0xFF;
    if (!vertex_blocks[tube]) return;
    const Ptr<Vertex> vertices = vertices_of(tube);
    for (s32 section = 0; section <= tube_sections; ++section) {
        const u32 colour = section_colour(track, std::min(section, tube_sections - 1), highlighted);
        for (s32 i = 0; i < corner_count; ++i) vertices[corner_count * section + i].colour = i < 2 ? colour : black;
    }
}

GAME_ROUTINE(0x8038A820, void, update_track_models)()
{
    if (!models_are_built) return;
    highlight_phase = std::fmod(highlight_phase + clock_frame_seconds / seconds_of_highlight, 1.0f);
    for (s32 track = 0; track < track_count; ++track) {
        TrackModel& model = track_models[track];
        if (model.node == no_node) continue;
        const f32 factor = track == selected_track ? f32(chosen_model_factor) : 1;
        pose_model(model.transform, model.scale * factor, models_tilt, (models_origin + Vec3{model.x, model.y, 0}) * factor);
        rotate_matrix_z(-model.turn, model.transform.rotation);
        if (track < circuits) colour_tube(track, track, track == selected_track);
    }
    colour_tube(circuits, previewed_track, true);
}

}
