#include "mods/files/rom_patch.h"

#include "base/byte_reader.h"
#include "guest/memory.h"

namespace zarn::mods {

namespace {

enum class Action { SourceRead, TargetRead, SourceCopy, TargetCopy };

class Patcher {
    const std::string_view source;
    base::ByteReader& patch;
    u64 source_offset = 0, target_offset = 0;  // one below zero is far beyond the end

    bool append_source(u64 offset, u64 length);
    bool repeat_target(u64 offset, u64 length);
    u64 take_range(u64& offset, u64 length);

public:
    std::string target;

    Patcher(std::string_view source, base::ByteReader& patch) : source(source), patch(patch) {}
    bool run_action();
};

}

// Seven bits to a byte, the low ones first; the last byte has its top bit set.
static u64 read_number(base::ByteReader& patch)
{
    constexpr u8 is_last = 0x80;
    u64 value = 0;
    for (u64 weight = 1;; value += weight *= is_last) {
        const u8 byte = patch.u8();
        value += byte % is_last * weight;
        if (byte & is_last || !patch) return value;
    }
}

// A copy begins at a distance from where the last of its kind ended. The sign stands in the lowest bit.
u64 Patcher::take_range(u64& offset, u64 length)
{
    const u64 number = read_number(patch);
    const u64 start = number % 2 ? offset - number / 2 : offset + number / 2;
    offset = start + length;
    return start;
}

bool Patcher::append_source(u64 offset, u64 length)
{
    if (offset > source.size() || length > source.size() - offset) return false;
    target += source.substr(offset, length);
    return true;
}

// Byte by byte, since it may read what it has just written.
bool Patcher::repeat_target(u64 offset, u64 length)
{
    if (offset >= target.size()) return false;
    for (u64 i = 0; i < length; ++i) target += target[offset + i];
    return true;
}

bool Patcher::run_action()
{
    const u64 number = read_number(patch), length = number / 4 + 1;
    if (length > guest::memory_size - target.size()) return false;
    switch (Action(number % 4)) {
    case Action::SourceRead: return append_source(target.size(), length);
    case Action::TargetRead: target += patch.take_text(length); break;
    case Action::SourceCopy: return append_source(take_range(source_offset, length), length);
    case Action::TargetCopy: return repeat_target(take_range(target_offset, length), length);
    }
    return true;
}

std::optional<std::string> apply_bps_patch(std::string_view source, std::string_view patch)
{
    constexpr std::string_view magic = "BPS1";
    constexpr std::size_t checksums_size = 12;
    base::ByteReader reader(base::bytes_of(patch));
    if (reader.take_text(magic.size()) != magic || read_number(reader) != source.size()) return {};
    Patcher patcher(source, reader);
    patcher.target.reserve(std::min<u64>(read_number(reader), guest::memory_size));
    reader.skip(read_number(reader));  // what its author says of it
    while (reader.left() > checksums_size)
        if (!patcher.run_action()) return {};
    if (reader.left() != checksums_size) return {};
    return std::move(patcher.target);
}

}
