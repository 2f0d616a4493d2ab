// Files that survive a crash and a full disk.
#pragma once

#include <filesystem>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace base {

using Path = std::filesystem::path;

// Replaces a file as a whole: whoever reads it, also after a crash, finds the old content or the new one. The old one stays
// beside it, in a file whose name ends in ".bak". When false comes back, the file is as it was.
[[nodiscard]] bool write_file_safely(const Path& path, std::span<const std::byte> content);
[[nodiscard]] bool write_file_safely(const Path& path, std::string_view content);

std::optional<std::string> read_file(const Path& path);

// The content of a file, or of its ".bak" when the file is missing or not what its reader expects.
std::optional<std::string> read_document(const Path& path, const std::function<bool(const std::string&)>& is_sound);

Path with_suffix(const Path& path, std::string_view suffix);

// Names that come from outside may choose a file in a folder, never a folder.
bool is_plain_name(std::string_view name);

}
