// Writes a frame dump on a thread of its own. Nobody waits for it: when it falls behind, data is left out.
#pragma once

#include "base/files.h"
#include "guest/memory.h"

#include <array>
#include <condition_variable>
#include <deque>
#include <fstream>
#include <memory>
#include <mutex>
#include <thread>
#include <vector>

struct ZSTD_CCtx_s;

namespace Vantor {

// What the window has shown, as it stands in frames.bin before its pixels.
struct DumpedPicture {
    std::array<char, 4> magic{'V', 'N', 'F', 'Z'};
    u32 width = 0, height = 0;
    u32 index = 0, count = 0;  // among the frames that are shown of one of the game's
    u32 dropped = 0;           // pictures before this one that were left out
    u64 present = 0;
    u64 time = 0;  // in milliseconds since 1970
};
static_assert(sizeof(DumpedPicture) == 40);

u64 wallClock();  // as its time

class DumpWriter {
public:
    static constexpr std::uintmax_t least_space = std::uintmax_t(10) << 30;  // with less on the disk it stops

    // Null when the folder or a file in it can't be written.
    static std::unique_ptr<DumpWriter> create(const base::Path& folder, std::uintmax_t leastSpace = least_space);
    ~DumpWriter();  // when all is written

    void addDraws(u64 frame, std::string text) { addText({frame, std::move(text)}); }
    void addSides(std::string line) { addText({{}, std::move(line)}); }

    // With red, green and blue of each pixel, row after row.
    void addPicture(DumpedPicture header, std::vector<u8> pixels, u64 workload);

private:
    struct Text {
        std::optional<u64> frame;  // without one it is for sides.tsv
        std::string text;
    };
    struct Picture {
        DumpedPicture header;
        std::vector<u8> pixels;
        u64 workload;
    };

    DumpWriter(const base::Path& folder, std::uintmax_t leastSpace);
    void addText(Text text);
    void run(const std::stop_token& stop);
    void write(const Text& text);
    void write(Picture& picture);
    bool compress(std::span<const u8> content, const char* what);
    void finish(std::ofstream& file, const char* name);
    bool hasSpace();

    const base::Path folder;
    const std::uintmax_t leastSpace;
    std::ofstream frames, sides, draws, presents;

    std::mutex mutex;
    std::condition_variable_any changed;
    std::deque<Text> texts;
    std::deque<Picture> pictures;
    u32 dropped = 0;

    // The thread's.
    bool isStopped = false;
    u64 spaceChecks = 0;
    u32 sinceKey = 0;
    std::vector<u8> previous, compressed;
    std::unique_ptr<ZSTD_CCtx_s, void (*)(ZSTD_CCtx_s*)> compressor;

    std::jthread thread;
};

}
