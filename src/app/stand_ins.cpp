#include "app/stand_ins.h"

#include "base/log.h"

namespace dravik {

void have_no_launcher() { base::log("[dravik] there is no launcher yet: --boot starts the game"); }

}
