// The echo that voices send to. It needs a delay line, which the start of the library makes if it is asked to.
#pragma once

#include "game/sound/library/service_table.h"
#include "guest/audio_task.h"

namespace game {

struct EchoParameters {
    Small<u16> length_ms;
    Small<u16> tap_delays_ms[orvane::max_taps];
    Small<u8> tap_gains[orvane::max_taps];
    Small<u8> tap_count, filter_gain, has_filter;
    GAP(0x1D, 0x1E)
    Small<s16> filter[4];
};
extern Routine<void(const EchoParameters& parameters)> sound_install_aux_effect;
extern Routine<void()> sound_remove_aux_effect;

}

namespace game::synth {

void start_echo(Blocks& memory, u16 delay_line_ms);
void add_echo(orvane::SoundFrame& frame);

}
