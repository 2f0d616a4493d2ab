// Tells each step of the high-level mixer, for whoever looks for a fault in it. Nobody gets the lines until there is a sink.
#pragma once

#include "audio/voice_block.h"

#include <cstdarg>

namespace dravik {

using LogSink = void(const char* format, std::va_list values);  // base::log_values, say

class MixerLog {
    LogSink* sink = nullptr;

    [[gnu::format(printf, 2, 3)]] void tell(const char* format, ...) const;
    void tell_segment(const orvane::Voice& voice, int segment) const;

public:
    MixerLog() = default;
    explicit MixerLog(LogSink* sink) : sink(sink) {}

    void start_task(u32 data, u32 frame_count) const;
    void update_base_vol(u32 stopped_voices, const std::array<s32, channel_count>& before,
                         const std::array<s32, channel_count>& after) const;
    void skip_voices() const;
    void mix_voice(int index, const orvane::Voice& voice, const VoiceBlock& block, const Levels& last) const;
    void add_echoes(const TaskMemory& memory, const orvane::SoundFrame& frame) const;
    void interleave(u32 output) const;
};

}
