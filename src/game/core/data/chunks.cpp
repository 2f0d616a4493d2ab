#include "game/core/data/chunks.h"

namespace game {

Chunk ChunkFile::find(u32 tag) const
{
    for (s32 i = 0; i < chunk_count; ++i)
        if (chunks[i].tag == tag) return chunks[i];
    return {};
}

void open_chunks(Ptr<ChunkFile> file)
{
    file->chunks.address += file.address;
    for (s32 i = 0; i < file->chunk_count; ++i) file->chunks[i].data.address += file.address;
}

}
