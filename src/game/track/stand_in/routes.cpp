// Its twin reads the same links, which link_track_branches has set.

#include "game/track/routes.h"

namespace game {

GAME_STAND_IN(0x800D3430, void, branch_point_to_main_point)(s32 route, s32 point, s32& new_route, s32& new_point, s32)
{
    for (s32 steps = track_routes->branch_count; route >= 0 && steps > 0; --steps) {
        point = track_routes->branches[route].end_link_point;
        route = track_routes->branches[route].end_link_route;
    }
    new_route = main_route;
    new_point = route < 0 ? point : 0;  // branches that end on each other lead nowhere
}

}
