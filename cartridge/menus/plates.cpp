#include "cartridge/menus/plates.h"

#include "base/errors.h"
#include "cartridge/elements.h"
#include "cartridge/lettering/shapes.h"
#include "game/core/data/files.h"
#include "game/menus/backdrop.h"

#include <cmath>

namespace cartridge {

using namespace game;

static std::vector<void (*)(ModelFile&)>& additions()
{
    static std::vector<void (*)(ModelFile&)> all;
    return all;
}

MenuModels::MenuModels(void (*add)(ModelFile&)) { additions().push_back(add); }

void put_hints(const Global<frontend::ViewHints>& hints)
{
    frontend::ViewHints& at = *room(hints);
    at.y_of_one = hint_y, at.y_of_several = hint_y_of_view;
    at.first_button_x = choose_button_x, at.first_word_x = choose_word_x;
    at.second_button_x = back_button_x, at.second_word_x = back_word_x;
}

void put_text(Text place, std::string_view text) { put_text(place.address, text); }

void put_names(Ptr<Text> table, std::initializer_list<const char*> names)
{
    for (s32 i = 0; const char* name : names) table[i++] = free_text(name);
}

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

static Mesh sheet(f32 left, f32 right, f32 height, f32 slant, f32 texels_across, f32 texels_down)
{
    const f32 top = height / 2, s = texels_across - 1, t = texels_down - 1;
    return Mesh().quad({{left - slant, -top, 0}, {}, 0, t}, {{right - slant, -top, 0}, {}, s, t},
                       {{right + slant, top, 0}, {}, s, 0}, {{left + slant, top, 0}, {}, 0, 0});
}

constexpr u16 plate_texels = 16;

Model plate(f32 left, f32 right, f32 height, const char* image)
{
    return {{.mesh = sheet(left, right, height, height / 8, plate_texels / 4, plate_texels), .image = image}};
}

static Image plate_image(u32 upper, u32 lower, u32 edge)
{
    return paint(plate_texels, plate_texels, PixelFormat::Colour, PixelSize::Bits32,
                 [=](f32, f32 y) { return y > plate_texels - 2 ? rgb(edge) : mix(rgb(upper), rgb(lower), y / plate_texels); });
}

// A button's colour, from its middle outwards. Only the last step fades, so the edge is as fine as the screen.
constexpr u16 button_texels = 4;
constexpr f32 button_edge = button_texels - 2;

static Image button_image(u32 colour)
{
    return paint(button_texels, button_texels, PixelFormat::Colour, PixelSize::Bits32,
                 [=](f32 x, f32) { return rgb(colour, x < button_edge + 1); });
}

static Mesh button()
{
    constexpr s32 sides = 48;
    constexpr f32 radius = 12, soft = 0.7f, light = 0.88f, light_from_above = 0.12f;
    std::vector<Corner> edge, inside, middle;
    for (s32 i = 0; i <= sides; ++i) {
        const f32 angle = 2 * pi * f32(i) / sides;
        const Vec3 direction{std::cos(angle), std::sin(angle), 0};
        const Colour shade = rgb(0xFFFFFF) * (light + light_from_above * direction.y);
        edge.push_back({direction * radius, shade, button_edge + 1});
        inside.push_back({direction * (radius - soft), shade, button_edge});
        middle.push_back({{}, rgb(0xFFFFFF) * light});
    }
    return Mesh().loft({edge, inside, middle});
}

namespace {

// A button's letter and what the button does. They share an image of four bits, which has the finest texels.
class Hint {
    static constexpr u16 width = 208, height = 39;
    static constexpr s32 size = 46, spacing = size / 12;  // letters stand as far apart as in the rows
    static constexpr f32 texels_in_unit = 5.75f, letter_middle = choose_button_x - choose_word_x, word_left = -16.5f;

    const Shape letter, word;
    const s32 word_start = letter.width + 2, top = word.top - 1;

    Mesh part(f32 left, s32 first, s32 texels) const
    {
        const f32 right = left + f32(texels) / texels_in_unit, s = f32(first), s_end = f32(first + texels), t_end = height - 1;
        const f32 upper = f32(letter.top / 2 - top) / texels_in_unit, lower = upper - t_end / texels_in_unit;
        return Mesh().quad({{left, lower, 0}, {}, s, t_end}, {{right, lower, 0}, {}, s_end, t_end},
                           {{right, upper, 0}, {}, s_end, 0}, {{left, upper, 0}, {}, s, 0});
    }

public:
    Hint(const char* letter, const char* word)
        : letter(word_shape(letter, {size, 800})), word(word_shape(word, {size, 700}, spacing))
    {
        if (word_start + this->word.width >= width || this->word.height + 2 > height)
            base::fail("The hint %s has no room in its image", word);
    }

    // Such an image also darkens what it covers in part, for which the root makes up.
    Image image() const
    {
        return paint(width, height, PixelFormat::Intensity, PixelSize::Bits4, [this](f32 x, f32 y) {
            const s32 column = s32(x) - 1, line = s32(y) + top;
            return Colour{.red = std::sqrt(letter.at(letter.left + column, line) + word.at(column - word_start, line))};
        });
    }

    Mesh mesh() const
    {
        const s32 letter_texels = letter.width + 1;
        return part(letter_middle - f32(letter_texels) / texels_in_unit / 2, 0, letter_texels)
            .add(part(word_left, word_start, word.width + 1));
    }
};

}

static void add_hint(ModelFile& file, const char* name, const Hint& hint)
{
    file.images[name] = hint.image();
    file.models[name] = {{.mesh = hint.mesh(), .image = name, .see_through = true}};
}

// Four blades, so that it can be seen to spin.
static Model cursor()
{
    Mesh mesh;
    for (const Vec3 tip : {Vec3{22, 0, 0}, Vec3{0, 22, 0}, Vec3{-22, 0, 0}, Vec3{0, -22, 0}}) {
        const Vec3 aside = Vec3{-tip.y, tip.x, 0} * 0.35f, root = tip * 0.35f;
        mesh.triangle({{0, 0, -6}}, {tip}, {root + aside}).triangle({{0, 0, -6}}, {root - aside}, {tip, rgb(0xFF9040)});
    }
    return {{.mesh = mesh, .image = image_of_cursor}};
}

// Slanting stripes in the night sky's colours.
static Image backdrop()
{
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
        {image_of_a, button_image(0x3060E0)},
        {image_of_b, button_image(0x209848)},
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
    add_hint(file, "choose", {"A", "Choose"});
    add_hint(file, "back", {"B", "Back"});
    return file;
}

// Each picture is a little larger than its view. Two views are as wide as the screen, with the lens of half of it.
static void put_backdrop()
{
    put_text(0x801202E8, "backdrop");
    put<u32>(0x8011464C, 0xFFFFFFFF);
    const Ptr<MovingPicture> pictures = room<MovingPicture>(address_of(moving_pictures).address, 16);
    const Ptr<u32> flags = room<u32>(0x801145E4, 16);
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
    for (const auto add : additions()) add(models);
    put_resource(file::front_end_panels, models);
    put_backdrop();
});

}
