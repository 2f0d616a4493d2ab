// What the subjects have put together, before it becomes an image.
#pragma once

#include "cartridge/data.h"

#include <array>
#include <map>

namespace cartridge {

// A part of the memory that the game fills from the cartridge.
struct Block {
    const char* name;
    Section section;
    u32 address, size;
    u32 offset, room;          // where it stands on the cartridge
    u32 free_start, free_end;  // among its code, where no routine is written here
};

constexpr u32 image_size = 0xB80000;
constexpr u32 read_ahead = 0x2000;  // the game reads packed blocks in pieces, past their end

constexpr u32 boot_offset = 0x1000, main_offset = 0xB0CB10, front_end_offset = 0xB5C534, battle_offset = 0xB6FEC4;
constexpr std::array<Block, 4> blocks{{
    {"boot", Section::Resident, 0x80000400, 0x2E4E0, boot_offset, 0x2E4E0, 0, 0},
    {"main", Section::Resident, 0x80086A50, 0x9DFA0, main_offset, front_end_offset - main_offset, 0x80099300, 0x8009DD80},
    {"front end", Section::FrontEnd, 0x8038A400, 0x2F650, front_end_offset, battle_offset - front_end_offset, 0x8039C920,
     0x803A1EA0},
    {"battle", Section::Battle, 0x8038A400, 0xAB70, battle_offset, image_size - read_ahead - battle_offset, 0x8038E5F0,
     0x8038F450},
}};

// Who claimed which bytes.
class Claims {
public:
    struct Claim {
        u32 end;
        const Subject* subject;
    };

    void add(u32 start, u32 size, const Subject& subject);
    std::map<const Subject*, u32> sizes() const;

private:
    std::map<u32, Claim> claims;  // by their starts
};

struct Contents {
    std::array<std::vector<u32>, blocks.size()> words;  // of each block
    std::array<Claims, blocks.size()> claims;
    std::map<u32, std::vector<u8>> files;  // by their places on the cartridge
};

Contents collect();

}
