// What the port changes inside the game. It fills these when it starts; on their own they leave the game as it was.
#pragma once

namespace dravik {

inline void (*split_screen_state_hook)() = [] {};
inline bool (*race_position_hook)(bool shown) = [](bool shown) { return shown; };

}
