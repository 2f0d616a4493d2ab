/*
 * Builds the images and meshes that the front end's screens share, and offers helpers with which
 * those screens fill their own tables. Static MenuModels objects first register functions in
 * additions. When the subject "plates" runs, it makes the shared models, lets each registered
 * function add to the same ModelFile, and then puts the result in place as file::front_end_panels.
 * Screens find models and images by the names given here, so renaming one means changing the lists
 * of names too.
 */
#include "cartridge/menus/plates.h"

#include "base/errors.h"
#include "cartridge/elements.h"
#include "cartridge/lettering/shapes.h"
#include "game/core/data/files.h"
#include "game/menus/backdrop.h"

#include <cmath>

namespace cartridge {

using namespace game;

// The vector is a static variable inside a function, so it is built at the first call. A
// MenuModels object in another file can therefore register itself whatever order the files' static
// variables are initialised in.
static std::vector<void (*)(ModelFile&)>& additions()
{
    static std::vector<void (*)(ModelFile&)> all;
    return all;
}

// Only the pointer is kept, and the function runs later, in the subject "plates". As it is a plain
// function pointer, a lambda passed here can't capture anything.
MenuModels::MenuModels(void (*add)(ModelFile&)) { additions().push_back(add); }

// The places across are the same for one view and for several; the height is -60 for one and -61
// for several.
void put_hints(const Global<frontend::ViewHints>& hints)
{
    frontend::ViewHints& at = *room(hints);
    at.y_of_one = hint_y, at.y_of_several = hint_y_of_view;
    at.first_button_x = choose_button_x, at.first_word_x = choose_word_x;
    at.second_button_x = back_button_x, at.second_word_x = back_word_x;
}

void put_text(Text place, std::string_view text) { put_text(place.address, text); }

// A name's place in the list is the number that put_items stores as an item's model. Inserting a
// name in the middle shifts all later numbers, and the lists given to put_items have to follow.
// The table's length isn't checked.
void put_names(Ptr<Text> table, std::initializer_list<const char*> names)
{
    for (s32 i = 0; const char* name : names) table[i++] = free_text(name);
}

// The model "button" itself carries the letter A, so the second button owes its B to the image
// named here.
void put_images(const frontend::FixtureImages& images)
{
    put_text(images.title, image_of_title);
    put_text(images.cursor, image_of_cursor);
    put_text(images.first_button, image_of_a);
    put_text(images.second_button, image_of_b);
}

void put_images(const PlateImages& images)
{
    put_text(images.out, image_out);
    put_text(images.at_rest, image_at_rest);
}

// Texels are counted from 0, so an image of 16 lines runs from t = 15 at the bottom edge to t = 0
// at the top. The slant moves the lower edge left and the upper edge right: a plate from -100 to
// 100 with height 30 slants by 3.75, and its lower edge runs from -103.75 to 96.25.
static Mesh sheet(f32 left, f32 right, f32 height, f32 slant, f32 texels_across, f32 texels_down)
{
    const f32 top = height / 2, s = texels_across - 1, t = texels_down - 1;
    return Mesh().quad({{left - slant, -top, 0}, {}, 0, t}, {{right - slant, -top, 0}, {}, s, t},
                       {{right + slant, top, 0}, {}, s, 0}, {{left + slant, top, 0}, {}, 0, 0});
}

constexpr u16 plate_texels = 16;

// A few texels across are enough, since plate_image gives all texels of a line the same colour.
Model plate(f32 left, f32 right, f32 height, const char* image)
{
    return {{.mesh = sheet(left, right, height, height / 8, plate_texels / 4, plate_texels), .image = image}};
}

// Of the 16 lines the last two take the edge's colour; above them the upper colour turns gradually
// into the lower.
static Image plate_image(u32 upper, u32 lower, u32 edge)
{
    return paint(plate_texels, plate_texels, PixelFormat::Colour, PixelSize::Bits32,
                 [=](f32, f32 y) { return y > plate_texels - 2 ? rgb(edge) : mix(rgb(upper), rgb(lower), y / plate_texels); });
}

// All of a button's image is for its letter, but for the last two lines: its colour, and nothing. Between them it fades out.
constexpr u16 letter_texels = 44, button_lines = letter_texels + 2;

static Image button_image(const char* letter, u32 colour)
{
    const Shape shape = word_shape(letter, {letter_texels, 800});
    const auto colour_at = [&](f32 x, f32 y) {
        // Without this limit a letter that reaches below its square could stain the line of plain
        // colour, which the rings of the mesh show.
        const f32 ink = y < letter_texels ? shape.around_middle(x - letter_texels / 2, y - letter_texels / 2) : 0;
        Colour result = mix(rgb(colour), rgb(0xFFFFFF), ink);
        result.alpha = y < letter_texels + 1;
        return result;
    };
    return paint(letter_texels, button_lines, PixelFormat::Colour, PixelSize::Bits16, colour_at);
}

// A disc of two bands, with the letter on a square over its middle. The outermost ring uses the
// line without alpha and the next one, 0.7 units further in, the line of plain colour, so the rim
// fades softly. The innermost ring stops at 7 while the square reaches 8, which leaves no gap
// between them.
static Mesh button()
{
    constexpr s32 sides = 48;
    constexpr f32 radius = 12, soft = 0.7f, half_letter = 8, below_letter = half_letter - 1;
    const auto corner = [](const Vec3& at, f32 s, f32 t) { return Corner{at, rgb(0xFFFFFF) * (0.95f + 0.006f * at.y), s, t}; };
    std::vector<std::vector<Corner>> rings(3);
    // The last step repeats the first direction, so 48 sides take 49 corners and the ring closes.
    for (s32 i = 0; i <= sides; ++i) {
        const f32 angle = 2 * pi * f32(i) / sides;
        const Vec3 direction{std::cos(angle), std::sin(angle), 0};
        rings[0].push_back(corner(direction * radius, 0, button_lines - 1));
        rings[1].push_back(corner(direction * (radius - soft), 0, letter_texels));
        rings[2].push_back(corner(direction * below_letter, 0, letter_texels));
    }
    constexpr f32 last = letter_texels - 1;
    return Mesh().loft(rings).quad(
        corner({-half_letter, -half_letter, 0}, 0, last), corner({half_letter, -half_letter, 0}, last, last),
        corner({half_letter, half_letter, 0}, last, 0), corner({-half_letter, half_letter, 0}, 0, 0));
}

// An image of four bits has the finest texels.
static void add_word(ModelFile& file, const char* name, const char* word)
{
    constexpr u16 width = 192, height = 42;
    constexpr s32 size = 50, spacing = size / 12;  // letters stand as far apart as in the rows
    constexpr f32 texels_in_unit = 6.25f, left = -16.5f;
    const Shape shape = word_shape(word, {size, 700}, spacing);
    // The 2 stands for a margin of one texel on each side; the lookup below subtracts 1 from x and
    // y to match. A word that is too large stops the build of the models here instead of being cut
    // off.
    if (shape.width + 2 > width || shape.height + 2 > height) base::fail("The word %s has no room in its image", word);

    // Such an image also darkens what it covers in part, for which the root makes up.
    file.images[name] = paint(width, height, PixelFormat::Intensity, PixelSize::Bits4, [&](f32 x, f32 y) {
        return Colour{.red = std::sqrt(shape.at(s32(x) - 1, s32(y) - 1 + shape.top))};
    });
    const f32 capital = f32(word_shape("H", {size, 700}).height), from_baseline = f32(1 - shape.top) - f32(height - 1) / 2;
    const Mesh mesh = Mesh().add(sheet(0, (width - 1) / texels_in_unit, (height - 1) / texels_in_unit, 0, width, height),
                                 {left, (from_baseline - capital / 2) / texels_in_unit, 0});
    file.models[name] = {{.mesh = mesh, .image = name, .see_through = true}};
}

// Four blades, so that it can be seen to spin.
static Model cursor()
{
    Mesh mesh;
    for (const Vec3 tip : {Vec3{22, 0, 0}, Vec3{0, 22, 0}, Vec3{-22, 0, 0}, Vec3{0, -22, 0}}) {
        // For the tip at (22, 0, 0) the root is (7.7, 0, 0) and aside (0, 7.7, 0). The two
        // triangles share the edge from hub to tip and go round the same way; only one has an
        // orange tip, which sets the halves apart.
        const Vec3 aside = Vec3{-tip.y, tip.x, 0} * 0.35f, root = tip * 0.35f;
        mesh.triangle({{0, 0, -6}}, {tip}, {root + aside}).triangle({{0, 0, -6}}, {root - aside}, {tip, rgb(0xFF9040)});
    }
    return {{.mesh = mesh, .image = image_of_cursor}};
}

// Slanting stripes in the night sky's colours.
static Image backdrop()
{
    // The pattern repeats every 32 texels, the size of the image, so copies laid side by side show
    // no seam.
    const auto colour_at = [](f32 x, f32 y) { return rgb(std::fmod(x + y, 32.0f) < 16 ? 0x100E30 : 0x16123C); };
    return paint(32, 32, PixelFormat::Colour, PixelSize::Bits32, colour_at, 2);
}

static ModelFile shared_models()
{
    ModelFile file;
    file.images = {
        {image_at_rest, plate_image(0x3A3480, 0x282260, 0x1C1848)},
        {image_out, plate_image(0xA8306C, 0x6E2468, 0xFF9A40)},
        {image_of_title, plate_image(0x6E2468, 0x23195C, 0xFF9A40)},
        {image_of_cursor, plate_image(0xFFE860, 0xFFE860, 0xFFE860)},
        {image_of_a, button_image("A", 0x3060E0)},
        {image_of_b, button_image("B", 0x209848)},
        {"backdrop", backdrop()},
    };
    file.models = {
        {"narrow plate", plate(-60, 60)},
        {"plate", plate(-100, 100)},
        {"wide plate", plate(-135, 135)},
        {"title plate", plate(-110, 110, 28, image_of_title)},
        {"cursor", cursor()},
        {"button", {{.mesh = button(), .image = image_of_a, .see_through = true}}},
    };
    add_word(file, "choose", "Choose");
    add_word(file, "back", "Back");
    for (const std::string name : {"button", "choose", "back"}) {
        Model small = file.models.at(name);
        // This has to follow add_word, for at() throws if a name isn't there yet. Only the
        // positions shrink; the texels stay, so the small models use the same images.
        for (Mesh::Triangle& corners : small[0].mesh.triangles)
            for (Corner& corner : corners) corner.position *= small_hint_size;
        file.models["small " + name] = small;
    }
    return file;
}

// Each picture is a little larger than its view. Two views are as wide as the screen, with the lens of half of it.
static void put_backdrop()
{
    put_text(0x801202E8, "backdrop");
    put<u32>(0x8011464C, 0xFFFFFFFF);
    const Ptr<MovingPicture> pictures = room<MovingPicture>(address_of(moving_pictures).address, 16);
    const Ptr<u32> flags = room<u32>(0x801145E4, 16);
    // Pictures come in four groups of four, one group for each number of views. Picture 5 is view
    // 1 of 2 and gets flag 2; picture 3 would be view 3 of 1 and gets 0.
    for (s32 i = 0; i < 16; ++i) {
        const s32 views = i / 4 + 1, view = i % 4;
        const f32 half_width = views == 2 ? 2.02f : 1.01f;
        pictures[i] = {-half_width, half_width, 0.75f, -0.75f, 0.06f, 0, {}, {}};
        flags[i] = view < views ? 1 << view : 0;
    }
    const Ptr<ElementDescriptor> frames = room<ElementDescriptor>(0x801141D4, 4);
    for (s32 i = 0; i < 4; ++i) describe(frames[i], box_element, nullptr);
}

static const Subject plates("plates", [] {
    ModelFile models = shared_models();
    // All additions go into one file, so one that reuses a name replaces the model for every
    // screen.
    for (const auto add : additions()) add(models);
    put_resource(file::front_end_panels, models);
    put_backdrop();
});

}
