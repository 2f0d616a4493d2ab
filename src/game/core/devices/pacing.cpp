#include "game/core/devices/pacing.h"

#include "game/core/devices/scheduler.h"
#include "game/core/frame.h"
#include "game/hooks.h"
#include "os/video.h"

#include <algorithm>

namespace game {

void count_retrace()
{
    const u32 pictures = dravik::frame_rate_hook(), lag_is_reduced = dravik::reduced_input_lag_hook();
    if (pictures != pacing->pictures_per_second || lag_is_reduced != pacing->lag_is_reduced) pacing->holds_back = 1;
    pacing->pictures_per_second = pictures;
    pacing->lag_is_reduced = lag_is_reduced;
    pacing->retraces += 1;
}

u32 retraces_per_second() { return std::max(pacing->pictures_per_second, 60u); }
u32 retraces_per_picture() { return pacing->pictures_per_second < 60 ? 2 : 1; }

// A tick has as many parts as there are retraces a second, and each retrace brings 60 of them.
static u32 parts_of_tick() { return u32(u64(pacing->retraces) * 60 % retraces_per_second()); }
bool clock_ticks() { return parts_of_tick() < 60; }
f32 part_of_tick() { return f32(parts_of_tick()) / f32(retraces_per_second()); }

// With a picture for each retrace, the last one may be finished before this is asked. To wait until it is shown would then lose
// every second retrace.
bool next_frame_may_begin()
{
    const bool all_are_shown = osViGetCurrentFramebuffer() == osViGetNextFramebuffer();
    if (all_are_shown && !waiting_picture && !frames_in_flight) pacing->holds_back = 0;
    const bool is_time = retraces_since_wake >= retraces_per_picture() && pacing->retraces != pacing->retraces_at_submission;
    return is_time && !pacing->holds_back && (all_are_shown || retraces_per_picture() == 1) && !logic_runs && !wake_sent &&
           !frame_pending && frames_in_flight <= 1;
}

}
