// The echo that voices send to. It needs a delay line, which can be made at any time: for a tunnel, say.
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

// Takes the place of the one before, and ends the echo. 0 milliseconds are none.
extern Routine<void(u32 rate, u16 milliseconds)> delay_line_init;
void free_delay_line();

extern Routine<void(const EchoParameters& parameters)> effect_install, sound_effect_install;
extern Routine<void()> effect_remove, sound_effect_remove;

void add_echo(orvane::SoundFrame& frame);

}
