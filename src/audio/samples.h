// The 16-bit samples that the console mixes.
#pragma once

#include "guest/audio_task.h"

#include <algorithm>
#include <array>

namespace dravik {

constexpr std::size_t frame_samples = orvane::frame_samples;
constexpr std::size_t channel_count = orvane::channel_count;
constexpr f32 full_scale = 32768;

using Samples = std::array<s16, frame_samples>;  // one channel of one sound frame
using Channels = std::array<Samples, channel_count>;
using Levels = std::array<s16, channel_count>;  // one sample of each channel
using FilterHistory = std::array<s16, 4>;       // the last echoes of the previous sound frame

template <class Number> constexpr s16 clamp16(Number value) { return s16(std::clamp<Number>(value, -32768, 32767)); }

// The console keeps a stereo frame in a word.
constexpr u32 stereo_word(s16 left, s16 right) { return u32(u16(left)) << 16 | u16(right); }
constexpr s16 left_sample(u32 word) { return s16(word >> 16); }
constexpr s16 right_sample(u32 word) { return s16(word); }

}
