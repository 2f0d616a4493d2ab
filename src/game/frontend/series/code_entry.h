// The keys with which the code of a series is typed.
#pragma once

#include "game/frontend/series/state.h"

namespace game::frontend::series {

inline constexpr Global<Text> delete_key_name{0x803B3454};
constexpr Text empty_code{0x803B8738};
constexpr s32 code_text = 44, wrong_code_text = 134;

void begin_code_entry();
bool read_code_keys();  // whether a code has been accepted
void draw_code_entry();

}
