// What comes with the microcode of audio tasks. Of all that, the mixer reads one table.

#include "cartridge/data.h"
#include "guest/audio_task.h"

namespace cartridge {

constexpr u32 microcode_data = 0x8002E210;

static const Subject audio_microcode("audio microcode", [] {
    u32 place = microcode_data + orvane::resample_lut_place;
    for (const auto& row : orvane::resample_lut) {
        put<s16>(place, row[0], row[1], row[2], row[3]);
        place += sizeof row;
    }
});

}
