// What becomes of the recordings of a ghost race when it ends.
#pragma once

#include "game/vehicle/drivers/recording.h"

namespace game {

extern Routine<void()> finish_mode2_recordings;

inline constexpr Global<Ptr<InputStream>> recording_to_save{0x80140800};  // null when the player didn't finish

}
