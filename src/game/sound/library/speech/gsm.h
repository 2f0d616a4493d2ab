// The decoder of speech: GSM 06.10 at full rate.
#pragma once

#include "os/messages.h"

namespace game {

constexpr u32 speech_frame_samples = 160;

// It begins zeroed, but for the lag.
struct GsmDecoderState {
    static constexpr s16 shortest_lag = 40, longest_lag = 120;

    Small<s16> residual[speech_frame_samples];  // of the last frame
    s32 lattice[8];
    GAP(0x160, 0x164)
    Small<s16> emphasis, lag;
    Small<s16> area_ratios[2][8];
    Small<u16> next_ratios;
    Small<s16> speech_frames, silent_frames;  // left of a run
    GAP(0x18E, 0x190)
};
static_assert(sizeof(GsmDecoderState) == 400);

// A clip on its way through the decoder: runs of speech and of silence, with the lowest bit of each word first.
struct SpeechReader {
    static constexpr u32 ring_words = 1024;

    GsmDecoderState decoder;
    GAP(0x190, 0x1A0)
    u32 ring[ring_words];
    GAP(0x11A0, 0x11AC)
    MessageQueue read_done;
    Message read_done_slot;
    u32 bit_position;  // from the start of the clip
    GAP(0x11CC, 0x1228)
};

extern Routine<void(SpeechReader& reader, Ptr<s16> output)> gsm_decode_frame;
extern Routine<s32(GsmDecoderState& state, Ptr<u8> frame, Ptr<s16> output)> gsm_decode_packed;  // of the usual 33 bytes

// From the parameters of a frame, of which the first are of the whole and the others of each quarter, and from its residual.
extern Routine<void(GsmDecoderState& state, Ptr<s16> area_ratios, Ptr<s16> lags, Ptr<s16> gains, Ptr<s16> grids,
                    Ptr<s16> maxima, Ptr<s16> pulses, Ptr<s16> output)>
    gsm_decoder;
extern Routine<void(GsmDecoderState& state, Ptr<s16> area_ratios, Ptr<s16> residual, Ptr<s16> output)> gsm_decode_lars;

}
