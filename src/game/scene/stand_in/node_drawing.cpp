/*
 * Draws the models of one view by walking the node tree from first_root and joining each node's
 * transform to its parent's. NodeDrawing decides which nodes are seen, draw_object picks the slot
 * of a model that suits the distance, and draw_slot writes its modes and the call to its commands.
 * Skins are gathered on the way and drawn after the walk. The sky goes another way: draw_sky
 * searches the table for nodes that share the view's follower transform and draws them with
 * shows_sky set, and draw_nodes leaves those out.
 */
#include "game/scene/stand_in/node_drawing.h"

#include "base/log.h"
#include "game/hooks.h"
#include "game/scene/models.h"
#include "game/scene/stand_in/lens.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace game {

constexpr u32 white = 0xFFFFFFFF, opaque = 0xFF;

// A node's own model. The lender has the images that the node lacks.
extern Routine<void(Node node, Node lender, const NodeTransform& world, Canvas& canvas)> draw_object;

namespace {

// Where a piece of track lies. In its record a word behind its transform tells which pieces are seen from it.
struct Piece {
    s32 number;
    Vec3 centre, half_size;

    // The box holds a vertex number above its lowest three bits, and a piece has eight corners in
    // a row: vertex 24 belongs to piece 3, whose low corner is 24 and whose high corner is 31.
    // Coordinates are in sixteenths. Piece::is must hold before, since transform and vertices are
    // read unchecked.
    explicit Piece(Node node) : number(s32(node->box >> 3) / 8)
    {
        const auto corner = [](const Vertex& vertex) {
            return Vec3{f32(vertex.x), f32(vertex.y), f32(vertex.z)} * (1.0f / 16);
        };
        const Vec3 low = corner(box_vertices[8 * number]), high = corner(box_vertices[8 * number + 7]);
        centre = node->transform->position + (low + high) * 0.5f;
        half_size = (high - low) * 0.5f;
    }

    static bool is(Node node)
    {
        return (node->box & box_mark) == box_mark && node->box >> 3 < u32(box_vertex_count) && node->transform;
    }
    static u32 seen_from(Node node) { return Ptr<u32>(node->transform.address + 0x38)[0]; }

    f32 distance_to(const Vec3& point) const  // on the map
    {
        // Inside the outline the distance is 0, at whatever height. With half sizes of 10, a point
        // 14 and 13 from the centre is 4 and 3 outside, so 5 away.
        const f32 x = std::abs(point.x - centre.x) - half_size.x, z = std::abs(point.z - centre.z) - half_size.z;
        return std::hypot(std::max(x, 0.0f), std::max(z, 0.0f));
    }
    f32 reach(const Vec3& direction) const
    {
        return dot(half_size, {std::abs(direction.x), std::abs(direction.y), std::abs(direction.z)});
    }
};

struct PlacedNode {
    Node node, lender;
    NodeTransform world;
};

class NodeDrawing {
    Canvas& canvas;
    const u32 seen_pieces;
    s32 nodes_left = nodes.size();  // links that lead in a circle must not hang the game
    std::vector<PlacedNode> skins;  // that were met

    bool is_seen(Node node) const;

public:
    explicit NodeDrawing(Canvas& canvas);
    void draw(Node node, Node lender, const NodeTransform& parent);
    void draw_chain(Node first, const NodeTransform& parent);
    void draw_skins();
};

}

static f32 length(const Vec3& v) { return std::sqrt(dot(v, v)); }

static NodeTransform combine(const NodeTransform& own, const NodeTransform& parent)
{
    // A child's axes and place are given in its parent's axes, so the parent's rotation turns them
    // first and its position is added last.
    const Mat3 &inner = own.rotation, &outer = parent.rotation;
    return {{out_of_axes(inner.right, outer), out_of_axes(inner.up, outer), out_of_axes(inner.forward, outer)},
            out_of_axes(own.position, outer) + parent.position};
}

static Ptr<TextureHeader> own_image(const ObjectSlot& slot, u16 model)
{
    if (!slot.image) return nullptr;
    // Without slot_has_handle the number counts from 1 within the model's own bank, since 0 means
    // no image: 3 is the bank's image 2.
    const u16 handle = slot.flags & slot_has_handle ? u16(slot.image) : handle_of(bank_of(model), slot.image - 1);
    const Ptr<TextureHeader> image = image_header(handle);
    if (!image) base::log_once("A model names an image that its bank doesn't have");
    return image;
}

