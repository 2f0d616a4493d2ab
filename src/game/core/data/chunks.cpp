#include "game/core/data/chunks.h"

namespace game {

static void move_chunks(ChunkFile& file, u32 distance)
{
    file.chunks.address += distance;
    for (s32 i = 0; i < file.chunk_count; ++i) file.chunks[i].data.address += distance;
}

GAME_ROUTINE(0x80096C28, void, chunk_directory_open)(Ptr<ChunkDirectory> directory, Ptr<ChunkFile> file)
{
    if (!directory) return;
    if (!file->is_open()) move_chunks(*file, file.address);
    *directory = {file, file->chunk_count, file->chunks};
}

GAME_ROUTINE(0x80096BBC, Ptr<ChunkFile>, chunk_directory_rebase)
(Ptr<ChunkDirectory> directory, Ptr<ChunkFile> before, u32 distance)
{
    const Ptr<ChunkFile> file(before.address + distance);
    if (!directory) return file;
    move_chunks(*file, distance);
    *directory = {file, file->chunk_count, file->chunks};
    return file;
}

GAME_ROUTINE(0x80096B00, Ptr<Chunk>, chunk_find)(Ptr<ChunkDirectory> directory, u32 tag)
{
    for (s32 i = 0; directory && i < directory->chunk_count; ++i)
        if (directory->chunks[i].tag == tag) return directory->chunks + i;
    return nullptr;
}

GAME_ROUTINE(0x80096B5C, Ptr<void>, chunk_get)(Ptr<ChunkDirectory> directory, u32 tag, Ptr<u32> length)
{
    const Ptr<Chunk> chunk = chunk_find(directory, tag);
    if (length) *length = chunk ? chunk->length : 0;
    return chunk ? chunk->data : nullptr;
}

}
