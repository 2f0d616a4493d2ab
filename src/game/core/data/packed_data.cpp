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

constexpr u32 piece_size = 4096;
constexpr Global<u8[2][piece_size]> pieces{0x80084A50};
constexpr Global<u32> first_piece_is_next{0x80035480};
constexpr Ptr<void> piece_request{0x80035488};
constexpr Global<u32> next_piece{0x800354A0};  // on the cartridge

extern Routine<void()> rom_lock_init, rom_lock_release;
extern Routine<bool(bool wait)> rom_lock_acquire;
extern Routine<u32(u32 cartridge_address, Ptr<void> destination)> lzss_decode_rom;
extern Routine<Ptr<u8>()> lzss_refill;

GAME_ROUTINE(0x80002540, void, rom_lock_init)()
{
    rom_lock_exists = 1;
    create_lock(rom_lock, address_of(rom_lock_message));
}

GAME_ROUTINE(0x80002598, bool, rom_lock_acquire)(bool wait)
{
    if (!rom_lock_exists) rom_lock_init();
    return osRecvMesg(address_of(rom_lock), nullptr, wait) == 0;
}

GAME_ROUTINE(0x8000262C, void, rom_lock_release)() { try_send(rom_lock, nullptr); }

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

static u32 checked(std::optional<u32> size, u32 cartridge_address)
{
    if (!size) base::fail("The cartridge's data at 0x%08X are damaged", cartridge_address);
    return *size;
}

static void request_piece(s32 piece)
{
    osPiStartDma(piece_request, 0, dma_read, next_piece, address_of(pieces[piece]), piece_size, address_of(cartridge_reads));
    next_piece += piece_size;
}

// Gives a piece to read, while the next one comes to where the last one was. The game gives it in t1, where only its own
// decoder looked for it.
GAME_ROUTINE(0x80004A10, Ptr<u8>, lzss_refill)()
{
    receive(cartridge_reads);
    const s32 piece = first_piece_is_next ? 0 : 1;
    request_piece(!piece);
    first_piece_is_next = piece;
    return address_of(pieces[piece]);
}

namespace {

// The cartridge's bytes from an address on.
class PackedBytes {
    Ptr<u8> next;
    u32 left = 0;

public:
    explicit PackedBytes(u32 cartridge_address)
    {
        first_piece_is_next = 1;
        next_piece = cartridge_address;
        request_piece(0);
    }

    u8 read()
    {
        if (left == 0) next = lzss_refill(), left = piece_size;
        const u8 byte = *next;
        ++next, --left;
        return byte;
    }

    void end() { receive(cartridge_reads); }
};

}

// A byte of flags, the lowest first, says which of the next eight items are bytes and which repeat earlier ones.
static std::optional<u32> unpack_lzss(PackedBytes& packed, Ptr<void> destination)
{
    const Ptr<u8> bytes = destination.as<u8>();
    const u32 room = room_at(destination);
    u32 size = 0;
    for (u32 item = 0, flags = 0;; ++item, flags >>= 1) {
        if (item % 8 == 0) flags = packed.read();
        if (flags & 1) {
            if (size == room) return {};
            bytes[size++] = packed.read();
            continue;
        }
        const u8 high = packed.read(), low = packed.read();
        if (!high && !low) return size;
        const u32 length = (high & 0xF) + 2, distance = u32(high & 0xF0) << 4 | low;
        if (length > room - size) return {};
        for (const u32 end = size + length; size < end; ++size) bytes[size] = bytes[s64(size) - distance];
    }
}

GAME_ROUTINE(0x80004AFC, u32, lzss_decode_rom)(u32 cartridge_address, Ptr<void> destination)
{
    PackedBytes packed(cartridge_address);
    const u32 size = checked(unpack_lzss(packed, destination), cartridge_address);
    packed.end();
    return size;
}

GAME_ROUTINE(0x80006814, u32, load_compressed_rom_block)(u32 cartridge_address, Ptr<void> destination)
{
    const u32 size = checked(inflate(packed_data(cartridge_address), destination), cartridge_address);
    load_code_block(cartridge_address, destination);
    return size;
}

GAME_ROUTINE(0x800026C0, u32, rom_load_inflate)(u32 cartridge_address, Ptr<void> destination)
{
    if (!rom_lock_acquire(true)) return 0;
    const u32 size = load_compressed_rom_block(cartridge_address, destination);
    rom_lock_release();
    return size;
}

GAME_ROUTINE(0x80002660, u32, rom_load_lzss)(u32 cartridge_address, Ptr<void> destination)
{
    if (!rom_lock_acquire(true)) return 0;
    const u32 size = lzss_decode_rom(cartridge_address, destination);
    rom_lock_release();
    return size;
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
