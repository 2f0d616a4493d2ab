#include "game/frontend/list.h"

#include "game/frontend/screens.h"
#include "game/text/font.h"
#include "game/text/text_layer.h"
#include "game/text/text_style.h"

namespace game::frontend {

void place_fixtures(Ptr<MenuRow> fixtures, const FixtureImages& images, const FixturePlaces& at)
{
    place_title(fixtures[TitlePlate], images.title, at.tilt);
    set_item_image(fixtures[CursorItem], images.cursor);
    place_button_hint(fixtures[FirstButtonItem], fixtures[FirstWordItem], images.first_button, at.tilt, at.first_button_x,
                      at.first_word_x, at.first_y);
    rotate_matrix_z(at.first_word_turn, fixtures[FirstWordItem].transform.rotation);
    place_button_hint(fixtures[SecondButtonItem], fixtures[SecondWordItem], images.second_button, at.tilt, at.second_button_x,
                      at.second_word_x, at.second_y);
}

bool begin_words(const MenuRow& plate, const SlideBounds& bounds)
{
    if (plate.alpha == 0 || lies_between(plate.slide, bounds.gone_lower, bounds.gone_upper)) return false;
    set_2d_alpha(f32(plate.alpha));
    reset_pulse_colours();
    set_text_color(plate.slide < bounds.pulsing ? normal_colour : pulsing_colour);
    return true;
}

LabelPlace words_place(const MenuItem& plate, f32 pixels_to_the_left)
{
    const auto [x, y] = label_place(plate.transform.position);
    return {truncate(f32(x) - pixels_to_the_left), y};
}

void draw_title(const MenuItem& plate, Text title)
{
    set_text_alignment(AlignH::Left, AlignV::Middle);
    select_font_locked(title_font);
    set_text_color(normal_colour);
    const auto [x, y] = label_place(plate.transform.position);
    draw_centred(x, y, title);
}

}
