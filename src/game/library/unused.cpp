// What the game was linked with but never calls. Mods may.

#include "os/devices.h"
#include "os/library.h"

#include <array>

namespace game {

constexpr Global<OSTask> physical_task{0x80036790};
constexpr Global<u32> word_8002c460{0x8002C460};

// Of a pak's pages each names the next one of its file, with the bank above it.
constexpr u16 last_page = 1, free_page = 3;
constexpr s32 page_count = 128;
constexpr s32 first_usable_page = 0x60 / 4;  // which word of the pak's record tells it

extern Routine<Ptr<OSTask>(const OSTask& task)> virtual_to_physical_task;
extern Routine<u32(u32 address)> physical_to_kseg0;
extern Routine<u32()> read_word_8002c460;
extern Routine<s32(Ptr<s32> pak, Ptr<u16> pages, u8 first, u8 bank, u16& end)> pak_release_pages;
extern Routine<s32(Ptr<s32> pak, Ptr<u16> pages, s32 wanted, s32& first, u8 bank, s32& claimed, s32& unfinished)>
    pak_claim_pages;
extern Routine<u16(Ptr<u8> start, s32 size)> pak_byte_sum;
extern Routine<s32(Ptr<u16> id, u16& sum, u16& complement)> pak_id_checksum;

GAME_ROUTINE(0x80007840, Ptr<OSTask>, virtual_to_physical_task)(const OSTask& task)
{
    const Ptr<OSTask> copy = address_of(physical_task);
    *copy = task;
    for (Ptr<void>* const address : {&copy->microcode, &copy->microcode_data, &copy->stack, &copy->output, &copy->output_size,
                                     &copy->data, &copy->yield_data})
        if (*address) *address = Ptr<void>(osVirtualToPhysical(address->address));
    return copy;
}

GAME_ROUTINE(0x80009C00, u32, physical_to_kseg0)(u32 address) { return address | 0x80000000; }
GAME_ROUTINE(0x8000C660, u32, read_word_8002c460)() { return word_8002c460; }

GAME_ROUTINE(0x8000A8D8, s32, pak_release_pages)(Ptr<s32> pak, Ptr<u16> pages, u8 first, u8 bank, u16& end)
{
    u16 page = u16(bank << 8 | first);
    do page = std::exchange(static_cast<u16&>(pages[page & 0xFF]), free_page);
    while (page >= pak[first_usable_page] && page >> 8 == bank && (page & 0xFF) < page_count);
    end = page;
    return 0;
}

// When the bank has too few pages, the chain stays unfinished, and the next bank goes on behind its last page.
GAME_ROUTINE(0x8000ACA4, s32, pak_claim_pages)
(Ptr<s32> pak, Ptr<u16> pages, s32 wanted, s32& first, u8 bank, s32& claimed, s32& unfinished)
{
    const auto next_free = [&](s32 page) {
        while (page < page_count && pages[page] != free_page) ++page;
        return page;
    };
    const s32 start = next_free(bank > 0 ? 1 : pak[first_usable_page]);
    first = start < page_count ? start : -1;
    if (first < 0) return 0;

    s32 last = start, next = start + 1;
    for (claimed = 1; claimed < wanted && (next = next_free(next)) < page_count; ++claimed, ++next) {
        pages[last] = bank << 8 | next;
        last = next;
    }
    unfinished = claimed < wanted ? last : 0;
    if (!unfinished) pages[last] = last_page;
    return 0;
}

GAME_ROUTINE(0x8000EB00, u16, pak_byte_sum)(Ptr<u8> start, s32 size)
{
    u32 sum = 0;
    for (s32 i = 0; i < size; ++i) sum += start[i];
    return u16(sum);
}

GAME_ROUTINE(0x8000EB74, s32, pak_id_checksum)(Ptr<u16> id, u16& sum, u16& complement)
{
    sum = complement = 0;
    for (s32 i = 0; i < 14; ++i) {
        sum += id[i];
        complement += u16(~id[i]);
    }
    return 0;
}

}
