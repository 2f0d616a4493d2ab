#include "game/hud/radar.h"

#include "game/core/game_state.h"
#include "game/core/settings.h"
#include "game/hud/drawing.h"
#include "game/vehicle/progress.h"

namespace game {

constexpr Global<s32> radar_width{0x8011617C}, radar_height{0x80116180};
constexpr u8 small_radar_alpha = 96;

static bool has_radar(s32 view) { return view < view_count && !is_demo_race() && car_count > 1; }
static bool shows_radar(s32 view) { return radar_shown && !has_finished(view); }

GAME_ROUTINE(0x80108DA8, HudResult, draw_hud_radar)(HudElement& element)
{
    const s32 view = element.detail;
    if (!has_radar(view)) return retire(element);
    if (set_hidden(element, !shows_radar(view))) return HudResult::Keep;

    const HudPlace place = place_in(radar_places, view);
    element.x = place.x;
    element.y = place.y;
    if (view_count > 1) {
        create_sprite_element(element, radar_for_more_views, 0);
        element.alpha = small_radar_alpha;
    }
    register_2d_element(element);
    radar_width = element.width;
    radar_height = element.height;
    return HudResult::Keep;
}

static HudPlace place_on_radar(const PlayerRecord& other, const PlayerRecord& viewer)
{
    const Vec3 seen = into_axes(other.position - viewer.position, viewer.orientation);
    const f32 scale = track_mirror_flag ? mirrored_radar_scale : radar_scale;
    const f32 aside = track_mirror_flag ? -seen.x : seen.x;
    return {truncate(aside * scale * f32(radar_width) + f32(radar_width / 2)),
            truncate(seen.z * -scale * f32(radar_height) + f32(own_blip_row))};
}

GAME_ROUTINE(0x80108F40, HudResult, draw_hud_radar_blip)(HudElement& element)
{
    const s32 view = element.detail >> 8 & 0xF, number = element.detail & 0xF;
    const CarRecord& car = cars[number];
    if (!has_radar(view) || (shows_radar(view) && !car.in_race)) return retire(element);

    const s32 width = element.width / blip_cells, height = element.height;
    const HudPlace blip = place_on_radar(players[number], players[view]);
    const bool within = blip.x >= width && blip.x <= radar_width - width && blip.y >= height && blip.y <= radar_height - height;
    if (set_hidden(element, !shows_radar(view) || !within || (number != view && !car_is_in_play(number))))
        return HudResult::Keep;

    if (car.driver == Driver::Player) set_sprite_frame(address_of(element), car.index, width, height);
    if (car.driver == Driver::Computer) set_sprite_frame(address_of(element), computer_blip, width, height);
    const HudPlace radar = place_in(radar_places, view);
    element.x = radar.x + blip.x - width / 2;
    element.y = radar.y + blip.y - height / 2;
    register_2d_element(element);
    return HudResult::Keep;
}

}
