// Stereo sound in a WAV file that is complete after each piece, however the program ends.
#pragma once

#include "base/files.h"
#include "guest/memory.h"

#include <fstream>

namespace dravik {

class WavDump {
public:
    enum class Format : u16 { Pcm16 = 1, Float = 3 };

    // A file that can't be written is told once, and takes nothing.
    WavDump(const base::Path& path, Format format);

    // Full scale is 1. The whole file has the rate that was named last.
    void append(std::span<const f32> samples, u32 rate);

private:
    base::Path path;
    Format format;
    std::ofstream file;
    u32 data_bytes = 0;

    u16 sample_bytes() const { return format == Format::Float ? sizeof(f32) : sizeof(s16); }
    void write_header(u32 rate);
};

}
