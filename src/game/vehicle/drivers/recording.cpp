#include "game/vehicle/drivers/recording.h"

#include "game/core/clock.h"
#include "game/core/race_rules.h"
#include "game/vehicle/drivers/controls.h"
#include "game/vehicle/player.h"
#include "game/vehicle/simulation.h"

#include <algorithm>

namespace game {

constexpr Global<f32> tick_of_50{0x80124490}, tick_of_60{0x80124494};  // a second

constexpr s32 gear_bits = 0x7, reset_bit = 0x8, air_steering_bit = 0x10;

u32 recording_capacity(s32 track)
{
    constexpr f64 seconds_beyond_limit = 10;
    return u32(truncate(ticks_per_second * f32(ghost_race_seconds[track] + seconds_beyond_limit)));
}

Ptr<InputStream> input_stream_of(s32 car)
{
    const Ptr<Ptr<GhostRecord>> ghost = car_ghosts[car];
    return ghost ? *(*ghost)->stream : nullptr;
}

bool is_ghost(s32 car)
{
    const Ptr<InputStream> stream = race_mode == RaceMode::Ghost ? input_stream_of(car) : nullptr;
    return stream && stream->direction >= 0;
}

static s32 pedal_step(f32 pedal) { return std::max(truncate(pedal * pedal_steps + 0.5f), -1); }

static void record(InputStream& stream, const CarRecord& car)
{
    const Ptr<u8> sample = stream.samples + stream.position++;
    sample[0] = car.air_steering_button * air_steering_bit | car.reset_button * reset_bit | (car.wanted_gear - reverse_gear);
    sample[stream.length] = rounded(steering_steps * car.steering);
    sample[2 * stream.length] = pedal_step(car.throttle_pedal) << 4 | pedal_step(car.brake_pedal);
}

static void play(InputStream& stream, CarRecord& car)
{
    if (stream.position >= stream.length) {
        car.reset_button = car.air_steering_button = 0;
        car.steering = car.throttle_pedal = car.brake_pedal = 0.0f;
        return;
    }
    const Ptr<u8> sample = stream.samples + stream.position++;
    const u8 buttons = sample[0], steering = sample[stream.length], pedals = sample[2 * stream.length];
    car.wanted_gear = std::min((buttons & gear_bits) + reverse_gear, highest_gear);
    car.reset_button = (buttons & reset_bit) != 0;
    car.air_steering_button = (buttons & air_steering_bit) != 0;
    car.steering = f32(s8(steering)) / steering_steps;
    car.throttle_pedal = f32(pedals >> 4) / pedal_steps;
    car.brake_pedal = f32(pedals & 0xF) / pedal_steps;
}

GAME_ROUTINE(0x800E5D64, StreamStep, car_input_stream_step)(s32 car, f32& tick_seconds)
{
    tick_seconds = seconds_per_tick;
    const Ptr<InputStream> stream = input_streams_off ? nullptr : input_stream_of(car);
    if (!stream || stream->direction == 0) return StreamStep::Once;

    if (stream->direction < 0) {
        if (!players[car].finished && stream->position < stream->length) record(*stream, cars[car]);
        return StreamStep::Once;
    }

    tick_seconds = stream->tick_seconds;
    const bool foreign = tick_seconds != seconds_per_tick;
    const s32 tick = std::abs(race_ticks);
    if (foreign && tick_seconds == tick_of_50 && tick % 6 == 2) return StreamStep::Skip;
    play(*stream, cars[car]);
    return foreign && tick_seconds == tick_of_60 && tick % 5 == 2 ? StreamStep::Twice : StreamStep::Once;
}

}
