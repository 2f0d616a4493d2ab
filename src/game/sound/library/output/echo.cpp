#include "game/sound/library/output/echo.h"

#include "game/library/memory.h"
#include "game/sound/library/data/tables.h"
#include "game/sound/library/lock.h"
#include "game/sound/library/output/frames.h"
#include "game/sound/library/run_state.h"

namespace game::synth {

using orvane::frame_samples;

namespace {

struct Echo {
    Ptr<orvane::EffectSettings> settings;
    Ptr<s16> delay_line;
    u32 room = 0;    // in sound frames, as the next two
    u32 length = 0;  // 0 while it is off
    u32 place = 0;
};

}

static RunState<Echo> echo;

static u32 samples_in(u32 milliseconds) { return u32(u64(milliseconds) * u32(synth_output_rate) / 1000); }
static u32 frames_for(u32 milliseconds) { return samples_in(milliseconds) / frame_samples + 1; }

void start_echo(Blocks& memory, u16 delay_line_ms)
{
    const u32 room = frames_for(delay_line_ms);
    if (delay_line_ms) *echo = {memory.take<orvane::EffectSettings>(), memory.take<s16>(room * frame_samples), room};
}

void add_echo(orvane::SoundFrame& frame)
{
    frame.effects = echo->length ? echo->settings : nullptr;
    frame.delay_block = echo->place;
    if (++echo->place >= echo->length) echo->place = 0;
}

static void install(const EchoParameters& parameters)
{
    constexpr std::array<s16, 4> no_filter{0, 0, 0, 0x7FFF};
    wait_for_mixer();
    echo->length = std::min(frames_for(parameters.length_ms), echo->room);
    echo->place = 0;
    game_bzero(echo->delay_line, echo->length * frame_samples * u32(sizeof(s16)));

    orvane::EffectSettings& settings = *echo->settings;
    settings.delay_line = echo->delay_line;
    settings.length = echo->length * frame_samples;
    settings.tap_count = std::min<s32>(parameters.tap_count, orvane::max_taps);
    settings.filter_gain = parameters.filter_gain << 8;
    for (u32 i = 0; i < settings.tap_count; ++i) {
        settings.tap_delays[i] = u16((samples_in(parameters.tap_delays_ms[i]) + 3) / 4 * 4);
        settings.tap_gains[i] = parameters.tap_gains[i] << 8;
    }
    for (u32 i = 0; i < no_filter.size(); ++i)
        settings.filter[i] = parameters.has_filter == 1 ? s16(parameters.filter[i]) : no_filter[i];
}

}

namespace game {

using namespace synth;

GAME_ROUTINE(0x80020528, void, sound_install_aux_effect)(const EchoParameters& parameters)
{
    when_running([&] {
        if (echo->room) install(parameters);
    });
}

GAME_ROUTINE(0x80020558, void, sound_remove_aux_effect)() { echo->length = 0; }

}
