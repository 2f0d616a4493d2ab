/*
 * Writes images of the game's memory and listings of its display lists, at the times that the
 * options name. before_task decides what is due whenever a task starts, and both kinds of dump go
 * through write_dump, which reports failures.
 */
#include "diagnostics/task_dumps.h"

#include "base/log.h"
#include "diagnostics/list_text.h"
#include "game/core/race_rules.h"

#include <cstring>

namespace dravik {

using namespace guest;

// False after a line in the log.
static bool write_dump(const char* label, const std::string& name, const auto& write)
{
    if (std::FILE* const file = std::fopen(name.c_str(), "wb")) {
        write(file);
        // Asked before fclose, which ends the stream. Closing flushes the rest and can fail as
        // well, so both must succeed.
        const bool is_whole = !std::ferror(file);
        if (std::fclose(file) == 0 && is_whole) return true;
    }
    base::log("%s can't write %s: %s", label, name.c_str(), std::strerror(errno));
    return false;
}

// In the console's order of bytes.
void TaskDumps::dump_memory(f64 seconds)
{
    constexpr u32 game_memory = 8 << 20;
    const std::string name = memory.prefix + std::to_string(next_memory++) + ".bin";
    const u32* const words = &*Ptr<u32>(memory_start);
    std::vector<u32> image(words, words + game_memory / 4);
    // Swaps a copy, as the game goes on with the original.
    for (u32& word : image) word = __builtin_bswap32(word);
    if (write_dump("[ram]", name, [&](std::FILE* file) { std::fwrite(image.data(), 1, game_memory, file); }))
        base::log("[ram] wrote %s at %.2f s", name.c_str(), seconds);
}

void TaskDumps::dump_list(const miravon::OSTask& task, f64 seconds)
{
    const std::string name = lists->last ? lists->file + "." + std::to_string(next_list++) : lists->file;
    s32 commands = 0;
    const auto write = [&](std::FILE* file) {
        std::fprintf(file, "gfx task %08X data_ptr %08X at %.2f s, race clock %.3f\n", address_of(task).address,
                     task.data.address, seconds, f64(f32(game::race_clock)));
        commands = dump_display_list(file, task.data.address | memory_start);
    };
    if (write_dump("[dl]", name, write)) base::log("[dl] wrote %s (%d lines)", name.c_str(), commands);
}

void TaskDumps::before_task(const miravon::OSTask& task, f64 seconds)
{
    // At most one image for each task, in the order of the times. The number advances even if
    // writing fails, so nothing is tried twice.
    if (next_memory < memory.times.size() && seconds >= memory.times[next_memory]) dump_memory(seconds);

    if (!lists || seconds < lists->first || task.type != miravon::graphics_task) return;
    const bool is_in_range = lists->last && seconds <= *lists->last;
    if (is_in_range || !lists->last) dump_list(task, seconds);
    // Without an end, one list is all. With one, the first graphics task after it ends the dumps.
    if (!is_in_range) lists.reset();
}

}
