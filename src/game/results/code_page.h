// The code with which a guest can go on with his series another day.
#pragma once

#include "game/text/text.h"

namespace game {

inline constexpr Global<u8[24]> series_code{0x80143EF0};

void open_code_page();
void draw_code_page();
void close_code_page();

}
