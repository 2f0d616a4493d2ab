// What a driver does in each tick of a race. Driven again, it gives the same race: a ghost.
#pragma once

#include "game/core/devices/pak_ports.h"
#include "game/vehicle/car.h"

namespace game {

// A car as its driver has chosen it.
struct CarSetup {
    Small<s8> tuning, engine, tyres, chassis, flight_class;
    Small<u8> colours[3];
    Small<s8> rims, horn;
    Small<s8> front_wheel_size, rear_wheel_size;  // in hundredths above the smallest
};

// It is also the head of a ghost's file.
struct InputStream {
    u32 head_checksum;  // of what follows, up to the checksums of the samples
    Small<u8> version;
    Small<s8> direction;  // below 0 it records, above 0 it plays
    Small<u8> track, variant;
    Small<u8> car_type;
    Small<s8> transmission;
    CarSetup setup;
    Small<u8> name[13];  // of the driver
    GAP(0x23, 0x24)
    Small<u16> _24;  // 0 in a file
    GAP(0x26, 0x28)
    u32 identity[2];  // of the driver's profile
    u32 race_number;  // of that driver on this course
    f32 tick_seconds;
    f32 race_time;
    u32 packed_size, plain_size;  // of the samples, which follow in a file
    u32 packed_checksum, plain_checksum;
    Ptr<u8> samples;  // buttons, steering and pedals: `length` bytes of each
    u32 position, length;
};
static_assert(sizeof(InputStream) == 88);

struct GhostRecord {
    Ptr<Ptr<GhostRecord>> next;
    NoteReference note;  // its file on a pak
    Small<u8> track, variant;
    Small<u8> name[13];
    GAP(0x17, 0x18)
    u32 identity[2];
    f32 race_time;
    Ptr<Ptr<u8>> samples;
    Ptr<Ptr<InputStream>> stream;
};
static_assert(sizeof(GhostRecord) == 44);

constexpr s32 most_entrants = 4;
inline constexpr Global<Ptr<Ptr<GhostRecord>>[most_entrants]> car_ghosts { 0x80152698 };  // null for a car without a stream
inline constexpr Global<u8> input_streams_off{0x80114738};

inline constexpr Global<f32[6]> ghost_race_seconds{0x80111754};  // by track
constexpr u32 bytes_per_tick = 3;
u32 recording_capacity(s32 track);  // in ticks

Ptr<InputStream> input_stream_of(s32 car);  // null without one
bool is_ghost(s32 car);                     // whether nobody drives it now

// A stream of other ticks than the console's keeps its pace by leaving out a tick now and then, or by taking one twice.
enum class StreamStep : s32 { Skip = -1, Once, Twice };
extern Routine<StreamStep(s32 car, f32& tick_seconds)> car_input_stream_step;

}
