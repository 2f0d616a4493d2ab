/*
 * Moves a cursor over a grid of character keys with three wide keys below it, and edits a name in
 * place. Character keys count from 0 and wide ones from -3 to -1, so the sign of a key tells the
 * two kinds apart. NameEntry holds references, so each change lands directly in its owner's name,
 * length and key.
 */
#include "game/menus/keyboard.h"

#include "game/menus/menu_sounds.h"
#include "game/text/composed.h"
#include "game/text/text_style.h"

namespace game {

constexpr s32 wide_keys = 3, wide_key_columns = key_columns / wide_keys, last_row = key_count - key_columns;
constexpr s32 key_width = 12, wide_key_colour = 16;

// Each wide key spans three columns. Up from key -2 gives 45 + 1 * 3 + 1 = 49, the middle of its
// three; down from 49 leaves the grid and gives -3 + 4 / 3 = -2.
static s32 key_above_or_below(s32 key, bool above)
{
    if (key < 0) return (above ? last_row : 0) + (key - SpaceKey) * wide_key_columns + 1;
    const s32 next = key + (above ? -key_columns : key_columns);
    return next >= 0 && next < key_count ? next : SpaceKey + key % key_columns / wide_key_columns;
}

// Wraps within the row: left from key 9 gives 9 + 17 % 9 = 17.
static s32 key_beside(s32 key, s32 step)
{
    if (key < 0) return SpaceKey + (key - SpaceKey + wide_keys + step) % wide_keys;
    return key - key % key_columns + (key + key_columns + step) % key_columns;
}

void NameEntry::move(u32 buttons) const
{
    if (buttons & (button_up | button_down)) {
        play_menu_move_sound(buttons);
        key = key_above_or_below(key, buttons & button_up);
    } else if (buttons & (button_left | button_right)) {
        play_menu_confirm_sound(buttons);
        key = key_beside(key, sideways_step(buttons));
    }
}

void NameEntry::erase() const
{
    if (length == 0) return;
    length -= 1;
    name[length] = 0;
}

void NameEntry::type() const
{
    if (key == DeleteKey) return erase();
    // A full name takes no more, and a name cannot begin with a space.
    if (length == longest_name || (key == SpaceKey && length == 0)) return;
    name[length] = key == SpaceKey ? u8(' ') : u8(key_characters[key]);
    length += 1;
    name[length] = 0;
    if (length == longest_name) key = EndKey;
}

void NameEntry::trim() const
{
    while (length > 0 && name[length - 1] == ' ') erase();
}

void draw_keys(s32 x, s32 top, s32 chosen, const Text (&wide_names)[3])
{
    const auto draw_key = [=](s32 key, s32 column, s32 row, s32 colour, Text name) {
        draw_text_in_color(center_text_x(name, x + key_width * column), top + key_height * row,
                           key == chosen ? pulsing_colour : colour, name);
    };
    for (s32 key = 0; key < key_count; ++key)
        draw_key(key, key % key_columns - key_columns / 2, key / key_columns, normal_colour, OneCharacter(key_characters[key]));
    for (s32 key = SpaceKey; key <= EndKey; ++key)
        draw_key(key, wide_key_columns * (key - DeleteKey), key_count / key_columns, wide_key_colour,
                 wide_names[key - SpaceKey]);
}

}
