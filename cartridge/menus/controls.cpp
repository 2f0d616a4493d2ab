/*
 * Draws pictures of the pad's controls and fills in what the game needs to show its menus of
 * controls, in the front end and over races. One table decides both: a picture's place in it is
 * the cell in which picture_row draws it, and the same place is stored under the control's number
 * for the game to find. The row is drawn in two sizes, the smaller for split screens, and once
 * more in finer detail for each. The names of images and models that go into the model file must
 * match those written into the game's texts.
 */
#include "cartridge/menus/controls.h"

#include "cartridge/elements.h"
#include "cartridge/finer.h"
#include "cartridge/lettering/shapes.h"
#include "cartridge/menus/plates.h"
#include "cartridge/texts.h"
#include "game/menus/controls/labels.h"
#include "game/menus/controls/scene.h"
#include "game/menus/controls/screen.h"

#include <cmath>

namespace cartridge {

using namespace game;
using namespace controls;

namespace {

// Single bits, so that one picture can have several arrows.
enum Arrow : u32 { Up = 1, Down = 2, Left = 4, Right = 8 };

struct Picture {
    s32 number;  // of its control
    u32 colour;
    bool is_round;
    // Empty for none, but not null, as its first character is read.
    const char* letter;
    u32 arrows = 0;
};

}

static const Words words({{invitation_text, "Press A to change your controls"}},
                         {{row_texts,
                           {"Accelerate", "Brake", "Steer", "Gear up", "Gear down", "Reverse", "Back on track", "Camera", "",
                            "Fire, wings", "Rumble", "Usual controls"}},
                          {rumble_texts, {"Off", "Gentle", "Strong"}}});

constexpr u32 grey = 0x686878, yellow = 0xC89010, dark = 0x404858;
constexpr const char *large_pictures = "controls", *small_pictures = "controls 2";

// Only these controls can be bound. The right of the pad belongs to an action that has no row.
constexpr Picture pictures[] = {
    {1, 0x3060E0, true, "A"},
    {2, 0x209848, true, "B"},
    {7, grey, false, "Z"},
    {8, grey, false, "L"},
    {9, grey, false, "R"},
    {10, dark, false, "", Up},
    {11, dark, false, "", Down},
    {14, yellow, true, "", Up},
    {15, yellow, true, "", Down},
    {16, yellow, true, "", Left},
    {17, yellow, true, "", Right},
    {19, grey, true, "", Up | Down | Left | Right},
    {25, grey, true, "", Left | Right},
    {pedal_stick_picture, grey, true, "", Up | Down},
    {clash_picture, 0xE02820, true, "!"},
};

// From -1 to 1 across the picture. One arrow fills its middle, and several point outwards.
static bool is_in_arrow(u32 arrows, f32 right, f32 down)
{
    // A lone arrow reaches from -0.35 to 0.6 and is up to about 0.62 to either side of its axis;
    // one of several keeps to the rim, from 0.35 to 0.85, and leaves the middle free.
    const bool alone = std::has_single_bit(arrows);
    const f32 tip = alone ? 0.6f : 0.85f, foot = alone ? -0.35f : 0.35f;
    const auto points = [&](Arrow arrow, f32 along, f32 across) {
        // The width shrinks to nothing at the tip, and beyond it the limit is negative, so no test
        // for the tip is needed. For a lone arrow, halfway along 0 gives 0.65 * 0.6 = 0.39 to
        // either side.
        return arrows & arrow && along > foot && std::abs(across) < 0.65f * (tip - along);
    };
    return points(Up, -down, right) || points(Down, down, right) || points(Left, -right, down) || points(Right, right, down);
}

static Image picture_row(s32 size)
{
    constexpr s32 cells = 16;  // so that the lines of the image are whole words of the texture memory
    // Pictures without a letter get an empty shape, so that one number finds both the picture and
    // its letter.
    std::vector<Shape> letters;
    for (const Picture& picture : pictures)
        letters.push_back(*picture.letter ? word_shape(picture.letter, {size * 6 / 7, 750}, 0) : Shape());
    const f32 radius = f32(size) / 2;
    const auto colour_at = [&](f32 x, f32 y) {
        const auto cell = std::size_t(s32(x) / size);
        // There are fifteen pictures for sixteen cells; the last stays clear.
        if (cell >= letters.size()) return rgb(0, 0);
        const Picture& picture = pictures[cell];
        // Measured from the middle of the cell. With a size of 14, x = 20.5 falls into cell 1, 6.5
        // from its left edge, so right is -0.5.
        const f32 right = std::fmod(x, f32(size)) - radius, down = y - radius;
        // Letters are placed in pixels, arrows in parts of the radius. The two are added, so a
        // picture should have one or the other.
        const f32 ink = letters[cell].around_middle(right, down) + is_in_arrow(picture.arrows, right / radius, down / radius);
        Colour colour = mix(rgb(picture.colour), rgb(0xFFFFFF), ink);
        // The larger limit passes the sides of the cell and cuts only its corners. With a radius
        // of 7 it is 8.75, while a corner lies 9.9 from the middle.
        colour.alpha = std::hypot(right, down) < radius * (picture.is_round ? 1 : 1.25f);
        return colour;
    };
    return paint(u16(size * cells), u16(size), PixelFormat::Colour, PixelSize::Bits32, colour_at, 3);
}

constexpr s32 large_size = 14, small_size = 10;

void add_control_pictures(ModelFile& file)
{
    // Painted once, however many files take the pictures.
    static const Image large = picture_row(large_size), small = picture_row(small_size);
    file.images[large_pictures] = large;
    file.images[small_pictures] = small;
}

static const FinerPack finer_controls("menus", [] {
    std::vector<FinerImage> rows;
    // Pairs each row with the same row drawn larger, both from one function, so that the cells
    // stay in step.
    for (const s32 size : {large_size, small_size}) rows.push_back({picture_row(size), picture_row(finer_texels * size)});
    return rows;
});

// The pictures lie at a depth behind the plates, which must therefore leave none of their own.
static const MenuModels models([](ModelFile& file) {
    add_control_pictures(file);
    file.models["action plate"] = plate(-96, 222);
    file.models["rumble plate"] = plate(-76, 112);
    file.models["level plate"] = plate(-60, 62);
    file.models["usual plate"] = plate(-116, 202);
    file.models["action plate"][0].see_through = true;
});

// Needs 1 + players * lines * 2 free slots: 81 for the front end, 21 for one view, 41 for split
// screens.
static void put_elements(Ptr<ElementDescriptor> element, s32 players, s32 lines)
{
    // The menu itself takes the first slot; the pictures move on before they write.
    describe(*element, drawn_by_itself, draw_controls_menu);
    const Text image = free_text(large_pictures);
    // Each line has two elements, a picture and its mark. Line, flags and player share one number,
    // with the player shifted above the rest.
    for (s32 player = 0; player < players; ++player)
        for (s32 line = 1; line <= lines; ++line)
            for (const s32 mark : {0, picture_is_mark})
                describe(*++element, image, update_controls_menu_icon,
                         line | mark | picture_is_new | player << picture_player_shift);
}

static void put_panels()
{
    const auto all = room(panels);
    // The last two numbers are the middle of the panel: 70 + 180 / 2 = 160 and 8 + 204 / 2 = 110.
    all[0][0] = {70, 8, 180, 204, 160, 110};
    for (s32 views = 2; views <= 4; ++views)
        for (s32 view = 0; view < views; ++view) {
            // Two views lie one above the other, three or four in two columns. View 3 of four has
            // its middle at 240 and its top at 113, so its panel runs from 164 to 316.
            const s32 middle = views == 2 ? 160 : 80 + 160 * (view % 2), top = 3 + 110 * (views == 2 ? view : view / 2);
            all[views - 1][view] = {middle - 76, top, 152, 104, middle, top + 58};
        }
}

static void put_column()
{
    // The empty names keep the places of those after them: the rumble plate is 9 and the usual
    // plate 10.
    put_names(room(model_names), {"action plate", "title plate", "level plate", "cursor", "button", "back", "", "", "",
                                  "rumble plate", "usual plate"});
    const auto all = room(items);
    // The first twelve items follow row_texts: ten action plates, then rumble and usual controls.
    // Level, title, cursor, button and back come after them.
    for (s32 player = 0; player < 4; ++player)
        put_items(address_of(all[player][0]), {0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 9, 10, 2, 1, 3, 4, 5});
    *room(motion) = {cursor_spin, cursor_size, plate_threshold, plate_speed, plate_out};
    *room(furniture) = {0, {back_button_x, hint_y_of_view, hint_y}, {back_word_x, hint_y_of_view, hint_y}, {1, 1.15f, 1.15f}};
    room(label_limits)->pulsing_from = plate_threshold;
    put(colour, 0xFFFFFFFF);
    put(row_colour, 0xFFFFFFFF);
    put_text(title_image, image_of_title);
    put_text(cursor_image, image_of_cursor);
    put_text(button_image, image_of_b);
    put_images(row_images);
}

static const Subject subject("controls", [] {
    put_elements(room(front_end_elements), 4, 10);
    put_elements(room(one_view_elements), 1, 10);
    put_elements(room(split_screen_elements), 4, 5);
    put_panels();
    put_column();
    put_text(numbered_title_format, "Controller %d %s");
    put_text(split_screen_pictures, small_pictures);
    const Ptr<s32> cells = room(picture_cells);
    const Ptr<u8> offered = room(can_be_bound);
    for (s32 cell = 0; const Picture& picture : pictures) {
        // Found by the control's number, not by its place: Z is control 7 and third in the table,
        // so cells[7] is 2.
        cells[picture.number] = cell++;
        // Numbers from pedal_stick_picture on have a picture but are not offered for binding.
        if (picture.number < pedal_stick_picture) offered[picture.number] = 1;
    }
});

}
