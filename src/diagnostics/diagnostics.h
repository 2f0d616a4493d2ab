// Looks at the running game from outside, as the command line asks. README.md lists the options.
#pragma once

#include "diagnostics/options.h"
#include "diagnostics/probes.h"

namespace dravik {

// Once, before the game starts. Its threads run until they are done or the program is gone.
void start_diagnostics(const DiagnosticOptions& options, ProbeSources sources);

}
