#include "game/core/data/packed_data.h"

#include "base/errors.h"
#include "game/core/data/heap.h"
#include "game/sections.h"
#include "os/cartridge.h"

#include <algorithm>

#include <zlib.h>

namespace game {

constexpr Global<u8> rom_lock_exists{0x8002B030};
constexpr Global<MessageQueue> rom_lock{0x8002F190};
constexpr Global<Message> rom_lock_message{0x8002F1A8};

static MessageQueue& prepared_lock()
{
    create_lock_once(rom_lock_exists, rom_lock, address_of(rom_lock_message));
    return rom_lock;
}

static std::span<const u8> packed_data(u32 cartridge_address)
{
    return cartridge.subspan(std::min<std::size_t>(cartridge_address & 0x0FFFFFFF, cartridge.size()));
}

static u32 room_at(Ptr<void> place) { return heap_range_around(place).end - place.address; }

// Both return the number of bytes, and nothing when the data are damaged or don't fit.
static std::optional<u32> inflate(std::span<const u8> packed, Ptr<void> destination)
{
    const u32 room = room_at(destination);
    u8 piece[0x10000];
    z_stream stream{};
    stream.next_in = const_cast<u8*>(packed.data());
    stream.avail_in = u32(packed.size());
    if (inflateInit2(&stream, -MAX_WBITS) != Z_OK) return {};

    int status = Z_OK;
    for (u32 size = 0; status == Z_OK; size = u32(stream.total_out)) {
        stream.next_out = piece;
        stream.avail_out = std::min(u32(sizeof(piece)), room - size);
        status = ::inflate(&stream, Z_NO_FLUSH);
        write_bytes(destination.as<u8>() + size, std::span(piece, stream.next_out));
    }
    inflateEnd(&stream);
    if (status != Z_STREAM_END) return {};
    return u32(stream.total_out);
}

// A byte of flags, the lowest first, says which of the next eight items are bytes and which repeat earlier ones.
static std::optional<u32> unpack_lzss(std::span<const u8> packed, Ptr<void> destination)
{
    std::size_t next = 0;
    const auto read = [&] { return next < packed.size() ? packed[next++] : u8(0); };
    const Ptr<u8> bytes = destination.as<u8>();
    const u32 room = room_at(destination);
    u32 size = 0;
    for (u32 item = 0, flags = 0;; ++item, flags >>= 1) {
        if (item % 8 == 0) flags = read();
        if (flags & 1) {
            if (size == room) return {};
            bytes[size++] = read();
            continue;
        }
        const u8 high = read(), low = read();
        if (!high && !low) return size;
        const u32 length = (high & 0xF) + 2, distance = u32(high & 0xF0) << 4 | low;
        if (length > room - size) return {};
        for (const u32 end = size + length; size < end; ++size) bytes[size] = bytes[s64(size) - distance];
    }
}

static u32 checked(std::optional<u32> size, u32 cartridge_address)
{
    if (!size) base::fail("The cartridge's data at 0x%08X are damaged", cartridge_address);
    return *size;
}

GAME_ROUTINE(0x80006814, u32, load_compressed_rom_block)(u32 cartridge_address, Ptr<void> destination)
{
    const u32 size = checked(inflate(packed_data(cartridge_address), destination), cartridge_address);
    load_code_block(cartridge_address, destination);
    return size;
}

GAME_ROUTINE(0x800026C0, u32, rom_load_inflate)(u32 cartridge_address, Ptr<void> destination)
{
    const Lock lock(prepared_lock());
    return load_compressed_rom_block(cartridge_address, destination);
}

GAME_ROUTINE(0x80002660, u32, rom_load_lzss)(u32 cartridge_address, Ptr<void> destination)
{
    const Lock lock(prepared_lock());
    return checked(unpack_lzss(packed_data(cartridge_address), destination), cartridge_address);
}

static std::vector<u8> copy_of(Ptr<u8> first, u32 size)
{
    std::vector<u8> bytes(size);
    for (u32 i = 0; i < size; ++i) bytes[i] = first[i];
    return bytes;
}

// As the game does: the data may reach four bytes past their size.
GAME_ROUTINE(0x8000697C, u32, inflate_memory)(Ptr<u8> packed, u32 size, Ptr<void> destination)
{
    if (size > room_at(packed)) return 0;
    return inflate(copy_of(packed, size + 4), destination).value_or(0);
}

GAME_ROUTINE(0x800AAE68, u32, deflate_memory)
(Ptr<u8> plain, u32 size, Ptr<u8> packed, u32 room, s32 level, s32 window_bits, s32 memory_level)
{
    std::vector<u8> input = copy_of(plain, size), output(room);
    z_stream stream{};
    if (deflateInit2(&stream, level, Z_DEFLATED, -window_bits, memory_level, Z_DEFAULT_STRATEGY) != Z_OK) return 0;
    const PackingLevel& limits = packing_levels[level];
    deflateTune(&stream, limits.good_length, limits.lazy_length, limits.nice_length, limits.chain_length);
    stream.next_in = input.data();
    stream.avail_in = size;
    stream.next_out = output.data();
    stream.avail_out = room;
    deflate(&stream, Z_FINISH);
    deflateEnd(&stream);
    write_bytes(packed, std::span(output).first(stream.total_out));
    return u32(stream.total_out);
}

}