static u32 colour_of(Node node)
{
    // A colour word of 0 counts as none and gives opaque white.
    const u32 colour = node->flags & node_coloured && node->colour ? node->colour : white;
    if (!(node->flags & node_is_skin)) return colour;
    // A skin keeps its own colour and takes just the alpha from the node's: 128 and 128 give 64.
    return (node->skin_colour & ~opaque) | (node->skin_colour & opaque) * (colour & opaque) / opaque;
}

// A bit for each. From beside the track all are seen.
static u32 find_seen_pieces(const Vec3& camera)
{
    constexpr u32 all = ~0u;
    constexpr f32 sliver = 1 / 20.0f;  // of its distance, how tall a piece looks that can't be missed
    // A negative radius shows all pieces. At 0 the first piece found around the camera decides
    // alone, and a larger one joins what is seen from the pieces within it.
    const f32 radius = dravik::culling_radius_hook();
    if (radius < 0) return all;

    bool is_on_track = false;
    u32 seen = 0;
    for (Node node{0}; node.number < node_count; ++node.number) {
        if (node->model_handle == free_node || !Piece::is(node)) continue;
        const Piece piece(node);
        const f32 distance = piece.distance_to(camera);
        if (radius == 0 && distance == 0) return Piece::seen_from(node);
        is_on_track |= distance == 0;
        if (distance <= radius) seen |= Piece::seen_from(node);
        // A piece 10 high is kept while it is nearer than 200. Pieces from 32 on have no bit, and
        // is_seen lets them pass this test.
        if (piece.number < 32 && 2 * piece.half_size.y > sliver * distance) seen |= 1u << piece.number;
    }
    return is_on_track ? seen : all;
}

NodeDrawing::NodeDrawing(Canvas& canvas)
    : canvas(canvas), seen_pieces(canvas.shows_sky ? 0 : find_seen_pieces(canvas.camera().position))
{}

// Nothing is left out at the sides, where a wide window shows more.
static bool is_in_reach(const Canvas& canvas, const Vec3& centre, f32 radius)
{
    const f32 depth = dot(centre - canvas.camera().position, canvas.camera().rotation.forward);
    return canvas.shows_sky || (depth + radius >= 0 && depth - radius <= canvas.range);
}

// A no here takes the children away too, as draw returns before it reaches them. So a node that is
// no piece of track passes, and its reach is tested later in draw_object, which leaves its
// children alone.
bool NodeDrawing::is_seen(Node node) const
{
    const bool follows_camera = node->transform && node->transform == view_follower_table[canvas.view];
    if (node->flags & node_disabled || (follows_camera && !canvas.shows_sky)) return false;
    if (canvas.shows_sky || !Piece::is(node)) return true;
    const Piece piece(node);
    return (piece.number >= 32 || seen_pieces >> piece.number & 1) &&
           is_in_reach(canvas, piece.centre, piece.reach(canvas.camera().rotation.forward));
}

static u32 render_modes(const Canvas& canvas, Node node, bool see_through, u32 colour)
{
    if (canvas.shows_sky) return see_through ? gfx::BlendedInFog : gfx::SolidInFog;
    if (node->flags & node_is_skin) return gfx::BlendedInFog | gfx::TestsDepth | gfx::OnSurface;
    if (see_through) return gfx::BlendedInFog | gfx::TestsDepth | gfx::BehindSolids;
    // This is the one case that asks for WritesDepth, and a model that is half faded still does.
    return ((colour & opaque) < opaque ? gfx::BlendedInFog : gfx::SolidInFog) | gfx::TestsDepth | gfx::WritesDepth;
}

// All is set anew for each model, since some set modes of their own. The fog takes the place of the vertices' alpha.
static void draw_slot(Canvas& canvas, Node node, const ObjectSlot& slot, Ptr<TextureHeader> image)
{
    using namespace gfx;
    const DisplayList& list = canvas.models();
    const std::optional<u32> texture = image ? canvas.use_image(list, image, node->palette) : std::nullopt;
    const bool see_through = node->flags & node_see_through || slot.flags & slot_see_through;
    const bool lit = node->light_mode >= 0 && node->lights;
    const u32 colour = colour_of(node);

    if (lit) list.add(load_lights(node->lights));
    list.add(
        gfx::sync,
        set_geometry(Shaded | Fog | (canvas.shows_sky ? 0u : Depth) | (see_through ? 0u : CullsBacks) | (lit ? Lit : 0u)),
        set_modes(TwoCycles | InPerspective | NoDither | texture.value_or(0), render_modes(canvas, node, see_through, colour)),
        texture ? set_combiner({Texel, Shade}, {Texel, Colour}, {FirstCycle, Colour}, FirstCycle)
                : set_combiner(Shade, Colour, {FirstCycle, Colour}, FirstCycle),
        set_colour(colour), use_texture(bool(texture)), gfx::call(slot.commands));
}

