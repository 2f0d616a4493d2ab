#include "game/hud/hints.h"

#include "game/core/clock.h"
#include "game/core/game_state.h"
#include "game/hud/drawing.h"
#include "game/library/maths.h"
#include "game/text/font.h"
#include "game/text/panels.h"
#include "game/text/text_bank.h"

namespace game {

constexpr Global<s32> demo_hint_index{0x80154394};   // -1 before the first
constexpr Global<u32> demo_hint_corner{0x801543A0};  // row by row
constexpr Global<s32> demo_hint_width{0x801543A8}, demo_hint_lines{0x801543B0};
constexpr Global<f32> demo_hint_interval{0x8015462C}, demo_hint_next_time{0x80154644};

constexpr f32 seconds_for_all = 90.0f;
constexpr s32 line_step = 10, title_step = 15, padding = 10;

static Text title() { return grouped_text(hint_titles, demo_hint_index); }

static HudPlace title_place()
{
    const bool left = demo_hint_corner == 0 || demo_hint_corner == 2, top = demo_hint_corner < 2;
    return {left ? 30 : 290 - demo_hint_width, top ? 30 : 155 - line_step * demo_hint_lines};
}

void start_hints()
{
    demo_hint_index = -1;
    game_clock_start_timer(seconds_for_all);
    demo_hint_interval = game_clock_remaining() / hint_count;
    demo_hint_next_time = f32(clock_timer_seconds);
}

static void measure_hint()
{
    select_font_locked(plain_font);
    demo_hint_width = measure_text_width(title(), whole_text);
    demo_hint_lines = 0;
    for (const Text line : demo_hint_line_table[demo_hint_index]) {
        if (!line) break;
        demo_hint_width = std::max<s32>(demo_hint_width, measure_text_width(line, whole_text));
        demo_hint_lines += 1;
    }
}

void update_hints()
{
    if (clock_timer_seconds < demo_hint_next_time) return;
    demo_hint_next_time = demo_hint_next_time + demo_hint_interval;
    demo_hint_index = (demo_hint_index + 1) % hint_count;
    demo_hint_corner = truncate(random_float(4.0f));
    measure_hint();

    const HudPlace place = title_place();
    close_text_panels(0);
    open_panel(place.x - padding, place.y - padding, place.x + demo_hint_width + padding,
               place.y + 22 + line_step * demo_hint_lines, dark_panel_alpha);
}

GAME_ROUTINE(0x8010A53C, HudResult, draw_hud_demo_hint)(HudElement& element)
{
    if (set_hidden(element, !is_demo_race() || !demo_hints_enabled) || demo_hint_index < 0) return HudResult::Keep;
    const HudPlace place = title_place();
    select_font_locked(plain_font);
    draw_text_in_color(place.x, place.y, bright_colour, title());
    for (s32 i = 0; i < demo_hint_lines; ++i)
        draw_text_in_color(place.x, place.y + title_step + line_step * i, normal_colour,
                           demo_hint_line_table[demo_hint_index][i]);
    return HudResult::Keep;
}

}
