/*
 * Takes text and pictures from other threads into two bounded queues and writes them to four files
 * on its own thread. The queues and the count of dropped pictures are shared under the mutex,
 * while the rest of the changing state belongs to the writing thread. Draws and pictures are
 * compressed with zstd, and pictures mostly as differences from the one before. Once the disk runs
 * low or a file fails, isStopped ends those two for good, but lines for the two .tsv files are
 * still attempted.
 */
#include "renderer/tools/dumps/dump_writer.h"

#include "base/log.h"
#include "base/threads.h"

#include <chrono>
#include <zstd.h>

namespace Vantor {

u64 wallClock()
{
    using namespace std::chrono;
    return u64(duration_cast<milliseconds>(system_clock::now().time_since_epoch()).count());
}

std::unique_ptr<DumpWriter> DumpWriter::create(const base::Path& folder, std::uintmax_t leastSpace)
{
    std::error_code ignored;  // then the files can't be opened either
    std::filesystem::create_directories(folder, ignored);
    // The thread already runs here. If a file didn't open, destroying the writer on return stops
    // and joins it.
    std::unique_ptr<DumpWriter> writer(new DumpWriter(folder, leastSpace));
    if (writer->frames && writer->sides && writer->draws && writer->presents) return writer;
    base::log("VANTOR_FRAME_DUMP: can't write to %s", folder.c_str());
    return nullptr;
}

// The thread comes last, because run uses the other members as soon as it starts.
DumpWriter::DumpWriter(const base::Path& folder, std::uintmax_t leastSpace)
    : folder(folder),
      leastSpace(leastSpace),
      frames(folder / "frames.bin", std::ios::binary),
      sides(folder / "sides.tsv"),
      draws(folder / "draws.bin", std::ios::binary),
      presents(folder / "presents.tsv"),
      compressor(ZSTD_createCCtx(), [](ZSTD_CCtx* context) { ZSTD_freeCCtx(context); }),
      thread([this](const std::stop_token& stop) { run(stop); })
{}

// Members go in reverse order, so the jthread is stopped and joined first, while the queues and
// files still exist. What is queued is written before run ends.
DumpWriter::~DumpWriter() = default;

void DumpWriter::addText(Text text)
{
    constexpr std::size_t most_waiting = 256;
    const std::lock_guard lock(mutex);
    // Text beyond this is lost without being counted, unlike pictures.
    if (texts.size() == most_waiting) return;
    texts.push_back(std::move(text));
    changed.notify_all();
}

void DumpWriter::addPicture(DumpedPicture header, std::vector<u8> pixels, u64 workload)
{
    constexpr std::size_t most_waiting = 64;
    // Taken when the picture is handed over, since it may wait long before it is written.
    header.time = wallClock();
    const std::lock_guard lock(mutex);
    if (pictures.size() == most_waiting) {
        ++dropped;
        return;
    }
    // After three refused pictures the next one accepted carries 3, and the count begins again.
    header.dropped = std::exchange(dropped, 0);
    pictures.push_back({header, std::move(pixels), workload});
    changed.notify_all();
}

// The caller holds the mutex and has seen that entries isn't empty.
template <class Entry> static Entry take(std::deque<Entry>& entries)
{
    Entry entry = std::move(entries.front());
    entries.pop_front();
    return entry;
}

void DumpWriter::run(const std::stop_token& stop)
{
    base::name_thread("Vantor Dump");
    const auto hasWork = [this] { return !texts.empty() || !pictures.empty(); };
    // After a stop the wait still returns true as long as there is work, so both queues are
    // emptied first. Writing happens unlocked, so that adding doesn't wait for the disk, and the
    // loop locks again before the next wait.
    for (std::unique_lock lock(mutex); changed.wait(lock, stop, hasWork); lock.lock()) {
        if (!texts.empty()) {
            const Text text = take(texts);
            lock.unlock();
            write(text);
        } else {
            Picture picture = take(pictures);
            lock.unlock();
            write(picture);
        }
    }
}

// A full disk would harm more than the dump.
bool DumpWriter::hasSpace()
{
    constexpr u64 pictures_between_checks = 64;
    // Asks the disk at the calls 0, 64, 128 and so on. Once stopped, it stays stopped.
    if (isStopped || spaceChecks++ % pictures_between_checks) return !isStopped;
    std::error_code error;
    // If the question itself fails, writing goes on.
    isStopped = std::filesystem::space(folder, error).available < leastSpace && !error;
    if (isStopped)
        base::log("VANTOR_FRAME_DUMP: stopped writing frames, %s has under %llu GB free", folder.c_str(),
                  static_cast<unsigned long long>(leastSpace >> 30));
    return !isStopped;
}

bool DumpWriter::compress(std::span<const u8> content, const char* what)
{
    constexpr int level = 3;
    // Room for the worst case, which zstd needs to be sure to succeed. It is cut to the real size
    // below.
    compressed.resize(ZSTD_compressBound(content.size()));
    const std::size_t size =
        ZSTD_compressCCtx(compressor.get(), compressed.data(), compressed.size(), content.data(), content.size(), level);
    if (ZSTD_isError(size)) {
        base::log("VANTOR_FRAME_DUMP: %s didn't compress: %s", what, ZSTD_getErrorName(size));
        return false;
    }
    compressed.resize(size);
    return true;
}

template <class T> static void put(std::ofstream& file, const T* data, std::size_t count = 1)
{
    file.write(reinterpret_cast<const char*>(data), std::streamsize(count * sizeof(T)));
}

void DumpWriter::finish(std::ofstream& file, const char* name)
{
    // Flushing after each record makes a full disk show here and not at some later write.
    if (file.flush() || isStopped) return;
    isStopped = true;
    base::log("VANTOR_FRAME_DUMP: stopped writing frames, %s can't take more", (folder / name).c_str());
}

void DumpWriter::write(const Text& text)
{
    if (!text.frame) {
        sides << text.text;
        return finish(sides, "sides.tsv");
    }
    const std::span content(reinterpret_cast<const u8*>(text.text.data()), text.text.size());
    if (isStopped || !compress(content, "a frame's draws")) return;
    const u32 size = u32(compressed.size());
    // A record is the mark, the compressed size, the frame's number and the compressed text. The
    // size lets a reader step to the next record.
    draws << "VNDZ";
    put(draws, &size);
    put(draws, &*text.frame);
    put(draws, compressed.data(), size);
    finish(draws, "draws.bin");
}

// Most pictures are stored as what has changed since the one before, which is small.
void DumpWriter::write(Picture& picture)
{
    constexpr u32 most_in_a_row = 30;
    const DumpedPicture& header = picture.header;
    presents << header.present << '\t' << header.index << '\t' << header.count << '\t' << picture.workload << '\n';
    finish(presents, "presents.tsv");
    if (!hasSpace()) return;

    std::vector<u8>& pixels = picture.pixels;
    // A key picture sets sinceKey to 1 and differences follow until it is 30, so at least one in
    // 30 stands on its own. The first does too, as previous is still empty.
    const u32 isDelta = sinceKey < most_in_a_row && pixels.size() == previous.size();
    sinceKey = isDelta ? sinceKey + 1 : 1;
    if (isDelta)
        for (std::size_t i = 0; i < pixels.size(); ++i) previous[i] = u8(pixels[i] - previous[i]);
    // The picture isn't in the file, so the next can't build on it. With previous cleared the
    // sizes differ and the next becomes a key.
    if (!compress(isDelta ? previous : pixels, "a frame")) return previous.clear();
    const u32 size = u32(compressed.size());
    put(frames, &header);
    put(frames, &size);
    put(frames, &isDelta);
    put(frames, compressed.data(), size);
    finish(frames, "frames.bin");
    previous.swap(pixels);
}

}