GAME_STAND_IN(0x8009DD88, void, draw_object)(Node node, Node lender, const NodeTransform& world, Canvas& canvas)
{
    const u16 handle = u16(node->model_handle);
    if (!handle || !(colour_of(node) & opaque)) return;  // what has faded away would still hide what is behind it
    const Ptr<ObjectHeader> model = model_header(handle);
    if (!model) return base::log_once("A node names a model that its bank doesn't have");

    const f32 scale = node->flags & node_scaled ? node->scale : 1;
    const auto& [right, up, forward] = world.rotation;
    // The radius grows with the scale and the longest axis, so that a stretched model isn't
    // dropped early: 10 with a scale of -2 and an axis of 1.5 gives 30.
    if (!is_in_reach(canvas, world.position,
                     model->radius * std::abs(scale) * std::max({length(right), length(up), length(forward)})))
        return;

    const f32 distance = length(world.position - canvas.camera().position);
    for (s32 i = 0; i < std::min<s32>(model->slot_count, object_slots); ++i) {
        const ObjectSlot& slot = model->slots[i];
        // The first slot whose limit lies beyond the distance is taken, and a limit of 0 has no
        // end. With limits of 50, 200 and 0, a distance of 50 takes the second. The return below
        // ends the search even if that slot has no commands, and then nothing is shown.
        if (slot.distance != 0 && slot.distance <= distance) continue;
        // The node's image goes before the lender's, and both before the one that the model names.
        const Ptr<TextureHeader> given = node->images[i] ? node->images[i] : lender->images[i];
        if (slot.commands && canvas.place(canvas.models(), world, scale, u32(handle << 10 | node.number), false))
            draw_slot(canvas, node, slot, given ? given : own_image(slot, handle));
        return;
    }
}

void NodeDrawing::draw(Node node, Node lender, const NodeTransform& parent)
{
    if (!is_seen(node)) return;
    const bool has_place = node->transform && !(node->flags & node_in_parents_place);
    const NodeTransform world = has_place ? combine(*node->transform, parent) : parent;
    // Being hidden in this view concerns the node alone; its children are still drawn.
    if (!(node->flags & node_hidden_in(1u << canvas.view))) {
        if (node->flags & node_is_skin) skins.push_back({node, lender, world});
        else draw_object(node, lender, world, canvas);
    }
    draw_chain(node->first_child, world);
}

void NodeDrawing::draw_chain(Node first, const NodeTransform& parent)
{
    Node lender;  // of images, to the siblings of the same model behind it: only the first wheel of a car is given one
    for (Node node = first; node && nodes_left-- > 0; node = node->next_sibling) {
        if (!lender || lender->model_handle != node->model_handle || node->images[0]) lender = node;
        draw(node, lender, parent);
    }
}

// They come last, and together: before it reads the depth below a skin, a GPU must finish what writes it.
void NodeDrawing::draw_skins()
{
    for (const PlacedNode& skin : skins) draw_object(skin.node, skin.lender, skin.world, canvas);
}

void draw_sky(Canvas& canvas)
{
    const Ptr<NodeTransform> follower = view_follower_table[canvas.view];
    // This must be set before a NodeDrawing is made, which then doesn't search for seen pieces,
    // and is_seen lets the follower's nodes through.
    canvas.shows_sky = true;
    for (Node node{0}; follower && node.number < node_count; ++node.number)
        if (node->transform == follower && node->model_handle != free_node) NodeDrawing(canvas).draw(node, node, world_axes);
    canvas.shows_sky = false;
}

void draw_nodes(Canvas& canvas)
{
    // The position is taken before the nodes are written, so that the call leads to the first of
    // their commands. The end below must follow the last of them, the skins included.
    scene_list.add(gfx::call(node_list.position()));
    NodeDrawing drawing(canvas);
    drawing.draw_chain(first_root, world_axes);
    drawing.draw_skins();
    node_list.end();
}

}
