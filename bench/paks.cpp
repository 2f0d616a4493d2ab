// How long a game thread waits when it writes to a large controller pak, beside the time that the disk takes.

#include "os/paks.h"
#include "base/save_writer.h"
#include "bench/report.h"
#include "bench/time.h"
#include "guest/table.h"

using namespace miravon;

// Writes the same 64 KiB to a file on a pak of 62 banks again and again for a second, and keeps
// the longest wait, since an average would hide a rare long one. Then it writes the pak's whole
// file to the disk once, for comparison. The guest's memory, its registers and the pak's folder
// must be ready before the first call to the pak.
int main()
{
    constexpr u32 data = 0x80900000;
    start_memory();
    constexpr zarn::overlays::CodeSection sections[] = {{0, memory_start, 8 << 20, Section::Resident}};
    zarn::overlays::register_sections(sections);
    zarn_context registers{};
    // The stack grows down from here, while the pak's structure, the file's number and the bytes
    // to write lie above.
    registers.r[reg::sp] = data;
    cpu = &registers;

    std::string name = std::filesystem::temp_directory_path() / "paks-XXXXXX";
    pak_folder = mkdtemp(name.data());
    pak_banks = [](s32) { return 62; };
    OSPfs& pak = *Ptr<OSPfs>(data);
    const Ptr<s32> file{data + 0x200};
    osPfsInitPak(nullptr, pak, 0);
    osPfsAllocateFile(pak, 1, 1, Ptr<u8>(data + 0x100), Ptr<u8>(data + 0x100), 0x10000, *file);

    double longest = 0;
    const auto write = [&] { osPfsReadWriteFile(pak, *file, pak_write, 0, 0x10000, Ptr<u8>(data + 0x1000)); };
    for (const double end = time_on(CLOCK_MONOTONIC) + 1000; time_on(CLOCK_MONOTONIC) < end;)
        longest = std::max(longest, milliseconds(write));
    // The file is read next, so writes that are still under way must end first.
    base::finish_saving(std::chrono::seconds(10));

    const base::Path path = pak_folder / "controllerpak_1.mpk";
    const std::string bytes = base::read_file(path).value();
    const double disk = milliseconds([&] {
        if (!base::write_file_safely(path, bytes)) give_up("The pak can't be written");
    });
    std::filesystem::remove_all(pak_folder);
    report("longest write to a pak of 62 banks", longest, "ms", at_most(16.7));
    report("the disk's time for it", disk, "ms");
}
