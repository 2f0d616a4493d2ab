// Samples of four bits each, which correct a prediction from the two samples before them.
#pragma once

#include "guest/audio_task.h"

namespace dravik {

// Fills the samples, 32 from each frame, beginning with frame 0 or 1 of the first group. The bytes must hold all their groups.
void adpcm_decode_frames(std::span<s16> samples, std::span<const u8> bytes, const orvane::AdpcmCodebook& codebook,
                         std::size_t first_frame);

}
