/*
 * Compares the game's C library routines, its controller pak pages and its linked lists with
 * models on the PC. Memory, text and list routines get random input and must agree with the C or
 * C++ library after each step, while tables of fixed cases hold the points where the game differs
 * from C. Arguments and results lie in the game's memory: put writes a text there, and bytes_at
 * reads it back. written and expected form a pair that formats the same values with the game's
 * sprintf and with the PC's.
 */
#include "cartridge/image.h"
#include "game/library/format.h"
#include "game/library/lists.h"
#include "game/library/memory.h"
#include "tests/game/game.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <list>
#include <random>

// Reached only by their addresses.
namespace game {

// Follows the chain from first and frees its pages. The link at which the chain leaves this bank,
// or ends, comes back in end.
extern Routine<s32(Ptr<s32> pak, Ptr<u16> pages, u8 first, u8 bank, u16& end)> pak_release_pages;
// Chains up to wanted free pages. When there are too few, claimed tells how many were found and
// unfinished names the page whose link is still open; otherwise unfinished is 0.
extern Routine<s32(Ptr<s32> pak, Ptr<u16> pages, s32 wanted, s32& first, u8 bank, s32& claimed, s32& unfinished)>
    pak_claim_pages;
extern Routine<s32(Ptr<u16> id, u16& sum, u16& complement)> pak_id_checksum;
extern Routine<s32(f64 value, s32 precision, u32 flags, Ptr<u8> sign, u8 letter, Ptr<u8> room, Ptr<u8> end_of_room)>
    format_float_text;

}

using namespace game;

// Takes the size from the caller and does not stop at a zero, so it can compare whole blocks of
// memory.
static std::string bytes_at(Ptr<u8> start, std::size_t size)
{
    std::string bytes;
    for (std::size_t i = 0; i < size; ++i) bytes += char(start[s64(i)]);
    return bytes;
}

// Against the PC's C library, at all alignments and with overlaps.
TEST_F(Game, MemoryRoutinesWorkLikeCs)
{
    std::minstd_rand random_number;
    const auto below = [&](u32 limit) { return u32(random_number() % limit); };
    for (int step = 0; step < 5000; ++step) {
        std::string model(256, 0);
        // With just two letters, random stretches often begin alike, so the comparisons get beyond
        // their first byte.
        for (char& byte : model) byte = char('a' + below(2));
        // Writes the whole model into the game's memory before it gives an address. Each routine
        // therefore starts from the model's present bytes, and expect finds any byte changed
        // outside the target.
        const auto place = [&](u32 i) { return put(first_text, model) + i; };
        const auto expect = [&](const char* routine) {
            EXPECT_EQ(bytes_at(first_text, model.size()), model) << routine << ", step " << step;
        };
        // The highest end is 119 + 99 = 218, which leaves untouched bytes behind it within the
        // 256.
        const u32 from = below(120), to = below(120), size = below(100);

        const std::string before = model;
        game_memmove(place(to), place(from), size);
        std::memmove(&model[to], &model[from], size);
        expect("memmove");
        model = before;
        game_memcpy(place(to), place(from), size);
        // C leaves overlaps open for memcpy, but the game copies upwards byte by byte. With a
        // target one above the source, the first byte spreads over the whole stretch. std::memcpy
        // could not serve as the model here.
        for (u32 i = 0; i < size; ++i) model[to + i] = model[from + i];
        expect("memcpy");
        game_memset(place(to), u8(step), size);
        std::memset(&model[to], step, size);
        expect("memset");

        model = before;
        place(0);
        // C promises only the sign of a comparison, so the amounts are not compared.
        const auto sign = [](s32 value) { return (value > 0) - (value < 0); };
        const Ptr<u8> one = first_text + from, other = first_text + to;
        EXPECT_EQ(game_bcmp(one, other, s32(size % 8)), std::memcmp(&model[from], &model[to], size % 8) != 0);
        EXPECT_EQ(sign(game_strcmp(one, other)), sign(std::strcmp(&model[from], &model[to])));
        EXPECT_EQ(sign(game_strncmp(one, other, size % 8)), sign(std::strncmp(&model[from], &model[to], size % 8)));
    }

    const Ptr<u8> text = put(first_text, "abc");
    EXPECT_TRUE(game_strchr(text, 'c') == text + 2 && game_strchr(text, 0) == text + 3 && !game_strchr(text, 'z'));
    // A negative size clears nothing, as the length below shows.
    game_bzero(text, -1);
    EXPECT_EQ(game_strlen(text), 3);
    EXPECT_EQ(compare_names_15(text, nullptr), -1);
    // The names differ only after their fifteenth letter, so they count as equal.
    EXPECT_EQ(compare_names_15(put(first_text, "fifteen letters, one"), put(second_text, "fifteen letters, two")), 0);
    // Bytes compare as unsigned: 128 - 97 = 31, where signed ones would give a negative result.
    EXPECT_EQ(game_strcmp(put(first_text, "\x80"), put(second_text, "a")), 0x80 - 'a');
}

