// How fast packed blocks of the cartridge come into the console's memory, beside zlib alone.

#include "bench/report.h"
#include "bench/time.h"
#include "game/core/data/packed_data.h"
#include "os/cartridge.h"

#include <algorithm>
#include <fstream>
#include <iterator>
#include <vector>

#include <zlib.h>

using namespace guest;

// Negative window bits give a bare deflate stream, without zlib's header and checksum. The result
// has the length of deflateBound, so a single call with Z_FINISH has room enough; what follows the
// stream stays zero.
static std::vector<u8> packed(std::vector<u8> bytes)
{
    z_stream stream{};
    deflateInit2(&stream, 9, Z_DEFLATED, -MAX_WBITS, 9, Z_DEFAULT_STRATEGY);
    std::vector<u8> result(deflateBound(&stream, bytes.size()));
    stream.next_in = bytes.data();
    stream.avail_in = u32(bytes.size());
    stream.next_out = result.data();
    stream.avail_out = u32(result.size());
    deflate(&stream, Z_FINISH);
    deflateEnd(&stream);
    return result;
}

// The window bits must match those in packed. The target must hold everything at once, or zlib
// doesn't reach the end of the stream and the benchmark gives up.
static void inflate_alone(std::vector<u8>& from, std::vector<u8>& to)
{
    z_stream stream{};
    inflateInit2(&stream, -MAX_WBITS);
    stream.next_in = from.data();
    stream.avail_in = u32(from.size());
    stream.next_out = to.data();
    stream.avail_out = u32(to.size());
    if (inflate(&stream, Z_FINISH) != Z_STREAM_END) give_up("zlib failed");
    inflateEnd(&stream);
}

int main(int, char** arguments)
{
    start_memory();
    miravon::mark_init_thread();
    zarn_context registers{};
    registers.r[reg::sp] = 0x80A00000;
    cpu = &registers;

    // The benchmark's own executable serves as the data to pack.
    std::ifstream program(arguments[0], std::ios::binary);
    std::vector<u8> bytes{std::istreambuf_iterator<char>(program), {}};
    std::vector<u8> block = packed(bytes);
    miravon::cartridge = block;

    double ours = 1e9, alone = 1e9;  // the best of several runs, which take turns
    for (int i = 0; i < 50; ++i) {
        ours = std::min(ours, milliseconds([] { game::rom_load_inflate(0, Ptr<void>(0x81000000)); }));
        // Unpacks over the bytes that the block was made from, so the size fits exactly and the
        // content stays the same.
        alone = std::min(alone, milliseconds([&] { inflate_alone(block, bytes); }));
    }
    report("block of the cartridge, inflated", ours, "ms", at_most(1.2, "zlib", alone));
}
