// Files that survive a crash and a full disk.
#pragma once

#include <chrono>
#include <filesystem>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace base {

using Path = std::filesystem::path;

// True when all went well; otherwise the error tells the player why not.
struct [[nodiscard]] Outcome {
    std::error_code error;

    explicit operator bool() const { return !error; }
};

// Replaces a file as a whole: whoever reads it, also after a crash, finds the old content or the new one. The old one stays
// as its backup. After a failure the file is as it was.
Outcome write_file_safely(const Path& path, std::span<const std::byte> content);
Outcome write_file_safely(const Path& path, std::string_view content);

// Waits until no file is half replaced. False when that takes too long.
bool finish_writing(std::chrono::steady_clock::time_point end);

std::optional<std::string> read_file(const Path& path);
std::optional<std::string> read_file(const Path& path, std::error_code& error);

// The content of a file, or of its backup when the file is missing or not what its reader expects.
std::optional<std::string> read_document(const Path& path, const std::function<bool(const std::string&)>& is_sound);

// The file that a link names, even if it isn't there yet. Links stay: all of these functions work on what they name.
Path follow_links(Path path);
Path backup_of(const Path& path);

// Moves a damaged file to a free name beside it, so that no write destroys it or makes it the backup. Gives where it is now.
Path put_aside(const Path& path);

Path with_suffix(const Path& path, std::string_view suffix);

// Names that come from outside may choose a file in a folder, never a folder.
bool is_plain_name(std::string_view name);

}
