#include "app/stand_ins.h"

#include <atomic>

namespace dravik {

s32 leave_silent(u8*, u32)
{
    static std::atomic<bool> told = false;
    if (!told.exchange(true)) std::fprintf(stderr, "[dravik] nothing mixes the game's sound yet: it stays silent\n");
    return miravon::task_done;
}

void have_no_launcher() { std::fprintf(stderr, "[dravik] there is no launcher yet: --boot starts the game\n"); }

}
