// How a message about a pak is opened, and how the game waits for its answer.
#pragma once

#include "game/saves/paks/pak_questions.h"
#include "game/text/elements.h"

namespace game {

// Only who may answer can use the menus meanwhile.
extern Routine<void(s32 port, PakReport kind, s16 left, s16 top, s16 width, s16 height)> open_panel_message;
inline const Live<u8> pak_message_seen{0x80116DB4};  // the one about a damaged pak

// Opens a message and lets the frames pass, with nothing else in them, until it is answered.
extern Routine<ShowPakMessage> pak_message_loop;
inline constexpr Global<ElementDescriptor> message_background{0x80116DBC};

}
