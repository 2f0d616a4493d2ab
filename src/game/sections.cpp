/*
 * Describes the game's packed code and inflates it for those who need it unpacked. One table of
 * blocks ties everything together: a block is recognised by its packed address, inflated to its
 * rom place in the image, and registered as a section under that same place. The two places must
 * therefore stay in step.
 */
#include "game/sections.h"

#include "base/log.h"

#include <algorithm>

#include <zlib.h>

namespace game {

namespace {

// Code that the cartridge holds packed, as raw DEFLATE.
struct CodeBlock {
    const char* name;
    u32 packed;  // where it stands on the cartridge
    u32 rom;     // where it stands behind the cartridge's end
    u32 size;    // of its code; nobody knows how much data follow it
};

}

// The last block starts at 0x10D0000, which leaves it 0x10000 bytes of room for 0x9740 of code and
// the data behind it.
constexpr u32 code_image_size = 0x10E0000;
constexpr CodeBlock main_code{"main", 0xB0CB10, 0x1000000, 0x89330};
constexpr CodeBlock front_end_code{"ovl1", 0xB5C534, 0x10A0000, 0x25580};
constexpr CodeBlock battle_code{"ovl2", 0xB6FEC4, 0x10D0000, 0x9740};
// The order counts. Blocks are inflated in turn with rising rom, so a later block overwrites what
// an earlier one spilled into its place.
constexpr CodeBlock code_blocks[] = {main_code, front_end_code, battle_code};

// The front end and the battle code both run here, so one has to go before the other comes.
constexpr u32 overlay_address = 0x8038A400;
constexpr zarn::overlays::CodeSection sections[] = {
    {0x1000, 0x80000400, 0x279D0, Section::Resident},
    {0x2D1E0, 0x8002C5E0, 0x1C, Section::Resident},
    {main_code.rom, 0x80086A50, main_code.size, Section::Resident},
    {front_end_code.rom, overlay_address, front_end_code.size, Section::FrontEnd},
    {battle_code.rom, overlay_address, battle_code.size, Section::Battle},
};

void register_sections() { zarn::overlays::register_sections(sections); }

void load_code_block(u32 cartridge_address, Ptr<void> destination)
{
    // The mask drops the top four bits, so 0x10B5C534 is found as 0xB5C534.
    const auto block = std::ranges::find(code_blocks, cartridge_address & 0x0FFFFFFF, &CodeBlock::packed);
    if (block == std::end(code_blocks)) return;
    // The front end is the larger of the two overlays, so its size covers whichever was here
    // before.
    if (destination.address == overlay_address) zarn::overlays::unload_overlays(overlay_address, front_end_code.size);
    base::log("[dravik] loading %s code: rom 0x%08X -> 0x%08X", block->name, block->packed, destination.address);
    zarn::overlays::load_overlays(block->rom, destination.address, block->size);
}

// What follows the code may reach into the next block's place, which is filled later. Nobody needs what goes beyond the room.
static bool inflate_block(std::span<const u8> cartridge, const CodeBlock& block, std::span<u8> image)
{
    // A cartridge that ends too early gives an empty span instead of one out of bounds, and
    // inflating then fails.
    const std::span<const u8> packed = cartridge.subspan(std::min<std::size_t>(cartridge.size(), block.packed));
    const std::span<u8> room = image.subspan(block.rom);
    z_stream stream{};
    stream.next_in = const_cast<u8*>(packed.data());
    stream.avail_in = u32(packed.size());
    stream.next_out = room.data();
    stream.avail_out = u32(room.size());
    // Negative window bits tell zlib to expect neither header nor checksum.
    if (inflateInit2(&stream, -MAX_WBITS) != Z_OK) return false;
    const int result = inflate(&stream, Z_FINISH);
    inflateEnd(&stream);
    // A full room is as good as the stream's end, as long as the code itself came out whole.
    return (result == Z_STREAM_END || stream.avail_out == 0) && stream.total_out >= block.size;
}

bool is_game_cartridge(std::span<const u8> cartridge)
{
    constexpr u32 overlay_words = 0x2BC20;  // where the boot code looks up the overlays
    const auto leads_to = [&](u32 offset, const CodeBlock& block) {
        const u8* const word = &cartridge[offset];
        // Cartridge words have their highest byte first: 10 B5 C5 34 reads as 0xB5C534 once the
        // upper half of the first byte is gone.
        return u32((word[0] & 0x0F) << 24 | word[1] << 16 | word[2] << 8 | word[3]) == block.packed;
    };
    // The size is asked first, since the words read next must lie within the cartridge. Inflating,
    // the costliest test, comes last.
    return cartridge.size() > battle_code.packed && leads_to(overlay_words, front_end_code) &&
           leads_to(overlay_words + 4, battle_code) && !decompress_game_code(cartridge).empty();
}

std::vector<u8> decompress_game_code(std::span<const u8> cartridge)
{
    std::vector<u8> image(code_image_size);
    std::ranges::copy(cartridge.first(std::min<std::size_t>(cartridge.size(), code_image_size)), image.begin());
    for (const CodeBlock& block : code_blocks) {
        if (inflate_block(cartridge, block, image)) continue;
        base::log("[dravik] couldn't inflate the %s code for mods (rom 0x%08X)", block.name, block.packed);
        return {};
    }
    return image;
}

}
