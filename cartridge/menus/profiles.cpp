// The screen on which the players choose their profiles.

#include "cartridge/elements.h"
#include "cartridge/menus/plates.h"
#include "cartridge/texts.h"
#include "game/frontend/profiles/labels.h"
#include "game/text/text_bank.h"
#include "game/text/text_style.h"

namespace cartridge {

using namespace game;
using namespace frontend::profiles;

// The question is put together from pieces: question_format, "%s %s%s", sets a blank before the
// profile's name and none after it, as in "Delete ANN?". deleted_text takes the name itself and
// has to keep its one %s.
static const Words words(
    {
        {player_text, "Player"},
        {frontend::others_text, "the others"},
        {controls_text, "Controls"},
        {guest_hint_text, "Results last until you quit"},
        {delete_title_text, "Delete a profile"},
        {question_text, "Delete"},
        {question_end_text, "?"},
        {deleted_text, "%s has been deleted."},
        {no_profiles_text, "No profiles on this pak"},
        {name_text, "Your name"},
        {frontend::waiting_text, "Waiting for"},
        {pak_full_text, "This pak is full"},
        {165, "No controller"},
        {166, "This pak is damaged"},
        {168, "No controller pak"},
        {169, "This is a rumble pak"},
    },
    {{row_texts, {"Guest", "Profiles on", "Profiles", "", "New profile", "Delete one"}}});

// The screen of records names these two models as well, so a change of size or name here also
// reaches that screen.
static const MenuModels models([](ModelFile& file) {
    file.models["port plate"] = plate(-140, 165);
    file.models["message plate"] = plate(-220, 220);
});

// Each number of players has four places in the table, whether it needs them or not. With three
// players, player 2 gets place 4 * 2 + 2 = 10: width 140, height 100, top 3 + 110 * 1 = 113 and
// middle 80, which is the lower left. Two players lie one above the other, both with middle 160.
static void put_areas()
{
    const Ptr<Area> all = room<Area>(address_of(areas).address, 16);
    for (s32 count = 1; count <= 4; ++count) {
        for (s32 player = 0; player < count; ++player) {
            Area& area = all[4 * (count - 1) + player];
            area.height = count == 1 ? 200 : 100;
            area.width = count > 2 ? 140 : 240;
            // In a view of half the height the keyboard just fits between the title and the hints.
            area.top = count == 1 ? 10 : 3 + 110 * (count > 2 ? player / 2 : player);
            area.middle = count > 2 ? 80 + 160 * (player % 2) : 160;
        }
    }
}

static const Subject screen("profile screen", Section::FrontEnd, [] {
    describe(*room(panel), drawn_by_itself, draw_player_panels);
    // port_model and message_model below count places in this list, so its order has to agree with
    // them. "plate" stands in it twice, at 0 and at 8.
    put_names(room(model_names), {"plate", "narrow plate", "title plate", "cursor", "button", "choose", "back", "port plate",
                                  "plate", "message plate"});
    // Each player has his own run of items, filled alike. The last seven are the narrow plate,
    // title plate, cursor, button, "choose", button and "back". The list must not be longer than
    // item_count, as put_items doesn't check.
    for (s32 player = 0; player < 4; ++player)
        put_items(room<MenuRow>(address_of(items[player][0]).address, item_count),
                  {0, port_model, message_model, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1, 2, 3, 4, 5, 4, 6});
    put_areas();
    *room(motion) = {cursor_spin, plate_threshold, cursor_size, plate_speed, plate_out};
    put_hints(hints);
    put(scale_of_two, 1.25);
    put(scale_of_four, 1.25);
    room(menu_bounds)->pulsing = room(deleting_bounds)->pulsing = plate_threshold;
    put(colour, 0xFFFFFFFF);
    put_images(fixture_images);
    for (const PlateImages& images : {row_images, controls_images}) put_images(images);
    put_text(title_format, "%s %d");
    put_text(question_format, "%s %s%s");
    // The order of the three names is the order of the wide keys.
    for (s32 i = 0; const char* name : {"SP", "DEL", "END"}) put_text(wide_key_names[i++], name);
});

static const Subject names("profile names", [] {
    put(key_characters, free_text("ABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789.,:;!?'-+=/()&#*@_"));
    put_names(room(pak_names), {"Pak 1", "Pak 2", "Pak 3", "Pak 4"});
    room(depth_steps)->distance = 32000;  // no table turns a text's distance into its depth
});

}
