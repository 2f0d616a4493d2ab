// What the game must know about the cartridge itself.

#include "cartridge/contents.h"

namespace cartridge {

static const Subject frame("frame", [] { put<u32>(0x8002B020, front_end_offset, battle_offset); });

}
