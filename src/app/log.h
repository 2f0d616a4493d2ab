// Where the program's messages go when nobody sees them.
#pragma once

#include "base/files.h"

namespace dravik {

// Sends them to "dravik.log", unless standard error already leads somewhere. The log of the run before stays beside it.
void open_log_file(const base::Path& folder, const std::string& first_line);

}