// The format lies in second_text and the result in first_text, so a call overwrites the text of
// the one before. The returned length must match the terminator's place.
template <class... Values> static std::string written(const std::string& format, Values... values)
{
    const s32 length = game_sprintf(first_text, put(second_text, format), values...);
    EXPECT_EQ(length, game_strlen(first_text)) << format;
    return bytes_at(first_text, std::size_t(length));
}

template <class... Values> static std::string expected(const std::string& format, Values... values)
{
    char text[512];
    std::snprintf(text, sizeof text, format.c_str(), values...);
    return text;
}

TEST_F(Game, FormatsLikeC)
{
    cartridge::write_to_memory();
    std::minstd_rand random_number;
    const auto below = [&](u32 limit) { return s32(random_number() % limit); };
    for (int step = 0; step < 20000; ++step) {
        const char letter = "diuoxXcsfeEgG"[below(13)];
        const bool is_text = letter == 'c' || letter == 's';
        const bool is_general = letter == 'g' || letter == 'G';
        std::string format = "<%";
        for (const char flag : std::string(is_text ? "-" : is_general ? "-+ 0" : "-+ #0"))
            if (below(4) == 0) format += flag;
        const bool plain = format.size() == 2;  // the game counts signs and prefixes as digits
        if (below(2)) format += std::to_string(1 + below(14));
        // Whole numbers and texts get a precision only if no flag was chosen. A single character
        // gets none.
        if (letter != 'c' && (plain || std::strchr("feEgG", letter)) && below(2)) format += '.' + std::to_string(below(12));
        // The step number behind the value shows whether the game took the right amount of
        // arguments for it. If it took too few or too many, this number would come out wrong.
        format += letter + std::string(">%d");

        // The shift spreads the numbers over all sizes and keeps their sign, so short ones come up
        // as often as long ones.
        const s32 number = s32(random_number() * random_number()) >> below(32);
        if (letter == 's') {
            // Far enough behind first_text that the result does not overwrite the name while it is
            // being read.
            const Ptr<u8> name = put(first_text + 0x1000, "a name");
            EXPECT_EQ(written(format, name, step), expected(format, "a name", step)) << format;
        } else if (std::strchr("feEgG", letter)) {
            // Few enough digits to be exact. The game rounds halves up, has no -0, and counts no zeros behind a point in g.
            f64 value = (is_general ? below(1024) : number % 1'000'000) / 1024.0;
            if (value > -1) value = std::abs(value);
            // The next number away from zero makes the PC round ties as the game does: 2.5 without
            // decimals would give 2, the one just above it gives 3. Zero stays zero.
            const f64 halves_up = std::nextafter(value, value * 2);
            EXPECT_EQ(written(format, value, step), expected(format, halves_up, step)) << format << ' ' << value;
        } else {
            // With a precision a minus sign would take up a digit, so unflagged numbers are made
            // positive. Adding one first keeps the lowest s32 from overflowing.
            const s32 value = letter == 'c' ? 'a' + below(26) : plain && number < 0 ? -(number + 1) : number;
            EXPECT_EQ(written(format, value, step), expected(format, value, step)) << format;
        }
    }
}

// What C does in another way, or not at all.
TEST_F(Game, FormatsByItsOwnRules)
{
    cartridge::write_to_memory();
    // A precision counts the sign or the prefix: -42 with five digits has three after "-0", and 31
    // becomes 0x01f. h cuts 0x1FFFF to 0xFFFF, which is -1, but has no effect on D. An unknown
    // letter is written as it stands and takes no argument, so the 7 is left for the %d behind it.
    // A zero character ends the text.
    const struct {
        const char* format;
        s32 value;
        const char* text;
    } integers[] = {
        {"%.5d", -42, "-0042"},
        {"%#.5x", 31, "0x01f"},
        {"%#.0o", 0, ""},
        {"%b", 5, "101"},
        {"%hd", 0x1FFFF, "-1"},
        {"%hx", 0x12345, "2345"},
        {"%hD", 0x12345, "74565"},
        {"%p", 0, "0x0"},
        {"%s", 0, "(null)"},
        {"%q%d", 7, "q7"},
        {"%5%%d", 7, "    %7"},
        {"%F%d", 7, "F7"},
        {"%d%", 7, "7"},
        {"%05c", 'x', "0000x"},
        {"%c!", 0, ""},
        {"%-.*", 3, ""},
        {"%d", s32(0x80000000), "-2147483648"},
    };
    for (const auto& [format, value, text] : integers) EXPECT_EQ(written(format, value), text) << format;

    // Without a precision, g keeps digits that C would round away, as in 1.0000001.
    const struct {
        const char* format;
        f64 value;
        const char* text;
    } floats[] = {
        {"%.0f", 2.5, "3"},
        {"%.2f", -0.004, "0.00"},
        {"%.1f", 99.96, "100.0"},
        {"%.1E", 9.96, "1.0E+01"},
        {"%g", 1.0000001, "1.0000001"},
        {"%g", 0.0001234, "0.0001234"},
        {"%g", 1000000, "1e+06"},
        {"%#g", 1.5, "1.50000"},
        {"%.45f", 1.5, "1.500000000000000000000000000000000000000000000"},
        {"%.41e", 1.5, "1.50000000000000000000000000000000000000000e+00"},
        {"%+f", HUGE_VAL, "+inf"},
        {"%f", -HUGE_VAL, "-inf"},
        {"%f", -std::nan(""), "nan"},
        {"%.0e", 1e300, "1e+300"},
    };
    for (const auto& [format, value, text] : floats) EXPECT_EQ(written(format, value), text) << format;
    // A negative width from an argument means its amount, aligned to the left.
    EXPECT_EQ(written("%*d|%.*f", -4, 1, 2, 0.5), "1   |0.50");

    const Local<s32> size;
    // %n stores the five characters written so far and adds nothing to the text.
    EXPECT_EQ(written("%5d%n%d", 1, Ptr<s32>(size), 2), "    12");
    EXPECT_EQ(*size, 5);
}

