/*
 * Decides for each frame whether a part of a car is drawn, and detaches the part when it is
 * retired.
 */
#include "game/race/car_look/parts.h"

namespace game {

bool show_car_part(const GameObject& part)
{
    const PlayerRecord& player = players[part.car];
    const bool was_drawn = !(part.node->flags & node_disabled);  // showing a node enables it
    if (!object_set_node_hidden(part, !(player.state & car_is_wreck) && !player.hidden)) return false;
    node_update_flags_by_state(player.view, part, !is_seen_from_inside(player));
    // Only a part drawn the last time is disabled, so a blinking one is on and off in turn.
    if (was_drawn && blinks(player)) part.node->flags |= node_disabled;
    return true;
}

void retire_car_part(GameObject& part, SetFlags how)
{
    if (part.node) node_set_flags(part.node, how, all_views);
    part.update = nullptr;
    part.node = Node();
}

}
