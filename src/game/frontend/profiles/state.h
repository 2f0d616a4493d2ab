// The screen on which each player, in a view of his own, chooses who he is.
#pragma once

#include "game/frontend/profiles/file_window.h"
#include "game/frontend/screens.h"
#include "game/menus/keyboard.h"
#include "game/text/panels.h"

namespace game::frontend::profiles {

// The screen itself never takes the last two, which only show a line of text.
enum class Step : s32 { Menu, Ready, Controls, Naming, Deleting, FirstNotice, SecondNotice };

enum Row : s32 { Guest, Port, PakMessage, FirstFile = first_file_row, LastFile = last_file_row, NewProfile, DeleteProfile };
constexpr s32 row_count = 14, file_rows = 8;

// In place of a pak's number of profiles.
enum PakStatus : s32 { NoController = -4, RumblePak, Damaged, NoPak };
inline constexpr Global<s32[4]> pak_status{0x803BAC20}, pak_full{0x803BAC68};  // by port

// All the rest is by player.
inline constexpr Global<Step[4]> steps{0x803BACE0};
inline constexpr Global<s32[4]> cursors{0x803BAD80}, snaps{0x803BA888};
inline constexpr Global<ProfileReference[4]> row_files{0x803BAC80};  // under the cursor
inline constexpr Global<u8[4]> ports{0x803BADBC}, controls_chosen{0x803BADB8};
inline constexpr Global<s8[4]> port_status{0x803BADC0}, shown_counts{0x803BAD78};
inline constexpr Global<u8[4][row_count]> selectable{0x803BAD00}, shown{0x803BAD40};
inline constexpr Global<Ptr<TextPanel>[4]> boxes{0x803BAC08};

inline constexpr Global<s8[4]> delete_cursors{0x803BADC8};
inline constexpr Global<u8[4]> delete_asking{0x803BADCC}, delete_yes{0x803BADD0}, delete_done{0x803BADD4};
inline constexpr Global<u8[4][longest_name + 1]> delete_names{0x803BADD8};

inline constexpr Global<u8[4][longest_name + 1]> typed_names{0x803BAC98};
inline constexpr Global<s16[4]> keys{0x803BACD0}, name_lengths{0x803BACD8};

inline s32 current_row(s32 player) { return steps[player] == Step::Deleting ? s32(delete_cursors[player]) : cursors[player]; }

extern Routine<bool(ProfileReference profile, s32 player)> profile_in_use_by_other;
extern Routine<bool(s32 player)> other_player_naming, other_player_deleting;

s32 status_of(s32 port);
extern Routine<void()> scan_pak_profiles;
constexpr s32 every_player = -1;
extern Routine<void(s32 player)> profile_menu_build;  // which rows are shown, and which can be chosen
extern Routine<void(s32 player, Step step)> profile_screen_set_step;
void give_up_profile(s32 player);  // whose pak may then be exchanged
void leave_files_of(s32 player);   // his pak's list has changed: the others' cursors step off it

}
