// The styles that every context begins with.
#pragma once

#include "base/files.h"
#include "ui/layout/boxes/style_sheet.h"

namespace zarnui {

// The built-in rules, and over them those of a file, which may be missing. Both know the theme's colours by name.
StyleSheet load_base_style_sheet(const base::Path& file);

}
