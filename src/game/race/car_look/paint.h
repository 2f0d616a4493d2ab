// The palettes in which cars are painted.
#pragma once

#include "game/core/model_file.h"

namespace game {

extern Routine<Ptr<PaletteHeader>(Ptr<u8> name, u16& handle, s8 first_bank, s8 last_bank)> find_palette_by_name;

}
