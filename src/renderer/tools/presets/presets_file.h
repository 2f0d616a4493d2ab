// How presets stand in their file.
#pragma once

#include "base/files.h"
#include "renderer/tools/presets/presets.h"

namespace Vantor {

// Nothing when there is no file, or when it is damaged: then the log says where.
std::optional<Presets> loadPresets(const base::Path& path);

base::Outcome savePresets(const base::Path& path, const Presets& presets);

}
