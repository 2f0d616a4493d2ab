/*
 * Runs the microcode's mixer on the game's memory for each task, and for every 25th also the
 * high-level one on a copy taken beforehand. The report then goes through the first 8 MiB halfword
 * by halfword and holds three states against each other: the snapshot from before, the scratch
 * copy and the live memory.
 */
#include "audio/mixer_comparison.h"

#include "audio/high_level_mixer.h"
#include "audio/microcode_mixer.h"
#include "base/log.h"

#include <cstring>

namespace dravik {

constexpr int tasks_per_comparison = 25;  // which keeps the game playable
constexpr std::size_t compared_size = 8 << 20;
constexpr int max_printed_runs = 8;

static s16 halfword(const u8* memory, std::size_t address)
{
    s16 value;
    std::memcpy(&value, memory + (address ^ guest::mirror<s16>), sizeof value);
    return value;
}

// Only what the high-level mixer changed counts, since the game goes on writing meanwhile.
void MixerComparison::report() const
{
    std::size_t written = 0, differing = 0, unwritten = 0, run_size = 0;
    int runs = 0, largest_difference = 0;
    // Takes the address just behind a run. A run of 4 bytes that ends at 0x104 is printed as 0x100
    // to 0x102, its last halfword, each plus the guest's start. Runs after the eighth aren't
    // printed but still count in the total.
    const auto end_run = [&](std::size_t address) {
        const std::size_t end = guest::memory_start + address;
        if (run_size != 0 && ++runs <= max_printed_runs)
            base::log("[orvane cmp] task %d: %08zX..%08zX (%zu bytes) differ, max |diff| %d", task_count, end - run_size,
                      end - sizeof(s16), run_size, largest_difference);
        differing += std::exchange(run_size, 0);
        largest_difference = 0;
    };
    for (std::size_t address = 0; address < compared_size; address += sizeof(s16)) {
        const s16 before = halfword(snapshot.data(), address), high_level = halfword(scratch.data(), address);
        const s16 low_level = high_level != before ? halfword(guest::memory, address) : high_level;
        if (high_level != before) written += sizeof(s16);
        if (high_level != low_level) {
            run_size += sizeof(s16);
            // The microcode left this halfword alone, or wrote the value it already had.
            if (low_level == before) unwritten += sizeof(s16);
            largest_difference = std::max(largest_difference, std::abs(high_level - low_level));
        } else if (run_size != 0) {
            end_run(address);
        }
    }
    end_run(compared_size);
    base::log("[orvane cmp] task %d: hle wrote %zu bytes, lle differs in %zu (%zu of them left unwritten)", task_count, written,
              differing, unwritten);
}

void MixerComparison::orvane_compare(const AudioTask& task, MixerLog log)
{
    if (++task_count % tasks_per_comparison != 0) return orvane_mixer(guest::memory, task);
    // Must come before either mixer runs, so that both start from the same state.
    snapshot.assign(guest::memory, guest::memory + compared_size);
    scratch.resize(TaskMemory::size);
    std::ranges::copy(snapshot, scratch.begin());
    orvane_mixer(guest::memory, task);
    orvane_v1_task(scratch.data(), task, nullptr, log);
    report();
}

}
