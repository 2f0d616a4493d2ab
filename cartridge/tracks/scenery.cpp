#include "cartridge/tracks/scenery.h"

#include "cartridge/lettering/shapes.h"
#include "cartridge/tracks/faces.h"

#include <cmath>
#include <numbers>

namespace cartridge {

constexpr f32 pi = std::numbers::pi_v<f32>;
constexpr f32 ground_level = -4;
constexpr s32 cuts_in_piece = 6;
constexpr Vec3 to_sun{-0.5f, 0.8f, -0.35f};
constexpr f32 ambient = 0.55f;
constexpr Colour white = rgb(0xF0F0E8), red = rgb(0xD03028), concrete = rgb(0xB8B8B0);

Palette palette_of(const Track& track)
{
    const Colour ground = rgb(track.layout == Layout::Causeway ? 0x2868A8 : 0x4C8838);
    if (track.light == Light::Evening) return {rgb(0x202860), rgb(0xF09058), ground, rgb(0x98885C), rgb(0x585460), 0.75f};
    return {rgb(0x3070D8), rgb(0xB8D8F0), ground, rgb(0x80A048), rgb(0x54565C), 1};
}

static Mesh lit(Mesh mesh) { return mesh.bake_light(to_sun, ambient); }

namespace {

// Where a band along the road ends, and its colour.
struct Band {
    Vec3 edge;
    Colour colour;
};

}

// From the middle of the road to its right. Markings change from each cut to the next.
static std::vector<Band> bands_of(const Track& track, const Cut& cut, bool odd)
{
    constexpr f32 barrier_height = 3.5f, deck_thickness = 3;
    const Palette palette = palette_of(track);
    const f32 edge = cut.width / 2, outer = cut.outer_edge(), shade = odd ? 0.94f : 1;
    const Colour road = palette.road * shade, stripe = odd ? red : white;
    std::vector<Band> bands{{cut.centre, road},
                            {cut.at(0.4f), odd ? road : white},
                            {cut.at(edge / 2), road},
                            {cut.at(edge - 3), road},
                            {cut.at(edge), stripe}};
    if (track.layout == Layout::Causeway) {
        bands.push_back({cut.at(edge, -deck_thickness), concrete * 0.8f});
        bands.push_back({cut.at(0, -deck_thickness), concrete * 0.5f});
        return bands;
    }
    Vec3 foot = cut.at(outer + 20 + 1.5f * (cut.at(outer).y - ground_level));
    foot.y = ground_level;
    bands.insert(bands.end(), {{cut.at(outer), palette.verge * shade},
                               {cut.at(outer, barrier_height), concrete * (odd ? 0.75f : 0.9f)},
                               {cut.at(outer + 1.5f, barrier_height), white},
                               {cut.at(outer + 1.5f), concrete * 0.7f},
                               {foot, palette.ground * (0.9f * shade)}});
    return bands;
}

static void add_right_half(Mesh& mesh, const Track& track, const Cut& near, const Cut& far, bool odd)
{
    const std::vector<Band> from = bands_of(track, near, odd), to = bands_of(track, far, odd);
    for (std::size_t i = 1; i < from.size(); ++i) {
        const Colour colour = from[i].colour;
        mesh.quad({from[i - 1].edge, colour}, {from[i].edge, colour}, {to[i].edge, colour}, {to[i - 1].edge, colour});
    }
}

// Trees beside a circuit, pillars under a causeway.
static void add_roadside(Mesh& mesh, const Track& track, s32 number)
{
    static const Mesh tree =
        lit(Mesh().cone({0, -8, 0}, 1.5f, 1.2f, 16, 4, rgb(0x684828)).cone({0, 6, 0}, 10, 0, 30, 6, rgb(0x287038)));
    const Cut& cut = track.course[number];
    if (number % 3 != 2) return;
    if (track.layout == Layout::Circuit) mesh.add(tree, cut.at((number % 2 ? 1.0f : -1.0f) * (cut.outer_edge() + 16), -4));
    else
        mesh.add(
            lit(Mesh().cone({cut.centre.x, ground_level, cut.centre.z}, 7, 5, cut.centre.y - 2 - ground_level, 6, concrete)));
}

static void add_model(Scenery& scenery, const Track& track, const Placed& place, Detail detail)
{
    for (Mesh::Triangle& corners : detail.mesh.triangles)
        for (Corner& corner : corners) corner.colour = corner.colour * palette_of(track).brightness;
    scenery.file.models[place.model] = {detail};
    scenery.places.push_back(place);
}

static void add_piece(Scenery& scenery, const Track& track, const Mesh& mesh, const Vec3& about)
{
    const Vec3 middle{std::round(about.x), 0, std::round(about.z)};  // so that the corners of all pieces meet
    const std::string name = "PIECE" + std::to_string(scenery.places.size());
    add_model(scenery, track, {name, turned(0), middle, true}, {Mesh().add(mesh, middle * -1)});
}

static void add_road(Scenery& scenery, const Track& track)
{
    const Course &course = track.course, back = reversed(course);
    for (s32 first = 0; first < course.size(); first += cuts_in_piece) {
        Mesh mesh;
        for (s32 i = first; i < std::min(first + cuts_in_piece, course.size()); ++i) {
            add_right_half(mesh, track, course[i], course[i + 1], i % 2);
            add_right_half(mesh, track, back[-i - 1], back[-i], i % 2);
            add_roadside(mesh, track, i);
        }
        add_piece(scenery, track, mesh, course[first + cuts_in_piece / 2].centre);
    }
}

// Tiles of two colours from the corner -half to +half.
static Mesh chequers(const Vec3& half, f32 tile, const Colour& one, const Colour& other)
{
    Mesh mesh;
    for (s32 column = 0; f32(column) * tile < 2 * half.x; ++column)
        for (s32 row = 0; f32(row) * tile < 2 * half.z; ++row) {
            const f32 x = f32(column) * tile - half.x, z = f32(row) * tile - half.z, y = half.y;
            const Colour colour = (column + row) % 2 ? one : other;
            mesh.quad({{x, y, z}, colour}, {{x + tile, y, z}, colour}, {{x + tile, y, z + tile}, colour},
                      {{x, y, z + tile}, colour});
        }
    return mesh;
}

static void add_square(Scenery& scenery, const Track& track)
{
    const f32 edge = track.half_side;
    Mesh solids;
    for (const Mound& mound : track.mounds)
        for (const Face& face : faces_of(mound)) {
            const Colour colour = face.material == Material::Wall ? concrete : face.normal().y > 0.99f ? white : rgb(0xE8A030);
            for (std::size_t i = 2; i < face.corners.size(); ++i)
                solids.triangle({face.corners[0], colour}, {face.corners[i - 1], colour}, {face.corners[i], colour});
        }
    for (s32 side = 0; side < 4; ++side)
        for (s32 i = 0; f32(i) * tile_size < 2 * edge; ++i) {
            const f32 x = f32(i) * tile_size - edge;
            solids.add(Mesh().box({x, ground_level, edge}, {x + tile_size, 12, edge + 4}, i % 2 ? red : white), {},
                       turned(f32(side) * pi / 2));
        }
    const Colour floor = palette_of(track).road;
    add_piece(scenery, track, chequers({edge, 0, edge}, tile_size / 2, floor, floor * 1.2f).add(lit(solids)), {});
}

static Image sign(const Colour& ink)
{
    constexpr s32 width = 64, height = 16;
    static const Shape word = word_shape("START", {15, 850});
    return paint(width, height, PixelFormat::Colour, PixelSize::Bits16,
                 [&](f32 x, f32 y) { return mix(rgb(0x182040), ink, word.around_middle(x - width / 2, y - height / 2)); });
}

static void add_start(Scenery& scenery, const Track& track)
{
    const Cut& line = track.course[0];
    const f32 reach = (track.layout == Layout::Circuit ? line.outer_edge() : line.width / 2) + 2;
    const Mat3 axes{line.right, cross(line.ahead, line.right), line.ahead};
    Mesh arch;
    arch.box({-reach - 3, -6, -1.5f}, {-reach, 26, 1.5f}, white).box({reach, -6, -1.5f}, {reach + 3, 26, 1.5f}, white);
    arch.box({-reach - 3, 26, -1.5f}, {reach + 3, 30, 1.5f}, red);
    const f32 tile = line.width / 16;
    add_model(scenery, track, {"ARCH", axes, line.centre, false},
              {lit(arch).add(chequers({line.width / 2, 0.2f, tile}, tile, white, rgb(0x181818)))});

    const Mesh face = Mesh().quad({{-20, 23, -2}, {}, 0, 16}, {{20, 23, -2}, {}, 64, 16}, {{20, 33, -2}, {}, 64, 0},
                                  {{-20, 33, -2}, {}, 0, 0});
    add_model(scenery, track, {"BOARD", axes, line.centre, false},
              {.mesh = Mesh(face).add(face, {}, turned(pi)), .image = sign_names[0], .lettering = true});
    scenery.file.images[sign_names[0]] = sign(rgb(0xFFE050));
    scenery.file.images[sign_names[1]] = sign(rgb(0x907830));
}

// Seen from within. Below the horizon it takes the place of the ground that is too far away to be drawn.
static Mesh sky(const Palette& palette)
{
    constexpr f32 radius = 500;
    constexpr s32 sides = 12;
    const Colour far_ground = palette.ground * palette.brightness;
    std::vector<std::vector<Corner>> rings;
    for (const auto& [angle, colour] : {std::pair(-pi / 2, far_ground),
                                        {-0.01f, far_ground},
                                        {0, palette.horizon},
                                        {0.3f, mix(palette.horizon, palette.zenith, 0.7f)},
                                        {pi / 2, palette.zenith}}) {
        std::vector<Corner>& ring = rings.emplace_back();
        for (s32 side = 0; side <= sides; ++side) {
            const Vec3 outwards = turned(2 * pi * f32(side % sides) / sides).forward;
            ring.push_back({(outwards * std::cos(angle) + Vec3{0, std::sin(angle), 0}) * radius, colour});
        }
    }
    return Mesh().loft(rings);
}

Scenery scenery_of(const Track& track)
{
    const Palette palette = palette_of(track);
    Scenery scenery;
    if (track.layout == Layout::Square) {
        add_square(scenery, track);
    } else {
        add_road(scenery, track);
        add_start(scenery, track);
    }
    add_model(scenery, track, {"GROUND", turned(0), {}, false},
              {chequers({1800, ground_level, 1800}, 300, palette.ground, palette.ground * 0.94f)});
    scenery.file.models[sky_name] = {{sky(palette)}};
    return scenery;
}

}
