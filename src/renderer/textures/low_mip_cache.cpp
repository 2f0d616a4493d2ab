#include "renderer/textures/low_mip_cache.h"

#include "renderer/textures/file_system.h"

namespace Vantor {

constexpr std::string_view entry_mark = "LOMC";
constexpr u32 newest_version = 3;
constexpr std::size_t level_alignment = 512;

// In the file, rows may lie further apart than they are long.
static bool addLevel(rhi::Image& image, u32 level, base::Bytes bytes, u32 pitch)
{
    const u32 rowBytes = image.rowBlocks(level) * image.blockBytes;
    if (pitch < rowBytes) return false;
    base::ByteReader rows(bytes);
    for (u64 row = 0; row < image.rows(level); ++row) {
        rows.seek(row * pitch);
        const std::string_view texels = rows.take_text(rowBytes);
        image.texels.insert(image.texels.end(), texels.begin(), texels.end());
    }
    return bool(rows);
}

static bool readEntry(base::ByteReader& reader, LowMips& pictures)
{
    if (reader.take_text(entry_mark.size()) != entry_mark || reader.u32() > newest_version) return false;
    const u32 width = reader.u32(), height = reader.u32(), format = reader.u32(), levels = reader.u32();
    const u32 pathSize = reader.u32();
    base::ByteReader sizes(reader.take(levels * sizeof(u32))), pitches(reader.take(levels * sizeof(u32)));
    const std::string path(reader.take_text(pathSize));
    std::optional<rhi::Image> image = rhi::describeImage(format, width, height, levels);
    if (!reader || !image) return false;

    for (u32 level = 0; level < levels; ++level) {
        reader.skip(-reader.position() % level_alignment);
        const base::Bytes bytes = reader.take(sizes.u32());
        if (!reader || (level < image->mipLevels && !addLevel(*image, level, bytes, pitches.u32()))) return false;
    }
    pictures[withForwardSlashes(path)] = std::move(*image);
    return true;
}

std::optional<LowMips> readLowMipCache(base::Bytes file)
{
    LowMips pictures;
    for (base::ByteReader reader(file); reader.left() > 0;)
        if (!readEntry(reader, pictures)) return {};
    return pictures;
}

}
