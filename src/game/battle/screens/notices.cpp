#include "game/battle/screens/notices.h"

#include "game/core/clock.h"
#include "game/core/game_state.h"
#include "game/core/profiles.h"
#include "game/core/settings.h"
#include "game/hud/drawing.h"
#include "game/race/standings.h"
#include "game/race/upwards.h"
#include "game/text/font.h"
#include "game/text/text_bank.h"
#include "game/vehicle/upwards.h"

#include <algorithm>

namespace game::battle {

namespace {

struct Notice {
    Small<s8> is_shown, step;
    Small<s8> victim, scorer;  // the same for an own fault
    Vec2 start, end;
    Small<s8> points;
    GAP(0x15, 0x18)
};

}

constexpr Global<Notice[4]> notices{0x80395E70};
constexpr Global<s8> next_notice{0x80395ED0};

constexpr s32 last_step = 40;
constexpr s32 most_points = 127;  // that a score can hold

void clear_notices()
{
    next_notice = 0;
    for (Notice& notice : notices) notice.is_shown = false;
}

static void land(Notice& notice)
{
    notice.is_shown = false;
    if (race_was_cut_short) return;  // the players have been ranked
    if (notice.points > 0) add_player_slot_byte(notice.scorer, notice.victim, notice.points);
    Small<s8>& score = players[notice.scorer].score;
    score = std::min(score + notice.points, most_points);
}

void land_notices()
{
    for (Notice& notice : notices)
        if (notice.is_shown) land(notice);
}

// Returns whether it costs a point too.
static bool count_fault(s8 player, s8 other, s8 points)
{
    add_player_slot_byte(player, other, points);
    if (!setting(Setting::OwnFaults)) return false;
    Small<s8>& score = players[player].score;
    if (score < 0) score = 0;
    return score > 0;
}

static Vec2 point_at(HudPlace place) { return {f32(place.x), f32(place.y)}; }

GAME_ROUTINE(0x803914B4, void, push_player_event)(s8 player, s8 other, s8 points)
{
    if (race_was_cut_short) return;
    if (points < 0 && !count_fault(player, other, points)) return;
    Notice& notice = notices[next_notice];
    next_notice = (next_notice + 1) % s32(notices.size());
    if (notice.is_shown) land(notice);  // early, but its point is not lost

    notice.is_shown = true;
    notice.step = 0;
    notice.victim = other;
    notice.scorer = player;
    notice.points = points;
    notice.start = point_at(place_in(message_places, other));
    notice.end = point_at(place_in(score_places, player));
}

// Two players know who it was.
static void tell_victim(const Notice& notice)
{
    constexpr s32 width = 144, height = 110;
    const auto [x, y] = place_in(message_places, notice.victim);
    select_font_locked(plain_font);
    if (notice.scorer == notice.victim) return draw_shadowed(x, y, normal_colour, text_bank_strings[own_fault_text]);

    const PlayerName name(notice.scorer);
    const Formatted message(text_bank_strings[wrecked_by_text], Text(name));
    set_text_color(shadow_colour);
    draw_text_wrapped(x + 2, y + 2, width, height, -1, 0, message);
    set_text_color(player_text_colours[car_teams[notice.scorer]]);
    draw_text_wrapped(x, y, width, height, -1, 0, message);
}

static void draw_notice(Notice& notice)
{
    const auto along = [&](f32 start, f32 end) { return truncate(start + (end - start) * f32(notice.step) / last_step); };
    draw_text_in_color(along(notice.start.x, notice.end.x), along(notice.start.y, notice.end.y), normal_colour,
                       notice.scorer == notice.victim ? fault_notice : point_notice);
    if (player_count >= 3) tell_victim(notice);
    if (!race_was_cut_short && open_menu_number == 0) notice.step += begun_console_frames();
}

void draw_notices()
{
    for (Notice& notice : notices) {
        if (!notice.is_shown) continue;
        if (notice.step > last_step) land(notice);
        else draw_notice(notice);
    }
}

}
