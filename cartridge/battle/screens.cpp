// What the views show in a battle and in a trick race.

#include "cartridge/battle/arms.h"
#include "cartridge/elements.h"
#include "cartridge/finer.h"
#include "cartridge/hud/images.h"
#include "cartridge/lettering/shapes.h"
#include "cartridge/texts.h"
#include "cartridge/tracks/scenery/shapes.h"
#include "game/battle/screens/arena_screen.h"
#include "game/battle/screens/battle_screen.h"
#include "game/battle/screens/icons.h"
#include "game/battle/screens/notices.h"
#include "game/battle/screens/trick_screen.h"
#include "game/core/data/files.h"

#include <cmath>

namespace cartridge {

using namespace game;
using namespace battle;

namespace {

// One view's rectangle on the screen, in pixels. Two views lie one above the other; three or four
// take quarters, filled row by row. View(4, 3) starts at 160, 110, View(2, 1) at 0, 110. Distances
// given for a quarter grow by 1.25 in a half and by 1.5 in the whole, with fractions cut off.
struct View {
    s32 left, top, width, height;

    View(s32 views, s32 view)
        : left(views > 2 ? view % 2 * 160 : 0),
          top((views > 2 ? view / 2 : view) * 110),
          width(views > 2    ? 160
                : views == 2 ? 240
                             : 320),
          height(views > 1 ? 110 : 220)
    {}

    // All is larger in a larger view. Distances are given for a quarter.
    s32 scaled(s32 pixels) const { return pixels * (width + 160) / 320; }

