// What the players keep on their controller paks: profiles, and the ghosts of their races.
#pragma once

#include "game/core/controllers.h"
#include "game/core/settings.h"
#include "game/library/lists.h"

namespace game {

constexpr s32 longest_name = 12;

struct Profile {
    ProfileReference next;
    GAP(0x04, 0x08)
    Ptr<void> note;  // its file on the pak
    GAP(0x0C, 0x14)
    Small<u8> name[longest_name + 1];
    GAP(0x21, 0x2C)
    Ptr<Ptr<u8>> block;  // its data; null while they are not loaded
};
static_assert(sizeof(Profile) == 48);
inline const Live<List> open_profiles{0x8012E6D8}, open_ghosts{0x80152020};

using ShowPakMessage = void(s32 port, s32 kind, u32, u32, Ptr<u8> answer, Ptr<u8> second_answer, Ptr<bool(s32 port)> check);
extern Routine<void(Ptr<ShowPakMessage> show_message)> start_pak_thread;
extern Routine<ShowPakMessage> pak_message_loop;
extern Routine<void(s32, s32 quiet)> service_controller_paks;
extern Routine<s32(u32 bytes)> bytes_to_pak_pages;

extern Routine<void(s32, s32 quiet)> pak_scan_game_notes;  // quietly: no message comes up
extern Routine<void(s32 now)> write_dirty_pak_notes;
extern Routine<void(ProfileReference profile)> pak_file_release;
extern Routine<void(Ptr<void> note, u8 in_use)> set_note_in_use;

// In the profile that a player has open.
extern Routine<void(ProfileReference profile, Setting setting, s8 value)> store_save_setting;

}
