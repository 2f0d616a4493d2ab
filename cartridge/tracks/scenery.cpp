/*
 * Turns a track into a Scenery: models and images by name, and the places where the models stand.
 * scenery_of makes one Builder, whose build runs the steps in order. Road pieces go straight into
 * the list of places, while other things hang as children on one landscape, which is added last.
 * Buildings and crowd gather in shared meshes without light, and are lit once when they become
 * models. Stands and posters note their circles in taken before anything is scattered, so that
 * towers, groves and balloons keep clear of them.
 */
#include "cartridge/tracks/scenery.h"

#include "cartridge/effects/fire.h"
#include "cartridge/tracks/scenery/palette.h"
#include "cartridge/tracks/scenery/props.h"
#include "cartridge/tracks/scenery/road.h"
#include "cartridge/tracks/scenery/shapes.h"
#include "cartridge/tracks/scenery/sky.h"
#include "cartridge/tracks/scenery/surfaces.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace cartridge {

constexpr const char *asphalt_name = "ASPHALT", *grass_name = "GRASS", *trim_name = "TRIM", *crowd_name = "CROWD",
                     *tree_name = "TREE";

namespace {

// Where something may stand: how far from the track, and how much room it takes.
struct Site {
    // Distances run from the edge of the track to the near rim of the circle, so a grove with 8
    // and 90 has its middle at 8 to 90 plus its own radius.
    f32 nearest, farthest, radius;
    bool needs_ground = true;
};

class Builder {
    // The order of these members matters: light, country and land are made from track, so it must
    // be set before them.
    const Track& track;
    const Daylight& light = daylight_of(track);
    const Country& country = country_of(track);
    const Land land{track};

    Scenery scenery;
    Placed landscape{"LAND"};  // seen from everywhere, with all that stands on it
    Mesh buildings, crowd;
    std::vector<std::pair<Vec3, f32>> taken;
    s32 tries = 0;

    std::string add_model(const std::string& name, Model model);
    void add_buildings(const std::string& name, const Vec3& about);
    void add_piece(const std::vector<Stretch>& levels, const Vec3& about);
    void add_road();
    void add_start();
    void add_stand(const Vec3& place, const Mat3& axes);
    void add_roadside();
    void add_squareside();
    void add_poster(s32 number, const Vec3& place, const Mat3& axes);
    std::optional<Vec3> find_room(const Site& site);
    void scatter(const std::string& name, Model (*make)(const Track&, s32), s32 count, const Site& site);
    void add_far_trees();

public:
    explicit Builder(const Track& track) : track(track) {}
    Scenery build();
};

}

std::string Builder::add_model(const std::string& name, Model model)
{
    scenery.file.models[name] = std::move(model);
    return name;
}

// Those since the last call become one model, which is left out while all of it is behind the camera.
void Builder::add_buildings(const std::string& name, const Vec3& about)
{
    if (buildings.triangles.empty()) return;
    // The corners are moved so that about becomes the origin, and the place below puts them back.
    // The exchange leaves buildings empty, so nothing is lit or drawn twice.
    const Mesh mesh = Mesh().add(light.on(std::exchange(buildings, {})), about * -1);
    landscape.children.push_back({add_model(name, {{mesh}}), turned(0), about});
}

// Its parts share their origin, so they all change their level at once and no gap opens between them.
void Builder::add_piece(const std::vector<Stretch>& levels, const Vec3& about)
{
    constexpr f32 reach_of_details = 380;
    const Vec3 middle{std::round(about.x), 0, std::round(about.z)};  // so that the corners of all pieces meet
    const auto part = [&](Mesh Stretch::* mesh, const char* image) {
        Model model;
        for (const Stretch& level : levels) model.push_back({Mesh().add(level.*mesh, middle * -1), image, reach_of_details});
        // Levels come finest first, and the last one has the distance 0. A single level, as for
        // the square, gets 0 too.
        model.back().distance = 0;
        // The piece is counted only at the end, so its parts share one number: the third piece has
        // ASPHALT2 and TRIM2, and GRASS2 if there is grass.
        return add_model(image + std::to_string(scenery.places.size()), model);
    };
    Placed piece{part(&Stretch::asphalt, asphalt_name), turned(0), middle, true, {{part(&Stretch::trim, trim_name)}}};
    if (!levels[0].grass.triangles.empty()) piece.children.push_back({part(&Stretch::grass, grass_name)});
    scenery.places.push_back(piece);
}

