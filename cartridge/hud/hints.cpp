/*
 * Keeps the hints and puts their lines into the game's table, where the row is the hint's place in
 * the list and the column is the line's. The titles stay out of the table.
 */
#include "cartridge/hud/hints.h"

#include "cartridge/data.h"
#include "game/hud/hints.h"

namespace cartridge {

// The place in this list is the hint's number, so a hint put in between moves those after it to
// other rows. None has more than three lines.
const std::vector<Hint> hints{
    {"Welcome", {"This is the demonstration", "cartridge. Bring your own", "for the whole game."}},
    {"Bends", {"Brake before a bend,", "and speed up as it opens."}},
    {"Verges", {"They are rough and slow.", "Stay on the road."}},
    {"The radar", {"It shows who is beside you,", "and who is closing in."}},
    {"The map", {"The coloured dot is you.", "A flag marks the finish", "in the last lap."}},
    {"Coins", {"Each circuit has sixteen,", "off the fastest line."}},
    {"Gears", {"If you shift by hand, shift up", "when the lamps turn red."}},
    {"Jumps", {"Take off straight,", "and you will land straight."}},
    {"Wrecks", {"A hard crash wrecks your car.", "It comes back, but time is lost."}},
    {"Lap times", {"Each lap's time is shown", "as you cross the line."}},
    {"Cameras", {"Follow your car from behind,", "or ride on its bumper."}},
    {"Friends", {"Up to four players", "can share the screen."}},
    {"A break", {"Start pauses a race.", "Go on, restart or leave it."}},
};

static const Subject lines("hints", [] {
    const auto table = room(game::demo_hint_line_table);
    // A hint of two lines sets just the first two places of its row.
    for (std::size_t hint = 0; hint < hints.size(); ++hint)
        for (std::size_t line = 0; line < hints[hint].lines.size(); ++line)
            table[s64(hint)][line] = free_text(hints[hint].lines[line]);
});

}
