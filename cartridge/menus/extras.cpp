// The list of extras. Those that change something here are unlocked with A; the others have no name.
#include "game/frontend/extras.h"

#include "cartridge/elements.h"
#include "cartridge/menus/plates.h"
#include "cartridge/texts.h"
#include "game/core/devices/controllers.h"
#include "game/frontend/codes.h"
#include "game/race/start.h"

namespace cartridge {

using namespace game;
using namespace frontend::extras;

// The number is that of the extra and also finds its code in button_sequences. The first text is
// the name, the others are its values from 0 on; extra 18 has a name alone.
static const Words::Options options = {
    {3, {"Mirrored steering", "Off", "On"}},
    {6, {"Your car never wrecks", "Off", "On"}},
    {7, {"Blinking cars", "Off", "On"}},
    {9, {"No brakes", "Off", "On"}},
    {10, {"All-terrain tyres", "Off", "On"}},
    {13, {"Own paints in battles", "Off", "On"}},
    {14, {"All cars", "Off", "On"}},
    {15, {"All tracks and series", "Off", "On"}},
    {16, {"All parts", "Off", "On"}},
    {18, {"Height of the cars"}},
    {19, {"Wheels of any size", "Off", "On"}},
    {20, {"Colour of the fog", "As the sky", "Black", "White", "Red", "Orange", "Yellow", "Green", "Blue", "Violet"}},
};

static const Words words({{title_text, "Extras: A unlocks, left and right change"}}, {}, options);

static const Subject screen("extras", Section::FrontEnd, [] {
    describe(*room(panel), drawn_by_itself, draw_unlockable_options);
    put_text(number_format, "%d");
    // Runs over the list of names, so an extra that gets a name there can be unlocked as well,
    // with A as its whole code.
    for (const auto& [extra, unused] : options) {
        frontend::ButtonSequence& code = *room<frontend::ButtonSequence>(address_of(frontend::button_sequences[extra]).address);
        code.steps = 1;
        code.pressed[0] = button_a;
    }
});

// The first of these rows is also what lies behind the menus.
static const Subject colours("colours of the fog", [] {
    // The colours follow the rows of the tracks, in the order of extra 20's values after "As the
    // sky": value 1, black, is row track_count, and value 3, red, is track_count + 2. Each is
    // split into three bytes, so 0xF09040 becomes F0, 90, 40.
    for (s32 row = track_count; const u32 colour : {0, 0xF0F0F0, 0xD04040, 0xF09040, 0xF0E070, 0x60C070, 0x5070E0, 0xA060D0})
        put<u8>(address_of(backdrop_colours[row++]).address, colour >> 16, colour >> 8, colour);
});

}
