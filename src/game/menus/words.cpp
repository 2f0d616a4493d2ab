#include "game/menus/words.h"

#include "game/text/font.h"
#include "game/text/text_bank.h"
#include "game/text/text_layer.h"
#include "game/text/text_style.h"

namespace game {

constexpr Global<u32[2]> menu_pulse_colours{0x801146BC};
constexpr f32 faint = 128, opaque = -1;

LabelPlace label_place(const Vec3& point, s32 view, f32 pixels_to_the_right)
{
    const Local<ScreenPoint> screen(1);
    point_to_view_space(view, point, views[view], nullptr, *screen);
    return {truncate(f32(screen->x) + pixels_to_the_right), screen->y};
}

static void set_style(f32 alpha, bool pulses)
{
    set_2d_alpha(alpha);
    reset_pulse_colours();
    set_text_color(choice_colour(pulses));
}

bool begin_words(const MenuRow& plate, const SlideBounds& bounds)
{
    if (plate.alpha == 0 || lies_between(plate.slide, bounds.gone_lower, bounds.gone_upper)) return false;
    set_style(f32(plate.alpha), plate.slide >= bounds.pulsing);
    return true;
}

bool begin_words(const MenuItem& plate, const TurnBounds& bounds)
{
    if (lies_between(plate.slide, bounds.gone_lower, bounds.gone_upper)) return false;
    set_style(lies_between(plate.slide, bounds.faint_lower, bounds.faint_upper) ? faint : opaque,
              plate.slide >= bounds.pulsing);
    return true;
}

void draw_title(const MenuItem& plate, Text title)
{
    set_text_alignment(AlignH::Left, AlignV::Middle);
    select_font_locked(title_font);
    set_text_color(normal_colour);
    const auto [x, y] = label_place(plate.transform.position);
    draw_centred(x, y, title);
}

void reset_pulse_colours() { set_text_pulse_colors(menu_pulse_colours[0], menu_pulse_colours[1]); }

void draw_answers(s32 x, s32 distance, s32 y, bool is_yes)
{
    for (const bool yes : {true, false}) {
        set_text_color(choice_colour(yes == is_yes));
        draw_centred(yes ? x - distance : x + distance, y, grouped_text(answer_texts, !yes));
    }
}

void end_labels()
{
    set_2d_alpha(-1);
    set_text_alignment(AlignH::Left, AlignV::Top);
    reset_pulse_colours();
    set_text_depth(-1);
}

}