void Builder::add_road()
{
    constexpr s32 cuts_in_piece = 8, cuts_to_pillar = 4;
    const Course& course = track.course;
    // The last piece takes what is left: 60 cuts make seven pieces of eight and one of four. The
    // limit of 32 pieces thus allows 256 cuts.
    for (s32 first = 0; first < course.size(); first += cuts_in_piece) {
        const s32 last = std::min(first + cuts_in_piece, course.size());
        add_piece({stretch_of_road(track, land, first, last, false), stretch_of_road(track, land, first, last, true)},
                  course[(first + last) / 2].centre);
    }
    for (s32 i = 0; track.layout == Layout::Causeway && i < course.size(); i += cuts_to_pillar) {
        const Cut& cut = course[i];
        // The pillar starts at ground level and ends 4 below the middle of the road. With the road
        // at 30 it is 30 tall, from -4 to 26.
        buildings.add(pillar(cut.centre.y - 4 - ground_level), {cut.centre.x, ground_level, cut.centre.z});
    }
}

void Builder::add_start()
{
    const Cut& line = track.course[0];
    const Mat3 axes{line.right, cross(line.ahead, line.right), line.ahead};
    const f32 tile = line.width / 20;
    buildings.add(arch((track.layout == Layout::Circuit ? line.outer_edge() : line.width / 2) + 2, country.paint), line.centre,
                  axes);
    buildings.add(chequers({line.width / 2, 0.125f, 1.5f * tile}, tile, chalk, soot), line.centre, axes);
    landscape.children.push_back(
        {add_model("BOARD", {{.mesh = arch_sign(), .image = sign_names[0], .lettering = true}}), axes, line.centre});
    scenery.file.images[sign_names[0]] = sign_image("START", 1, 0.1f);
    scenery.file.images[sign_names[1]] = sign_image("START", 0.45f, 0.1f);
}

void Builder::add_stand(const Vec3& place, const Mat3& axes)
{
    buildings.add(stand(country.paint), place, axes);
    crowd.add(spectators(), place, axes);
    taken.emplace_back(place + axes.forward * 15, 0.6f * stand_length);
}

void Builder::add_poster(s32 number, const Vec3& place, const Mat3& axes)
{
    static constexpr std::pair<const char*, Colour> posters[] = {
        {"DRAVIK", signal_yellow}, {"ZARNED", chalk}, {"FASTER", rgb(0x70D8FF)}};
    const auto& [text, paper] = posters[std::size_t(number) % std::size(posters)];
    if (!scenery.file.models.contains(text)) {
        scenery.file.images[text] = sign_image(text, 0.14f, 1);
        add_model(text, {{.mesh = poster(light.on(paper)), .image = text, .lettering = true}});
    }
    landscape.children.push_back({text, axes, place});
    taken.emplace_back(place, 26);
}

