/*
 * Searches a few likely folders for a cartridge image and hands what looks like one to select_rom,
 * which checks and stores it. find_rom first gathers paths from every folder, judged by extension
 * and size alone, and only then are files read: plain images before archives. The first file that
 * is accepted ends the search. Files that were read and refused leave a mark in a list in the data
 * folder, so that later starts can skip them.
 */
#include "runtime/discovery.h"

#include "base/errors.h"
#include "base/folders.h"
#include "base/log.h"
#include "runtime/archives.h"
#include "runtime/image.h"

#include <algorithm>
#include <fstream>
#include <set>
#include <sstream>

namespace zarn {

using base::Path;

namespace {

struct Folder {
    Path path;
    int depth;  // of the folders inside that are searched too
};

struct Candidates {
    std::vector<Path> images, archives;
};

// What held no image is not read again at the next start, unless it or the program has changed.
class RefusedFiles {
    // The first line is the mark of the program itself, and every later line that of one refused
    // file.
    const Path list = base::data_folder / "refused_roms.txt";
    std::set<std::string> marks;

public:
    RefusedFiles()
    {
        std::istringstream lines(base::read_file(list).value_or(""));
        std::string line;
        std::getline(lines, line);
        // Another build may accept what this one refused. So when the first line differs or the
        // list is missing, the file is started afresh with the new program's mark, and the set
        // stays empty.
        if (const std::string program = mark_of("/proc/self/exe"); line != program) std::ofstream(list) << program << '\n';
        else
            while (std::getline(lines, line)) marks.insert(line);
    }

    // Hashes path, size and modification time, not the content, so checking a large file costs
    // little. One that has been moved, has grown or was written again gets a new mark and another
    // try.
    static std::string mark_of(const Path& path)
    {
        std::error_code ignored;
        const auto time = std::filesystem::last_write_time(path, ignored).time_since_epoch().count();
        const auto size = std::filesystem::file_size(path, ignored);
        return std::to_string(hash(path.string() + "\n" + std::to_string(size) + " " + std::to_string(time)));
    }

    bool contains(const std::string& mark) const { return marks.contains(mark); }
    // Goes to the file alone. The set keeps what was read at the start.
    void add(const std::string& mark) const { std::ofstream(list, std::ios::app) << mark << '\n'; }
};

}

static std::vector<Folder> likely_folders()
{
    std::vector<Folder> folders;
    const auto add = [&](const Path& path, int depth) {
        std::error_code error;
        // Compares what the paths lead to, not their spelling, so a program started from its own
        // folder doesn't search it twice. Where the comparison fails, as for a missing folder, the
        // paths count as different, and the scan then finds nothing there.
        const auto is_same = [&](const Folder& folder) { return std::filesystem::equivalent(folder.path, path, error); };
        if (std::ranges::none_of(folders, is_same)) folders.push_back({path, depth});
    };
    for (const Path& folder : {std::filesystem::current_path(), base::program_folder()}) {
        if (folder.empty()) continue;
        add(folder, 0);
        add(folder / "roms", 0);
    }
    for (const char* kind : {"DOWNLOAD", "DESKTOP", "DOCUMENTS"})
        if (const auto folder = base::user_folder(kind)) add(*folder, 1);
    return folders;
}

static void sort_in(const std::filesystem::directory_entry& file, Candidates& candidates)
{
    std::error_code error;
    const std::size_t size = file.file_size(error);
    if (error) return;
    std::string extension = file.path().extension();
    std::ranges::transform(extension, extension.begin(), [](u8 letter) { return char(std::tolower(letter)); });
    const auto is_one_of = [&](std::initializer_list<const char*> all) { return std::ranges::count(all, extension) > 0; };

    // Images need 1 MiB (1 << 20) to 64 MiB, both included. Archives have no lower bound, since
    // what they hold may be packed small.
    constexpr std::size_t smallest = 1 << 20;
    if (is_one_of({".7z", ".gz", ".xz", ".zip", ".tgz", ".txz", ".tar"})) {
        if (size <= largest_archive) candidates.archives.push_back(file.path());
    } else if (is_one_of({".z64", ".n64", ".v64"})) {
        if (size >= smallest && size <= largest_image && file.path().filename() != demonstration_file)
            candidates.images.push_back(file.path());
    }
}

// A folder of depth 1 scans those inside it with depth 0, and these go no deeper. An error while
// listing ends this folder only, and what was gathered stays.
static void scan_folder(const Folder& folder, Candidates& candidates)
{
    std::error_code error;
    constexpr auto options = std::filesystem::directory_options::skip_permission_denied;
    for (std::filesystem::directory_iterator entry(folder.path, options, error), end; !error && entry != end;
         entry.increment(error)) {
        // Links aren't followed: they are neither regular files nor directories here, so none can
        // lead the scan round in a circle.
        const auto type = entry->symlink_status(error).type();
        if (type == std::filesystem::file_type::regular) sort_in(*entry, candidates);
        if (type == std::filesystem::file_type::directory && folder.depth > 0)
            scan_folder({entry->path(), folder.depth - 1}, candidates);
    }
}

static bool try_candidates(const GameEntry& game, const std::vector<Path>& all, const std::stop_token& stop)
{
    const RefusedFiles refused;
    for (const Path& path : all) {
        const std::string mark = RefusedFiles::mark_of(path);  // a download may go on meanwhile
        if (refused.contains(mark)) continue;
        const RomAnswer answer = select_rom(path, game.game_id, stop);
        // Comes before the answer is looked at, because a stopped check says nothing about the
        // file, which must not be marked as refused for it.
        if (stop.stop_requested()) return false;
        if (answer.error == RomValidationError::UnknownError) {
            base::report_error(describe(answer));  // the image is right, and no other could be stored either
            return false;
        }
        if (answer.error == RomValidationError::Valid) {
            base::log("[rom] found the ROM at %s", path.c_str());
            return true;
        }
        base::log("[rom] %s is not and doesn't hold the USA ROM (error %d)", path.c_str(), int(answer.error));
        // A file that was empty or couldn't be opened may be readable next time, so it isn't
        // remembered.
        if (answer.error != RomValidationError::OpenFailed) refused.add(mark);
    }
    base::log("[rom] no ROM found in %zu candidate(s); waiting for Load ROM", all.size());
    return false;
}

// The handler covers the whole body, since current_path, for one, may throw. The caller then sees
// the same as when nothing was found.
bool find_rom(const GameEntry& game, const std::stop_token& stop)
try {
    Candidates candidates;
    for (const Folder& folder : likely_folders()) scan_folder(folder, candidates);
    std::vector<Path>& all = candidates.images;
    all.insert(all.end(), candidates.archives.begin(), candidates.archives.end());
    return try_candidates(game, all, stop);
} catch (const std::exception& error) {
    base::log("[rom] the search ended early: %s", error.what());
    return false;
}

}
