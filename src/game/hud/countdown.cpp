#include "game/hud/countdown.h"

#include "game/core/clock.h"
#include "game/hud/drawing.h"
#include "game/scene/models.h"
#include "game/scene/quads.h"
#include "game/scene/upwards.h"
#include "game/scene/views.h"
#include "game/sound/system.h"

namespace game {

constexpr Global<Ptr<SpriteQuad>[4]> countdown_quads{0x80154368};  // by view
constexpr Global<u16> countdown_image{0x80154398}, shown_countdown_value{0x801543A4};

constexpr s32 before_the_first = 4;
constexpr f32 farthest = 12.0f, nearest = 5.0f;
constexpr u16 quad_two_sided = 0x200;
constexpr u16 countdown_flags = quad_hidden | quad_two_sided | quad_is_lettering | quad_before_all;

static void place_corners(const ViewRecord& view, Ptr<Vec3> corners)
{
    const f32 seconds = game_clock_remaining() - countdown_lead;
    const f32 depth = std::max((seconds - f32(truncate(seconds))) * farthest, nearest);
    for (s32 i = 0; i < 4; ++i) {
        countdown_corners[i].z = depth;
        mat3_transform_vec3_flip_x(countdown_corners[i], corners[i], view.drawn.rotation);
        corners[i] += view.camera.position;
    }
}

static void take_image(Text name) { find_sprite_by_name(name, countdown_image, 0, s8(resource_bank_count - 1)); }

static void announce(s32 number)
{
    shown_countdown_value = number;
    if (race_sounds_enabled)
        start_sound(number == 3 ? countdown_three_sound : number == 2 ? countdown_two_sound : countdown_one_sound, 0, 1, 0);
}

static void show(s32 view)
{
    const Local<Vec3> corners(4);
    place_corners(views[view], corners);

    Ptr<SpriteQuad>& quad = countdown_quads[view];
    if (!quad) {
        take_image(first_countdown_image);
        quad = sprite_quad_alloc(4, corners, countdown_image, address_of(countdown_colour), countdown_flags | 1 << view, 1);
        shown_countdown_value = before_the_first;
        return;
    }
    if (const s32 number = start_countdown_value; number < shown_countdown_value) {
        take_image(Formatted(countdown_image_format, number));
        sprite_quad_show(*quad);
        if (view == view_count - 1) announce(number);
    }
    sprite_quad_update(*quad, 4, corners, countdown_image, address_of(countdown_colour), 0, 1);
}

static void remove(s32 view)
{
    if (!countdown_quads[view]) return;
    sprite_quad_free(*std::exchange(countdown_quads[view], nullptr));
    start_countdown_value = -1;
}

GAME_ROUTINE(0x800B61FC, void, update_countdown_display)(s32 shown)
{
    for (s32 view = 0; view < view_count; ++view) shown ? show(view) : remove(view);
}

}
