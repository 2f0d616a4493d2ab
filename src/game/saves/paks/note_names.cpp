/*
 * Translates note names between the game's codes and the pak's characters with one table, which is
 * searched in one direction and indexed in the other.
 */
#include "game/saves/paks/note_names.h"

#include <algorithm>

namespace game {

constexpr u8 blank = 15, last_plain_character = 65;

GAME_ROUTINE(0x800A150C, void, text_to_pak_chars)(Ptr<u8> characters, Text text, s32 room)
{
    const Codes codes(text);
    s32 count = 0;
    for (s32 i = 0; count < room && codes[i]; ++i) {
        // The position in the table is the pak's character. If a code stands there twice, the
        // first counts.
        const auto found = std::ranges::find_if(pak_characters, [&](u16 code) { return code == codes[i]; });
        if (found != pak_characters.end()) characters[count++] = found - pak_characters.begin();
    }
    while (count < room) characters[count++] = 0;
}

GAME_ROUTINE(0x800A1644, void, pak_chars_to_text)(Text text, Ptr<u8> characters, s32 count)
{
    // Zeros count as blanks: they vanish at the end of a name, but become blanks within it.
    const auto character = [&](s32 i) { return characters[i] ? u8(characters[i]) : blank; };
    while (count > 0 && character(count - 1) == blank) --count;

    *text = 0;
    // One character above 65 is enough to begin the text with 0xFF, which has to stand there
    // before the codes are set.
    for (s32 i = 0; i < count; ++i)
        if (character(i) > last_plain_character) *text = 0xFF;
    const Codes codes(text);
    for (s32 i = 0; i < count; ++i) codes.set(i, pak_characters[character(i)]);
    codes.set(count, 0);
}

}
