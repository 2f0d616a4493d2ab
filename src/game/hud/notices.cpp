#include "game/hud/notices.h"

#include "game/core/devices/rumble.h"
#include "game/core/game_state.h"
#include "game/core/profiles.h"
#include "game/hud/drawing.h"
#include "game/race/standings.h"
#include "game/race/tricks/combos.h"
#include "game/text/font.h"
#include "game/text/text_bank.h"
#include "game/text/times.h"
#include "game/vehicle/progress.h"
#include "game/vehicle/slots.h"

namespace game {

constexpr s32 position_text = 198, winner_text = 199, computer_wins_text = 200, tie_text = 201;
constexpr s32 unfinished_text = 207, failed_text = 214, no_rumble_text = 226;

constexpr HudPlace middle_of_screen{160, 110};
constexpr s32 half_result_width = 69;
constexpr u8 result_alpha = 192;

static Ptr<TextPanel> open_panel_around(HudPlace middle, s32 half_width, s32 text_height, u8 alpha, s32 detail)
{
    const s32 half_height = text_height / 2 + 4;
    return open_text_panel(middle.x - half_width, middle.y - half_height, middle.x + half_width, middle.y + half_height, alpha,
                           nullptr, detail, 1);
}

static bool needs_notice(s32 view)
{
    return state_flags & state_countdown && open_menu_number == 0 && !player_has_rumble_pak(view);
}

// Returns how wide the notice is.
static s32 select_notice_font()
{
    const s32 room = view_count > 2 ? 168 : view_count == 2 ? 248 : 328;
    select_font_locked(plain_font);
    if (measure_text_width(text_bank_strings[no_rumble_text], whole_text) > room) select_font_locked(small_font);
    return measure_text_width(text_bank_strings[no_rumble_text], whole_text);
}

GAME_ROUTINE(0x80106874, HudResult, draw_hud_rumble_notice_panels)(HudElement& element)
{
    const s32 width = select_notice_font();
    for (s32 view = 0; view < view_count; ++view) {
        Ptr<TextPanel>& panel = hud_panel_slots[view];
        if (!needs_notice(view)) {
            close_panel(panel);
        } else if (!panel) {
            panel = open_panel_around(place_in(notice_places, view), width / 2 + 8, get_line_height(), 255, view);
            create_sprite_group(panel, notice_colours[view].inside, notice_colours[view].frame);
        }
    }
    if (!(state_flags & state_race_runs)) return HudResult::Keep;
    retire(element);
    return HudResult::Remove;
}

GAME_ROUTINE(0x80106B3C, HudResult, draw_hud_rumble_notice)(HudElement& element)
{
    set_hidden(element, false);
    set_text_alignment(AlignH::Centre, AlignV::Middle);
    select_notice_font();
    for (s32 view = 0; view < view_count; ++view) {
        const HudPlace place = place_in(notice_places, view);
        if (needs_notice(view))
            draw_text_in_color(place.x, place.y, player_text_colours[view], text_bank_strings[no_rumble_text]);
    }
    set_text_alignment(AlignH::Left, AlignV::Top);
    return HudResult::Keep;
}

static void draw_around(HudPlace middle, Text text) { draw_text_wrapped(middle.x, middle.y, 160, 110, -1, 0, text); }

static bool drove_all_laps(s32 car) { return cars[car].laps_done == race_laps; }

// Where wrecks are final, a race may end without a winner. Where its clock ends it, the players are ranked only then.
static bool has_winner()
{
    bool all_finished = true, any_arrived = false;
    for (s32 view = 0; view < view_count; ++view) {
        all_finished &= has_finished(cars[view].index);
        any_arrived |= drove_all_laps(view);
    }
    const bool is_ranked = race_mode < RaceMode::Tricks || race_finished;
    return view_count > 1 && is_ranked && all_finished && (any_arrived || !wrecks_are_final);
}

// The standings rank players alone.
static bool a_computer_was_first()
{
    for (s32 i = 0; i < active_car_count; ++i)
        if (const s32 car = cars[i].index; cars[car].driver == Driver::Computer && players[car].race_position == 0) return true;
    return false;
}

static void draw_winner()
{
    Ptr<TextPanel>& panel = hud_panel_slots[winner_panel];
    if (!panel) panel = open_panel_around(middle_of_screen, half_result_width, get_line_height(), result_alpha, 0);

    set_text_color(pulsing_colour);
    if (a_computer_was_first()) draw_around(middle_of_screen, text_bank_strings[computer_wins_text]);
    else if (tied_with_leader) draw_around(middle_of_screen, Formatted(text_bank_strings[tie_text], tied_with_leader + 1));
    else draw_around(middle_of_screen, Formatted(text_bank_strings[winner_text], Text(PlayerName(standings[0]))));
}

static Formatted with_time(Text format, f32 time, auto... before)
{
    const TimeParts parts(time);
    return Formatted(format, before..., text_bank_strings[time_text], parts.minutes, parts.seconds, parts.thousandths);
}

static void draw_result(s32 view, HudPlace place)
{
    const PlayerName copied_name(view);
    const Text name = copied_name, points = text_bank_strings[points_text];
    const s32 car = player_inputs[view].car;
    const PlayerRecord& player = players[car];

    if (race_mode == RaceMode::Tricks)
        return draw_around(place, Formatted(trick_result_format, name, trick_scores[view].total, points));
    if (race_mode == RaceMode::Battle)
        return draw_around(place, Formatted(battle_result_format, name, s32(players[view].score), points));
    if (race_mode == RaceMode::Obstacles) {
        if (result_laps[view] == 1) return draw_around(place, with_time(obstacles_passed_format, player.finish_time, name));
        return draw_around(place, Formatted(obstacles_failed_format, name, text_bank_strings[failed_text]));
    }
    const s32 ahead = player.race_position;
    const Formatted position(text_bank_strings[position_text], ahead + 1, grouped_text(ordinal_endings, ahead));
    const Formatted time =
        drove_all_laps(car) ? with_time(race_time_format, player.finish_time) : Formatted(text_bank_strings[unfinished_text]);
    draw_around(place, Formatted(race_result_format, name, Text(position), Text(time)));
}

GAME_ROUTINE(0x80105EA8, HudResult, draw_race_over_panels)(HudElement&)
{
    begin_texts(AlignH::Centre, AlignV::Middle);
    select_font_locked(large_font);
    if (has_winner()) draw_winner();

    set_text_color(normal_colour);
    for (s32 view = 0; view < view_count; ++view) {
        if ((wrecks_are_final && !drove_all_laps(view)) || !has_finished(cars[view].index)) continue;
        HudPlace place = place_in(message_places, view);
        if (view_count == 4 && view >= 2) place.y += 12;  // clear of the winner's panel

        Ptr<TextPanel>& panel = hud_panel_slots[view];
        if (!panel) {
            panel = open_panel_around(place, half_result_width, 3 * get_line_height(), result_alpha, view << 4);
            create_sprite_group(panel, result_colours[view].inside, result_colours[view].frame);
        }
        draw_result(view, place);
    }
    end_texts();
    return HudResult::Keep;
}

}
