#include "game/race/course/sight_lines.h"

#include "game/core/race_rules.h"
#include "game/core/settings.h"
#include "game/library/memory.h"
#include "game/track/queries.h"
#include "game/vehicle/player.h"

namespace game {

GAME_ROUTINE(0x800AEB54, void, update_player_line_of_sight)()
{
    constexpr Vec3 eye{0, 5, 0};
    constexpr f32 radius = 0.5f;
    game_memset(address_of(sight_is_blocked), 0, sizeof(u8[4][4]));
    if (!car_markers_shown || race_mode != RaceMode::Battle) return;
    for (s32 one = 0; one < player_count; ++one)
        for (s32 other = one + 1; other < player_count; ++other) {
            Vec3 end = players[other].position + eye;
            Mat3 frame;
            if (track_segment_cast(players[one].position + eye, end, frame, radius, false, no_surface))
                sight_is_blocked[one][other] = sight_is_blocked[other][one] = true;
        }
}

}
