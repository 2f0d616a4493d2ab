/*
 * Runs all subjects and gathers what they write as blocks of words and as files. Subjects list
 * themselves when they are constructed; collect() then calls them section by section, and they
 * write straight into the console's memory. Each write is claimed first, so that two subjects
 * can't fill the same bytes unnoticed. The static work holds the current subject and the next free
 * places, so the functions that claim, find room or place files work only while a subject runs.
 */
#include "cartridge/contents.h"

#include "base/errors.h"
#include "cartridge/packing.h"
#include "game/core/data/resources.h"

#include <algorithm>
#include <cstdlib>

namespace cartridge {

using game::Packing;

bool is_second_cartridge()
{
    static const bool is_second = std::getenv("DRAVIK_SECOND_CARTRIDGE");
    return is_second;
}

static std::vector<const Subject*>& subjects()
{
    // Made at the first call, since subjects in other files may be constructed before this file's
    // own variables.
    static std::vector<const Subject*> all;
    return all;
}

Subject::Subject(const char* name, Section section, void (*add)()) : name(name), section(section), add(add)
{
    subjects().push_back(this);
}

void Claims::add(u32 start, u32 size, const Subject& subject)
{
    if (size == 0) return;
    // Claims never overlap, so only the last one that starts before the new end can be in the way.
    // With 0x100 to 0x110 taken, 4 bytes at 0x108 fail, while a claim starting at 0x110 just
    // touches and passes.
    const auto behind = claims.lower_bound(start + size);
    if (behind != claims.begin() && std::prev(behind)->second.end > start)
        base::fail("Cartridge: both %s and %s put something at 0x%08X", std::prev(behind)->second.subject->name, subject.name,
                   std::max(start, std::prev(behind)->first));
    claims[start] = {start + size, &subject};
}

std::map<const Subject*, u32> Claims::sizes() const
{
    std::map<const Subject*, u32> result;
    for (const auto& [start, claim] : claims) result[claim.subject] += claim.end - start;
    return result;
}

// While subjects add their data.
static struct {
    const Subject* subject;
    Contents contents;
    Claims files;
    std::array<u32, blocks.size()> free;  // where the next free room starts in each block
    u32 next_file;
} work;

// Resident blocks are open to everyone, an overlay only to its own section: both overlays lie at
// the same address, which alone can't tell them apart.
static bool is_open(const Block& block) { return block.section == Section::Resident || block.section == work.subject->section; }

void claim(u32 address, u32 size)
{
    for (std::size_t i = 0; i < blocks.size(); ++i) {
        const Block& block = blocks[i];
        if (is_open(block) && address >= block.address && address + size <= block.address + block.size)
            return work.contents.claims[i].add(address, size, *work.subject);
    }
    base::fail("Cartridge: %s puts something at 0x%08X, which no block of its section fills", work.subject->name, address);
}

static void write(Ptr<u8> place, std::string_view text)
{
    for (const char letter : text) *place = u8(letter), ++place;
}

// The last byte is claimed but not written, as the memory was cleared before.
void put_text(u32 address, std::string_view text) { write(room<u8>(address, u32(text.size()) + 1), text); }

// Whoever asks whether the cartridge has code for a routine must not find data there.
static bool is_called(Section section, u32 start, u32 end)
{
    for (const RoutineBase* routine = RoutineBase::first; routine; routine = routine->next)
        if (routine->section == section && routine->address >= start && routine->address < end) return true;
    return false;
}

u32 find_room(u32 size)
{
    const auto block = std::ranges::find_if(
        blocks, [](const Block& block) { return block.free_start && block.section == work.subject->section; });
    u32& next = work.free[std::size_t(block - blocks.begin())];
    // Rounded up to 8, so 5 bytes take 8 and the next place stays aligned. If a routine starts
    // within the room, the place moves on by 8 until none does.
    const u32 taken = (size + 7) & ~7u;
    while (is_called(block->section, next, next + taken)) next += 8;
    const u32 place = std::exchange(next, next + taken);
    if (next > block->free_end) base::fail("Cartridge: no free room in the %s block for %s", block->name, work.subject->name);
    claim(place, size);
    return place;
}

Ptr<u8> free_text(std::string_view text)
{
    const Ptr<u8> place = free_room<u8>(u32(text.size()) + 1);
    write(place, text);
    return place;
}

File& File::add_text(std::string_view text, u32 room)
{
    if (text.size() > room) base::fail("Cartridge: no room for the text \"%s\"", std::string(text).c_str());
    bytes.insert(bytes.end(), text.begin(), text.end());
    // A text that fills the whole room gets no 0 behind it.
    bytes.resize(bytes.size() + room - text.size());
    return *this;
}

File& File::align(u32 size)
{
    // 40 bytes aligned to 32 become 64, and 64 stay 64. The size must not be 0.
    bytes.resize((bytes.size() + size - 1) / size * size);
    return *this;
}

void put_on_cartridge(u32 offset, const File& file)
{
    if (offset + file.size() > image_size)
        base::fail("Cartridge: %s puts a file at 0x%X, past the end", work.subject->name, offset);
    for (const Block& block : blocks)
        if (offset < block.offset + block.room && block.offset < offset + file.size())
            base::fail("Cartridge: %s puts a file at 0x%X into the %s block", work.subject->name, offset, block.name);
    work.files.add(offset, file.size(), *work.subject);
    work.contents.files[offset] = file.bytes;
}

// Equal files stand on the cartridge once. Packed ones are read from any place, others only from even ones.
static u32 place_file(const File& file, Packing packing)
{
    const auto same = std::ranges::find_if(work.contents.files, [&](const auto& other) { return other.second == file.bytes; });
    if (same != work.contents.files.end()) return same->first;
    // Brings packed files to odd places and others to even ones that 4 doesn't divide: after
    // 0x140000 these are 0x140005 and 0x140006.
    if (is_second_cartridge()) work.next_file = (work.next_file | 3) + (packing == Packing::None ? 3 : 2);
    const u32 place = std::exchange(work.next_file, work.next_file + file.size());
    put_on_cartridge(place, file);
    return place;
}

void put_resource(u32 number, File file, Bank bank)
{
    constexpr u32 resources = game::file::count;
    if (number >= resources) base::fail("Cartridge: %s adds resource %u of %u", work.subject->name, number, resources);
    // Goes through put(), which claims the entry, so a number that is added twice stops the build.
    const auto put_number = [=](const auto& table, auto value) {
        put<decltype(value)>(address_of(table[number]).address, value);
    };
    const Packing packing =
        is_second_cartridge() ? Packing(number % 4) : Packing::None;  // the game inflates the fourth kind, too
    if (!is_second_cartridge()) file.align(32);
    // Noted after the padding but before the packing, so it is the size of the unpacked file.
    put_number(game::file_sizes, file.size());
    put_number(game::file_packings, packing);
    put_number(game::file_bank_types, u8(bank));
    if (packing == Packing::Lzss) file.bytes = pack_lzss(file.bytes);
    else if (packing != Packing::None) file.bytes = pack_deflate(file.bytes);
    // Comes last, as the place is known only once the bytes are final.
    put_number(game::file_places, place_file(file, packing));
}

// Reads a block out of the console's memory and clears it there.
static std::vector<u32> take(const Block& block)
{
    const Ptr<u32> first(block.address);
    std::vector<u32> words(&first[0], &first[block.size / 4]);
    std::fill_n(&first[0], words.size(), 0);
    return words;
}

static void run_subjects(Section section)
{
    for (const Subject* subject : subjects()) {
        if (subject->section != section) continue;
        // Set before the call, since claims and error messages take the subject from here.
        work.subject = subject;
        subject->add();
    }
}

// The subjects write into the console's memory. The overlays share their addresses, so each is taken out before the next.
Contents collect()
{
    work = {};
    work.next_file = 0x140000;
    std::ranges::transform(blocks, work.free.begin(), &Block::free_start);
    // Sorted by the text of their names, so that free places and files don't depend on the order
    // in which the subjects were constructed.
    std::ranges::sort(subjects(), {}, [](const Subject* subject) { return std::string_view(subject->name); });
    // Only clears the memory; the words are dropped. Rooms start zeroed because of this.
    for (const Block& block : blocks) take(block);

    run_subjects(Section::Resident);
    for (const std::size_t overlay : {2, 3}) {
        run_subjects(blocks[overlay].section);
        work.contents.words[overlay] = take(blocks[overlay]);
    }
    // Taken after the overlays, whose subjects may write into the resident blocks too.
    for (const std::size_t resident : {0, 1}) work.contents.words[resident] = take(blocks[resident]);
    return std::move(work.contents);
}

}
