/*
 * Mixes a task with the operations of the signal processor's vector unit, eight samples in a pass,
 * so that rounding and saturation come out in the same places. Positions and envelopes are ramps
 * of 32 bits, split into upper and lower halves because the unit's elements have 16. mix_task
 * calls the arithmetic for each voice and each delay line. The interpolation table is loaded once,
 * when the arithmetic is made, and through the same aligned memory as the rest of the task.
 */
#include "audio/microcode_mixer.h"

#include "audio/vector_unit.h"

namespace dravik {

using rsp::all;
using rsp::each;
using rsp::element_count;
using rsp::Vector;
using rsp::VectorUnit;

constexpr u32 transfer_alignment = 8;

namespace {

// A value of 32 bits for each sample of a pass. Its upper half stops at its limits.
class Ramp {
    Vector step_high, step_low;

public:
    Vector high, low;

    Ramp() = default;
    // Element i starts i steps on, and a pass moves them all by eight steps. With a step of 0x8000
    // from 0 the upper halves are 0, 0, 1, 1, 2, 2, 3, 3, and a pass adds 4 to each.
    Ramp(s64 first, s64 step)
        : step_high(all(clamp16(step * s64(element_count) >> 16))),
          step_low(all(s16(step * s64(element_count)))),
          high(each([=](std::size_t i) { return clamp16((first + s64(i) * step) >> 16); })),
          low(each([=](std::size_t i) { return first + s64(i) * step; }))
    {}

    void advance(VectorUnit& unit)
    {
        // The lower halves come first, since vaddc leaves the carries that vadd adds to the upper
        // halves.
        low = unit.vaddc(low, step_low);
        high = unit.vadd(high, step_high);
    }
};

Vector sum_in_pairs(VectorUnit& unit, auto product)
{
    // The pairing shows when a sum saturates: 30000, 10000, -20000 and -20000 give 32767 and
    // -32768, so -1 in place of 0.
    return unit.vadd(unit.vadd(product(0), product(1)), unit.vadd(product(2), product(3)));
}

void add_to(VectorUnit& unit, s16* samples, const Vector& share)
{
    std::ranges::copy(unit.vadd(each([=](std::size_t i) { return samples[i]; }), share), samples);
}

class MicrocodeArithmetic : public Arithmetic {
    orvane::ResampleLut table;

    Vector interpolate(VectorUnit& unit, const VoiceBlock& voice, Ramp& position) const
    {
        const Vector end = all(s16(voice.end));
        // With end 100 and restart 20, position 103 becomes 23. This is reckoned for all elements,
        // and vmrg then keeps the old position where vlt found it below the end.
        const Vector restarted = unit.vadd(unit.vsub(position.high, end), all(s16(voice.restart)));
        unit.vlt(position.high, end);
        // The ramp itself is changed, so an element that has jumped goes on from its new place in
        // the next pass.
        position.high = unit.vmrg(position.high, restarted);
        return sum_in_pairs(unit, [&](std::size_t tap) {
            return unit.vmulf(each([&](std::size_t i) { return voice.taps_at(position.high[i])[tap]; }),
                              each([&](std::size_t i) { return table[VoiceBlock::row_of(u16(position.low[i]))][tap]; }));
        });
    }

    Levels mix_voice(const VoiceBlock& voice, Channels& channels) const override
    {
        VectorUnit unit;
        Ramp position(s64(voice.start) << 16 | voice.fraction, voice.step);
        std::array<Ramp, channel_count> gains;
        for (std::size_t i = 0; i < channel_count; ++i) gains[i] = Ramp(voice.envelope[i], voice.envelope_step[i]);

        Levels last;
        // A pass reads and writes eight whole places, so frame_samples has to be a multiple of
        // eight, or the last pass would run past the channel's end.
        for (std::size_t pass = 0; pass < frame_samples; pass += element_count) {
            const Vector samples = interpolate(unit, voice, position);
            position.advance(unit);
            for (std::size_t i = 0; i < channel_count; ++i) {
                const Vector share = unit.vmulf(samples, gains[i].high);
                add_to(unit, &channels[i][pass], share);
                // Overwritten in each pass, so the last sample of the sound frame is what remains.
                last[i] = share.back();
                gains[i].advance(unit);
            }
        }
        return last;
    }

    void feed_back(const DelayLine& line, const Echoes& echoes, Samples& effects) const override
    {
        VectorUnit unit;
        for (std::size_t pass = 0; pass < frame_samples; pass += element_count) {
            const Vector filtered = sum_in_pairs(unit, [&](std::size_t tap) {
                // The weight is itself a rounded product, made before the echoes are multiplied,
                // so rounding happens twice.
                const Vector weight = unit.vmulf(all(line.filter[tap]), all(line.filter_gain));
                return unit.vmulf(each([&](std::size_t i) { return echoes[pass + i + 1 + tap]; }), weight);
            });
            add_to(unit, &effects[pass], filtered);
        }
    }

public:
    MicrocodeArithmetic(const TaskMemory& memory, u32 microcode_data)
    {
        for (std::size_t row = 0; row < table.size(); ++row)
            memory.read<s16>(u32(microcode_data + orvane::resample_lut_place + row * sizeof table[row]), table[row]);
    }
};

}

void orvane_mixer(u8* memory, const AudioTask& task)
{
    const TaskMemory aligned(memory, transfer_alignment);
    mix_task(aligned, task, MicrocodeArithmetic(aligned, task.microcode_data));
}

}