TEST_F(Game, OnlyFiniteNumbersHaveDigits)
{
    cartridge::write_to_memory();
    const Local<u8> sign, room(64);
    for (const f64 value : {12.5, HUGE_VAL, -HUGE_VAL, std::nan("")})
        for (const char letter : {'f', 'e', 'g'})
            EXPECT_EQ(format_float_text(value, 1, 0, sign, u8(letter), room, room + 64) > 0, value == 12.5) << value << letter;
}

TEST_F(Game, PakPagesAreChained)
{
    const Ptr<s32> pak{free_memory};
    // The word at 0x60 holds the first page that may be given out, and claims start from there.
    pak[0x60 / 4] = 5;
    const Ptr<u16> pages{free_memory + 0x100};
    // 3 marks a free page and 1 the end of a chain. The odd pages from 5 to 127 are free, 62 in
    // all, so each chain has to skip the taken ones between them.
    for (s32 i = 0; i < 128; ++i) pages[i] = i >= 5 && i % 2 ? 3 : 1;

    const struct {
        s32 wanted, claimed, unfinished;
    } claims[] = {{1, 1, 0}, {3, 3, 0}, {100, 62, 127}};
    for (const auto& [wanted, all, open_end] : claims) {
        s32 first = 0, claimed = 0, unfinished = 0;
        pak_claim_pages(pak, pages, wanted, first, 0, claimed, unfinished);
        EXPECT_TRUE(first == 5 && claimed == all && unfinished == open_end) << wanted;
        // The open last page gets a link to page 5 of bank 1. Releasing stops there and hands the
        // link back.
        if (open_end) pages[open_end] = 0x0105;  // goes on in the next bank
        const Local<u16> end;
        pak_release_pages(pak, pages, u8(first), 0, *end);
        EXPECT_EQ(*end, open_end ? 0x0105 : 1);
        // All 62 pages are free again, which the next claim relies on when it expects page 5
        // first.
        EXPECT_EQ(std::count_if(&pages[0], &pages[128], [](u16 page) { return page == 3; }), 62);
    }

    const Local<u16> sums(2), id(14);
    pak_id_checksum(id, sums[0], sums[1]);
    // The second sum adds the inverted words: 14 times 0xFFFF is -14, in 16 bits 0xFFF2.
    EXPECT_TRUE(sums[0] == 0 && sums[1] == 0xFFF2);
}

TEST_F(Game, ListsKeepTheirOrder)
{
    std::minstd_rand random;
    for (const bool indirect : {false, true})
        for (const bool doubly_linked : {false, true}) {
            List& list = *Ptr<List>(free_memory);
            clear_list(list, indirect);
            list.doubly_linked = doubly_linked;
            std::list<u32> model;
            for (int step = 0; step < 2000; ++step) {
                // Thirty nodes are few enough to be drawn again and again. A node in the list is
                // removed and any other is inserted, so the list grows and shrinks at all places.
                const u32 node = free_memory + 0x100 + u32(random()) % 30 * 16;
                *Ptr<u32>(node) = indirect ? node + 4 : u32(*Ptr<u32>(node));
                const auto found = std::ranges::find(model, node);
                if (found != model.end()) {
                    list_remove(list, Ptr<void>(node));
                    model.erase(found);
                } else {
                    // One more place than there are nodes. The last one stands for the end, which
                    // the game is told by a null.
                    const auto before = std::next(model.begin(), s64(random() % (model.size() + 1)));
                    list_insert(list, Ptr<void>(node), Ptr<void>(before == model.end() ? 0 : *before));
                    model.insert(before, node);
                }
                std::list<u32> nodes;
                // In an indirect list a node's first word points to its link, four bytes into the
                // node, so two pointers are followed per step. In a direct list the first word is
                // the link itself.
                for (Ptr<void> next = list.first; next; next = indirect ? **next.as<Ptr<Ptr<void>>>() : *next.as<Ptr<void>>())
                    nodes.push_back(next.address);
                ASSERT_EQ(nodes, model);
                ASSERT_TRUE(list.count == model.size() && list.last.address == (model.empty() ? 0 : model.back()));
            }
        }
}
