// How the player learns of trouble with a pak, and says what is to be done.
#pragma once

#include "game/core/devices/pak_ports.h"

namespace game {

// Asked each frame while a message is shown: whether it has become pointless. Then both answers are no.
using MessageCheck = bool(s32 port);

// Returns once the message is answered.
using ShowPakMessage = void(s32 port, PakReport kind, s32 pages, u32, Ptr<u8> answer, Ptr<u8> second_answer,
                            Ptr<MessageCheck> check);
extern Routine<void(Ptr<ShowPakMessage> show)> set_pak_message_routine;

constexpr s8 no_message_port = -1;
inline const Live<s8> pak_message_port{0x8011EAE8};

extern Routine<PakReport(u32 result)> map_pfs_error;  // of one of the console's routines

struct PakAnswer {
    u8 first, second;  // of most messages the first means "try again"
};

// The caller holds the paks' lock. It is let go meanwhile, so that the controllers are read and paks can be exchanged.
PakAnswer ask_player(s32 port, PakReport kind, Ptr<MessageCheck> check = nullptr, s32 pages = 0);

}
