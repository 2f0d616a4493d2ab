// A whole file as memory that can be read. The system fetches only what is looked at.
#pragma once

#include "base/byte_reader.h"
#include "base/files.h"

namespace base {

// Replace a mapped file by renaming another over it: reading what was cut off in place ends the program.
class MappedFile {
public:
    MappedFile() = default;
    MappedFile(const MappedFile&) = delete;
    ~MappedFile();

    // A failure is logged. What is empty, or no regular file, is an invalid argument.
    Outcome open(const Path& path);
    Bytes bytes() const { return view; }

private:
    Bytes view;

    Outcome map(int file);
};

}
