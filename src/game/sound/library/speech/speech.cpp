/*
 * Plays clips through two speakers, each with a SpeechReader for the packed data and a ring of
 * samples for the mixer. speech_start only prepares a free speaker; speech_stream_callback, the
 * library's pre-frame hook, then serves those in use. read_on fetches pieces, decode_on turns them
 * into samples, and start_stream begins the sound once the ring is nearly full. From then on
 * speech_stream_fill moves the played count forward, which makes room to decode more. The audio
 * mutex guards this state between the game's calls and the hook.
 */
#include "game/sound/library/speech/speech.h"

#include "game/library/memory.h"
#include "game/sound/library/data/transfers.h"
#include "game/sound/library/lock.h"
#include "game/sound/library/output/frames.h"
#include "game/sound/library/setup.h"
#include "game/sound/library/speech/gsm.h"
#include "game/sound/library/speech/streams.h"

namespace game {

using namespace synth;

const Live<u8> speech_is_ready{0x8002D480};
const Live<SpeechReader[2]> speech_readers{0x80056230};

constexpr u32 low_rate = 8000, high_rate = 16000, highest_speech_rate = 0xFFFF;
// The ring of packed data holds four pieces, so reading can run ahead of decoding.
constexpr u32 piece_bytes = 1024, ring_bytes = sizeof(SpeechReader::ring);
constexpr u32 longest_frame_bytes = 37;                 // with the head of a run, from the start of a word
constexpr u32 passes_to_stop = 3, passes_to_leave = 5;  // the mixer is that far behind

namespace {

// The first 12 bytes of a clip. The word count includes them, since read_on compares it with a
// count that begins at the start of the clip.
struct ClipHeader {
    GAP(0x00, 0x04)
    Small<u16> frames;
    GAP(0x06, 0x08)
    u32 words;  // in the low 24 bits
};

struct StreamMix {
    u8 volume, pan, span, send;
};

struct Speaker {
    // A Starting speaker has no stream yet and can be freed at once. A Playing one has to pass
    // through Stopping first. speech_start takes only a Free one.
    enum State { Free, Starting, Playing, Stopping };

    State state = Free;
    s32 id = no_handle;
    u32 rate = 0;
    u8 priority = 0;
    StreamMix mix{};
    s32 stream = no_handle;
    u32 passes_since_stop = 0;
    f32 duration = 0;

    u32 clip = 0;
    // Until the header has been read only one piece is taken to exist, so read_on asks for nothing
    // beyond it.
    u32 clip_bytes = piece_bytes, read_bytes = 0;
    std::optional<Ticket> reading = {};
    u32 frames_left = 0;

    Blocks memory = {};
    Ptr<s16> samples = {};
    u32 length = 0;
    // Both count samples from the start and don't wrap at the ring; a place in the ring is the
    // count modulo length. played never passes written.
    u32 written = 0, played = 0;
    std::optional<u32> end = {};  // a whole ring behind the last of the speech
};

struct Speech {
    std::array<Speaker, 2> speakers;
    s32 next_id = 0;
    Blocks kept_memory, bank_memory;
    std::array<Ptr<s16>, 2> kept_samples;

