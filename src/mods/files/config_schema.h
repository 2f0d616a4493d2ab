// The options that a mod declares in its manifest.
#pragma once

#include "mods/files/manifest.h"

namespace zarn::mods {

// From the array "options". Throws an OpenFailure.
ConfigSchema parse_config_schema(const nlohmann::json& options);

}
