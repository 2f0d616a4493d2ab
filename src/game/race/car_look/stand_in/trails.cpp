// Their twins rely on the same room and images, and on what a car's effects say.

#include "game/race/car_look/stand_in/trails.h"

#include "game/core/clock.h"
#include "game/core/devices/pacing.h"
#include "game/race/car_look/models.h"
#include "game/race/car_look/objects.h"
#include "game/scene/particles.h"
#include "game/track/queries.h"

#include <algorithm>
#include <cmath>

namespace game {

namespace {

struct Plume {
    s32 image;
    u32 colour;    // as thick as it ever gets
    f32 a_second;  // puffs
    f32 seconds;   // that each lasts
    f32 radius, growth;
    f32 rise;
    f32 carried;  // how much of the car's speed it sets out with
};

}

constexpr Plume dust{dust_puff, 0xFFFFFFB8, 14, 1.2f, 1.2f, 4.2f, 4.2f, 0.62f};
constexpr Plume tyre_smoke{smoke_puff, 0xF4F4F8D0, 28, 1.2f, 1, 4.4f, 4.4f, 0.76f};
constexpr Plume wreck_smoke{smoke_puff, 0x302E2CF0, 10, 2.6f, 2.4f, 5.5f, 17, 0};
constexpr Plume vapour{smoke_puff, 0xFFFFFF90, 44, 0.45f, 0.5f, 0.4f, 0, 0.65f};

constexpr u32 effect_of_trail[] = {0, 0, 0, 0, wreck_smokes, 0, left_wing_trails, right_wing_trails};

// Under the light of the track.
static u32 tinted(u32 colour, u32 light, f32 thickness)
{
    u32 result = u32(f32(colour & 0xFF) * thickness);
    for (const s32 shift : {8, 16, 24}) result |= (colour >> shift & 0xFF) * (light >> shift & 0xFF) / 0xFF << shift;
    return result;
}

// A wall would cut a straight edge into a puff, so beside one it gets only this share of its size and of its way.
static f32 room_for(f32 radius, const Vec3& place, const Vec3& way, const Mat3& axes)
{
    f32 room = 1;
    for (const Vec3& axis : {axes.right, axes.forward})
        for (const f32 side : {1.0f, -1.0f}) {
            const f32 reach = side * dot(way, axis) + radius;
            if (reach <= 0) continue;
            Vec3 end = place + axis * (side * reach);
            Mat3 frame;
            const Ptr<TrackPolygon> polygon = track_segment_cast(place, end, frame, 0, false, no_surface);
            if (polygon && polygon->is_wall()) room = std::min(room, vec3_length(end - place) / reach);
        }
    return room;
}

// None is drawn by lot: a race goes on the same whether it smokes or not.
static void add_puff(const Plume& plume, const Vec3& place, const PlayerRecord& player, u32 colour, f32 seconds_ago)
{
    if (!track_leaves_room()) return;  // for their images
    constexpr f32 least_room = 0.25f;
    const Vec3 way = player.velocity * (plume.carried * plume.seconds / 2);
    const f32 room = room_for(plume.radius + plume.growth, place, way, player.orientation);
    if (room < least_room) return;
    const auto puff = pool_alloc_entry(particles).as<Particle>();
    if (!puff) return;
    puff->life += 1;
    puff->image = particle_images[plume.image];
    puff->age = puff->thinness = seconds_ago / plume.seconds;
    puff->seconds = plume.seconds;
    puff->angle = f32(puff->life * 5 + (&*puff - particle_room.begin()) * 3);
    puff->radius = plume.radius * room;
    puff->growth = plume.growth * room;
    puff->start = place;
    puff->way = way * room + Vec3{0, plume.rise, 0};
    puff->colour = colour;
}

// Puffs come at even times, whenever the frames do. A ghost's are as faint as itself.
static void trail(const Plume& plume, s32 car, s32 number, const Vec3& place, f32 thickness)
{
    const PlayerRecord& player = players[car];
    const f32 rate = plume.a_second * (gfx_time_under_limit ? 1 : 0.5f), now = pacing->race_time * rate + 0.37f * f32(number);
    const f32 solidity = f32(Node(car_models[car].body)->colour & 0xFF) / 0xFF;
    const u32 colour = tinted(plume.colour, player.track_colour, std::min(thickness, 1.0f) * solidity);
    if (player.hidden || !(colour & 0xFF)) return;
    for (f32 due = std::floor(now); due > now - clock_frame_seconds * rate; --due) {
        const f32 seconds_ago = (now - due) / rate;
        add_puff(plume, place - player.velocity * seconds_ago, player, colour, seconds_ago);
    }
}

static void trail_of_wheel(s32 index, s32 wheel, bool is_dust)
{
    constexpr f32 speed_of_thick_dust = 60;
    const CarRecord& car = cars[index];
    const PlayerRecord& player = players[index];
    const bool on_road = !is_dust && car.ground_look[wheel] == ground_plain;
    const Plume& plume = on_road ? tyre_smoke : dust;
    const f32 skid = *std::ranges::max_element(car.skid), tread = std::abs(car.wheel[wheel].spin_slip);
    const f32 thickness = on_road ? 1.6f * skid : (vec3_length(player.velocity) + tread) / speed_of_thick_dust;
    const Vec3 up{0, car.shown_compression[wheel] + 0.8f * plume.radius, 0};
    trail(plume, index, wheel, player.world_mount[wheel] + up, thickness);
}

GAME_STAND_IN(0x8008EA10, void, car_state_step)(s16 car, s32 number, s32 is_dust, Ptr<Vec3> place)
{
    constexpr f32 to_wing_tip = 1.85f;
    const PlayerRecord& player = players[car];
    car_effect_flags[car] |= effect_of_trail[number];
    if (number < WreckTrail) trail_of_wheel(car, number, is_dust);
    else if (number == WreckTrail) trail(wreck_smoke, car, number, player.position + Vec3{0, 2.5f, 0}, 1);
    else trail(vapour, car, number, player.position + out_of_axes(*place * to_wing_tip, player.body_orientation), 1);
}

// They thin out sooner when few are left, but drift no faster, or they would overtake the car. The fourth power keeps some
// free, or several cars' smoke would fill the room, go all at once, and come again.
GAME_STAND_IN(0x800CADA4, void, car_model_update)()
{
    s32 puffs = 0;
    for (auto puff = particles->active.as<Particle>(); puff; puff = puff->next) ++puffs;
    const f32 crowd = 2 * f32(puffs) / f32(particle_room.size()), haste = std::max(std::pow(crowd, 4.0f), 1.0f);
    for (auto puff = particles->active.as<Particle>(), next = puff; puff; puff = next) {
        next = puff->next;
        const f32 step = clock_frame_seconds / puff->seconds;
        puff->age += step;
        puff->thinness += haste * step;
        if (puff->thinness >= 1) pool_release_entry(particles, puff);
    }
}

}
