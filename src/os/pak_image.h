// A controller pak's memory as the console lays it out: up to 62 banks of 128 pages, a table that chains the pages of each
// file, and a list of 16 files. Numbers are big-endian.
#pragma once

#include "guest/memory.h"

#include <array>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace miravon {

class PakImage {
public:
    static constexpr u32 max_banks = 62, max_files = 16, page_size = 256;

    // What the game knows a file by. Without codes there is no such file.
    struct Name {
        u32 game_code = 0;
        u16 company_code = 0;
        std::array<u8, 4> extension{};
        std::array<u8, 16> game_name{};

        friend bool operator==(const Name&, const Name&) = default;
        explicit operator bool() const { return game_code && company_code; }
    };

    PakImage(u32 port, u32 banks);                                // an empty one
    static std::optional<PakImage> read(std::string_view bytes);  // nothing when they are no pak
    std::string bytes() const { return {reinterpret_cast<const char*>(memory.data()), memory.size()}; }

    u32 banks() const { return u32(memory.size() / bank_size); }
    u32 first_data_page() const { return 2 * banks() + 3; }  // of the first bank
    const u8* label() const { return memory.data(); }        // 32 bytes, and 32 more that tell paks apart

    std::optional<u32> find(const Name& name) const;
    std::optional<u32> find_room() const;  // in the list of files
    Name name(u32 file) const;
    std::vector<u16> pages(u32 file) const;
    u8* page(u16 number) { return &memory[place_of(number)]; }

    std::vector<u16> free_pages() const;
    bool create(u32 file, const Name& name, u32 page_count);  // false when too few are free
    void remove(u32 file);
    bool take_files(PakImage& other);  // false when they don't fit

    // Afterwards each file has pages of its own. False when one lost some.
    bool repair();

private:
    static constexpr u32 bank_size = 128 * page_size;
    std::vector<u8> memory;

    explicit PakImage(std::string_view bytes) : memory(bytes.begin(), bytes.end()) {}

    // A page's bank stands in its number's upper byte.
    static u32 place_of(u16 number) { return (number >> 8) * bank_size + (number & 0xFF) * page_size; }
    u32 entry_of(u16 number) const { return (1 + (number >> 8)) * page_size + (number & 0xFF) * 2; }
    u32 place_of_file(u32 file) const { return (2 * banks() + 1) * page_size + file * 32; }
    u32 read_number(u32 place, u32 size) const;
    void write_number(u32 place, u32 size, u32 value);

    u16 first_page_of(u32 bank) const { return u16(bank << 8 | (bank ? 1 : first_data_page())); }
    bool is_data_page(u16 number) const;
    std::vector<u16> data_pages() const;
    void link(u32 file, const std::vector<u16>& pages);
    void seal();
};

}
