// A file that stays open, or its content in memory, of which any part can be read.
#pragma once

#include "base/byte_reader.h"
#include "base/files.h"

#include <vector>

namespace base {

// Others may write over it or cut it short meanwhile: then what is read is different, or there is less of it.
class FileReader {
public:
    FileReader() = default;
    explicit FileReader(std::vector<std::byte> content) : content(std::move(content)), length(this->content.size()) {}
    FileReader(const FileReader&) = delete;
    ~FileReader();

    // A failure is logged. What is no regular file is an invalid argument.
    Outcome open(const Path& path);
    std::uint64_t size() const { return length; }  // when it was opened

    // As many bytes as there are, up to that size. Any number of threads may read at once.
    std::vector<std::byte> read(std::uint64_t offset, std::uint64_t count) const;

private:
    int file = -1;
    const std::vector<std::byte> content;  // without a file
    std::uint64_t length = 0;
};

}
