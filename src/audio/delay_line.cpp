/*
 * Turns the effect settings of a sound frame into a DelayLine whose places lie inside the ring,
 * and moves samples between that ring and the task's memory. read_delay_line refuses a length that
 * it can't use before it takes a remainder by it. Reading and writing share one loop, which splits
 * a transfer where it meets the ring's end.
 */
#include "audio/delay_line.h"

namespace dravik {

constexpr std::size_t max_length = 0x400000;

template <class T> static void for_each_piece(const DelayLine& line, std::size_t start, std::span<T> samples, auto transfer)
{
    for (; !samples.empty(); start = 0) {
        // Needs a start below the length, or the unsigned difference wraps. With a length of 500,
        // 250 samples from 400 on become 100 there and 150 from 0.
        const std::size_t count = std::min(samples.size(), line.length - start);
        transfer(u32(line.address + start * sizeof(s16)), samples.first(count));
        samples = samples.subspan(count);
    }
}

void DelayLine::read(const TaskMemory& memory, std::size_t start, std::span<s16> samples) const
{
    for_each_piece(*this, start, samples, [&](u32 place, std::span<s16> piece) { memory.read(place, piece); });
}

void DelayLine::write(const TaskMemory& memory, std::span<const s16> samples) const
{
    for_each_piece(*this, position, samples, [&](u32 place, std::span<const s16> piece) { memory.write(place, piece); });
}

std::optional<DelayLine> read_delay_line(const TaskMemory& memory, const orvane::SoundFrame& frame)
{
    if (!frame.effects) return std::nullopt;
    const orvane::EffectSettings& settings = memory.record(frame.effects);
    DelayLine line{};
    line.address = settings.delay_line.address;
    line.length = settings.length;
    if (line.length == 0 || line.length > max_length) return std::nullopt;

    line.position = frame.delay_block * frame_samples % line.length;
    line.tap_count = std::min<std::size_t>(settings.tap_count, line.all_taps.size());
    for (std::size_t i = 0; i < line.tap_count; ++i) {
        const std::size_t delay = settings.tap_delays[i] % line.length;
        // The length is added first because the numbers are unsigned: at length 1000, position 100
        // and delay 300 the tap starts at 800.
        line.all_taps[i] = {(line.position + line.length - delay) % line.length, settings.tap_gains[i]};
    }
    line.filter_gain = settings.filter_gain;
    std::ranges::copy(settings.filter, line.filter.begin());
    return line;
}

}
