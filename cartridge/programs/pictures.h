// The finer images as texture packs, a folder for each.
#pragma once

#include "base/files.h"

void write_finer_packs(const base::Path& folder);
