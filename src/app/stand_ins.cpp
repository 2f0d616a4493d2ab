#include "app/stand_ins.h"

#include <cstdio>

namespace dravik {

void have_no_launcher() { std::fprintf(stderr, "[dravik] there is no launcher yet: --boot starts the game\n"); }

}