// Stands line the start. Further on, posters and a city's floodlights take turns outside the bends.
void Builder::add_roadside()
{
    constexpr s32 cuts_to_stand = 3, cuts_to_poster = 12, start_straight = 10;
    const Course& course = track.course;
    // The axes keep only the level part of the cut's right, so things stand upright beside a
    // banked road, with forward leading away from it. The number may be negative, for cuts before
    // the line.
    const auto beside = [&](s32 number, f32 side, f32 distance) {
        const Cut& cut = course[number];
        const Vec3 edge = cut.at(side * cut.outer_edge());
        const Mat3 axes = turned(std::atan2(side * cut.right.x, side * cut.right.z));
        return std::pair(edge + axes.forward * distance, axes);
    };
    const bool in_city = track.region == Region::City;
    for (s32 i = in_city ? -2 : -1; i < (in_city ? 2 : 1); ++i)
        for (const f32 side : {-1.0f, 1.0f}) {
            // In a city i runs from -2 to 1 and gives the cuts -5, -2, 2 and 5, with stands on
            // both sides. Elsewhere it gives -2 and 2, with stands on one side only.
            const auto [place, axes] = beside(cuts_to_stand * i + (i < 0 ? 1 : 2), side, 14);
            if (side < 0 || in_city) add_stand(place, axes);
        }
    // The arch, the line and the stands are closed off here as one model around the start, so the
    // floodlights added below go into BUILDINGS.
    add_buildings("START", course[0].centre);
    for (s32 i = start_straight; i < course.size() - start_straight; i += cuts_to_poster / 2) {
        const auto [place, axes] = beside(i, course[i].bend > 0 ? -1 : 1, 10);
        // Posters stand at the cuts 10, 22 and 34 with the numbers 0, 1 and 2, and so on; a city's
        // floodlights stand at 16, 28 and 40.
        if ((i - start_straight) % cuts_to_poster == 0) add_poster(i / cuts_to_poster, place, axes);
        else if (in_city) buildings.add(floodlight(), place, axes), taken.emplace_back(place, 4);
    }
}

// All of it looks over the wall.
void Builder::add_squareside()
{
    const f32 edge = track.half_side;
    for (s32 side = 0; side < 4; ++side) {
        const Mat3 axes = turned(f32(side) * full_turn / 4);
        const auto at = [&](f32 along) { return axes.forward * (edge + 12) + axes.right * along + Vec3{0, 9, 0}; };
        for (const f32 way : {-1.0f, 1.0f}) {
            add_stand(at(way * stand_length / 2), axes);
            add_poster(side + (way > 0), at(way * edge / 2), axes);
            for (const f32 part : {0.3f, 0.8f}) buildings.add(floodlight(), at(way * edge * part), axes);
        }
    }
}

std::optional<Vec3> Builder::find_room(const Site& site)
{
    constexpr f32 reach = 1500;
    // A call gives up after 500 places and returns nothing. The count is kept between calls and
    // also feeds chance, so a later call looks at new places instead of the same ones again.
    for (const s32 last_try = tries + 500; tries++ < last_try;) {
        const Vec3 place = land.under({reach * (2 * chance(tries, 1) - 1), 0, reach * (2 * chance(tries, 2) - 1)});
        if (track.region == Region::Sea && site.needs_ground && place.y < ground_level + 8) continue;
        const f32 distance = land.distance_from_track(place) - site.radius;
        const auto is_in_the_way = [&](const std::pair<Vec3, f32>& other) {
            return std::hypot(place.x - other.first.x, place.z - other.first.z) < site.radius + other.second;
        };
        if (distance < site.nearest || distance > site.farthest || std::ranges::any_of(taken, is_in_the_way)) continue;
        taken.emplace_back(place, site.radius);
        return place;
    }
    return {};
}

// A few kinds in many sizes look like many.
void Builder::scatter(const std::string& name, Model (*make)(const Track&, s32), s32 count, const Site& site)
{
    constexpr s32 kinds = 3;
    for (s32 i = 0; i < count; ++i) {
        const std::string model = name + std::to_string(i % kinds);
        if (i < kinds) add_model(model, make(track, i));
        const f32 size = 0.9f + 0.35f * chance(i, 3), flight = site.needs_ground ? 0 : 110 + 130 * chance(i, 4);
        // The copies are scaled but never turned: their light is already baked into the corners
        // and would turn with them. A thing that finds no room is left out.
        if (const std::optional<Vec3> place = find_room(site))
            landscape.children.push_back(
                {model, scaled(size, size * (0.9f + 0.3f * chance(i, 5))), *place + Vec3{0, flight, 0}});
    }
}

