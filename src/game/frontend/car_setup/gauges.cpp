#include "game/frontend/car_setup/gauges.h"

#include "game/frontend/car_setup/drum.h"
#include "game/frontend/car_setup/options.h"
#include "game/hud/drawing.h"
#include "game/race/car_look/handles.h"
#include "game/race/car_look/shadows.h"
#include "game/text/element_table.h"
#include "game/text/font.h"
#include "game/text/text_bank.h"
#include "game/text/text_style.h"

namespace game::frontend::car_setup {

constexpr Global<u32[4][3]> swatch_colours{0x803B9B60};

constexpr s32 bars_left = 10, bars_top = 48, least_bar_column = 2;
constexpr f32 gauge_step_count = 15;

static s32 digit_of(const HudElement& element, s32 place) { return element.detail >> 4 * place & 0xF; }
static Option option_of(const HudElement& element) { return Option(u8(element.detail >> 16)); }

static void show_strip(HudElement& element, s32 strip, s32 height, s32 last_column)
{
    element.top = strip * height, element.bottom = (strip + 1) * height - 1;
    element.left = 0, element.right = last_column;
    register_2d_element(element);
}

// In the middle of the plate of its option's value. Returns whether it is seen there.
static bool lay_on_plate(HudElement& element, s32 player, const EdgeOn& edge_on, s32 height)
{
    const MenuRow& row = items[player][option_of(element)];
    if (set_hidden(element, is_ready[player] || row.alpha == 0 || lies_between(row.slide, edge_on.from, edge_on.to)))
        return false;
    const auto [x, y] = label_place(items[player][FirstValue + s32(option_of(element))].transform.position, player);
    element.x = x - element.width / 2, element.y = y - height / 2;
    element.alpha = row.alpha;
    return true;
}

GAME_ROUTINE(0x803A3A6C, HudResult, update_colour_swatch_element)(HudElement& element)
{
    const s32 player = digit_of(element, 0);
    if (player >= player_count) return retire(element);
    if (!lay_on_plate(element, player, plate_limits->swatches, element.height)) return HudResult::Keep;
    const s32 paint = value_of(player, option_of(element));
    u32& colour = swatch_colours[player][option_of(element) - FirstPaint];
    colour = with_alpha(paint_colours[paint], element.alpha);
    element.colour = address_of(colour);
    element.detail = (element.detail & 0x0FFFFFFF) | paint << 28;
    register_2d_element(element);
    return HudResult::Keep;
}

GAME_ROUTINE(0x803A3DA4, HudResult, update_option_gauge_element)(HudElement& element)
{
    const s32 player = digit_of(element, 1), height = element.height / gauge_strips;
    if (player >= player_count) return retire(element);
    if (!lay_on_plate(element, player, plate_limits->gauges, height)) return HudResult::Keep;
    const Option wheels = option_of(element);
    const bool is_filling = digit_of(element, 0), is_bright = items[player][wheels].slide > plate_limits->bright_gauges_above;
    s32 last_column = element.width - 1;
    if (is_filling) {
        const f32 steps = (wheel_size_of(player, wheels) - smallest_wheel) / plate_limits->gauge_steps[wheels - FrontWheels];
        last_column = truncate(steps * f32(last_column) / gauge_step_count);
    }
    show_strip(element, 2 * is_bright + is_filling, height, last_column);
    return HudResult::Keep;
}

static s32 bar_top(s32 figure, s32 image_height) { return bars_top + 2 * figure * (image_height / bar_strips); }

GAME_ROUTINE(0x803A4134, HudResult, update_stat_bar_element)(HudElement& element)
{
    const s32 figure = digit_of(element, 1), player = digit_of(element, 2);
    if (player >= player_count || !has_whole_screen()) return retire(element);
    if (set_hidden(element, is_ready[player])) return HudResult::Keep;
    const bool is_filling = digit_of(element, 0);
    const s32 filled = std::max(truncate(figures[player][figure] * f32(element.width) - 1), least_bar_column);
    element.x = bars_left, element.y = bar_top(figure, element.height);
    show_strip(element, 2 * figure + !is_filling, element.height / bar_strips, is_filling ? filled : element.width - 1);
    return HudResult::Keep;
}

GAME_ROUTINE(0x803A4340, HudResult, draw_stat_bar_labels)(HudElement&)
{
    u16 handle = 0;
    const Ptr<TextureHeader> image = find_sprite_by_name(bar_image, handle, 0, resource_bank_count - 1);
    if (!image || !has_whole_screen() || is_ready[0]) return HudResult::Keep;
    set_text_depth(0);
    select_font_locked(small_font);
    set_text_color(normal_colour);
    for (s32 figure = 0; figure < figure_count; ++figure)
        draw_text(bars_left, bar_top(figure, image->height) - get_line_height(), grouped_text(figure_texts, figure));
    set_text_depth(-1);
    return HudResult::Keep;
}

}
