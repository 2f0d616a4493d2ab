#include "game/hud/standing.h"

#include "game/core/clock.h"
#include "game/core/game_state.h"
#include "game/core/settings.h"
#include "game/hooks.h"
#include "game/hud/drawing.h"
#include "game/text/font.h"
#include "game/text/text_bank.h"
#include "game/text/text_layer.h"
#include "game/vehicle/progress.h"

namespace game {

constexpr s32 wrong_way_text = 26, lap_text = 206;

// By view.
constexpr Global<u8[4]> wrong_way_active{0x8013F2F8};
constexpr Global<f32[4]> wrong_way_since{0x801543B8};
constexpr f32 wrong_way_patience = 2.0f;  // in seconds

GAME_ROUTINE(0x80107AF4, HudResult, draw_hud_race_position)(HudElement&)
{
    if (is_demo_race() || car_count <= 1 || race_mode == RaceMode::Practice || !standing_shown) return HudResult::Keep;

    const bool alone = view_count == 1;
    const s32 place_font = alone ? 8 : 5, count_font = alone ? 5 : 6;
    begin_texts();
    select_font_locked(place_font);
    const s32 width = get_char_width('8');

    for (s32 view = 0; view < view_count; ++view) {
        if (!dravik::race_position_hook(car_is_in_play(view)) || has_finished(view)) continue;
        const HudPlace place = place_in(position_places, view);
        const Rgba& colour = position_colours[view];
        const char position = char('1' + players[view].race_position);

        select_font_locked(place_font);
        set_text_color(shadow_colour);
        draw_character(place.x - width + 1, place.y + 1, position);
        set_text_rgba(colour.red, colour.green, colour.blue, 255);
        draw_character(place.x - width, place.y, position);
        draw_shadowed(place.x, place.y, normal_colour, '/');
        select_font_locked(count_font);
        draw_shadowed(place.x + width, place.y, normal_colour, char('0' + car_count));
    }
    end_texts();
    return HudResult::Keep;
}

GAME_ROUTINE(0x80107EDC, HudResult, draw_hud_lap_counter)(HudElement&)
{
    const bool races = !is_demo_race() && state_flags & state_race_runs;
    if (!races || race_mode == RaceMode::Practice || race_mode == RaceMode::Obstacles || !standing_shown)
        return HudResult::Keep;

    begin_texts();
    select_font_locked(view_count == 1 ? plain_font : small_font);
    for (s32 view = 0; view < view_count; ++view) {
        const s32 laps = cars[view].laps_done;
        if (laps == race_laps || has_finished(view)) continue;
        const HudPlace place = place_in(lap_places, view);
        draw_shadowed(place.x, place.y, normal_colour, Formatted(text_bank_strings[lap_text], laps + 1, s32(race_laps)));
    }
    end_texts();
    return HudResult::Keep;
}

static bool drives_wrong_way(s32 view)
{
    const f32 bearing = players[view].bearing;
    if (bearing >= lowest_right_bearing && bearing <= highest_right_bearing) return false;
    return state_flags & state_race_runs && !has_finished(view) && wrong_way_shown && race_mode != RaceMode::Practice;
}

GAME_ROUTINE(0x80108AB0, HudResult, draw_hud_wrong_way)(HudElement&)
{
    if (race_mode == RaceMode::Obstacles) return HudResult::Keep;
    begin_texts(AlignH::Centre, AlignV::Middle);
    for (s32 view = 0; view < view_count; ++view) {
        wrong_way_active[view] = drives_wrong_way(view);
        if (!wrong_way_active[view]) wrong_way_since[view] = clock_timer_seconds;
        if (clock_timer_seconds - wrong_way_since[view] < wrong_way_patience) continue;

        const HudPlace place = place_in(message_places, view);
        select_font_locked(view_count == 1 ? large_font : plain_font);
        set_2d_alpha(text_pulse * 255.0f);
        draw_shadowed(place.x, place.y, bright_colour, text_bank_strings[wrong_way_text]);
    }
    set_2d_alpha(-1.0f);
    end_texts();
    return HudResult::Keep;
}

// As the game does: an image that was hidden once stays hidden for the rest of the race.
GAME_ROUTINE(0x80105DA8, HudResult, draw_hud_view_image)(HudElement& element)
{
    const s32 view = element.detail;
    if (!wrecks_are_final || view >= view_count || players[cars[view].index].finished) {
        set_hidden(element, true);
        return HudResult::Keep;
    }
    const HudPlace place = place_in(view_image_places, view);
    element.x = place.x - element.width / 2;
    element.y = place.y;
    register_2d_element(element);
    return HudResult::Keep;
}

}
