// The cartridge's own drawing reads the same nodes, quads, views and viewports, but keeps its matrices in the slot's buffer.

#include "game/scene/stand_in/drawing.h"

#include "base/log.h"
#include "game/core/devices/screen.h"
#include "game/core/game_state.h"
#include "game/core/race_rules.h"
#include "game/scene/models.h"
#include "game/scene/stand_in/billboards.h"
#include "game/scene/stand_in/lens.h"
#include "game/scene/stand_in/node_drawing.h"

#include <algorithm>
#include <cmath>

namespace game {

namespace {

// As the microcode takes it, in quarter pixels.
struct ViewportScale {
    // Across, down and depth come first; a half width of 160 is stored as 640.
    Small<s16> half_size[4], centre[4];
};

}

constexpr f32 near_in_race = 1, near_in_front_end = 8, range_in_front_end = 1500;
constexpr f32 range_of_sky = 4000;  // and of the land, where no fog hides its end
constexpr f32 backdrop_depth = 1000;
// Keeps the ids of quads in a range of their own, below the bits in which Canvas::place puts the
// view.
constexpr u32 quad_id = 1 << 27;

static bool is_backdrop(const SpriteQuad& quad)
{
    // Only in the camera's axes is z the distance ahead. Positions are in 16ths, hence the factor.
    return quad.flags & quad_at_camera && quad.vertices[0].position.z > 16 * backdrop_depth;
}

static bool is_ghost_marker(const SpriteQuad& quad)
{
    // quad_textured is tested first because image means nothing without it.
    return race_mode == RaceMode::Ghost && quad.flags & quad_textured && quad.image == effect_images[marker_image];
}

// Its matrix holds its centre, and a power of two by which its corners fit into a vertex.
static bool load_corners(Canvas& canvas, const SpriteQuad& quad, s32 number)
{
    Vec3 centre{};
    for (const QuadVertex& vertex : quad.vertices) centre += vertex.position * 0.25f;
    f32 extent = 0;
    for (const QuadVertex& vertex : quad.vertices) {
        const Vec3 arm = vertex.position - centre;
        extent = std::max({extent, std::abs(arm.x), std::abs(arm.y), std::abs(arm.z)});
    }
    // The finest step whose range holds the farthest corner. An extent of 160 keeps 1/16 and is
    // stored as 2560; one of 100000 needs a step of 4, as 2 reaches only 65534, and is stored as
    // 25000.
    f32 step = 1.0f / 16;
    while (extent > 0x7FFF * step) step *= 2;

    const Ptr<Vertex> vertices = canvas.take<Vertex>(4);
    const NodeTransform& axes = quad.flags & quad_at_camera ? canvas.camera() : world_axes;
    // The centre is brought from 16ths to whole units and turned into the world. For quads that
    // aren't at the camera, world_axes leaves it as it is.
    const NodeTransform place{axes.rotation, axes.position + out_of_axes(centre * (1.0f / 16), axes.rotation)};
    // The step goes in as the scale, which undoes the division of the corners below.
    if (!vertices || !canvas.place(scene_list, place, step, quad_id | u32(number), true)) return false;
    for (s32 i = 0; i < 4; ++i) {
        const QuadVertex& corner = quad.vertices[i];
        const Vec3 arm = (corner.position - centre) * (1 / step);
        Vertex& vertex = vertices[i];
        vertex.x = truncate(arm.x), vertex.y = truncate(arm.y), vertex.z = truncate(arm.z);
        vertex.s = corner.s, vertex.t = corner.t;
        vertex.colour = corner.colour;
    }
    // Vertices are transformed when they are loaded, so this must follow the matrix.
    scene_list.add(gfx::set_geometry(gfx::Shaded | gfx::Depth), gfx::use_texture(quad.flags & quad_textured),
                   gfx::load_vertices(gfx::physical(vertices), 4));
    return true;
}

static void draw_quad(Canvas& canvas, const SpriteQuad& quad, s32 number)
{
    using namespace gfx;
    std::optional<u32> texture;
    if (quad.flags & quad_textured) {
        const Ptr<TextureHeader> image = image_header(quad.image);
        if (!image) return base::log_once("A quad names an image that its bank doesn't have");
        // A quad whose image can't be used is dropped, not drawn plain.
        if (texture = canvas.use_image(scene_list, image, nullptr); !texture) return;
    }
    if (!load_corners(canvas, quad, number)) return;

    // Backdrops and quads marked to come before all else are drawn without regard to depth.
    const bool tests_depth = !(quad.flags & quad_before_all) && !is_backdrop(quad);
    const u32 depth = (tests_depth ? TestsDepth | BehindSolids : 0u) | (quad.flags & quad_has_depth ? FixedDepth : 0u);
    // The two triangles share the diagonal from corner 0 to corner 2, so the corners must go round
    // the quad in order.
    scene_list.add(gfx::sync, set_modes(InPerspective | NoDither | texture.value_or(0), Blended | depth),
                   texture ? set_combiner({Texel, Shade}) : set_combiner(Shade), set_depth(u16(quad.depth)),
                   triangles(corners(0, 1, 2), corners(0, 2, 3)));
}

static void draw_quads(Canvas& canvas, bool (*is_due)(const SpriteQuad&))
{
    for (s32 i = 0; i < sprite_quad_count; ++i) {
        const SpriteQuad& quad = sprite_quads[i];
        // Bit 0 of the flags stands for view 0, bit 1 for view 1 and so on; quad_hidden overrules
        // them all. The quad's place serves as its number, which stays the same from frame to
        // frame.
        const bool shown = quad.vertex_count != 0 && quad.flags >> canvas.view & 1 && !(quad.flags & quad_hidden);
        if (shown && is_due(quad)) draw_quad(canvas, quad, i);
    }
}

// Each has a number of its own, so that frames in between don't take a new one for the last that lay in its record.
static void draw_particles(Canvas& canvas)
{
    // One record serves all particles, since load_corners copies the corners into the frame's room
    // before the next particle overwrites them.
    const Local<SpriteQuad> quad;
    for (auto particle = particles->active.as<Particle>(); particle; particle = particle->next) {
        // Records count on from the 200 places of the quad table and stay below 512, so the life
        // fits above them: life 3 in record 5 gives 3 * 512 + 205 = 1741.
        const s32 record = s32(&*particle - particle_room.begin());
        if (face_camera(*particle, canvas.camera(), canvas.range, *quad))
            draw_quad(canvas, *quad, particle->life << 9 | (s32(sprite_quads.size()) + record));
    }
}

static bool open_viewport(Canvas& canvas, const Viewport& viewport)
{
    const Ptr<ViewportScale> scale = canvas.take<ViewportScale>();
    // Without a rectangle or room for the scale, the whole view is skipped.
    if (!scale || !viewport.rectangle) return false;
    constexpr s32 half_depth = 511;
    scale->half_size[0] = truncate(4 * viewport.half_width), scale->half_size[1] = truncate(4 * viewport.half_height);
    scale->centre[0] = truncate(4 * viewport.centre_x), scale->centre[1] = truncate(4 * viewport.centre_y);
    scale->half_size[2] = scale->centre[2] = half_depth;

    const ViewportRectangle& edges = *viewport.rectangle;
    // The rectangle includes its right and bottom edges while the scissor stops before them, hence
    // the 1 added to each.
    scene_list.add(gfx::sync, gfx::load_viewport(scale),
                   gfx::set_scissor(edges.left, edges.top, edges.right + 1, edges.bottom + 1));
    return true;
}

// Lens and camera come apart, so that the renderer can widen the one and move the other between frames.
static void look(Canvas& canvas, const Mat4& projection)
{
    const auto& [right, up, forward] = canvas.camera().rotation;
    // The axes are at right angles and of unit length, so swapping rows and columns turns the
    // rotation back. The camera's position, seen in its own axes, is then taken away.
    const Mat3 inverse{{right.x, up.x, forward.x}, {right.y, up.y, forward.y}, {right.z, up.z, forward.z}};
    canvas.load_matrix(scene_list, projection, MatrixUse::Lens);
    canvas.load_matrix(scene_list, matrix_of(inverse, into_axes(canvas.camera().position, canvas.camera().rotation) * -1),
                       MatrixUse::Camera);
}

static bool has_fog(const Viewport& viewport)
{
    // A fog_near below fog_far also keeps the span in set_fog above 0, by which it divides.
    return !(state_flags & front_end_states) && viewport.fog_near < viewport.fog_far;
}

static void set_fog(const Viewport& viewport)
{
    const s32 near = viewport.fog_near, span = viewport.fog_far - near;
    // Narrow spans leave the signed 16-bit range: fog from 900 to 1000 gives 1280 and -1024, but a
    // span of 3 gives 42666, which is held at 32767.
    const auto fitted = [](s32 value) { return std::clamp(value, -0x8000, 0x7FFF); };
    scene_list.add(gfx::set_fog(fitted(128000 / span), fitted(256 * (500 - near) / span)),
                   gfx::set_fog_colour(u32(viewport.red << 24 | viewport.green << 16 | viewport.blue << 8) | 0xFF));
}

static void draw_view(Canvas& canvas)
{
    const Viewport& viewport = viewports[canvas.view];
    if (!open_viewport(canvas, viewport)) return;
    const bool in_front_end = state_flags & front_end_states;
    const f32 near = in_front_end ? near_in_front_end : near_in_race;
    // Keeps the far end beyond the near one, even for a viewport with a tiny range.
    canvas.range = in_front_end ? range_in_front_end : std::max(viewport.range, 2 * near);
    const Lens lens(viewport);

    // Fog set for an earlier view would otherwise still hold, and the sky is drawn without it.
    scene_list.add(gfx::set_fog(0, 0));
    if (view_follower_table[canvas.view]) {
        look(canvas, lens.projection(near, range_of_sky));
        draw_sky(canvas);
    }
    const bool is_foggy = has_fog(viewport);
    // Replaces the sky's lens. Without fog in a race the land is drawn to at least 4000, while
    // canvas.range keeps the viewport's own value, by which particles fade.
    look(canvas, lens.projection(near, is_foggy || in_front_end ? canvas.range : std::max(canvas.range, range_of_sky)));
    if (is_foggy) set_fog(viewport);

    // As the game does: the markers of ghosts come before what stands in the scene, which then covers them.
    draw_quads(canvas, is_backdrop);
    draw_quads(canvas, is_ghost_marker);
    draw_nodes(canvas);
    // Takes what neither of the two earlier passes drew. These quads follow the nodes, so that
    // they blend with what stands behind them.
    draw_quads(canvas, [](const SpriteQuad& quad) { return !is_backdrop(quad) && !is_ghost_marker(quad); });
    draw_particles(canvas);
}

GAME_STAND_IN(0x8009F058, void, draw_scene)()
{
    if (node_count == 0 && sprite_quad_count == 0) return;
    // One canvas serves all views, so they share its room and the image last loaded.
    Canvas canvas;
    for (canvas.view = 0; canvas.view < viewport_count; ++canvas.view) draw_view(canvas);
    // The last view's scissor would otherwise cut off what is drawn after the scene.
    scene_list.add(gfx::sync, gfx::set_scissor(0, 0, picture_width, picture_height));
}

}
