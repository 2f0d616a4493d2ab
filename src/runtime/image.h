// A cartridge image, as players' files hold it.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace zarn {

constexpr std::size_t smallest_image = 4096, largest_image = 64 << 20;

// Whether the bytes begin like an image, in any of the three byte orders that are in use.
bool is_image(std::string_view bytes);
void make_big_endian(std::string& image);

// The rest is about images that are big-endian.
std::uint64_t hash(std::string_view image);
std::string_view internal_name(std::string_view image);  // what its header calls the game

// The demonstration cartridge is laid out like the real one. Only its name tells that it isn't.
bool is_demonstration(std::string_view image);

}
