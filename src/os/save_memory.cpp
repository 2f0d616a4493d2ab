#include "os/save_memory.h"

#include "base/save_writer.h"

#include <algorithm>
#include <map>
#include <mutex>

namespace miravon {

namespace {

struct SaveMemory {
    const base::Path path;
    std::string content;
};

}

// Only game threads come here, one at a time, and before them the thread that starts the game. Memories stay when another file
// takes over: the disk may not have their last state yet.
static auto& memories = *new std::map<base::Path, SaveMemory>;
static SaveMemory* current = nullptr;
static SaveType current_type = SaveType::None;

// Held while a memory changes, and while the thread that saves it takes a copy. Never while the game's memory is touched: a bad
// address ends the program there, which must still be able to save.
static std::mutex& content_mutex = *new std::mutex;

static std::string read_content(const base::Path& path, std::size_t size)
{
    auto content = base::read_document(path, [&](const std::string& file) { return file.size() == size; });
    if (!content) content = base::read_file(path);  // better a part than nothing
    if (!content) content.emplace();
    content->resize(size);
    return *std::move(content);
}

void use_save_file(const base::Path& path, SaveType type)
{
    static constexpr std::size_t sizes[] = {0, 512, 2048, 32768, 131072, 131072};
    const std::size_t size = u32(type) < std::size(sizes) ? sizes[u32(type)] : 0;
    current_type = type;
    if (!memories.contains(path)) memories.emplace(path, SaveMemory{path, size ? read_content(path, size) : ""});
    current = &memories.at(path);
}

bool sram_allowed() { return current_type == SaveType::Sram || current_type == SaveType::Any; }

void save_read_bytes(Ptr<u8> destination, u32 offset, u32 count)
{
    for (u32 i = 0; i < count; ++i)
        destination[i] = u64(offset) + i < current->content.size() ? u8(current->content[offset + i]) : 0;
}

void save_write_bytes(Ptr<u8> source, u32 offset, u32 count)
{
    SaveMemory& memory = *current;
    if (memory.content.empty()) return;
    const std::size_t room = memory.content.size() - std::min<std::size_t>(offset, memory.content.size());
    std::string written(std::min<std::size_t>(count, room), 0);
    for (u32 i = 0; i < written.size(); ++i) written[i] = char(source[i]);
    {
        const std::lock_guard lock(content_mutex);
        std::ranges::copy(written, memory.content.end() - std::ptrdiff_t(room));
    }
    base::save_later(memory.path, [&memory] {
        const std::lock_guard lock(content_mutex);
        return memory.content;
    });
}

}
