#include "game/battle/screens/trick_screen.h"

#include "game/battle/screens/icons.h"
#include "game/core/clock.h"
#include "game/core/game_state.h"
#include "game/hud/drawing.h"
#include "game/race/car_look/shadows.h"
#include "game/scene/models.h"
#include "game/text/font.h"
#include "game/text/text_bank.h"
#include "game/text/text_layer.h"

#include <algorithm>
#include <cmath>

namespace game::battle {

namespace {

struct TrickMarker {
    Small<s16> trick;
    Small<Node> node;
    NodeTransform transform;
    f32 alpha;
    ScreenPoint point, start, end;
    f32 seconds_left;  // of its slide
};
static_assert(sizeof(TrickMarker) == 72);

}

constexpr Global<TrickMarker[most_fighters][trick_kinds]> trick_markers{0x803950C0};  // in the order in which they came
constexpr Global<s32[most_fighters]> multiplier_frames{0x80395ED8};                   // for which a new one is still told

constexpr s16 idle = 11;  // in place of a trick
constexpr f32 slide_seconds = 0.5f, no_alpha = -1;

void forget_trick_markers(s32 player)
{
    for (TrickMarker& marker : trick_markers[player]) {
        marker.trick = idle;
        marker.node = Node();
    }
}

void free_trick_markers(s32 player)
{
    for (TrickMarker& marker : trick_markers[player]) remove_node(marker.node);
    forget_trick_markers(player);
}

static bool is_running(const TrickScore& score) { return score.changes != 0; }
static bool is_recent(const TrickScore& score, f32 seconds)
{
    return score.has_news && race_clock - score.event_time < seconds;
}

static void forget_combo(TrickScore& score)
{
    score.has_news = score.cancelled = 0;
    score.shown_multiplier = 1;
    score.last_assist_bonus = AssistBonus::None;
    score.last_combo_bonus = 0;
    score.last_combo = 0;
    std::ranges::fill(score.last_counts, 0);
}

static void slide(TrickMarker& marker, HudPlace start, HudPlace end)
{
    marker.start.x = start.x, marker.start.y = start.y;
    marker.end.x = end.x, marker.end.y = end.y;
    marker.seconds_left = slide_seconds;
}

// It comes from the middle of the view, and pushes those before it up by a row.
static void add_marker(s32 player, s32 number, s32 trick)
{
    TrickMarker& marker = trick_markers[player][number];
    const s16 model = find_model(Formatted(trick_marker_format, trick_marker_names[trick]));
    if (marker.node) node_set_model(marker.node, model);
    else marker.node = create_icon(player, model, marker.transform, loose_node | node_coloured);
    marker.trick = trick;

    const s32 lift = view_count == 1 ? 28 : view_count == 2 ? 16 : 12, row = view_count == 1 ? 18 : 8;
    const HudPlace middle = place_in(message_places, player), foot = place_in(combo_places, player);
    slide(marker, {middle.x, middle.y - lift}, {foot.x, foot.y - lift});
    for (s32 above = 1; above <= number; ++above) {
        TrickMarker& older = trick_markers[player][number - above];
        slide(older, {older.point.x, older.point.y}, {foot.x, foot.y - lift - above * row});
    }
}

static void move_marker(TrickMarker& marker, s32 player, s32 alpha)
{
    marker.seconds_left = std::max(marker.seconds_left - clock_frame_seconds, 0.0f);
    const auto along = [&](s32 start, s32 end) {
        return truncate(f32(end) + f32(start - end) * (marker.seconds_left / slide_seconds));
    };
    marker.point.x = along(marker.start.x, marker.end.x);
    marker.point.y = along(marker.start.y, marker.end.y);
    place_icon(player, marker.transform, marker.point, view_count == 2 ? combo_rules->scale_in_two_views : combo_rules->scale);
    marker.alpha = f32(alpha);
    node_set_word3c(marker.node, with_alpha(trick_marker_colour, u8(alpha)));
}

static s32 alpha_of(const TrickScore& score)
{
    const f32 gone = score.cancelled ? (race_clock - score.event_time) / combo_rules->fading_seconds : 0;
    return s32(std::lround(255 * std::clamp(1 - gone, 0.0f, 1.0f)));
}

static void show_combo(TrickScore& score, s32 player)
{
    auto& markers = trick_markers[player];
    if (!score.has_landed) std::ranges::copy(score.counts, score.last_counts);
    for (s32 trick = 0; trick < trick_kinds; ++trick) {
        const auto marker =
            std::ranges::find_if(markers, [=](const TrickMarker& one) { return one.trick == trick || one.trick == idle; });
        if (score.last_counts[trick] == 0 || marker == std::end(markers)) continue;
        if (marker->trick == idle) add_marker(player, s32(marker - markers), trick);
    }
    for (TrickMarker& marker : markers)
        if (marker.trick != idle) move_marker(marker, player, score.last_counts[marker.trick] ? alpha_of(score) : 0);
}

void update_trick_markers()
{
    if (state_flags & screen_states || open_menu_number != 0) return;
    for (s32 player = 0; player < player_count; ++player) {
        TrickScore& score = trick_scores[player];
        if (!is_running(score) && !is_recent(score, combo_rules->marker_seconds)) {
            forget_combo(score);
            free_trick_markers(player);
        } else if (score.has_news) {
            show_combo(score, player);
        }
    }
}

void open_trick_panels()
{
    constexpr u8 alpha = 128;
    select_font_locked(view_count == 1 ? large_font : view_count == 2 ? plain_font : small_font);
    const s32 half_width = (measure_text_width(widest_trick_score, whole_text) + 8) / 2,
              half_height = (get_line_height() + 4) / 2;
    for (s32 player = 0; player < player_count; ++player) {
        const auto [x, y] = place_in(trick_panel_places, player);
        const auto panel =
            open_text_panel(x - half_width, y - half_height, x + half_width, y + half_height, alpha, nullptr, player << 4, 1);
        create_sprite_group(panel, trick_panel_colours[player][0], trick_panel_colours[player][1]);
    }
}

static void draw_around(HudPlace place, Text text) { draw_centred(place.x, place.y, text); }

static void draw_combo(const TrickScore& score, s32 player)
{
    const s32 gap = view_count == 1 ? 12 : 6;
    for (const TrickMarker& marker : trick_markers[player]) {
        if (marker.trick == idle || score.last_counts[marker.trick] == 0 || marker.alpha == 0) continue;
        set_2d_alpha(marker.alpha);
        draw_text(marker.point.x + gap, marker.point.y, Formatted(trick_count_format, s32(score.last_counts[marker.trick])));
    }
    const HudPlace foot = place_in(combo_places, player);
    draw_around({foot.x + gap, foot.y}, Formatted(combo_format, score.last_combo));
    set_2d_alpha(no_alpha);
}

// Each of its steps is told for some frames, with a short pause before the next.
static void draw_rising_multiplier(TrickScore& score, s32 player)
{
    constexpr s32 waiting = -2, told = -1, frames_for_step = 10;
    s32& frames = multiplier_frames[player];
    if (score.multiplier_steps <= 0) {
        frames = waiting;
    } else if (frames == told) {
        frames = waiting;
        score.multiplier_steps -= 1;
    } else if (frames == waiting) {
        frames = frames_for_step;
    } else {
        draw_around(place_in(message_places, player),
                    Formatted(rising_multiplier_format, text_bank_strings[multiplier_text], score.shown_multiplier));
        frames = std::max(frames - begun_console_frames(), told);
    }
}

static void draw_bonuses(const TrickScore& score, s32 player)
{
    HudPlace place = place_in(message_places, player);
    const auto draw_line = [&](Text text) {
        draw_around(place, text);
        place.y += get_line_height();
    };
    if (score.shown_multiplier >= 2)
        draw_line(Formatted(multiplier_format, text_bank_strings[multiplier_text], score.shown_multiplier));
    if (score.last_combo_bonus) draw_line(grouped_text(combo_bonus_texts, score.last_combo_bonus - first_combo_bonus));
    if (score.last_assist_bonus == AssistBonus::NoWings) draw_line(text_bank_strings[no_wings_text]);
    if (score.last_assist_bonus == AssistBonus::LittleWings) draw_line(text_bank_strings[little_wings_text]);
}

static void draw_tricks(s32 player)
{
    TrickScore& score = trick_scores[player];
    set_text_color(normal_colour);
    if (is_recent(score, combo_rules->text_seconds) || (score.has_news && is_running(score))) draw_combo(score, player);
    else if (!is_running(score)) forget_combo(score);

    draw_rising_multiplier(score, player);
    if (!score.has_landed) score.last_combo = score.combo;
    else if (!score.cancelled) draw_bonuses(score, player);
    draw_around(place_in(trick_panel_places, player), Formatted(trick_score_format, score.total));
}

GAME_ROUTINE(0x80392894, HudResult, draw_mode4_scores)(HudElement&)
{
    if (state_flags & screen_states) return HudResult::Keep;
    begin_texts(AlignH::Left, AlignV::Middle);
    select_font_locked(view_count == 1 ? large_font : small_font);
    for (s32 player = 0; player < player_count; ++player) draw_tricks(player);
    end_texts();
    return HudResult::Keep;
}

}
