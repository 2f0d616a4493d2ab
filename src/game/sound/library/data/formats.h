// The sound data as they stand on the cartridge: groups, objects, samples and songs. The steps of macros are in commands.h.
// The library reads these records and the demonstration cartridge writes them. They may lie at any address.
#pragma once

#include "guest/memory.h"

#include <array>

namespace game::synth {

// A number with its high byte first.
template <class T> struct [[gnu::packed]] Big {
    u8 bytes[sizeof(T)] = {};

    constexpr Big() = default;
    constexpr Big(T value)
    {
        for (u32 i = 0; i < sizeof(T); ++i) bytes[i] = u8(u32(value) >> 8 * (sizeof(T) - 1 - i));
    }
    constexpr operator T() const
    {
        u32 value = 0;
        for (const u8 byte : bytes) value = value << 8 | byte;
        return T(value);
    }
};

// Damaged data can point anywhere. Outside the memory every bit reads as 1, which ends every kind of list.
template <class Record> Record read(u32 address)
{
    std::array<u8, sizeof(Record)> bytes;
    if (address - guest::memory_start > guest::memory_size - sizeof(Record)) bytes.fill(0xFF);
    else
        for (u32 i = 0; i < sizeof(Record); ++i) bytes[i] = guest::Ptr<u8>(address)[i];
    return std::bit_cast<Record>(bytes);
}
template <class Record> Record read(u32 table, u32 index) { return read<Record>(table + index * u32(sizeof(Record))); }

template <class Record> void store(u32 address, const Record& record)
{
    if (address - guest::memory_start > guest::memory_size - sizeof(Record)) return;
    const auto bytes = std::bit_cast<std::array<u8, sizeof(Record)>>(record);
    const guest::Ptr<u8> place(address);
    for (u32 i = 0; i < sizeof(Record); ++i) place[i] = bytes[i];
}

constexpr u16 no_id = 0xFFFF;         // also ends a list of ids, or of records that begin with one
constexpr u8 no_byte = 0xFF;          // no channel, no track, no limit, no change
constexpr u32 longest_list = 0x4000;  // damaged data may never end one

template <class Record, class Visit> void for_each_record(u32 list, Visit visit)
{
    for (u32 i = 0; i < longest_list && read<Big<u16>>(list) != no_id; ++i, list += u32(sizeof(Record)))
        visit(read<Record>(list), list);
}

// The address of the first with this id among so many, or 0.
template <class Record> u32 find_record(u32 list, u32 count, u16 id)
{
    for (u32 i = 0; i < count; ++i, list += u32(sizeof(Record))) {
        const u16 each = read<Big<u16>>(list);
        if (each == no_id) break;
        if (each == id) return list;
    }
    return 0;
}

constexpr u8 highest_key = 127, full_volume = 127;
constexpr u8 centre_pan = 64, right_pan = 127, surround_pan = 128;

// Groups and objects stand in chains.
constexpr u32 end_of_chain = 0xFFFFFFFF;
struct Chunk {
    Big<u32> size;  // or end_of_chain
    Big<u16> id;
    Big<u16> type;  // of a group
};
constexpr u32 data_of(u32 chunk) { return chunk + u32(sizeof(Chunk)); }

enum ObjectKind { Macros, Tables, Keymaps, Layers };
constexpr u32 object_kinds = 4;
using ObjectPool = std::array<Big<u32>, object_kinds>;  // where the chain of each kind begins

// What can be started is known by its id.
constexpr u16 first_keymap = 0x4000, first_layer = 0x8000, end_of_layers = 0xC000;

enum GroupType : u16 { SongGroup, EffectGroup };

// Follows a group's chunk. The offsets count from here; the first five lead to lists of ids.
struct Group {
    Big<u32> macros, samples, tables, keymaps, layers;
    Big<u32> programs;  // in a group of effects their EffectList
    Big<u32> drums, songs;
};

struct EffectList {
    Big<u16> count, unused;
};
struct EffectEntry {
    Big<u16> id, object;
    u8 limit;  // of voices that play this object at once
    u8 priority, volume, pan, key, volume_group;
    Big<u16> unused;
};
static_assert(sizeof(EffectEntry) == 12);

enum SampleFormat : u8 { Pcm = 0, Adpcm = 3 };
struct SampleEntry {
    Big<u16> id, uses;  // the library counts these in place,
    Big<u32> offset;
    Big<u32> address;            // and writes this, from where it plays the sample
    Big<u32> key_and_rate;       // 8 and 24 bits
    Big<u32> format_and_length;  // likewise
    Big<u32> loop_start, loop_length;
};
static_assert(sizeof(SampleEntry) == 28);

// A table that is an envelope. Alone among the data it has the low bytes first.
struct EnvelopeTable {
    static constexpr u16 full = 4096;

