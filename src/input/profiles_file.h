// How the profiles stand in their file.
#pragma once

#include "base/files.h"
#include "input/profiles.h"

namespace zarninput {

// From the file, else from its backup, else the defaults. Players edit it: what makes no sense is left out, and the rest holds.
Profiles load_input_config(const base::Path& path);

base::Outcome save_input_config(const base::Path& path, const Profiles& profiles);

}
