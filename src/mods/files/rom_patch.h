// Changes to the cartridge image, in the BPS format.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace zarn::mods {

// Nothing when the patch is damaged, is for an image of another size, or makes one larger than the console's memory.
// Neither its checksums nor the size that it promises are compared.
std::optional<std::string> apply_bps_patch(std::string_view source, std::string_view patch);

}
