// The screen of the series, and its trophies.

#include "cartridge/elements.h"
#include "cartridge/menus/plates.h"
#include "cartridge/texts.h"
#include "game/core/data/files.h"
#include "game/frontend/series/code_entry.h"
#include "game/frontend/series/labels.h"
#include "game/text/text_bank.h"

namespace cartridge {

using namespace game;
using namespace frontend::series;

static const Words::Texts texts = {
    {code_text, "Enter your code"},
    {wrong_code_text, "This code is not right"},
    {question_text, "A new series ends the one that you are driving. Begin it?"},
    {running_text, "Series in progress"},
    {over_text, "Series completed"},
    {one_race_text, "race"},
    {races_text, "races"},
    {before_races_run, ""},
    {behind_races_run, " driven"},
    {before_races_left, ""},
    {behind_races_left, " to go"},
    {before_place, "You are in "},
    {before_final_place, "You finished in "},
    {place_text, "place"},
    {before_points, ""},
    {no_places_text, "The code doesn't tell this race's places"},
    {race_text, "Race"},
};

static const Words words(texts, {{row_texts, {"Continue", "Standings", "New series", "Enter a code"}},
                                 {series_names, {"Rookie", "Club", "Expert", "Master"}}});

// A cup with two handles on a dark foot.
static Model trophy(const Colour& metal)
{
    constexpr s32 sides = 14;
    constexpr struct {
        f32 height, radius;
    } outline[] = {{5, 6}, {7, 2}, {14, 1.5f}, {16, 3}, {20, 7}, {26, 9}, {34, 9.5f}, {35, 10.5f}};
    Mesh mesh;
    mesh.box({-8, 0, -8}, {8, 5, 8}, rgb(0x504060));
    for (std::size_t i = 1; i < std::size(outline); ++i) {
        const auto &low = outline[i - 1], &high = outline[i];
        mesh.cone({0, low.height, 0}, low.radius, high.radius, high.height - low.height, sides, metal * (i % 2 ? 1 : 0.8f));
    }
    const Mesh handle = Mesh()
                            .box({8, 30, -0.8f}, {15, 32, 0.8f}, metal)
                            .box({13, 23, -0.8f}, {15, 30, 0.8f}, metal)
                            .box({7, 21, -0.8f}, {15, 23, 0.8f}, metal);
    mesh.add(handle).add(handle, {}, turned(3.1416f));
    return {{.mesh = Mesh().add(mesh, {0, 1.5f, 0}).bake_light(unit({-1, -0.2f, -1}), 0.85f)}};
}

static const Subject trophies("trophies", [] {
    // Their light is painted on, so the gleam over them stays empty.
    put_resource(file::series, ModelFile{.models = {{"gold", trophy(rgb(0xFFD040))},
                                                    {"silver", trophy(rgb(0xE0E4F0))},
                                                    {"bronze", trophy(rgb(0xD88848))},
                                                    {"gleam", {{}}}}});
});

static void put_formats()
{
    for (const Text format : {trophy_format, new_series_format, running_format, over_format}) put_text(format, "%s %s");
    for (const Text format : {score_format, races_run_format, races_left_format, points_format}) put_text(format, "%d ");
    for (const Text gap : {behind_place, behind_final_place}) put_text(gap, " ");
    put_text(race_format, "%s %d");
    put_text(length_format, "%d %s");
    put_text(place_format, "%d");
    put_text(empty_code, std::string(series_code_length, '.'));
    put(delete_key_name, free_text("DEL"));
}

static const Subject screen("series screen", Section::FrontEnd, [] {
    describe(*room(panel), drawn_by_itself, draw_series_screen_panel);
    put_names(room(model_names),
              {"option plate", "choice plate", "title plate", "cursor", "small button", "small choose", "small back"});
    put_items(room(items), {0, 0, 0, 0, 1, 1, 2, 3, 4, 5, 4, 6});
    *room(layout) = {.scale = 1, .spacing = 36, .x = -24, .top = 118, .bottom = -20, .depth = 300, .cursor_depth = 215};
    *room(motion) = {plate_threshold, plate_out, plate_speed, plate_speed, cursor_spin, cursor_size};
    put_images(fixture_images);
    *room(fixture_places) = small_hints.places();
    room(label_bounds)->pulsing = plate_threshold;
    put(colour, 0xFFFFFFFF);
    put(row_colour, 0xFFFFFFFF);
    put_images(row_images);
    put_formats();

    put_names(room(trophy_names), {"gold", "silver", "bronze"});
    put_names(room(gleam_names), {"gleam", "gleam", "gleam"});
    put(trophy_nodes, -1, -1);
    *room(trophy_look) = {.gleam_scale = 1, .spin = 0.015f};
});

}
