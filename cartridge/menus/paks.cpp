// The warning that no pak has room, and the pak manager.

#include "cartridge/elements.h"
#include "cartridge/menus/plates.h"
#include "cartridge/texts.h"
#include "game/frontend/paks/labels.h"
#include "game/frontend/paks/manager.h"

namespace cartridge {

using namespace game;
using namespace frontend::paks;

// Many of these are pieces of a sentence. The formats below put no blanks between them, so the
// pieces bring their own: "A profile", " needs ", 3 and " pages" give "A profile needs 3 pages".
// Singular and plural are separate texts for the same reason, each with its blank in front.
static const Words words(
    {
        {no_pak_text, "There is no controller pak.\n"},
        {no_room_text, "No controller pak has room.\n"},
        {no_saving_text, "Your progress can't be saved.\n\n"},
        {make_room_text, "Make room"},
        {profile_text, "A profile"},
        {needs_text, " needs "},
        {page_text, " page"},
        {pages_text, " pages"},
        {needs_end_text, ""},
        {is_free_text, " is free"},
        {are_free_text, " are free"},
        {title_text, "Controller paks"},
        {port_text, "Controller"},
        {pak_of_game.text, "This pak has notes of the game"},
        {pak_with_room.text, "This pak has room"},
        {unusable_text, "This pak can't be used."},
        {hint_end_text, ""},
        {name_head_text, "Note"},
        {size_head_text, "Pages"},
        {empty_slot_text, "-"},
    },
    {{hint_texts, {"Press L and Z", "to delete"}}});

static const Subject subject("pak screens", Section::FrontEnd, [] {
    describe(*room(warning), drawn_by_itself, draw_pak_space_panel);
    describe(*room(panel), drawn_by_itself, draw_pak_manager_panel);
    // The conversions have to agree in number, order and kind with what is passed along: here four
    // strings, a number and a string.
    put_text(warning_format, "%s%s%s%s%d%s");
    put_text(needs_format, "%s%s%d%s%s");
    put_text(port_format, "%s %d");
    // A line's words pass through unchanged.
    for (const PortLine& line : {no_controller, no_pak, unusable_pak, rumble_pak, pak_of_game, pak_with_room, full_pak})
        put_text(line.format, "%s");
    for (const Text format : {slot_format, size_format, free_format}) put_text(format, "%d");
    for (const Text dot : {list_dot, question_dot}) put_text(dot, ".");
    for (const Text join : {rumble_pak_join, unusable_pak_join}) put_text(join, "\n");
    // The blank joins the two halves of the hint to "Press L and Z to delete".
    put_text(hint_join, " ");
});

}
