/*
 * Decides what can be picked up on each track, shapes the coin and fills the game's table of
 * object types. The names given to pickups are also the prefixes of the types, so the two must
 * change together. The coin's name serves as its model's name as well, under which
 * add_object_models stores it.
 */
#include "cartridge/tracks/objects.h"

#include "cartridge/battle/arms.h"
#include "cartridge/sound/effects.h"
#include "cartridge/tracks/scenery/shapes.h"
#include "game/race/course/loading.h"
#include "game/race/stand_in/course_objects.h"

namespace cartridge {

using namespace game;

constexpr s32 coins = 16;
constexpr f32 hover = 3.5f;
constexpr s16 weapons[] = {350, 351, 352, 355, 356, 357, 358, 360};  // the slots of their models
constexpr const char *coin = "COIN", *spawn_point = "SPAWN";

// Both the pickups and the types are named by this, so a weapon's place in the list above ties
// them together: WEAPON3 has slot 355. An eleventh would be WEAPON10, which also begins with
// WEAPON1.
static std::string weapon(std::size_t number) { return "WEAPON" + std::to_string(number); }

// Off the best line, so that a coin costs a little time.
static std::vector<Pickup> coins_along(const Course& course)
{
    // Parts of the road's width, above 0 to the right.
    constexpr f32 sides[] = {0.35f, -0.2f, -0.35f, 0.2f};
    std::vector<Pickup> pickups;
    for (s32 number = 0; number < coins; ++number) {
        // The middle of each sixteenth of the lap: with 320 cuts, coins stand at cuts 10, 30 and
        // so on up to 310.
        const Cut& cut = course[(2 * number + 1) * course.size() / (2 * coins)];
        pickups.push_back({coin, cut.at(sides[number % 4] * cut.width, hover)});
    }
    return pickups;
}

// The mean of both heights is that of the top's middle, also when it tilts: 10 and 20 give 15,
// plus the hover.
static Vec3 above(const Mound& mound) { return {mound.x, (mound.left_height + mound.right_height) / 2 + hover, mound.z}; }

// One on each of the outer mounds, the rest on the one in the middle.
static std::vector<Pickup> coins_on(const std::vector<Mound>& mounds)
{
    std::vector<Pickup> pickups;
    for (const Mound& mound : std::span(mounds).subspan(1)) pickups.push_back({coin, above(mound)});
    // Twelve outer mounds leave four coins, at 45, 135, 225 and 315 degrees. A fifth would land on
    // the first, so fewer outer mounds need another spacing.
    for (f32 angle = pi / 4; pickups.size() < coins; angle += pi / 2)
        pickups.push_back({coin, above(mounds[0]) + turned(angle).forward * 35});
    return pickups;
}

static std::vector<Pickup> arms_around(const Mound& middle)
{
    // Measured from the centre of the square at ground level, not from the middle mound. Spawn
    // points take the whole quarter turns and weapons the odd sixteenths, so no weapon stands
    // directly behind a spawn point.
    const auto around = [](f32 eighths, f32 distance) {
        return turned(eighths * pi / 4).forward * distance + Vec3{0, hover, 0};
    };
    std::vector<Pickup> pickups{{spawn_point, above(middle)}};
    for (s32 side = 0; side < 4; ++side) pickups.push_back({spawn_point, around(f32(2 * side), 130)});
    for (std::size_t number = 0; number < std::size(weapons); ++number)
        pickups.push_back({weapon(number), around(f32(number) + 0.5f, 250)});
    return pickups;
}

std::vector<Pickup> pickups_of(const Track& track)
{
    // Squares numbered below first_trick_track are for battles and get arms, the others coins. A
    // causeway has nothing to pick up.
    switch (track.layout) {
    case Layout::Circuit: return coins_along(track.course);
    case Layout::Square: return track.number < first_trick_track ? arms_around(track.mounds[0]) : coins_on(track.mounds);
    default: return {};
    }
}

void add_object_models(ModelFile& file)
{
    constexpr Mat3 on_edge{{1, 0, 0}, {0, 0, 1}, {0, -1, 0}};
    const Colour face = rgb(0xFFC020), rim = rgb(0xFFF080), groove = rgb(0xC88010);
    const Ring outline[] = {{2.4f, 0, groove},   {2.4f, 0.3f, rim},  {1.8f, 0.35f, groove},
                            {1.5f, 0.15f, face}, {0.7f, 0.15f, rim}, {0, 0.45f}};
    const Ring plain[] = {{2.4f, 0, rim}, {1.8f, 0.35f, face}, {0, 0.35f}},
               lens[] = {{2.5f, 0, mix(face, rim, 0.4f)}, {0, 0.5f}};
    const auto level = [&](Mesh half, f32 distance) {
        // Only half a coin is lathed; its mirror image makes the other side.
        half.add(half, {}, {{1, 0, 0}, {0, -1, 0}, {0, 0, 1}});
        // Stood upright before the light is baked, so that the shading fits the way it stands.
        return Detail{Mesh().add(half, {}, on_edge).bake_light({0.4f, 0.7f, 0.6f}, 0.88f), "", distance};
    };
    // Finest first: Darkroom::draw_model takes the front one.
    file.models[coin] = {level(lathe(outline, 12), 100), level(lathe(plain, 10), 280), level(lathe(lens, 6), 0)};
}

// Fills in what all types here share. The type is returned so that the caller can set more, as the
// coin does with its kind.
static ObjectType& describe(ObjectType& type, std::string_view prefix, Ptr<u8> model, f32 size, s16 model_slot = -1)
{
    type.prefix = free_text(prefix);
    type.model_name = model;
    type.routine = run_course_object;
    type.flags = ObjectType::is_set_up | ObjectType::in_small_memory | ObjectType::has_no_parent;
    type.model_slot = model_slot;
    type.size = size;
    type.release_sound = sound::pickup_sound;
    type.loop_sound = type.trigger_sound = -1;
    type.sound_distance = 400;
    return type;
}

static const Subject types("course objects", [] {
    const Ptr<ObjectType> all = room(object_types);
    const Ptr<u8> coin_model = free_text(coin), unused = free_text("~");  // an empty prefix would begin every name
    // Must come before the descriptions, which overwrite the first entries; the rest keep this
    // prefix.
    for (u32 number = 0; number < object_types.size(); ++number) all[number].prefix = unused;
    describe(all[0], coin, coin_model, 8).kind = kind_coin;
    describe(all[1], planted_mine, free_text(planted_mine), 7);
    describe(all[2], spawn_point, coin_model, 9, item_repair);
    // Entries 0 to 2 are taken above, so weapon 0 is entry 3 and weapon 7 entry 10.
    for (std::size_t number = 0; number < std::size(weapons); ++number)
        describe(all[3 + s64(number)], weapon(number), coin_model, 9, weapons[number]);
    put(trigger_handlers, object_touches_car);

    put<u8>(0x80117510 + kind_planted, 136);  // a battle always has room for the data of these
    put_text(0x80121D40, "~B");               // in the name of what stands only in races backwards,
    put_text(0x80121D44, "~F");               // only forwards,
    put_text(0x80121D48, "~S");               // and of special coins
    put<f32>(0x80123E74, 0.0025);             // how computer cars slow down for what moves ahead of them
});

}
