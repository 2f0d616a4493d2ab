/*
 * Tells the game how often to draw, and has the retraces follow. The hook that pace_the_game sets
 * works out the wanted rate and stores it in current_rate, which the getters read.
 */
#include "enhancements/frame_rate.h"

#include "base/log.h"
#include "game/hooks.h"
#include "os/video.h"
#include "settings/settings.h"

#include <algorithm>

namespace dravik {

constexpr u32 console_rate = 60;
static std::atomic<u32> current_rate = console_rate;

u32 get_game_frame_rate() { return current_rate; }
u32 get_retrace_rate() { return std::max(get_game_frame_rate(), console_rate); }

static u32 wanted_rate()
{
    // Anything but zero overrides the player's choice, even below 60: 30 gives 30 fps with 60
    // retraces.
    if (const u32 chosen = game_frame_rate) return chosen;
    switch (frame_rate) {
    case FrameRate::OfGame: break;
    case FrameRate::OfDisplay: return std::max(miravon::get_display_refresh_rate(), console_rate);
    case FrameRate::Manual: return std::max(u32(manual_frame_rate), console_rate);
    }
    return console_rate;
}

static u32 follow_the_player()
{
    const u32 rate = wanted_rate();
    // The new rate must be stored before get_retrace_rate, which reads it.
    if (current_rate.exchange(rate) == rate) return rate;
    const u32 retraces = get_retrace_rate();
    miravon::set_vi_refresh_rate(retraces);
    base::log("[frame rate] %u fps, VI %u Hz (display %u Hz)", rate, retraces, miravon::get_display_refresh_rate());
    return rate;
}

void pace_the_game()
{
    frame_rate_hook = follow_the_player;
    reduced_input_lag_hook = [] { return reduced_input_lag.load(); };
}

}
