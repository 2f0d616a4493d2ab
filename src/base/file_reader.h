// A file that stays open, and of which any part can be read.
#pragma once

#include "base/byte_reader.h"
#include "base/files.h"

#include <vector>

namespace base {

// Others may write over it or cut it short meanwhile: then what is read is different, or there is less of it.
class FileReader {
public:
    FileReader() = default;
    FileReader(const FileReader&) = delete;
    ~FileReader();

    // A failure is logged. What is no regular file is an invalid argument.
    Outcome open(const Path& path);
    std::uint64_t size() const { return length; }  // when it was opened

    // As many bytes as there are, up to that size. Any number of threads may read at once.
    std::vector<std::byte> read(std::uint64_t offset, std::uint64_t count) const;

private:
    int file = -1;
    std::uint64_t length = 0;
};

}