    u16 attack_ms = 0, decay_ms = 0;
    u16 sustain = full;
    u16 release_ms = 20;
};

// A pan of an entry moves the sound by its distance from the centre, or makes it surround.
struct KeymapEntry {
    Big<u16> object = no_id;
    s8 transpose = 0;
    u8 pan = centre_pan;
    Big<s16> priority_offset = 0;
    Big<u16> unused = 0;
};
using Keymap = std::array<KeymapEntry, highest_key + 1>;

struct LayerList {
    Big<u16> unused, count;
};
struct LayerEntry {
    Big<u16> macro = no_id;
    u8 lowest_key = 0, highest_key = synth::highest_key;
    s8 transpose = 0;
    u8 volume = full_volume;
    Big<s16> priority_offset = 0;
    u8 pan = centre_pan;
    u8 unused[3] = {};
};
static_assert(sizeof(KeymapEntry) == 8 && sizeof(LayerEntry) == 12);

constexpr u32 song_channels = 16, drum_channel = 9, song_tracks = 64;
constexpr u32 ticks_per_beat = 384;

struct ProgramEntry {
    Big<u16> object;
    u8 priority, limit;
    u8 channel;  // that starts with this program
    u8 number;   // no_byte ends the list
    Big<u16> unused;
};

struct ChannelSetup {
    u8 program = 0;
    u8 volume = full_volume, pan = centre_pan, reverb = 0, chorus = 0;
    u8 unused[3] = {};
};
struct SongEntry {
    Big<u16> id, unused;
    std::array<ChannelSetup, song_channels> channels;
};
static_assert(sizeof(ProgramEntry) == 8 && sizeof(SongEntry) == 132);

// All offsets in a song count from its header. Where something may be missing, 0 says so.
struct SongHeader {
    Big<u32> tracks;    // an offset for each track
    Big<u32> patterns;  // an offset for each pattern
    Big<u32> channels;  // a byte for each track
    Big<u32> tempo_changes;
    Big<u32> tempo;  // in beats a minute
    Big<u32> loop_tick;
};

constexpr u32 end_of_tempo_changes = 0xFFFFFFFF;
struct TempoChange {
    Big<u32> tick, tempo;
};

constexpr u16 loop_back = 0xFFFE, end_of_track = 0xFFFF;
struct TrackEntry {
    Big<u32> tick;
    u8 program, volume;
    Big<u16> unused;
    Big<u16> pattern;               // or one of the two marks
    s8 transpose, velocity_offset;  // of a loop_back: together the number of the entry to go on with
};
static_assert(sizeof(TrackEntry) == 12);

// Its events follow. Bends and modulations are pairs of ticks and change, each number in one byte or, marked, in two.
struct PatternHeader {
    Big<u32> unused, bends, modulations;
};
constexpr u8 two_byte_mark = 0x80;
constexpr u16 end_of_curve = 0x8000;

// A note, whose length follows in two bytes, unless the key is marked as a value and the velocity is one of these.
struct Event {
    enum : u8 { ValueMark = 0x80, Program = 0, Pressure = 1, ControllerMark = 0x80, Trigger = 0xE8, End = 0xFF };

    Big<u16> ticks;  // since the event before
    u8 key, velocity;
};

// Of a channel. Those below 32 have their low seven bits 32 further on, the pitch bend and the pitch factor in the next.
namespace controller {
enum : u8 {
    Modulation = 1,
    Volume = 7,
    Pan = 10,
    Hold = 64,
    Portamento = 65,
    Reverb = 91,
    Chorus = 93,
    PitchBend = 128,
    Pressure = 130,
    Span = 131,
    PitchFactor = 132,
    Count = 134,
    FirstOscillator = 160,  // these two belong to a voice, and can only be read
    SecondOscillator,
};
constexpr s32 centre = 8192, highest = 16383;
}

}
