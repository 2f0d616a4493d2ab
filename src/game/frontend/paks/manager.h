// The screen on which the notes of a pak are deleted, also those of other games.
#pragma once

#include "game/core/devices/pak_ports.h"
#include "game/frontend/screens.h"
#include "game/text/elements.h"

namespace game::frontend::paks {

enum class Step : s32 { Ports, Notes, Question, RumblePak, UnusablePak };
inline constexpr Global<Step> step{0x803B9BB0};
inline constexpr Global<u8> step_is_shown{0x803B46B0};  // not under a message

inline constexpr Global<s16> chosen_port{0x803B9BBA}, free_pages{0x803B9BBC};
inline constexpr Global<NoteReference> chosen_note{0x803B9BC0};  // null in an empty slot
inline constexpr Global<u8> delete_yes{0x803B9BB8};

// The slots form a ring, of which a window is shown.
inline constexpr Global<s16> slot_count{0x803B9BC4}, chosen_slot{0x803B9BC6};
inline constexpr Global<s16> first_row_slot{0x803B9E38}, rows_shown{0x803B9E3A};
extern Routine<NoteReference(s32 slot)> pak_manager_find_note_link;

inline constexpr Global<ElementDescriptor> panel{0x803B46B8};

}