    Ptr<u32> clips;
    u32 clip_count = 0, clip_base = 0;
};

}

static Speech speech;  // has a start and an end of its own

extern Routine<void()> speech_stream_callback;
extern Routine<StreamFill> speech_stream_fill;

static u32 index_of(const Speaker& speaker) { return u32(&speaker - speech.speakers.data()); }

// Whole frames for eight thirtieths of a second.
constexpr u32 ring_length(u32 rate)
{
    // Rounded up to whole frames: 8000 gives 2133 samples and so 14 frames or 2240, and 16000
    // gives 4266 and so 27 frames or 4320.
    return (rate * 8 / 30 + speech_frame_samples - 1) / speech_frame_samples * speech_frame_samples;
}

static Ptr<s16> take_ring(Blocks& memory, u32 length) { return memory.take<u8>(sound_stream_buffer_size(length)).as<s16>(); }

GAME_ROUTINE(0x80025264, s32, speech_find_channel)(s32 id)
{
    for (const Speaker& speaker : speech.speakers)
        if (speech_is_ready && speaker.state != Speaker::Free && speaker.id == id) return s32(index_of(speaker));
    return no_handle;
}

static Speaker* find_speaker(s32 id)
{
    const s32 channel = speech_find_channel(id);
    return channel == no_handle ? nullptr : &speech.speakers[u32(channel) % speech.speakers.size()];
}

// One lock for all, or a thread that has the one could wait for who has the other.
GAME_ROUTINE(0x800250F0, s32, speech_lock)() { return audio_mutex_lock(), 0; }
GAME_ROUTINE(0x80025120, void, speech_unlock)() { audio_mutex_unlock(); }
GAME_ROUTINE(0x80025150, s32, speech_frame_lock)() { return audio_mutex_lock(), 0; }
GAME_ROUTINE(0x8002517C, void, speech_frame_unlock)() { audio_mutex_unlock(); }
using SpeechLock = LockBy<speech_lock, speech_unlock>;

static void leave(Speaker& speaker)
{
    speaker.state = Speaker::Free;
    // Only a ring of the speaker's own is given back. The kept ones belong to speech.kept_memory
    // and last until speech_stream_exit.
    speaker.memory.give_back();
}

GAME_ROUTINE(0x800254D4, void, speech_channel_stop)(u32 channel)
{
    if (channel >= speech.speakers.size()) return;
    // serve gets here with the frame lock held, which is the same mutex, so a thread must be able
    // to take it twice.
    const SpeechLock lock;
    Speaker& speaker = speech.speakers[channel];
    if (speaker.state == Speaker::Starting) leave(speaker);
    if (speaker.state == Speaker::Playing) speaker.state = Speaker::Stopping;
}

GAME_ROUTINE(0x8002506C, void, speech_dma_request)(u32 source, Ptr<void> destination, u32 size, Ptr<MessageQueue> done)
{
    audio_dma_request(destination, source, size);
    send(*done, nullptr);
}

// Rounded down to whole words, so a word with bits still to be read counts as in use and isn't
// overwritten.
static u32 decoded_bytes(const SpeechReader& reader) { return reader.bit_position / 32 * 4; }

static void read_on(Speaker& speaker, SpeechReader& reader)
{
    // The message is sent as soon as the read is asked for, so the ticket is what tells that the
    // data is there. It is tested first, and receiving the message then empties the queue's single
    // slot for the next piece.
    if (speaker.reading && has_arrived(*speaker.reading) && try_receive(reader.read_done)) {
        if (speaker.read_bytes == 0) {
            const ClipHeader& header = *address_of(reader.ring).as<ClipHeader>();
            speaker.frames_left = header.frames;
            speaker.clip_bytes = (header.words & 0xFFFFFF) * 4;
            reader.bit_position = 8 * sizeof header;
        }
        speaker.read_bytes += piece_bytes;
        speaker.reading = {};
    }
    const u32 place = speaker.read_bytes;
    // One read at a time, and only where the ring has room: with 4096 bytes read, the next piece
    // waits until 1024 have been decoded.
    if (speaker.reading || place >= speaker.clip_bytes || place + piece_bytes - decoded_bytes(reader) > ring_bytes) return;
    speech_dma_request(speaker.clip + place, address_of(reader.ring[place % ring_bytes / 4]),
                       std::min(piece_bytes, speaker.clip_bytes - place), address_of(reader.read_done));
    // Taken straight after the request, so that it is the ticket of this piece.
    speaker.reading = last_ticket();
}

static void decode_on(Speaker& speaker, SpeechReader& reader)
{
    // Before the header is in, frames_left is 0 and would pass for the end of the clip.
    if (speaker.read_bytes == 0) return;
    for (u32 frames = has_long_frames ? 4 : 2; frames > 0; --frames, speaker.written += speech_frame_samples) {
        // What is unplayed is less than a ring, so once played has advanced by a whole length all
        // of the speech has been heard. From here on the loop writes silence over the old samples.
        if (speaker.frames_left == 0 && !speaker.end) speaker.end = speaker.played + speaker.length;
        const bool has_data = speaker.read_bytes >= std::min(speaker.clip_bytes, decoded_bytes(reader) + longest_frame_bytes);
        // The ring is never filled completely: one of 2240 samples takes 2080 ahead of played.
        // Missing data holds back speech but not the silence after it.
        if (speaker.written - speaker.played + speech_frame_samples >= speaker.length || (!speaker.end && !has_data)) return;

        // As the length is a multiple of a frame, a frame never runs over the end of the ring.
        const Ptr<s16> output = speaker.samples + speaker.written % speaker.length;
        if (speaker.end) game_bzero(output, speech_frame_samples * sizeof(s16));
        else gsm_decode_frame(reader, output), --speaker.frames_left;
    }
}

static void start_stream(Speaker& speaker)
{
    const auto [volume, pan, span, send] = speaker.mix;
    speaker.duration = f32(speaker.frames_left) * speech_frame_samples / f32(speaker.rate);
    speaker.stream = sound_stream_start(speaker.priority, speaker.samples, speaker.length, speaker.rate, volume, pan, span,
                                        send, speech_stream_fill, index_of(speaker));
    speaker.state = Speaker::Playing;
    if (speaker.stream == no_handle) leave(speaker);
}

static void serve(Speaker& speaker)
{
    SpeechReader& reader = speech_readers[index_of(speaker)];
    // A stopping speaker asks for no more data, though decode_on may still use what has been read.
    if (speaker.state != Speaker::Stopping) read_on(speaker, reader);
    decode_on(speaker, reader);

    if (speaker.state == Speaker::Starting) {
        // A ring of 2240 starts at 1920 samples, one frame short of the most that decode_on
        // writes. A short clip gets there too, since silence fills the rest.
        if (speaker.written > 0 && speaker.written + 2 * speech_frame_samples >= speaker.length) start_stream(speaker);
    } else if (speaker.state == Speaker::Playing) {
        if ((speaker.end && speaker.played >= *speaker.end) || !stream_sounds(speaker.stream))
            speech_channel_stop(index_of(speaker));
    } else if (++speaker.passes_since_stop == passes_to_stop) sound_stream_stop(std::exchange(speaker.stream, no_handle));
    else if (speaker.passes_since_stop == passes_to_leave) leave(speaker);
}

GAME_ROUTINE(0x8002574C, void, speech_stream_callback)()
{
    const LockBy<speech_frame_lock, speech_frame_unlock> lock;
    for (Speaker& speaker : speech.speakers)
        if (speech_is_ready && speaker.state != Speaker::Free) serve(speaker);
}

// The samples are decoded ahead, so this only counts.
GAME_ROUTINE(0x80024FD4, s32, speech_stream_fill)(Ptr<s16>, u32 first_count, Ptr<s16>, u32 second_count, u32 user)
{
    Speaker& speaker = speech.speakers[user % speech.speakers.size()];
    // A request that wraps round the ring comes in two parts. The limit keeps written - played
    // from going below zero, which would be a huge number in a u32.
    speaker.played = std::min(speaker.played + first_count + second_count, speaker.written);
    return 0;
}

GAME_ROUTINE(0x80025C68, void, speech_stream_init)(u32 flags)
{
    // The old rings and bank go back before the state that owns them is replaced.
    speech_stream_exit();
    speech = {};
    if (flags & keep_speech_buffers)
        for (Ptr<s16>& samples : speech.kept_samples) samples = take_ring(speech.kept_memory, ring_length(high_rate));
    pre_frame_hook = Ptr<void()>(speech_stream_callback);
    speech_is_ready = 1;
}

GAME_ROUTINE(0x80025DC0, void, speech_stream_exit)()
{
    if (!speech_is_ready) return;
    for (u32 channel = 0; channel < speech.speakers.size(); ++channel) speech_channel_stop(channel);
    // The waiting is done before the lock is taken, as it is the hook that frees the speakers.
    // With no hook or a stopped library nobody would, so the wait ends and leave clears up below.
    for (const Speaker& speaker : speech.speakers)
        while (speaker.state != Speaker::Free && sound_library_running && pre_frame_hook) yield_hook();

    const LibraryLock lock;
    speech_is_ready = 0;
    pre_frame_hook = nullptr;
    std::ranges::for_each(speech.speakers, leave);
    speech.bank_memory.give_back();
    speech.kept_memory.give_back();
}

// Null when it can't be had.
static Ptr<u32> read_words(u32 cartridge_address, u32 count)
{
    // The request has a transfer unit of room beyond the words. The sum is made in 64 bits so that
    // a huge count can't wrap to a small block.
    const Ptr<u32> words = speech.bank_memory.take<u32>(u64(count) + transfer_unit / sizeof(u32));
    if (words) audio_dma_request_wait(words, cartridge_address, count * sizeof(u32));
    // If the library stopped meanwhile the words can't be relied on, so they count as not read.
    return sound_library_running ? words : nullptr;
}

GAME_ROUTINE(0x80025AB4, s32, speech_set_bank)(u32 bank, u32 clips)
{
    if (!speech_is_ready) return 0;
    // With a count of 0 speech_start refuses every clip. The true count is set last, when the
    // table is in place, so a failure leaves no bank.
    speech.clip_count = 0;
    speech.bank_memory.give_back();
    speech.clip_base = services->cartridge_address(is_in_memory(bank) ? clips : bank);

    const Ptr<u32> count = is_in_memory(bank) ? Ptr<u32>(bank) : read_words(speech.clip_base, 1);
    if (!count) return 0;
    // A bank in memory is used where it lies, not copied, so it has to stay there while clips are
    // started from it.
    speech.clips = is_in_memory(bank) ? count + 1 : read_words(speech.clip_base + sizeof(u32), *count);
    if (!speech.clips) return 0;
    speech.clip_count = *count;
    return 1;
}

GAME_ROUTINE(0x800252AC, s32, speech_start)(u32 clip, u32 rate, u8 priority, u8 volume, u8 pan, u8 span, u8 send)
{
    const SpeechLock lock;
    const auto speaker = std::ranges::find(speech.speakers, Speaker::Free, &Speaker::state);
    if (!speech_is_ready || clip >= speech.clip_count || speaker == speech.speakers.end()) return no_handle;

    const u32 entry = speech.clips[clip];
    if (rate == 0) rate = entry >> 24 ? high_rate : low_rate;
    const u32 length = ring_length(rate);
    // A ring of one frame could never take a sample, because decode_on always leaves a frame free.
    // That refuses rates below 604. A rate so high that ring_length wraps fails the first test.
    if (rate > highest_speech_rate || length <= speech_frame_samples) return no_handle;

    *speaker = {.rate = rate,
                .priority = priority,
                .mix{volume, pan, span, send},
                .clip = speech.clip_base + (entry & 0xFFFFFF),
                .length = length};
    // Kept rings have room for 4320 samples. A higher rate that needs more takes memory of its
    // own, as does a speaker without a kept ring.
    const Ptr<s16> kept = speech.kept_samples[index_of(*speaker)];
    speaker->samples = kept && length <= ring_length(high_rate) ? kept : take_ring(speaker->memory, length);
    if (!speaker->samples) return no_handle;

    SpeechReader& reader = speech_readers[index_of(*speaker)];
    game_bzero(address_of(reader), sizeof reader);
    create_queue(reader.read_done, address_of(reader.read_done_slot), 1);
    // Zero is no valid lag, so the shortest stands in until a block brings one.
    reader.decoder.lag = GsmDecoderState::shortest_lag;
    while (speech.next_id == no_handle || find_speaker(speech.next_id)) ++speech.next_id;
    // Until here the speaker is Free and the hook passes it by, so the returns above need no
    // clearing up.
    speaker->state = Speaker::Starting;
    return speaker->id = speech.next_id++;
}

GAME_ROUTINE(0x80025594, s32, speech_stop)(s32 id)
{
    const SpeechLock lock;
    const s32 channel = speech_find_channel(id);
    if (channel != no_handle) speech_channel_stop(channel);
    // Gives 1 for a clip that is already stopping too, as it still has its speaker.
    return channel != no_handle;
}

GAME_ROUTINE(0x800255F0, s32, speech_is_active)(s32 id) { return find_speaker(id) != nullptr; }

GAME_ROUTINE(0x80025670, s32, speech_set_mix)(s32 id, u8 volume, u8 pan, u8 span, u8 send)
{
    const SpeechLock lock;
    Speaker* speaker = find_speaker(id);
    if (!speaker) return 0;
    // Kept as well as sent on, because a clip that is still filling its ring has no stream, and
    // start_stream takes the mix from here.
    speaker->mix = {volume, pan, span, send};
    sound_stream_set_volume(speaker->stream, volume, pan, span, send);
    return 1;
}

GAME_ROUTINE(0x800259A8, f32, speech_get_time)(s32 id, f32& duration)
{
    // For an unknown id the caller's duration is left untouched. While the clip is starting or
    // stopping the time is 0; 4000 samples played at a rate of 8000 give 0.5.
    const Speaker* speaker = find_speaker(id);
    if (!speaker) return 0;
    duration = speaker->duration;
    return speaker->state == Speaker::Playing ? f32(speaker->played) / f32(speaker->rate) : 0;
}

}
