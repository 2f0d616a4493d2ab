#include "renderer/record/textures/texture_dump.h"

#include "base/log.h"

#include <cstdio>
#include <fstream>
#include <nlohmann/json.hpp>

namespace Vantor {

using nlohmann::json;

static json describe(const TileDescriptor& tile)
{
    return {{"cms", tile.cms},         {"cmt", tile.cmt},       {"fmt", tile.fmt},       {"line", tile.line},
            {"lrs", tile.lrs},         {"lrt", tile.lrt},       {"masks", tile.masks},   {"maskt", tile.maskt},
            {"palette", tile.palette}, {"shifts", tile.shifts}, {"shiftt", tile.shiftt}, {"siz", tile.siz},
            {"tmem", tile.tmem},       {"uls", tile.uls},       {"ult", tile.ult}};
}

static json describe(const LoadOperation& load)
{
    constexpr const char* types[] = {"Tile", "Block", "TLUT"};
    const Image& image = load.image;
    return {{"texture", {{"address", image.address}, {"fmt", image.fmt}, {"siz", image.siz}, {"width", image.width}}},
            {"tile", describe(load.tile)},
            {"type", types[load.type]}};
}

static std::span<const u8> as_bytes(const std::string& text) { return {reinterpret_cast<const u8*>(text.data()), text.size()}; }

void TextureDump::start(const std::filesystem::path& newFolder)
{
    folder = newFolder;
    dumped.clear();
}

void TextureDump::write(const std::string& name, std::span<const u8> bytes) const
{
    std::ofstream file(folder / name, std::ios::binary);
    file.write(reinterpret_cast<const char*>(bytes.data()), std::streamsize(bytes.size()));
    file.close();
    if (!file) base::log_once("Textures can't be dumped to " + folder.string());
}

// What would lie beyond the console's memory is left out.
void TextureDump::writeLoad(const std::string& name, const Rdram& rdram, const LoadOperation& load, u32 address, u32 size) const
{
    if (size == 0) return;
    write(name + ".rdram", rdram.bytesUpTo(address, size));
    write(name + ".json", as_bytes(describe(load).dump(4) + '\n'));
}

void TextureDump::writeTexels(const std::string& name, const Rdram& rdram, const LoadOperation& load,
                              const TileDescriptor& tile, u32 width, u32 height) const
{
    const TileDescriptor& loaded = load.tile;
    const u32 left = loaded.uls / 4u << load.image.siz >> 1;
    u32 stride = load.image.rowBytes(), address = load.image.address, size = 0;
    if (load.type == LoadOperation::Tile) {
        address += loaded.ult / 4 * stride + left;
        size = (loaded.lrt / 4u - loaded.ult / 4u + 1) * stride;
    } else if (load.type == LoadOperation::Block) {
        address += loaded.ult * stride + left;
        size = (u32(loaded.lrs - loaded.uls) >> (4 - loaded.siz)) * 8 + 8;
        stride = std::max(stride, tile.line * 8u);
    }
    writeLoad(name + ".rice", rdram, load, address, std::max(std::max(width << tile.siz >> 1, stride) * height, size));
}

void TextureDump::writePalette(const std::string& name, const Rdram& rdram, const LoadOperation& load) const
{
    const TileDescriptor& loaded = load.tile;
    const u32 stride = load.image.rowBytes(), row = loaded.ult / 4u, column = loaded.uls / 4u;
    writeLoad(name + ".rice.palette", rdram, load, load.image.address + (column << load.image.siz >> 1) + row * stride,
              (loaded.lrt / 4u - row) * stride + (loaded.lrs / 4u - column) * 8 + 8);
}

void TextureDump::write(u64 hash, const Tmem& tmem, const Rdram& rdram, const TileDescriptor& tile, u32 width, u32 height,
                        u32 tlut)
{
    constexpr int hash_version = 5;
    constexpr u32 largest = 4096;
    if (!isOn() || width == 0 || width > largest || height == 0 || height > largest) return;
    if (!dumped.insert(hash).second) return;

    char name[32];
    std::snprintf(name, sizeof(name), "%016llx.v%d", static_cast<unsigned long long>(hash), hash_version);
    write(name + std::string(".tmem"), tmem.bytes());
    writeTexels(name, rdram, tmem.lastLoadAt(tile.tmem), tile, width, height);
    if (tlut) writePalette(name, rdram, tmem.lastLoadAt(PaletteArea(tile).start / 8));
    const json drawn{{"height", height},
                     {"tile", describe(tile)},
                     {"tlut", tlut == PaletteRGBA16 ? "RGBA16"
                              : tlut == PaletteIA16 ? "IA16"
                                                    : "None"},
                     {"width", width}};
    write(name + std::string(".tile.json"), as_bytes(drawn.dump(4) + '\n'));
}

}
