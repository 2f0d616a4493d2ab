/*
 * Draws a track's scenery into an array of pixels, without the game. A Photograph makes room for
 * its pixels and hands itself to a Darkroom, which draws the sky, then what is solid, then what
 * can be seen through. Each model's triangles are turned to the camera's view, cut off in front of
 * it, projected and filled pixel by pixel. The current pass and the nearness of each pixel are
 * shared by all these steps and decide what is drawn and what hides what.
 */
#include "cartridge/tracks/photograph.h"

#include <algorithm>
#include <cmath>

namespace cartridge {

namespace {

// An image as its texels are drawn.
struct Texture {
    s32 width, height;
    // Whether the image stops at its edge in that direction; otherwise it repeats.
    bool ends_in_s, ends_in_t;
    std::vector<Colour> texels;

    explicit Texture(const Image& image);
    Colour at(s32 x, s32 y) const;
    Colour between(f32 s, f32 t) const;
};

// A corner as the camera sees it. Everything but the place is divided by the depth, so that it changes evenly on the picture.
struct Seen {
    // nearness is one over the depth, so the larger value is closer to the camera.
    f32 x, y, nearness;
    Colour colour;
    f32 s, t;
};

// Serves for one picture: draw counts on pass still being Sky and on nearness being all 0. It
// keeps references to the scenery, camera and picture, which must outlive it.
class Darkroom {
    enum class Pass { Sky, Solid, SeeThrough };

    const Scenery& scenery;
    const Camera& camera;
    Photograph& picture;
    Mat3 axes;
    // 0 is endlessly far. The picture must be declared before this, and have its pixels already,
    // because the size comes from it.
    std::vector<f32> nearness = std::vector<f32>(picture.pixels.size());
    std::map<std::string, Texture> textures;
    Pass pass = Pass::Sky;

