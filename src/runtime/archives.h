// Cartridge images inside archives.
#pragma once

#include <functional>
#include <stop_token>
#include <string>

namespace zarn {

constexpr std::size_t largest_archive = 256 << 20;

// Calls for each image in a file until one is taken. The file may be an archive, which may itself be packed; archives inside
// archives are not opened. What is no archive stands for an image, whatever it holds. Large archives take seconds, and whoever
// is told to stop may have missed an image.
void find_images(std::string file, const std::function<bool(std::string image)>& take, const std::stop_token& stop = {});

}
