// Writes zip archives in memory, also such as no tool would write.
#pragma once

#include "base/zip.h"

#include <zlib.h>
#include <zstd.h>

struct ZippedFile {
    using Method = base::ZipEntry::Method;

    std::string name, content;
    Method method = Method::Deflate;
    std::optional<std::uint32_t> claimed_size = {};

    std::string packed() const
    {
        constexpr std::size_t zlib_header = 2, zlib_checksum = 4;
        std::string result(ZSTD_compressBound(content.size()), 0);
        uLongf size = result.size();
        if (method == Method::Zstandard)
            return result.substr(0, ZSTD_compress(result.data(), size, content.data(), content.size(), 1));
        if (method != Method::Deflate) return content;
        compress(reinterpret_cast<Bytef*>(result.data()), &size, reinterpret_cast<const Bytef*>(content.data()),
                 content.size());
        return result.substr(zlib_header, size - zlib_header - zlib_checksum);
    }
};

inline std::string little_endian(std::uint64_t number, int size)
{
    std::string bytes;
    for (int i = 0; i < size; ++i) bytes += char(number >> 8 * i);
    return bytes;
}

inline std::string zip_of(const std::vector<ZippedFile>& files)
{
    const std::string version = little_endian(20, 2);
    std::string data, directory;
    for (const ZippedFile& file : files) {
        const std::string packed = file.packed();
        const uLong checksum = crc32_z(0, reinterpret_cast<const Bytef*>(file.content.data()), file.content.size());
        const std::string header = version + little_endian(0, 2) + little_endian(unsigned(file.method), 2) +
                                   little_endian(0, 4) + little_endian(checksum, 4) + little_endian(packed.size(), 4) +
                                   little_endian(file.claimed_size.value_or(file.content.size()), 4) +
                                   little_endian(file.name.size(), 4);
        directory += "PK\1\2" + version + header + std::string(10, 0) + little_endian(data.size(), 4) + file.name;
        data += "PK\3\4" + header + file.name + packed;
    }
    return data + directory + "PK\5\6" + little_endian(0, 4) + little_endian(files.size(), 2) + little_endian(files.size(), 2) +
           little_endian(directory.size(), 4) + little_endian(data.size(), 4) + little_endian(0, 2);
}
