#include "game/battle/screens/battle_screen.h"

#include "game/battle/screens/icons.h"
#include "game/battle/screens/notices.h"
#include "game/hud/drawing.h"
#include "game/scene/flat.h"
#include "game/text/element_table.h"
#include "game/text/font.h"

#include <cmath>

namespace game::battle {

namespace {

// Laid out like the palettes in a model file, since the drawing takes it for one.
struct BarTint {
    GAP(0x00, 0x14)
    Ptr<Rgba> colours;
};

}

constexpr Global<BarTint[most_fighters]> bar_tints{0x80395060};

constexpr u8 frame_option = 0x1;  // that only the cartridge's own drawing knows

// How much red and how much green it has.
static std::pair<f32, f32> hue_of(f32 health)
{
    constexpr f32 per_step = 5;
    const HealthSteps& steps = health_steps;
    if (health > steps.green) return {0, 1};
    if (health > steps.yellowing) return {(steps.green - health) * per_step, 1};
    if (health > steps.yellow) return {1, 1};
    return {1, health > steps.reddening ? (health - steps.reddening) * per_step : 0};
}

static void fill_bar(HudElement& bar, s32 player)
{
    const f32 health = std::min(f32(players[player].health) / full_health, 1.0f);
    bar.x += health_bar_margin;
    bar.left = health_bar_margin;
    bar.right = truncate(f32(bar.width - 2 * health_bar_margin - 1) * health + health_bar_margin);

    const auto [red, green] = hue_of(health);
    for (f32 brightness = 224; Rgba & colour : health_colours[player]) {
        colour.red = std::lround(brightness * red);
        colour.green = std::lround(brightness * green);
        colour.blue = 0;
        brightness /= 2;
    }
    bar_tints[player].colours = address_of(health_colours[player]);
    bar.colour = address_of(bar_tints[player]);
}

GAME_ROUTINE(0x80392FE4, HudResult, draw_health_bar)(HudElement& element)
{
    const s32 player = element.detail >> 4 & 0xF, part = element.detail & 0xF;
    if (player >= player_count) {
        retire(element);
        return HudResult::Remove;
    }
    const HudPlace place = place_in(health_bar_places, player);
    element.x = place.x - element.width / 2;
    element.y = place.y - element.height / 2;
    if (part == 0) flat_elements[element.place].flags |= frame_option;
    else fill_bar(element, player);
    register_2d_element(element);
    return HudResult::Keep;
}

GAME_ROUTINE(0x80393518, HudResult, draw_ammo_counts)(HudElement&)
{
    begin_texts(AlignH::Centre, AlignV::Middle);
    select_font_locked(large_font);
    for (s32 view = 0; view < view_count; ++view) {
        const PlayerRecord& player = players[view];
        const ScreenPoint& place = weapon_icon_places[view_count - 1][view];
        if (player.weapon != weapon::pistol && player.ammunition >= 0)
            draw_shadowed(place.x, place.y, normal_colour, Formatted(ammunition_format, s32(player.ammunition)));
    }
    end_texts();
    return HudResult::Keep;
}

GAME_ROUTINE(0x803936A8, HudResult, draw_mode6_scores)(HudElement&)
{
    begin_texts(AlignH::Centre, AlignV::Middle);
    select_font_locked(large_font);
    for (s32 player = 0; player < player_count; ++player) {
        const HudPlace place = place_in(score_places, player);
        draw_shadowed(place.x, place.y, normal_colour, Formatted(score_format, s32(players[player].score)));
    }
    draw_notices();
    end_texts();
    return HudResult::Keep;
}

}
