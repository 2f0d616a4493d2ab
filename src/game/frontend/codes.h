// Sequences of buttons that unlock something. One at a time is watched for.
#pragma once

#include "game/frontend/screens.h"
#include "game/saves/awards.h"

namespace game::frontend {

constexpr s32 longest_code = 20;

struct ButtonSequence {
    Small<u8> steps;
    GAP(0x01, 0x04)
    u32 held[longest_code], pressed[longest_code];
};
static_assert(sizeof(ButtonSequence) == 164);

inline constexpr Global<ButtonSequence[code_count]> button_sequences{0x803B3460};

extern Routine<void(s32 code)> select_button_sequence;
extern Routine<bool()> match_button_sequence;  // once a frame: whether its last step has just been made

}
