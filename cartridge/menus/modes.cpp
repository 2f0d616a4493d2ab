// The kinds of race, and which of them are offered.
#include "game/frontend/modes.h"

#include "cartridge/elements.h"
#include "cartridge/menus/plates.h"
#include "cartridge/texts.h"

namespace cartridge {

using namespace game;
using namespace frontend::modes;

// These seven names stand in the same order as the pairs of players_by_mode below; a mode that
// moves in one list has to move in the other.
static const Words words({{title_text, "Select Mode"}},
                         {{row_texts, {"Single race", "Practice", "Ghost race", "Series", "Stunt", "Obstacles", "Battle"}}});

static const Subject subject("modes", Section::FrontEnd, [] {
    describe(*room(panel), drawn_by_itself, draw_mode_list_panel);
    constexpr std::pair<s32, s32> players_by_mode[mode_count] = {{1, 2}, {1, 2}, {1, 1}, {1, 2}, {1, 4}, {1, 4}, {2, 4}};
    const Ptr<s8> table = room(offered);
    for (s32 mode = 0; const auto& [fewest, most] : players_by_mode) {
        // The table has one row for each number of players, with mode_count entries in it. With
        // seven modes, Battle is mode 6 and takes 2 to 4 players, which sets entries 13, 20 and
        // 27. Nothing is written for a mode that isn't offered.
        for (s32 players = fewest; players <= most; ++players) table[(players - 1) * mode_count + mode] = 1;
        ++mode;
    }
    put_names(room(model_names), {"wide plate", "title plate", "button", "choose", "back", "cursor"});
    // Each number is a place in the names above.
    put_items(room(items), {0, 0, 0, 0, 0, 0, 0, 5, 2, 3, 2, 4, 1});
    *room(layout) = {.scale = 1, .spacing = 38, .x = 0, .top = 105, .depth = 300, .cursor_depth = 225};
    *room(motion) = {plate_threshold, plate_speed, plate_out, cursor_spin};
    *room(hints) = hints_at(hint_y);
    room(label_bounds)->pulsing = plate_threshold;
    put(colour, 0xFFFFFFFF);
    put_images(fixture_images);
    put_images(row_images);
});

}
