/*
 * Recognises a cartridge image by its first four bytes and brings it into big-endian order, which
 * the name and the demonstration check rely on. is_image must hold before make_big_endian is
 * called, since that takes the group from the matching entry.
 */
#include "runtime/image.h"

#include <algorithm>

#define XXH_INLINE_ALL
#include <xxhash.h>

namespace zarn {

// The first word in each order, and how many bytes stand reversed together.
static constexpr struct {
    std::string_view start;
    std::size_t group;
} orders[] = {{"\x80\x37\x12\x40", 1}, {"\x37\x80\x40\x12", 2}, {"\x40\x12\x37\x80", 4}};

static auto find_order(std::string_view bytes)
{
    return std::ranges::find_if(orders, [=](const auto& order) { return bytes.starts_with(order.start); });
}

bool is_image(std::string_view bytes) { return find_order(bytes) != std::end(orders); }

void make_big_endian(std::string& image)
{
    const std::size_t group = find_order(image)->group;
    // Zeros fill up the last word, as from 4097 bytes to 4100, so that no group reaches past the
    // end.
    image.resize((image.size() + 3) / 4 * 4);
    // In groups of two, 37 80 40 12 becomes 80 37 12 40; in one of four, 40 12 37 80 does.
    for (std::size_t i = 0; group > 1 && i < image.size(); i += group) std::reverse(&image[i], &image[i] + group);
}

std::uint64_t hash(std::string_view image) { return XXH3_64bits(image.data(), image.size()); }

std::string_view internal_name(std::string_view image)
{
    constexpr std::size_t place = 0x20, room = 20;
    // substr throws when it starts beyond the end, so a shorter image gives an empty name instead.
    const std::string_view name = image.substr(std::min(place, image.size()), room);
    return name.substr(0, name.find_last_not_of(std::string_view(" \0", 2)) + 1);
}

bool is_demonstration(std::string_view image) { return internal_name(image).ends_with(" Demonstration"); }

}
