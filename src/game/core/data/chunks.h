// Files that come in chunks, which are found by four letters.
#pragma once

#include "guest/routine.h"

namespace game {

struct Chunk {
    u32 tag;
    Ptr<void> data;
    u32 length;  // in records, of display lists in bytes
};

constexpr u32 tag(const char (&letters)[5]) { return u32(letters[0] << 24 | letters[1] << 16 | letters[2] << 8 | letters[3]); }

// Until it is opened, its addresses count from its start.
struct ChunkFile {
    Ptr<Chunk> chunks;
    s32 chunk_count;

    bool is_open() const { return chunks.address >= memory_start; }
};

struct ChunkDirectory {
    Ptr<ChunkFile> file;
    s32 chunk_count;
    Ptr<Chunk> chunks;
};

// A file that is open already stays as it is.
extern Routine<void(Ptr<ChunkDirectory> directory, Ptr<ChunkFile> file)> chunk_directory_open;

// For an open file that has moved. Returns where it is now.
extern Routine<Ptr<ChunkFile>(Ptr<ChunkDirectory> directory, Ptr<ChunkFile> before, u32 distance)> chunk_directory_rebase;

// Both return null when there is no such chunk, whose length is then 0. Without a place for it the length is not told.
extern Routine<Ptr<Chunk>(Ptr<ChunkDirectory> directory, u32 tag)> chunk_find;
extern Routine<Ptr<void>(Ptr<ChunkDirectory> directory, u32 tag, Ptr<u32> length)> chunk_get;

}
