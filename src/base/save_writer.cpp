#include "base/save_writer.h"

#include "base/errors.h"
#include "base/threads.h"

#include <condition_variable>
#include <map>
#include <mutex>
#include <thread>
#include <utility>

namespace base {

using namespace std::chrono_literals;

namespace {

class SaveWriter {
    std::mutex mutex;
    std::condition_variable changed;
    std::map<Path, std::function<std::string()>> waiting, failed;
    bool is_started = false, is_writing = false;

    [[noreturn]] void run()
    {
        name_thread("Save Writer");
        for (std::unique_lock lock(mutex);;) {
            changed.wait(lock, [this] { return !waiting.empty(); });
            lock.unlock();
            std::this_thread::sleep_for(10ms);  // the game saves in many small steps
            lock.lock();
            const auto save = waiting.extract(waiting.begin());
            is_writing = true;
            lock.unlock();
            write(save.key(), save.mapped());
            lock.lock();
            is_writing = false;
            changed.notify_all();
        }
    }

    void write(const Path& path, const std::function<std::string()>& content)
    {
        std::error_code error;
        std::filesystem::create_directories(path.parent_path(), error);
        const Outcome written = write_file_safely(path, content());
        const std::lock_guard lock(mutex);
        const bool is_known = failed.erase(path);
        if (written) return;
        failed[path] = content;
        if (!is_known) tell_player(path, written.error);
    }

    // The player may leave the message open: what else there is to save doesn't wait for that.
    static void tell_player(const Path& path, std::error_code error)
    {
        const bool is_full = error == std::errc::no_space_on_device || error.value() == EDQUOT;
        const std::string advice = is_full ? "Make room, and it is tried again when you quit."
                                           : "Check your file permissions and whether the save folder has been moved to "
                                             "Dropbox or similar, as this can cause issues.";
        const std::string text = "Failed to write to the save file. " + advice + "\n" + path.string() + ": " + error.message();
        std::thread(report_error, text).detach();
    }

public:
    void add(const Path& path, std::function<std::string()> content)
    {
        const std::lock_guard lock(mutex);
        if (!std::exchange(is_started, true)) std::thread([this] { run(); }).detach();
        waiting[path] = std::move(content);
        changed.notify_all();
    }

    bool finish(std::chrono::milliseconds limit)
    {
        std::unique_lock lock(mutex);
        waiting.insert(failed.begin(), failed.end());
        changed.notify_all();
        return changed.wait_for(lock, limit, [this] { return waiting.empty() && !is_writing; }) && failed.empty();
    }
};

}

// Never destroyed: its thread runs until the program is gone.
static SaveWriter& writer()
{
    static SaveWriter& writer = *new SaveWriter;
    return writer;
}

void save_later(const Path& path, std::function<std::string()> content) { writer().add(path, std::move(content)); }

bool finish_saving(std::chrono::milliseconds limit)
{
    const auto end = std::chrono::steady_clock::now() + limit;
    const bool is_saved = writer().finish(limit);
    return finish_writing(end) && is_saved;
}

}
