#include "game/battle/shots/casings.h"

#include "game/battle/looks.h"
#include "game/battle/shots/firing.h"
#include "game/battle/shots/shots.h"
#include "game/core/clock.h"
#include "game/library/maths.h"
#include "game/library/rotations.h"

namespace game::battle {

constexpr Global<DebrisPiece[30]> casing_room{0x8039A610};

void reset_casings() { set_up_pool(casings, casing_room); }

void throw_casing(const PlayerRecord& player)
{
    constexpr f32 least_life = 0.5f, speed = 28;
    const Ptr<DebrisPiece> casing = pool_alloc_entry(casings).as<DebrisPiece>();
    if (!casing) return;
    const CasingThrow& rules = casing_throw;
    auto& [axes, position] = casing->transform;
    position = place_on(player, weapon_places[weapon::machine_gun][cars[player.car].type] + casing_offset);
    mat3_copy(player.orientation, axes);
    mat3_rotate_z(rules.least_tilt + random_float(rules.tilt_range), axes);
    casing->node = node_alloc_short(shot_models[casing_model], address_of(casing->transform), {}, 0);
    casing->life = random_float(rules.life_range) + least_life;
    casing->velocity = (player.velocity + axes.up * speed) * rules.speed_share;
}

static void update_casing(DebrisPiece& casing)
{
    casing.life -= clock_frame_seconds;
    if (casing.life <= 0) {
        node_free(casing.node);
        return pool_release_entry(casings, address_of(casing));
    }
    casing.velocity.y -= gravity * clock_frame_seconds * heavy_fall;
    casing.transform.position += casing.velocity * clock_frame_seconds;
}

void update_casings() { for_each_in(casings, update_casing); }

}