    void draw_pixel(std::size_t pixel, const Seen& spot, const Texture* texture);
    void draw_triangle(const Seen& a, const Seen& b, const Seen& c, const Texture* texture);
    void draw_clipped(const Mesh::Triangle& corners, const Texture* texture);
    void draw_model(const std::string& name, const Mat3& model_axes, const Vec3& position);
    void draw_places(const std::vector<Placed>& places, const Mat3& outer_axes, const Vec3& origin);

public:
    Darkroom(const Scenery& scenery, const Camera& camera, Photograph& picture);
    void draw();
};

}

Texture::Texture(const Image& image)
    : width(image.width),
      height(image.height),
      ends_in_s(image.flags & game::image_ends_in_s),
      ends_in_t(image.flags & game::image_ends_in_t)
{
    // Sizes 0 to 3 stand for 4, 8, 16 and 32 bits.
    const u32 bits = 4u << u32(image.pixel_size);
    for (u32 i = 0; i < u32(width * height); ++i) {
        u32 value = 0;
        // Gathers a texel from half bytes, the upper one first, which suits all sizes. In a 4-bit
        // image texel 3 is the lower half of byte 1.
        for (u32 bit = i * bits; bit < (i + 1) * bits; bit += 4)
            value = value << 4 | (image.pixels[bit / 8] >> (4 - bit % 8) & 15);
        // Scales a field to between 0 and 1: 31 in 5 bits gives 1.
        const auto part = [=](u32 shift, u32 size) { return f32(value >> shift & ((1 << size) - 1)) / f32((1 << size) - 1); };
        if (image.format == PixelFormat::Colour)
            texels.push_back(bits == 32 ? Colour{part(24, 8), part(16, 8), part(8, 8), part(0, 8)}
                                        : Colour{part(11, 5), part(6, 5), part(1, 5), part(0, 1)});
        else {
            const bool has_alpha = image.format == PixelFormat::IntensityAlpha;
            const f32 light = has_alpha ? part(bits / 2, bits / 2) : part(0, bits);
            // Without an alpha of its own, an image is as opaque as it is bright.
            texels.push_back({light, light, light, has_alpha ? part(0, bits / 2) : light});
        }
    }
}

Colour Texture::at(s32 x, s32 y) const
{
    // Places below 0 wrap as well: -1 in a width of 32 is 31.
    const auto within = [](s32 place, s32 size, bool ends) {
        return ends ? std::clamp(place, 0, size - 1) : (place % size + size) % size;
    };
    return texels[std::size_t(within(y, height, ends_in_t) * width + within(x, width, ends_in_s))];
}

Colour Texture::between(f32 s, f32 t) const
{
    // floor rather than a plain cast, which would round -0.25 up to 0. This way it lies between
    // texels -1 and 0, three quarters of the way along.
    const s32 x = s32(std::floor(s)), y = s32(std::floor(t));
    return mix(mix(at(x, y), at(x + 1, y), s - f32(x)), mix(at(x, y + 1), at(x + 1, y + 1), s - f32(x)), t - f32(y));
}

Darkroom::Darkroom(const Scenery& scenery, const Camera& camera, Photograph& picture)
    : scenery(scenery), camera(camera), picture(picture)
{
    // The camera must not look straight up or down, or the cross product is zero and there is no
    // right.
    const Vec3 ahead = unit(camera.target - camera.position), right = unit(cross({0, 1, 0}, ahead));
    axes = {right, cross(ahead, right), ahead};
    for (const auto& [name, image] : scenery.file.images) textures.try_emplace(name, image);
}

// a has the weight that b and c leave. With 10, 20 and 30 and weights of 0.25 and 0.5 for b and c,
// the result is 22.5.
static Seen between(const Seen& a, const Seen& b, const Seen& c, f32 of_b, f32 of_c)
{
    const auto blend = [&](f32 u, f32 v, f32 w) { return u + (v - u) * of_b + (w - u) * of_c; };
    return {blend(a.x, b.x, c.x),
            blend(a.y, b.y, c.y),
            blend(a.nearness, b.nearness, c.nearness),
            {blend(a.colour.red, b.colour.red, c.colour.red), blend(a.colour.green, b.colour.green, c.colour.green),
             blend(a.colour.blue, b.colour.blue, c.colour.blue)},
            blend(a.s, b.s, c.s),
            blend(a.t, b.t, c.t)};
}

void Darkroom::draw_pixel(std::size_t pixel, const Seen& spot, const Texture* texture)
{
    // Of two surfaces equally near, the one drawn first stays.
    if (pass != Pass::Sky && spot.nearness <= nearness[pixel]) return;
    // Undoes the division by depth: a red of 0.8 at depth 4 is stored as 0.2, and times 4 is 0.8
    // again.
    const f32 depth = 1 / spot.nearness;
    const Colour texel = texture ? texture->between(spot.s * depth, spot.t * depth) : Colour();
    const Colour colour{spot.colour.red * depth * texel.red, spot.colour.green * depth * texel.green,
                        spot.colour.blue * depth * texel.blue};
    // The sky leaves no mark here, so anything may cover it. See-through surfaces are hidden by
    // solid ones but not by each other; they blend in the order in which they are drawn.
    if (pass == Pass::Solid) nearness[pixel] = spot.nearness;
    picture.pixels[pixel] = mix(picture.pixels[pixel], colour, pass == Pass::SeeThrough ? texel.alpha : 1);
}

void Darkroom::draw_triangle(const Seen& a, const Seen& b, const Seen& c, const Texture* texture)
{
    // Twice the area, with a sign. Rows count downwards, so corners that run counter-clockwise on
    // the picture give a value below 0.
    const f32 area = (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
    if (area == 0 || (area > 0 && pass == Pass::Solid)) return;  // backs are not drawn
    // The pixels the triangle may touch, cut to the picture. For one wholly outside, the end falls
    // before the start and the loops do nothing.
    const auto range = [](f32 u, f32 v, f32 w, s32 size) {
        return std::pair(std::max(s32(std::min({u, v, w})), 0), std::min(s32(std::max({u, v, w})), size - 1));
    };
    const auto [left, right] = range(a.x, b.x, c.x, picture.width);
    const auto [top, bottom] = range(a.y, b.y, c.y, picture.height);
    for (s32 y = top; y <= bottom; ++y)
        for (s32 x = left; x <= right; ++x) {
            // Measured at the pixel's middle.
            const f32 from_a = f32(x) + 0.5f - a.x, below_a = f32(y) + 0.5f - a.y;
            // Dividing by the signed area gives the same weights for either winding. With a at (0,
            // 0), b at (10, 0) and c at (0, 10), pixel (2, 3) gets 0.25 of b and 0.35 of c.
            const f32 of_b = (from_a * (c.y - a.y) - below_a * (c.x - a.x)) / area;
            const f32 of_c = ((b.x - a.x) * below_a - (b.y - a.y) * from_a) / area;
            if (of_b >= 0 && of_c >= 0 && of_b + of_c <= 1)
                draw_pixel(std::size_t(y * picture.width + x), between(a, b, c, of_b, of_c), texture);
        }
}

// What lies behind the camera is cut off.
void Darkroom::draw_clipped(const Mesh::Triangle& corners, const Texture* texture)
{
    constexpr f32 nearest = 1;
    // The width scales both directions, so that pixels are square. At width 320 and lens 1, a
    // corner 5 to the right at depth 10 lands at 160 + 160 * 0.5 = 240.
    const f32 scale = camera.lens * f32(picture.width) / 2;
    const auto see = [&](const Corner& corner) {
        const f32 near = 1 / corner.position.z, x = corner.position.x * near, y = corner.position.y * near;
        return Seen{f32(picture.width) / 2 + scale * x,
                    f32(picture.height) / 2 - scale * y,
                    near,
                    corner.colour * near,
                    corner.s * near,
                    corner.t * near};
    };
    // Walks round the triangle, keeping corners in front and adding one wherever an edge crosses
    // the nearest depth. Up to four corners result, or none, still in their old order, so backs
    // can still be told from fronts.
    std::vector<Seen> outline;
    for (std::size_t i = 0; i < 3; ++i) {
        const Corner &from = corners[i], &to = corners[(i + 1) % 3];
        if (from.position.z >= nearest) outline.push_back(see(from));
        if ((from.position.z >= nearest) == (to.position.z >= nearest)) continue;
        // From depth -3 to 5 the cut lies at (1 + 3) / 8, halfway. The ends lie on different
        // sides, so the divisor is not 0.
        const f32 part = (nearest - from.position.z) / (to.position.z - from.position.z);
        Corner cut{from.position + (to.position - from.position) * part, mix(from.colour, to.colour, part),
                   std::lerp(from.s, to.s, part), std::lerp(from.t, to.t, part)};
        cut.position.z = nearest;
        outline.push_back(see(cut));
    }
    // A fan around the first corner; four corners make two triangles.
    for (std::size_t i = 2; i < outline.size(); ++i) draw_triangle(outline[0], outline[i - 1], outline[i], texture);
}

void Darkroom::draw_model(const std::string& name, const Mat3& model_axes, const Vec3& position)
{
    // The finest detail is used at any distance. A name without a model throws.
    const Detail& finest = scenery.file.models.at(name).front();
    if (pass != Pass::Sky && finest.see_through != (pass == Pass::SeeThrough)) return;
    const auto texture = textures.find(finest.image);
    // A copy, since its corners are moved into the camera's view: x to the right, y up and z
    // ahead.
    for (Mesh::Triangle corners : finest.mesh.triangles) {
        for (Corner& corner : corners) {
            const Vec3 own = corner.position;
            const Vec3 way =
                position + model_axes.right * own.x + model_axes.up * own.y + model_axes.forward * own.z - camera.position;
            corner.position = {dot(way, axes.right), dot(way, axes.up), dot(way, axes.forward)};
        }
        draw_clipped(corners, texture == textures.end() ? nullptr : &texture->second);
    }
}

void Darkroom::draw_places(const std::vector<Placed>& places, const Mat3& outer_axes, const Vec3& origin)
{
    // Turns a direction from the parent's axes into the world's, so children follow their parent
    // at any depth.
    const auto outwards = [&](const Vec3& v) {
        return outer_axes.right * v.x + outer_axes.up * v.y + outer_axes.forward * v.z;
    };
    for (const Placed& place : places) {
        // Already drawn by draw, around the camera.
        if (place.model == sky_name) continue;
        const Mat3 own{outwards(place.axes.right), outwards(place.axes.up), outwards(place.axes.forward)};
        const Vec3 position = origin + outwards(place.position);
        draw_model(place.model, own, position);
        draw_places(place.children, own, position);
    }
}

void Darkroom::draw()
{
    // Centred on the camera but kept at height 0, so the sky does not shift as the camera moves
    // across the track.
    draw_model(sky_name, turned(0), {camera.position.x, 0, camera.position.z});
    // See-through surfaces come last, because they blend with what is already behind them.
    for (const Pass next : {Pass::Solid, Pass::SeeThrough}) {
        pass = next;
        draw_places(scenery.places, turned(0), {});
    }
}

Photograph::Photograph(const Scenery& scenery, const Camera& camera, s32 width, s32 height)
    : width(width), height(height), pixels(std::size_t(width * height))
{
    Darkroom(scenery, camera, *this).draw();
}

}
