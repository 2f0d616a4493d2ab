// Files that come in chunks, which are found by four letters.
#pragma once

#include "guest/routine.h"

namespace game {

struct Chunk {
    u32 tag;
    Ptr<u8> data;
    u32 length;  // in records, of display lists in bytes
};

constexpr u32 tag(const char (&letters)[5]) { return u32(letters[0] << 24 | letters[1] << 16 | letters[2] << 8 | letters[3]); }

// Until it is opened, its addresses count from its start.
struct ChunkFile {
    Ptr<Chunk> chunks;
    s32 chunk_count;

    bool is_open() const { return chunks.address >= memory_start; }
    Chunk find(u32 tag) const;  // all 0 when there is none
};

void open_chunks(Ptr<ChunkFile> file);

}
