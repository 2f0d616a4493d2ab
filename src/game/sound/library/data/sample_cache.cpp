/*
 * Divides one block of memory into pieces of equal size and gives each the part of the cartridge
 * that was asked for. A part already there is used again; else the piece unused for longest is
 * overwritten by a transfer. begin_frame has to come before the first fetch, as new pieces count
 * as needed in frame 0.
 */
#include "game/sound/library/data/sample_cache.h"

#include "game/sound/library/data/transfers.h"

namespace game::synth {

SampleCache::SampleCache(Blocks& memory, u32 piece_size, u32 pieces)
    : room(memory.take<u8>(piece_size * pieces)), piece_size(piece_size), pieces(pieces)
{}

// A piece is read whole. That makes few transfers.
u32 SampleCache::fetch(u32 cartridge_address)
{
    auto piece = std::ranges::find(pieces, cartridge_address, &Piece::cartridge_address);
    const bool is_missing = piece == pieces.end();
    if (is_missing) piece = std::ranges::min_element(pieces, {}, &Piece::needed_until);
    // A piece fetched in this frame may not be overwritten. With no pieces at all there is nothing
    // to look at, so that is tested first.
    if (is_missing && (pieces.empty() || piece->needed_until >= frame)) return 0;

    // Piece 3 of size 0x400 lies at room + 0xC00.
    const Ptr<u8> place = room + (piece - pieces.begin()) * piece_size;
    if (is_missing) add_transfer({piece_size, cartridge_address, place});
    *piece = {cartridge_address, frame};
    return place.address;
}

}