// They write no depth, so they stand only beyond the track, where they hide no car, and the farthest are drawn first.
void Builder::add_far_trees()
{
    constexpr f32 farthest = 1500, nearest = 860, seen_from_the_side = 300;
    const bool are_firs = country.firs > 0.5f;
    Mesh mesh;
    // i counts the trees that stand and attempt the directions tried, so a refused direction is
    // followed by another at the same distance. The loop ends only when all have found room.
    for (s32 i = 0, attempt = 0; i < country.far_trees; ++attempt) {
        const Mat3 axes = turned(full_turn * chance(attempt, 6));
        // The root puts more trees at the near end: after a quarter of them the distance is 1180,
        // and half stand nearer than about 1047.
        const Vec3 place = land.under(axes.forward * std::lerp(farthest, nearest, std::sqrt(f32(i) / f32(country.far_trees))));
        if (noise(place.x / 200, place.z / 200) < 0.45f || land.distance_from_track(place) < 130) continue;
        const f32 height = 50 + 30 * chance(i, 7), half = height * (are_firs ? 0.3f : 0.42f);
        const Colour colour = land.in_haze(light.on(country.leaves * (0.9f + 0.35f * chance(i++, 8))), place);
        const Mesh side = panel({-half, -4, 0}, {half, -4, 0}, {0, height, 0}, tree_width, tree_height, colour);
        mesh.add(side, place, axes);
        if (land.distance_from_track(place) < seen_from_the_side)
            mesh.add(Mesh().add(side, {}, turned(full_turn / 4)), place, axes);
    }
    if (mesh.triangles.empty()) return;
    scenery.file.images[tree_name] = tree_image(are_firs);
    landscape.children.push_back({add_model("FOREST", {{.mesh = mesh, .image = tree_name, .see_through = true}})});
}

Scenery Builder::build()
{
    static const std::map<std::string, Image> everywhere{
        {asphalt_name, asphalt_image()}, {grass_name, grass_image()}, {crowd_name, crowd_image()}};
    scenery.file.images = everywhere;
    scenery.file.images[trim_name] = trim_image(track);
    scenery.file.images[dust_image_name] = dust_image(mix(country.verge, earth, 0.6f));
    if (track.region == Region::City) scenery.file.images[windows_name] = windows_image(track.light);

    if (track.layout == Layout::Square) add_piece({whole_square(track)}, {}), add_squareside();
    else add_road(), add_start();
    if (track.layout == Layout::Circuit) add_roadside();
    add_buildings("BUILDINGS", {});
    if (!crowd.triangles.empty()) landscape.children.push_back({add_model("CROWD", {{light.on(crowd), crowd_name}})});

    const bool on_islands = track.region == Region::Sea;
    // Towers pick first, then groves, then balloons, and each keeps out of the circles already
    // taken. Islands allow a wider belt, as much of it is sea.
    scatter("TOWER", tower, country.towers,
            {track.region == Region::City ? 150.0f : 50, on_islands ? 700.0f : 420, tower_radius});
    scatter("GROVE", grove, country.groves, {8, on_islands ? 700.0f : 90, grove_radius});
    scatter("BALLOON", balloon, country.balloons, {20, 350, 30, false});

    // The game gives the causeway no sky that follows the camera, so there it stands still.
    add_model(sky_name, {{sky_of(track)}});
    if (track.layout == Layout::Causeway) landscape.children.push_back({sky_name});
    add_far_trees();
    add_model(landscape.model, {{land.mesh(), grass_name}});
    // The landscape is copied here, so all its children must have been added before. Coming last,
    // it also keeps the pieces first.
    scenery.places.push_back(landscape);
    return std::move(scenery);
}

Scenery scenery_of(const Track& track) { return Builder(track).build(); }

}
