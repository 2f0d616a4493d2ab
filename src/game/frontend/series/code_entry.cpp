/*
 * Lets the player type the code of a series on a grid of keys, and draws that grid.
 * begin_code_entry must come first, for it resets the typed code and raises entering_code. After
 * that read_code_keys moves the choice, types or deletes, and lowers entering_code when a code is
 * accepted or the player leaves. The chosen key, the code and the mark of a wrong one are shared
 * with the drawing.
 */
#include "game/frontend/series/code_entry.h"

#include "game/core/devices/controllers.h"
#include "game/menus/menu_sounds.h"
#include "game/saves/codes.h"
#include "game/text/composed.h"
#include "game/text/text_bank.h"
#include "game/text/text_style.h"

namespace game::frontend::series {

constexpr Global<s16> chosen_key{0x803B9A80}, typed{0x803B9A82};
constexpr Global<u8[series_code_length + 1]> code{0x803BAD98};
constexpr Global<u8> code_is_wrong{0x803B341C};

// The last row ends with a wide key, which deletes.
constexpr s32 key_count = 32, key_columns = 12, key_places = 3 * key_columns, delete_key = -2;
constexpr s32 warning_colour = 5, code_colour = 12;

void begin_code_entry()
{
    chosen_key = typed = code_is_wrong = 0;
    copy_text(code, empty_code);
    entering_code = 1;
}

// The 32 keys fill places 0 to 31 of a grid of 36, and places 32 to 35 belong to the delete key.
static s32 key_at(s32 place) { return place < key_count ? place : delete_key; }

static void move_among_keys(u32 buttons)
{
    const s32 place = chosen_key == delete_key ? key_count : s32(chosen_key);
    if (const s32 step = vertical_step(buttons)) {
        play_menu_move_sound(buttons);
        const s32 from = chosen_key == delete_key ? place + 1 : place;  // it is left at its middle
        // From the delete key the start is place 33, so a step of -1 gives (33 + 36 - 12) % 36 =
        // 21 and a step of 1 gives 9.
        chosen_key = key_at((from + key_places + step * key_columns) % key_places);
    } else if (const s32 aside = sideways_step(buttons)) {
        play_menu_confirm_sound(buttons);
        // Sideways the delete key counts as one place, so the last row has 9. From key 24 a step
        // of -1 gives (0 + 9 - 1) % 9 = 8, which is place 32.
        const s32 first = place - place % key_columns, length = std::min(key_columns, key_count + 1 - first);
        chosen_key = key_at(first + (place - first + length + aside) % length);
    }
}

// A whole code is tried at once. A wrong one stays, to be corrected.
static bool type()
{
    if (chosen_key == delete_key) {
        if (typed == 0) return false;
        typed -= 1;
        code[typed] = '.';
        code_is_wrong = 0;
    } else if (typed < series_code_length) {
        code[typed] = code_alphabet[chosen_key];
        typed += 1;
        if (typed < series_code_length) return false;
        code_is_wrong = !decode_record_code(code);
        return !code_is_wrong;
    }
    // A full code takes no further character, so a wrong one has to be shortened with the delete
    // key first.
    return false;
}

bool read_code_keys()
{
    move_among_keys(menu_input_repeat);
    if (menu_input_pressed & button_a) {
        play_menu_sound(confirm_sound);
        entering_code = !type();
        return !entering_code;
    }
    if (menu_input_pressed & (button_start | button_b)) {
        play_menu_toggle_sound(menu_input_pressed);
        entering_code = 0;
    }
    return false;
}

void draw_code_entry()
{
    constexpr s32 code_columns = 10, code_pitch = 9, key_pitch = 11;
    draw_centred(screen_middle, 59, text_bank_strings[code_text]);
    set_text_color(warning_colour);
    if (code_is_wrong) draw_centred(screen_middle, 75, text_bank_strings[wrong_code_text]);

    set_text_color(code_colour);
    // Ten characters go on a line: index 13 would fall at x 119 + 27 = 146 and y 91 + 9 = 100.
    for (s32 i = 0; i < series_code_length; ++i)
        draw_centred(119 + code_pitch * (i % code_columns), 91 + code_pitch * (i / code_columns), OneCharacter(code[i]));
    for (s32 key = 0; key < key_count; ++key) {
        set_text_color(choice_colour(key == chosen_key));
        draw_centred(99 + key_pitch * (key % key_columns), 126 + key_pitch * (key / key_columns),
                     OneCharacter(code_alphabet[key]));
    }
    set_text_color(choice_colour(chosen_key == delete_key));
    draw_centred(199, 148, delete_key_name);
    update_hud_element_group(box, 80, 55, 240, 165);
}

}
