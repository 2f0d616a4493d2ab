#include "runtime/saves.h"

#include "base/errors.h"
#include "base/save_writer.h"
#include "os/paks.h"

#include <map>
#include <mutex>

namespace zarn {

namespace {

struct SaveMemory {
    const base::Path path;
    std::string content;
};

}

// Only game threads come here, one at a time, and before them the thread that starts the game. Memories stay when another is
// chosen: the disk may not have their last state yet.
static auto& memories = *new std::map<base::Path, SaveMemory>;
static SaveMemory* current = nullptr;
static base::Path saves_folder;

// Held while a memory changes, and while the thread that saves it takes a copy.
static std::mutex& content_mutex = *new std::mutex;

static std::string read_content(const base::Path& path, std::size_t size)
{
    const auto is_whole = [&](const std::string& content) { return content.size() == size; };
    auto content = base::read_document(path, is_whole);
    if (!content) content = base::read_file(path);  // better a part than nothing
    if (!content) content.emplace();
    content->resize(size);
    return *std::move(content);
}

static void choose(const base::Path& path, std::size_t size)
{
    const base::Path folder = path.parent_path();
    std::error_code error;
    std::filesystem::create_directories(folder, error);
    if (error)
        base::report_error("The folder " + folder.string() + " can't be created, so the game can't save: " + error.message());
    if (!memories.contains(path)) memories.emplace(path, SaveMemory{path, read_content(path, size)});
    current = &memories.at(path);
    miravon::pak_folder = folder;
}

void start_saves(const base::Path& folder, const std::string& game_id, SaveType type)
{
    static constexpr std::size_t sizes[] = {0, 512, 2048, 32768, 131072, 131072};
    saves_folder = folder;
    choose(saves_folder / (game_id + ".bin"), sizes[u32(type)]);
}

void change_save_file(const std::string& mod_id, const std::string& name)
{
    if (!base::is_plain_name(mod_id) || !base::is_plain_name(name)) return;
    choose(saves_folder / mod_id / (name + ".bin"), current->content.size());
}

base::Path get_save_file_path() { return current->path; }

void save_write_bytes(Ptr<u8> source, u32 offset, u32 count)
{
    SaveMemory& memory = *current;
    std::string written;
    for (u32 i = 0; i < count && u64(offset) + i < memory.content.size(); ++i) written += char(source[i]);
    if (written.empty()) return;
    {
        const std::lock_guard lock(content_mutex);
        memory.content.replace(offset, written.size(), written);
    }
    base::save_later(memory.path, [&memory] {
        const std::lock_guard lock(content_mutex);
        return memory.content;
    });
}

void save_read_bytes(Ptr<u8> destination, u32 offset, u32 count)
{
    for (u32 i = 0; i < count; ++i)
        destination[i] = u64(offset) + i < current->content.size() ? u8(current->content[offset + i]) : 0;
}

}
