// The main menu, and the code for its hidden row.
#include "game/frontend/main_menu.h"

#include "cartridge/elements.h"
#include "cartridge/menus/plates.h"
#include "cartridge/texts.h"
#include "game/core/devices/controllers.h"
#include "game/frontend/codes.h"

namespace cartridge {

using namespace game;
using namespace frontend::main_menu;

// The empty text holds the place of row 5, so that "Extras" stays row 6.
static const Words words({{title_text, "Main menu"}},
                         {{row_texts, {"Race", "Records", "Settings", "Sound", "Screen position", "", "Extras"}}});

static const MenuModels models([](ModelFile& file) {
    file.models["main plate"] = plate(-105, 245);
    file.models["count plate"] = plate(-55, 75, 25);
    file.models["count marker"] = plate(-16, 16, 60);
    // One flat colour each, so the size of these images does not matter to their look.
    file.images["count"] = paint(16, 16, PixelFormat::Colour, PixelSize::Bits16, [](f32, f32) { return rgb(0x16123C); });
    file.images["marker"] = paint(16, 16, PixelFormat::Colour, PixelSize::Bits16, [](f32, f32) { return rgb(0xD0502C); });
});

static void put_code()
{
    frontend::ButtonSequence& code =
        *room<frontend::ButtonSequence>(address_of(frontend::button_sequences[extras_code]).address);
    // Left twice, right twice, left, right.
    for (const u32 button : {button_left, button_left, button_right, button_right, button_left, button_right}) {
        // The number of steps is also the next free place. It must be 0 before the loop, and is 6
        // after it.
        code.pressed[code.steps] = button;
        code.steps += 1;
    }
}

static const Subject subject("main menu", Section::FrontEnd, [] {
    describe(*room(panel), drawn_by_itself, draw_menu_panel);
    // Five rows are offered from the start; nothing is put for the rows after them.
    put(offered, 1, 1, 1, 1, 1);
    put_names(room(model_names),
              {"main plate", "count plate", "title plate", "button", "choose", "back", "cursor", "count marker"});
    // Places in the list of names above: ten main plates, then the count plate, the title, two
    // buttons with their words, the cursor and the count marker. The button, 3, is used twice.
    put_items(room(items), {0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1, 2, 3, 4, 3, 5, 6, 7});
    *room(layout) = {.scale = 1, .spacing = 38, .x = -70, .top = 95, .depth = 300, .cursor_depth = 225};
    *room(motion) = {plate_speed, plate_threshold, 0.97f, plate_out, cursor_spin, cursor_size, 0.5f};
    *room(fixture_places) = hints_at(hint_y).places();
    room(label_bounds)->pulsing = plate_threshold;
    put(passing_music_fade, 0.5);
    put(colour, 0xFFFFFFFF);
    for (const Text format : {plain_number_format, number_format}) put_text(format, "%d");
    put_images(fixture_images);
    put_images(row_images);
    // Both states get the same image, as do those of the marker, so neither changes its picture
    // when it comes to rest.
    for (const Text image : {count_images.out, count_images.at_rest}) put_text(image, "count");
    for (const Text image : {marker_images.out, marker_images.at_rest}) put_text(image, "marker");
    put_code();
});

}
