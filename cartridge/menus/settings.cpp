// The screens for the settings, the sound and the picture's position.
#include "cartridge/elements.h"
#include "cartridge/menus/plates.h"
#include "cartridge/texts.h"
#include "game/menus/settings/general_settings.h"
#include "game/menus/settings/screen_position.h"
#include "game/menus/settings/sound_screen.h"

namespace cartridge {

using namespace game;

static const Words words({{settings_screen::title_text, "Settings"},
                          {sound_screen::title_text, "Sound"},
                          {position_screen::title_text, "Screen position"},
                          {13, "Car markers"},
                          {14, "View icons"},
                          {15, "Map"},
                          {16, "Radar"},
                          {17, "Clock"},
                          {18, "Time left"},
                          {19, "Rev counter"},
                          {20, "Speed"},
                          {21, "Distance"},
                          {22, "Place"},
                          {23, "Gear"},
                          {24, "Kilometres"},
                          {25, "Language"},
                          {sound_screen::music_of_track_text, "By track"}},
                         {{switch_texts, {"Off", "On"}},
                          {sound_screen::row_texts, {"Effects volume", "Music volume", "Music", "Output"}},
                          {sound_screen::output_texts, {"STEREO", "MONO"}},
                          {position_screen::row_texts, {"Up and down", "Left and right", "", "Reset"}}});

static const MenuModels models([](ModelFile& file) {
    file.models["setting plate"] = plate(-112, 150);
    file.models["value plate"] = plate(-78, 85);
    // The settings' words are drawn at a depth behind the plates, which must therefore leave no depth of their own.
    for (const char* name : {"setting plate", "value plate"}) file.models[name][0].see_through = true;
});

constexpr ColumnMotion column_motion{plate_threshold, plate_speed, plate_out, cursor_spin};

static void put_page(const SettingsPage& page, const char* button = "button", const char* word = "back",
                     const frontend::HintRow& hints = hints_at(low_hint_y))
{
    enum Model : s32 { Row, Value, Title, Cursor, Button, Word, count };
    put_names(room<Text>(page.models.names.address, count),
              {"setting plate", "value plate", "title plate", "cursor", button, word});
    const Ptr<MenuRow> items = room<MenuRow>(page.items.address, page.item_count());
    for (s32 row = 0; row < 2 * page.rows; ++row) put_items(items + row, {row < page.rows ? Row : Value});
    put_items(items + 2 * page.rows, {Cursor, Button, Word, Title});
    *room(page.hints) = {0, hints.y, hints.second_button_x, hints.second_word_x};
    put(page.models.colour, 0xFFFFFFFF);
    put_text(page.cursor_image, image_of_cursor);
    put_text(page.button_image, image_of_b);
    put_images(page.row_images);
    for (const Text format : {page.panel_title_format, page.title_format}) put_text(format, "Controller %d %s");
}

// The first opens the panels, and the second draws on them.
static void describe_pair(Ptr<ElementDescriptor> elements, Ptr<UpdateElement> open, Ptr<UpdateElement> draw)
{
    describe(elements[0], box_element, open);
    describe(elements[1], drawn_by_itself, draw);
}

static const Subject general("settings screen", [] {
    using namespace settings_screen;
    put_page(page);
    put_text(title_image, image_of_title);
    describe(*room(column_element), drawn_by_itself, draw_settings_list);
    describe(*room(list_element), drawn_by_itself, draw_settings_list);
    // There is only one language.
    const Ptr<s32> rows = room(offered);
    for (s32 row = 0; row < row_count; ++row) rows[row] = row != language_row;
    put(row_colour, 0xFFFFFFFF);
    *room(motion) = {cursor_spin, plate_threshold, column_depth / column_cursor_depth, plate_speed, plate_out};
    room(labels)->pulsing_from = plate_threshold;
});

static const Subject sound("sound screen", [] {
    using namespace sound_screen;
    put_page(page);
    put_text(title_image, image_of_title);
    describe(*room(column_element), drawn_by_itself, draw_settings_summary);
    describe_pair(room(list_elements), open_settings_summary_panel, draw_settings_summary);
    const Ptr<Text> names = room(song_names);
    for (s32 song = 0; song < song_count; ++song) names[song] = free_text("Song " + std::to_string(song + 1));
    for (s32 row = 0; row < 2; ++row) {
        put_text(list_formats[row], "%d");
        put_text(column_formats[row], "%d");
        put_text(widest_volumes[row], "10");
    }
    put(cursor_scale, 1);
    *room(motion) = column_motion;
    *room(fades) = {0.5f, 0.1f, 0.5f, 0.1f, 0.1f, 0.1f};
    room(label_bounds)->pulsing = plate_threshold;
});

static const Subject position("screen position", [] {
    using namespace position_screen;
    put_page(page, "small button", "small back", small_hints);  // below the test pattern
    put_text(word_image, "back");
    describe_pair(room(column_elements), open_options_overlay_panels, draw_options_overlay);
    describe_pair(room(list_elements), open_options_overlay_panels, draw_options_overlay);
    put(offered, 1, 1, 0, 1);
    for (const OffsetFormat& offset : {list_formats[0], list_formats[1], column_formats[0], column_formats[1]}) {
        put_text(offset.format, "%s%d");
        put_text(offset.positive, "+");
    }
    for (const Text widest : {widest_offset_tested, widest_offset}) put_text(widest, "+32");
    put(cursor_scale, 1);
    *room(motion) = column_motion;
    room(label_bounds)->pulsing = plate_threshold;
});

}
