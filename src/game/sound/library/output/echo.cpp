#include "game/sound/library/output/echo.h"

#include "base/log.h"
#include "game/library/memory.h"
#include "game/sound/library/data/tables.h"
#include "game/sound/library/lock.h"
#include "game/sound/library/output/frames.h"
#include "game/sound/library/run_state.h"

namespace game::synth {

using orvane::frame_samples;

namespace {

struct Echo {
    Blocks memory;
    Ptr<orvane::EffectSettings> settings;
    Ptr<s16> delay_line;
    u32 room = 0;    // in sound frames, as the next two
    u32 length = 0;  // 0 while it is off
    u32 place = 0;
};

}

static RunState<Echo> echo;

static u32 samples_in(u32 milliseconds, u32 rate) { return u32(u64(milliseconds) * rate / 1000); }
static u32 frames_for(u32 milliseconds, u32 rate) { return samples_in(milliseconds, rate) / frame_samples + 1; }

void free_delay_line()
{
    wait_for_mixer();
    echo->memory.give_back();
    *echo = {};
}

GAME_ROUTINE(0x80010DD8, void, delay_line_init)(u32 rate, u16 milliseconds)
{
    when_running([&] {
        free_delay_line();
        if (milliseconds == 0) return;
        Blocks memory;
        const u32 room = frames_for(milliseconds, rate);
        const auto settings = memory.take<orvane::EffectSettings>();
        const auto delay_line = memory.take<s16>(u64(room) * frame_samples);
        if (!memory.lacks_any()) *echo = {memory, settings, delay_line, room};
        else {
            memory.give_back();
            base::log("[sound] no room in the game's heap for an echo of %u ms", u32(milliseconds));
        }
    });
}

void add_echo(orvane::SoundFrame& frame)
{
    frame.effects = echo->length ? echo->settings : nullptr;
    frame.delay_block = echo->place;
    if (++echo->place >= echo->length) echo->place = 0;
}

GAME_ROUTINE(0x80010E80, void, effect_install)(const EchoParameters& parameters)
{
    const LibraryLock lock;
    if (!echo->room) return;
    constexpr std::array<s16, 4> no_filter{0, 0, 0, 0x7FFF};
    const u32 rate = u32(synth_output_rate);
    wait_for_mixer();
    echo->length = std::min(frames_for(parameters.length_ms, rate), echo->room);
    echo->place = 0;
    game_bzero(echo->delay_line, echo->length * frame_samples * u32(sizeof(s16)));

    orvane::EffectSettings& settings = *echo->settings;
    settings.delay_line = echo->delay_line;
    settings.length = echo->length * frame_samples;
    settings.tap_count = std::min<s32>(parameters.tap_count, orvane::max_taps);
    settings.filter_gain = parameters.filter_gain << 8;
    for (u32 i = 0; i < settings.tap_count; ++i) {
        settings.tap_delays[i] = u16((samples_in(parameters.tap_delays_ms[i], rate) + 3) / 4 * 4);
        settings.tap_gains[i] = parameters.tap_gains[i] << 8;
    }
    for (u32 i = 0; i < no_filter.size(); ++i)
        settings.filter[i] = parameters.has_filter == 1 ? s16(parameters.filter[i]) : no_filter[i];
}

GAME_ROUTINE(0x80011074, void, effect_remove)() { echo->length = 0; }

GAME_ROUTINE(0x80014BD8, void, sound_effect_install)(const EchoParameters& parameters) { effect_install(parameters); }
GAME_ROUTINE(0x80014BF8, void, sound_effect_remove)() { effect_remove(); }

}

namespace game {

using namespace synth;

GAME_ROUTINE(0x80020528, void, sound_install_aux_effect)(const EchoParameters& parameters)
{
    when_running([&] { sound_effect_install(parameters); });
}

GAME_ROUTINE(0x80020558, void, sound_remove_aux_effect)() { when_running(sound_effect_remove); }

}
