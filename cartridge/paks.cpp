// How the game names its notes on the paks.

#include "cartridge/data.h"
#include "game/saves/paks/note_names.h"
#include "game/saves/paks/pak_questions.h"
#include "game/saves/paks/pak_scan.h"
#include "game/saves/profiles/profile_files.h"

namespace cartridge {

using namespace game;

// Fills the game's table from a note's character codes to letters, from code 1 on. Code 15 is the
// space, 16 is "0" and 26 is "A"; codes without a letter in the list show as "?".
static void put_characters()
{
    constexpr u32 first = 15;
    constexpr std::string_view plain = " 0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ!\"#'*+,-./:=?@";
    const Ptr<u16> codes = room(pak_characters);
    // Below 15 the unsigned difference wraps to a huge number, so one comparison catches the codes
    // on both sides of the list.
    for (u32 i = 1; i < pak_characters.size(); ++i) codes[i] = i - first < plain.size() ? u32(plain[i - first]) : '?';
}

static const Subject paks_subject("paks", [] {
    put_characters();
    for (const Text name : {game_note_name, profile_note_template}) put_text(name.address, "DRAVIK: ");
    for (const Text extension : {profile_extension, sought_extension, created_extension}) put_text(extension.address, "P");
    put_text(note_number_format.address, "%0*d");
    put_text(name_that_opens_all.address, "ZARNED");
    put(scanned_port, -1);
    put(pak_message_port, no_message_port);
});

}
