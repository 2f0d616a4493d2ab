#include "game/frontend/profiles/name_entry.h"

#include "game/menus/menu_sounds.h"
#include "game/saves/paks.h"
#include "game/saves/profile_files.h"

namespace game::frontend::profiles {

constexpr s32 wide_keys = 3, wide_key_columns = key_columns / wide_keys, last_row = key_count - key_columns;

static s32 key_above_or_below(s32 key, bool above)
{
    if (key < 0) return (above ? last_row : 0) + (key - SpaceKey) * wide_key_columns + 1;
    const s32 next = key + (above ? -key_columns : key_columns);
    return next >= 0 && next < key_count ? next : SpaceKey + key % key_columns / wide_key_columns;
}

static s32 key_beside(s32 key, s32 step)
{
    if (key < 0) return SpaceKey + (key - SpaceKey + wide_keys + step) % wide_keys;
    return key - key % key_columns + (key + key_columns + step) % key_columns;
}

static void move_key(s32 player, u32 repeated)
{
    if (repeated & (button_up | button_down)) {
        play_menu_move_sound(repeated);
        keys[player] = key_above_or_below(keys[player], repeated & button_up);
    } else if (repeated & (button_left | button_right)) {
        play_menu_confirm_sound(repeated);
        keys[player] = key_beside(keys[player], repeated & button_left ? -1 : 1);
    }
}

static void erase(s32 player)
{
    if (name_lengths[player] == 0) return;
    name_lengths[player] -= 1;
    typed_names[player][name_lengths[player]] = 0;
}

static void type(s32 player, s32 key)
{
    const s32 length = name_lengths[player];
    if (length == longest_name || (key == SpaceKey && length == 0)) return;
    typed_names[player][length] = key == SpaceKey ? u8(' ') : u8(key_characters[key]);
    name_lengths[player] = length + 1;
    if (length + 1 == longest_name) keys[player] = EndKey;
}

static void finish(s32 player)
{
    while (name_lengths[player] > 0 && typed_names[player][name_lengths[player] - 1] == ' ') erase(player);
    if (name_lengths[player] > 0) {
        if (const ProfileReference profile = create_profile(ports[player], address_of(typed_names[player][0]))) {
            player_inputs[player].save_profile = profile;
            cursors[player] = FirstFile;
            leave_files_of(player);
        }
        scan_paks();
        list_rows();
    }
    set_step(player, Step::Menu);
}

void name_entry_step(s32 player)
{
    if (pak_status[ports[player]] < 0 || pak_full[ports[player]]) return set_step(player, Step::Menu);
    const Input& input = player_inputs[player].input;
    move_key(player, input.repeated);
    if (!(input.pressed & (button_start | button_a | button_b))) return;
    play_menu_adjust_sound(input.pressed);
    if (input.pressed & button_start) keys[player] = EndKey;
    if (!(input.pressed & (button_start | button_a))) name_lengths[player] > 0 ? erase(player) : set_step(player, Step::Menu);
    else if (keys[player] == EndKey) finish(player);
    else if (keys[player] == DeleteKey) erase(player);
    else type(player, keys[player]);
}

}
