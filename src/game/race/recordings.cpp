#include "game/race/recordings.h"

#include "game/core/data/heap.h"
#include "game/core/race_rules.h"
#include "game/saves/ghosts.h"
#include "game/vehicle/player.h"

namespace game {

static void end_recording(InputStream& stream, const PlayerRecord& player)
{
    stream.direction = 0;
    if (!player.finished) return heap_free(std::exchange(stream.samples, nullptr));
    stream.race_time = player.finish_time;
    stream.length = stream.position;
    recording_to_save = address_of(stream);
}

GAME_ROUTINE(0x800D510C, void, finish_mode2_recordings)()
{
    recording_to_save = nullptr;
    if (race_mode != RaceMode::Ghost) return;
    input_streams_off = 1;
    for (s32 car = 0; car < player_count; ++car) {
        const auto ghost = std::exchange(car_ghosts[car], nullptr);
        if (!ghost) continue;
        cars[car].moves = 0;
        InputStream& stream = **(*ghost)->stream;
        if (stream.direction < 0) end_recording(stream, players[car]);
        else if (stream.direction > 0) close_save_file(ghost);
    }
    player_count = 1;
    input_streams_off = 0;
}

}
