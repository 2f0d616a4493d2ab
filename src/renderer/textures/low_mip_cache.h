// Small versions of a pack's pictures, all in one file. They are shown while the large ones are on their way.
#pragma once

#include "base/byte_reader.h"
#include "rhi/image_files.h"

#include <map>

namespace Vantor {

// By the path of the large picture.
using LowMips = std::map<std::string, rhi::Image>;

// Nothing when any entry is broken.
std::optional<LowMips> readLowMipCache(base::Bytes file);

}
