// Once in each tick every voice runs its macro and works out its pitch and its gains.
#pragma once

#include "game/sound/library/voices/voices.h"

namespace game::synth {

inline const Live<u8> mono_output{0x8004F2F8};
inline const Live<u8[song_tracks]> track_volumes{0x8004F2B8};  // for all songs together

void update_voices(s32 time);

void switch_glide(Voice& voice, bool on);

}
