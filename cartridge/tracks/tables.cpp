// What the game looks up by the number of a track.

#include "cartridge/tracks/scenery.h"
#include "cartridge/tracks/scenery/palette.h"
#include "game/race/cameras/onlookers.h"
#include "game/race/car_look/models.h"
#include "game/race/course/fog.h"
#include "game/race/course/textures.h"
#include "game/race/start.h"

namespace cartridge {

using namespace game;

// Marks the end of a list of anchors. The same value goes into height_after_last_anchor below, and
// the two must stay equal.
constexpr f32 last_anchor = 99999;  // its height

// The type comes from the table alone, so that a value may be given in braces or as another kind
// of number. The place is not checked against the length of the table.
template <class T, std::size_t n> static void put_at(const Global<T[n]>& table, u32 place, const std::type_identity_t<T>& value)
{
    put<T>(address_of(table[place]).address, value);
}

static void put_colours(const Track& track)
{
    const Daylight& daylight = daylight_of(track);
    const u32 horizon = daylight.horizon.word();
    // The three upper bytes of the word, one for each colour. The lowest is left out.
    put<u8>(address_of(backdrop_colours[track.number]).address, horizon >> 24, horizon >> 16, horizon >> 8);

    // The table holds pointers, so each track gets room for a light of its own.
    const Ptr<u32> light = free_room<u32>();
    *light = mix(daylight.horizon, Colour(), daylight.brightness).word();
    put_at(track_lights, track.number, light);
    put_at(track_sheens, track.number, {.fade = Colour{1, 1, 1, 0.3f}.word(), .colour = horizon});
}

// Where the demonstration race starts, and from where it is watched: the outside of bends.
static void put_demonstration(const Track& track)
{
    constexpr s32 starts = 3, cuts_to_anchor = 10;
    const Course& course = track.course;
    const Ptr<u16> points = free_room<u16>(starts);
    // Spread evenly by whole division: a course of 200 cuts gives 0, 66 and 133.
    for (s32 i = 0; i < starts; ++i) points[i] = i * course.size() / starts;
    // Circuits have a second entry, circuits places further on. Both share one list of points.
    for (const u32 direction : {0, circuits}) {
        put_at(demo_start_lists, track.number + direction, points);
        put_at(demo_start_counts, track.number + direction, starts);
    }

    // A course of 305 cuts gets 30 anchors and one more entry for the end.
    const s32 count = course.size() / cuts_to_anchor;
    const Ptr<CameraAnchor> anchors = free_room<CameraAnchor>(count + 1);
    for (s32 i = 0; i < count; ++i) {
        // Anchors lie at least ten cuts apart, so the last one plus 3 still falls within the
        // course.
        const Cut& cut = course[i * course.size() / count + 3];
        // A positive bend puts the camera on the negative side, 2 beyond the outer edge. Heights
        // alternate between 9 and 18.
        anchors[i].position = cut.at((cut.bend > 0 ? -1.0f : 1.0f) * (cut.outer_edge() + 2), i % 2 ? 18 : 9);
    }
    anchors[count].position.y = last_anchor;
    put_at(track_camera_anchors, track.number, anchors);
}

static Ptr<TextureAnimation> blinking_sign()
{
    const Ptr<TextureAnimation> animations = free_room<TextureAnimation>(2);
    // Only the first of the two entries is filled in. The count follows sign_names, so a further
    // name lengthens the cycle by half a second.
    animations->frame_count = s32(std::size(sign_names));
    animations->frame_seconds = 0.5f;
    animations->frames = free_room<AnimationFrame>(std::size(sign_names));
    for (s32 frame = 0; const char* const name : sign_names) animations->frames[frame++].name = free_text(name);
    return animations;
}

static const Subject tables("track tables", [] {
    // Built once before the loop, since the tracks share it by pointer.
    const Ptr<TextureAnimation> sign = blinking_sign();
    for (const Track& track : tracks()) {
        put_at(track_root_names, track.number, free_text(track.name));
        put_colours(track);
        if (track.layout == Layout::Circuit) put_demonstration(track);
        if (track.layout != Layout::Square) put_at(texture_animations, track.number, sign);
    }
    put(height_after_last_anchor, last_anchor);
    put_text(address_of(sky_model_name).address, sky_name);
});

static const Subject fog("fog", [] {
    // The four rows are alike, so the number of players changes nothing here. The ranges are
    // written twice, as s16 and as f32, and must be kept in step.
    for (s32 players = 0; players < 4; ++players) {
        put<s16>(address_of(fog_starts[players]).address, 0, 996, 992, 984);
        put<s16>(address_of(fog_ranges[players]).address, 0, 1000, 700, 400);
        put<f32>(address_of(fog_object_ranges[players]).address, 0, 1000, 700, 400);
    }

    // It lies thicker in the chicane of the woods.
    constexpr u32 woods = 2;
    // The zone belongs to the track with number 2 and is fixed in world coordinates, so it must
    // follow if the tracks are renumbered or that course is moved.
    const Ptr<FogZone> zones = free_room<FogZone>(2);
    zones->x = 150, zones->z = -330, zones->radius = 300;
    zones->near = 975, zones->far = 998, zones->range = 350;
    put_at(fog_zones, woods, zones);
});

}
