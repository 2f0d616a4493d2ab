/*
 * Keeps a controller pak as one run of bytes and edits it in place. Page 0 holds the label and
 * identity blocks; then come one table of pages per bank, the copies of these tables, two pages
 * with the list of files, and the data. A file's entry in the list gives its first page, and the
 * table gives each page's follower. link() leaves sums and copies stale, so its callers finish
 * with seal(). An image made from outside bytes needs repair() before pages() can walk its chains.
 */
#include "os/pak_image.h"

#include <algorithm>
#include <set>

namespace miravon {

// What stands in the table of pages instead of a page's follower.
constexpr u16 last_page = 1, free_page = 3;

u32 PakImage::read_number(u32 place, u32 size) const
{
    u32 value = 0;
    for (u32 i = 0; i < size; ++i) value = value << 8 | memory[place + i];
    return value;
}

// Fills from the last byte back, so upper digits that don't fit are dropped: 0x273A8 in 2 bytes
// leaves 73 A8.
void PakImage::write_number(u32 place, u32 size, u32 value)
{
    for (u32 i = size; i-- > 0; value >>= 8) memory[place + i] = u8(value);
}

PakImage::PakImage(u32 port, u32 banks) : memory(banks * bank_size)
{
    memory[0] = 0x81;
    for (u8 i = 1; i < 32; ++i) memory[i] = i;

    constexpr u32 identity = 32;
    write_number(identity, 4, 0xFFFFFFFF);
    write_number(identity + 4, 4, 0x52A92000 + port);
    write_number(identity + 24, 2, 1);
    memory[identity + 26] = u8(banks);
    u32 sum = 0;
    // For port 0 and one bank this gives 0x273A8. 0x73A8 of it is stored, then 0x8C4A, and the two
    // add up to 0xFFF2.
    for (u32 i = 0; i < 28; i += 2) sum += read_number(identity + i, 2);
    write_number(identity + 28, 2, sum);
    write_number(identity + 30, 2, 0xFFF2 - sum);
    for (const u32 copy : {96, 128, 192}) std::copy_n(&memory[identity], 32, &memory[copy]);

    for (const u16 page : data_pages()) write_number(entry_of(page), 2, free_page);
    seal();
}

std::optional<PakImage> PakImage::read(std::string_view bytes)
{
    constexpr u32 bank_count = 58;
    const std::size_t banks = bytes.size() / bank_size;
    if (bytes.size() % bank_size || banks < 1 || banks > max_banks || u8(bytes[bank_count]) != banks) return {};
    return PakImage(bytes);
}

bool PakImage::is_data_page(u16 number) const
{
    // The marks last_page and free_page lie below the first data page, which is at least 5, so
    // they fail here and end a walk.
    const u32 bank = number >> 8;
    return bank < banks() && number >= first_page_of(bank) && (number & 0xFF) < 128;
}

std::vector<u16> PakImage::data_pages() const
{
    std::vector<u16> pages;
    for (u32 bank = 0; bank < banks(); ++bank)
        for (u16 page = first_page_of(bank); is_data_page(page); ++page) pages.push_back(page);
    return pages;
}

std::vector<u16> PakImage::free_pages() const
{
    std::vector<u16> pages = data_pages();
    std::erase_if(pages, [this](u16 page) { return read_number(entry_of(page), 2) != free_page; });
    return pages;
}

// Each table of pages has a sum and a copy.
void PakImage::seal()
{
    for (u32 bank = 0; bank < banks(); ++bank) {
        const u32 table = (1 + bank) * page_size;
        u8 sum = 0;
        // Starts at the first data page's entry, so the sum's own byte isn't counted.
        for (u32 i = entry_of(first_page_of(bank)); i < table + page_size; ++i) sum = u8(sum + memory[i]);
        memory[table + 1] = sum;
        std::copy_n(&memory[table], page_size, &memory[table + banks() * page_size]);
    }
}

PakImage::Name PakImage::name(u32 file) const
{
    const u32 place = place_of_file(file);
    Name name{read_number(place, 4), u16(read_number(place + 4, 2))};
    std::copy_n(&memory[place + 12], 4, name.extension.begin());
    std::copy_n(&memory[place + 16], 16, name.game_name.begin());
    return name;
}

std::optional<u32> PakImage::find(const Name& wanted) const
{
    for (u32 file = 0; file < max_files; ++file)
        if (wanted && name(file) == wanted) return file;
    return {};
}

std::optional<u32> PakImage::find_room() const
{
    for (u32 file = 0; file < max_files; ++file)
        if (!name(file)) return file;
    return {};
}

std::vector<u16> PakImage::pages(u32 file) const
{
    // Ends at the first number that is no data page. A chain that leads back into itself would
    // never end, which repair() rules out.
    std::vector<u16> pages;
    for (u16 page = u16(read_number(place_of_file(file) + 6, 2)); is_data_page(page);
         page = u16(read_number(entry_of(page), 2)))
        pages.push_back(page);
    return pages;
}

void PakImage::link(u32 file, const std::vector<u16>& pages)
{
    // Needs at least one page. For pages 5, 6 and 9, entry 5 becomes 6, entry 6 becomes 9 and
    // entry 9 becomes last_page.
    write_number(place_of_file(file) + 6, 2, pages[0]);
    for (std::size_t i = 0; i < pages.size(); ++i)
        write_number(entry_of(pages[i]), 2, i + 1 < pages.size() ? pages[i + 1] : last_page);
}

bool PakImage::create(u32 file, const Name& name, u32 page_count)
{
    std::vector<u16> pages = free_pages();
    if (page_count == 0 || page_count > pages.size()) return false;
    pages.resize(page_count);
    for (const u16 number : pages) std::fill_n(page(number), page_size, u8(0));

    const u32 place = place_of_file(file);
    std::fill_n(&memory[place], 32, u8(0));
    write_number(place, 4, name.game_code);
    write_number(place + 4, 2, name.company_code);
    memory[place + 8] = 2;  // in use
    std::ranges::copy(name.extension, &memory[place + 12]);
    std::ranges::copy(name.game_name, &memory[place + 16]);
    link(file, pages);
    seal();
    return true;
}

void PakImage::remove(u32 file)
{
    // pages() has finished its walk before the first entry is overwritten.
    for (const u16 page : pages(file)) write_number(entry_of(page), 2, free_page);
    std::fill_n(&memory[place_of_file(file)], 32, u8(0));
    seal();
}

bool PakImage::take_files(PakImage& other)
{
    // Files keep their slots, so numbers that the game remembers stay right. After a failure the
    // earlier files remain here, so the caller must drop this image.
    for (u32 file = 0; file < max_files; ++file) {
        if (!other.name(file)) continue;
        const std::vector<u16> from = other.pages(file);
        if (!create(file, other.name(file), u32(from.size()))) return false;
        const std::vector<u16> to = pages(file);
        for (std::size_t i = 0; i < from.size(); ++i) std::copy_n(other.page(from[i]), page_size, page(to[i]));
    }
    return true;
}

bool PakImage::repair()
{
    std::set<u16> owned;
    std::vector<std::vector<u16>> chains(max_files);
    bool is_whole = true;
    for (u32 file = 0; file < max_files; ++file) {
        if (!name(file)) continue;
        u16 page = u16(read_number(place_of_file(file) + 6, 2));
        // All walks share one set, so a page goes to the first file that reaches it, and a loop
        // stops at its second visit. If file 0 has pages 5 and 6 and file 1 has 7 and 6, file 1
        // keeps only 7 and the result is false.
        for (; is_data_page(page) && owned.insert(page).second; page = u16(read_number(entry_of(page), 2)))
            chains[file].push_back(page);
        is_whole &= page == last_page && !chains[file].empty();
    }
    // This also gives back pages that no file reaches. link() then writes each kept chain anew,
    // with a proper end.
    for (const u16 page : data_pages()) write_number(entry_of(page), 2, free_page);
    for (u32 file = 0; file < max_files; ++file) {
        if (chains[file].empty()) std::fill_n(&memory[place_of_file(file)], 32, u8(0));
        else link(file, chains[file]);
    }
    seal();
    return is_whole;
}

}