    // Quarters keep things at the screen's edges, away from where they meet.
    HudPlace at_edge(s32 inwards, s32 down) const { return {left ? left + width - scaled(inwards) : scaled(inwards), y(down)}; }
    // A half is 240 wide, so its middle is at 120, not at 160.
    HudPlace in_middle(s32 down) const { return {left + width / 2, y(down)}; }
    // A negative distance counts up from the lower edge: -14 gives 206 in the lower quarters, 110
    // - 14 + 110, and 199 in a single view, where 14 becomes 21.
    s32 y(s32 down) const { return top + scaled(down) + (down < 0 ? height : 0); }
};

}

constexpr Colour night = rgb(0x0A0A20);
constexpr s32 bar_width = 80, bar_height = 9;
constexpr f32 bar_ends = 3;  // beyond what the game fills, so that the slant leaves its first columns whole
constexpr f32 emblem_radius = 16;
constexpr u16 label_width = 128, label_height = 24;
constexpr const char *bar_frame = "health frame", *bar_filling = "health";

// The place in this table is the trick's number. The name serves as lettering, as the name of the
// image and model, and as the text by which the marker finds its model.
constexpr struct {
    const char* name;
    u32 colour;
} tricks[trick_kinds] = {{"BACK FLIP", 0xFFD050}, {"FRONT FLIP", 0xFFA848}, {"LEFT ROLL", 0x78D0FF}, {"RIGHT ROLL", 0x90B0FF},
                         {"SPIN", 0x78E888},      {"TWIST", 0xFF88C8},      {"2 WHEELS", 0xC8A8FF},  {"WHEELIE", 0xD0F060},
                         {"NOSE RIDE", 0x68E8D0}, {"BIG AIR", 0xF0F0FF}};

// A point sets out from the middle of the text that tells of it, which therefore has two empty lines below.
static const Words words({{own_fault_text, "Your own fault"},
                          {wrecked_by_text, "Wrecked by %s\n\n"},
                          {no_wings_text, "Without wings"},
                          {little_wings_text, "Hardly any wings"},
                          {multiplier_text, "Combo"}},
                         {{combo_bonus_texts,
                           {"Three kinds", "Four kinds", "Five kinds", "Six kinds", "Seven kinds", "Eight kinds", "Nine kinds",
                            "Every trick there is", "Pure spins", "Pure rolls", "Pure flips"}}});

// Pixels for each foot at the icons' depth.
constexpr f32 pixels_in_foot(s32 view_width) { return f32(view_width) / 2 / icon_depth; }

// Fills a triangle: row views - 1 gets as many places as there are views, and the rest of the row
// is left alone. The function must be a plain one or a lambda without captures, so that it
// converts to the pointer.
template <class Table> static void put_places(const Table& variable, HudPlace (*place_in_view)(const View&))
{
    const auto places = room(variable);
    for (s32 views = 1; views <= most_fighters; ++views)
        for (s32 number = 0; number < views; ++number) {
            const HudPlace place = place_in_view(View(views, number));
            places[views - 1][number].x = place.x;
            places[views - 1][number].y = place.y;
        }
}

// A slanted slot, with room for the bar between the margins.
static Image health_image(bool is_frame, s32 texels)
{
    return smooth(bar_width, bar_height, texels, [=](f32 x, f32 y) {
        // The middle shifts with the height: at the top edge it lies 1.8 pixels right of the
        // centre, at the bottom 1.8 left, which makes the slant.
        const f32 down = y - bar_height / 2.0f, aside = std::abs(x - bar_width / 2 + 0.4f * down);
        // The distance to the nearest border, sideways or up and down, and negative outside the
        // slot. Frame and filling both use it, so their edges run parallel.
        const f32 inside = std::min(bar_width / 2 - health_bar_margin + bar_ends - aside, bar_height / 2.0f - std::abs(down));
        if (is_frame) return inside < 0 ? rgb(0x0A0A20, 0) : inside < 1 ? rgb(0xC8C8F0, 0.8f) : rgb(0x0A0A20, 0.7f);
        // Columns count from where the game starts to fill. The first four are evenly bright;
        // after them the eighth column of each group is darkened as a tick, and the light fades
        // downwards from about 1.17 to 0.54.
        const s32 column = s32(x) - health_bar_margin;
        const f32 light = column < 4 ? 1 : (column % 8 == 7 ? 0.6f : 1) * (0.85f - 0.07f * down);
        // The filling starts 2 pixels inside the border, which leaves the frame's bright rim and a
        // dark line around it.
        return Colour{.alpha = f32(inside >= 2)} * light;
    });
}

// Pairs a picture with its finer twin. The first of a pair comes from the same call as in
// battle_pictures, so the two agree; changing the arguments in one place alone would part them.
static const FinerPack finer_bar("race screen", [] {
    std::vector<FinerImage> all;
    for (const bool is_frame : {true, false}) all.push_back({health_image(is_frame, 1), health_image(is_frame, finer_texels)});
    return all;
});

// Dark, so that the score can be read on it.
static Model emblem(const Colour& colour)
{
    // From outside inwards: a dark rim 1 wide, a band of the team's colour 3.5 wide, and a centre
    // with a fifth of that colour.
    const Ring outline[] = {
        {emblem_radius, 0, night}, {emblem_radius - 1, 0, colour}, {emblem_radius - 4.5f, 0, mix(night, colour, 0.2f)}, {0, 0}};
    // Six sides make a hexagon. The lathe turns about y, and the matrix sends y to -z, so the
    // emblem stands upright and shows its face.
    return {{Mesh().add(lathe(outline, 6), {}, {{0, 1, 0}, {0, 0, -1}, {-1, 0, 0}})}};
}

// Used both for entering the models and for telling the game their names, so the two cannot drift
// apart.
static std::string emblem_name(s32 team) { return "emblem " + std::to_string(team); }

static ModelFile battle_pictures()
{
    ModelFile file{.images = {{bar_frame, health_image(true, 1)}, {bar_filling, health_image(false, 1)}}};
    for (s32 team = 0; team < most_fighters; ++team) file.models[emblem_name(team)] = emblem(player_colours[team]);
    return file;
}

// A slanted plate that ends at its origin, where the count begins. A unit is a texel.
static void add_label(ModelFile& file, const char* name, const Colour& colour)
{
    constexpr f32 half_height = 10.5f, slant = 2.5f, margin = 7;
    const Shape word = word_shape(name, {19, 850, true}, 0);
    // The image holds brightness alone: 1 on the plate and 0.07 in the letters. The colour comes
    // from the corners, which tints the plate and leaves the letters nearly black.
    Image image = paint(label_width, label_height, PixelFormat::Intensity, PixelSize::Bits8, [&](f32 x, f32 y) {
        return Colour{.red = 1 - 0.93f * word.around_middle(x - label_width / 2, y - label_height / 2)};
    });
    image.flags = image_ends_in_s | image_ends_in_t;
    file.images[name] = image;

    const f32 half_width = f32(word.width) / 2 + margin;
    // The image is looked up with x before the shift, so the word stays around 64, 12, the image's
    // middle. Only the position moves, which lines up labels of different lengths by their right
    // ends. With margin and slant, a word wider than 109 would reach past the image. The plate is
    // lit from 0.8 at the bottom to 1 at the top.
    const auto corner = [&](f32 side, f32 up) {
        const f32 x = side * half_width + up * slant, y = up * half_height;
        return Corner{
            {x - half_width + 2 * margin, y, 0}, colour * (0.9f + 0.1f * up), label_width / 2 + x, label_height / 2 - y};
    };
    file.models[name] = {{.mesh = Mesh().quad(corner(-1, -1), corner(1, -1), corner(1, 1), corner(-1, 1)), .image = name}};
}

static ModelFile trick_pictures()
{
    ModelFile file;
    for (const auto& [name, colour] : tricks) add_label(file, name, rgb(colour));
    return file;
}

static void put_icons()
{
    // One bit for each of four views, so that several can be joined in one number.
    put(view_bits, 1, 2, 4, 8);
    // The first power has no icon, hence the null.
    put(power_icon_names, nullptr, free_text(translucency_icon), free_text(shield_icon));
    const auto emblems = room(team_emblem_names);
    for (s32 team = 0; team < most_fighters; ++team) emblems[team] = free_text(emblem_name(team));

    put(weapon_icon_colour, 0xFFFFFFFF);
    put(weapon_icon_scale, 0.1f);
    // A thing drawn further off looks smaller, so the ratio of the depths gives the wave the same
    // size on the screen as the other icons.
    put(wave_icon_scale, 0.1f * wave_icon_depth / icon_depth);
    put(power_icon_scale, 0.07f);
    // Pixels wanted, turned into feet at the icons' depth and divided by the model's radius: the
    // emblem gets a radius of 12 pixels in a view 240 wide and 11 in a quarter.
    put(large_emblem_scale, 12 / pixels_in_foot(240) / emblem_radius);
    put(small_emblem_scale, 11 / pixels_in_foot(160) / emblem_radius);
    put_places(score_places, [](const View& view) { return view.at_edge(14, 13); });
    put_places(power_icon_places, [](const View& view) { return view.at_edge(14, 36); });
    put_places(weapon_icon_places, [](const View& view) { return view.at_edge(27, -14); });
}

// The first bar without a player ends the group, so the texts come before the bars.
static const Subject battle_screen("battle screen", Section::Battle, [] {
    static const ModelFile pictures = battle_pictures();
    put_resource(file::battles, pictures);
    put_icons();

    // Two elements draw counts and scores for everybody; then come two for each player, the frame
    // before its filling.
    const auto elements = room(battle_descriptors);
    describe(elements[0], drawn_by_itself, draw_ammo_counts);
    describe(elements[1], drawn_by_itself, draw_mode6_scores);
    const Text images[] = {free_text(bar_frame), free_text(bar_filling)};
    const auto colours = room(health_colours);
    for (s32 player = 0; player < most_fighters; ++player)
        for (s32 part = 0; part < 2; ++part) {
            // The argument packs the player above the lowest four bits and the part into them. For
            // player 1, elements 4 and 5 get 16 and 17.
            describe(elements[2 + 2 * player + part], images[part], draw_health_bar, player << 4 | part);
            // Sets the alpha alone and leaves red, green and blue as they are.
            colours[player][part].alpha = 255;
        }
    *room(health_steps) = {0.8f, 0.6f, 0.4f, 0.2f};
    put_places(health_bar_places, [](const View& view) { return view.in_middle(9); });

    for (const Text format : {ammunition_format, score_format}) put_text(format.address, "%d");
    put_text(fault_notice.address, "-1");
    put_text(point_notice.address, "+1");
});

static const Subject trick_screen("trick screen", Section::Battle, [] {
    static const ModelFile pictures = trick_pictures();
    put_resource(file::tricks, pictures);
    describe(*room(trick_descriptors), drawn_by_itself, draw_mode4_scores);

    // These are the names under which add_label entered the models, taken from the same table.
    const auto names = room(trick_marker_names);
    for (s32 trick = 0; trick < trick_kinds; ++trick) names[trick] = free_text(tricks[trick].name);
    put(trick_marker_colour, 0xFFFFFFFF);
    *room(combo_rules) = {.scale_in_two_views = 8 / pixels_in_foot(240) / label_height,
                          .scale = 8 / pixels_in_foot(160) / label_height,
                          .fading_seconds = 1,
                          .marker_seconds = 2.5f,
                          .text_seconds = 2.5f};

    // The first colour of a pair is the dark ground, the second the player's own. Each is written
    // as one whole word.
    const auto colours = room(trick_panel_colours);
    for (s32 player = 0; player < most_fighters; ++player) {
        *address_of(colours[player][0]).as<u32>() = rgb(0x0A0A20, 0.7f).word();
        *address_of(colours[player][1]).as<u32>() = player_colours[player].word();
    }
    put_places(trick_panel_places, [](const View& view) { return view.in_middle(11); });
    // Views on the right half of the screen need a larger indent, 24 against 11, because there it
    // counts from the right edge.
    put_places(trick_icon_places, [](const View& view) { return view.at_edge(view.left ? 24 : 11, 10); });
    put_places(combo_places, [](const View& view) {
        // In a left quarter the text stays at 44, near the outer edge. Elsewhere it hangs from the
        // right edge: at 297 in a right quarter, 212 in a half and 286 in a single view, where 23
        // is scaled to 34.
        const bool keeps_left = view.width == 160 && !view.left;
        return HudPlace{keeps_left ? 44 : view.left + view.width - view.scaled(23), view.y(-10)};
    });

    put_text(widest_trick_score.address, "0000000");
    put_text(trick_count_format.address, "x%d");
    for (const Text format : {combo_format, trick_score_format}) put_text(format.address, "%d");
    for (const Text format : {rising_multiplier_format, multiplier_format}) put_text(format.address, "%s x%d");
    put_text(trick_marker_format.address, "%s");
});

}
