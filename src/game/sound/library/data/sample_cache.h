// The mixer can't read the cartridge, so the pieces of samples that are played are kept in the memory.
#pragma once

#include "game/sound/library/service_table.h"

namespace game::synth {

class SampleCache {
public:
    SampleCache() = default;
    SampleCache(Blocks& memory, u32 piece_size, u32 pieces);

    void begin_frame() { ++frame; }

    // Where the piece that starts there lies once this frame's transfers have arrived. 0 when the mixer still needs all others.
    u32 fetch(u32 cartridge_address);

private:
    struct Piece {
        u32 cartridge_address = 0;
        u32 needed_until = 0;  // a frame
    };

    Ptr<u8> room;
    u32 piece_size = 0;
    std::vector<Piece> pieces;
    u32 frame = 0;
};

}
