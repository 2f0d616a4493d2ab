// Makes the files of texture packs.
#pragma once

#include "renderer/textures/pack_set.h"
#include "tests/folder.h"
#include "tests/zip_writer.h"

#include <fstream>

using PackFiles = std::vector<ZippedFile>;

// Square and not compressed. The texels of all its levels follow each other; without them it is black.
inline std::string dds(uint32_t size, std::string texels = "", uint32_t levels = 1)
{
    constexpr uint32_t has_colors = 0x40;
    std::string file = "DDS ";
    for (const uint32_t word : {124u, 0u, size, size, 0u, 0u, levels}) file += little_endian(word, 4);
    file.resize(76);
    for (const uint32_t word : {32u, has_colors, 0u, 32u, 0xFFu, 0xFF00u, 0xFF0000u, 0xFF000000u})
        file += little_endian(word, 4);
    file.resize(128);
    if (texels.empty()) texels.resize(size * size * 4);
    return file + texels;
}

// Appends a square picture of one level, whose rows are padded.
inline void add_low_mip(std::string& cache, const std::string& path, uint32_t size, std::string texels = "")
{
    constexpr uint32_t rgba = 28, pitch = 256;
    texels.resize(size * size * 4);
    cache += "LOMC";
    for (const uint32_t word : {3u, size, size, rgba, 1u, uint32_t(path.size()), size * pitch, pitch})
        cache += little_endian(word, 4);
    cache += path;
    cache.resize((cache.size() + 511) / 512 * 512);
    for (uint32_t row = 0; row < size; ++row)
        cache += texels.substr(row * size * 4, size * 4) + std::string(pitch - size * 4, 0);
}

// `more` is further keys, each with a comma before it.
inline std::string entry(uint64_t hash, const std::string& path, const std::string& more = "")
{
    return R"({"hashes": {"vantor": ")" + Vantor::hashToString(hash) + R"("}, "path": ")" + path + '"' + more + '}';
}

inline ZippedFile manifest(const std::vector<std::string>& entries, const std::string& more = "")
{
    std::string list;
    for (const std::string& one : entries) list += (list.empty() ? "" : ",") + one;
    return {Vantor::packDatabaseName, R"({"textures": [)" + list + ']' + more + '}'};
}

inline const std::string preloads = R"(, "operation": "preload")", stalls = R"(, "operation": "stall")";

class PackFolder : public TestFolder {
public:
    // A name with an extension gives an archive, any other a folder.
    Vantor::TexturePackSource make(const base::Path& name, const PackFiles& files) const
    {
        if (name.has_extension()) std::ofstream(path / name, std::ios::binary) << zip_of(files);
        else
            for (const ZippedFile& file : files) {
                create_directories((path / name / file.name).parent_path());
                std::ofstream(path / name / file.name, std::ios::binary) << file.content;
            }
        return {path / name};
    }
};
