#include "game/battle/powers.h"

#include "game/battle/looks.h"
#include "game/core/clock.h"
#include "game/library/rotations.h"
#include "game/race/car_look/models.h"

namespace game::battle {

namespace {

struct ShieldNode {
    NodeWord node;
    NodeTransform transform;
};

}

constexpr Global<ShieldNode[most_fighters]> shield_nodes{0x80394F90};

constexpr u32 shield_phases = battle_shield_grows | battle_shield_is_full | battle_shield_shrinks;
constexpr f32 full_shield_seconds = 30;
constexpr s32 faintest_alpha = 16, alpha_step = 8;

void forget_shields()
{
    for (ShieldNode& shield : shield_nodes) shield.node = Node();
}

void switch_shield_off(PlayerRecord& player)
{
    player.shield_time = 0;
    player.battle_flags &= ~(battle_shielded | shield_phases);
    remove_node(shield_nodes[player.car].node);
}

static void enter_phase(PlayerRecord& player, u32 phase, f32 seconds)
{
    player.battle_flags = (player.battle_flags & ~shield_phases) | phase;
    player.shield_time = seconds;
}

static void step_shield(PlayerRecord& player, f32 full_scale)
{
    const ShieldRules& rules = shield_rules;
    f32& scale = player.shield_scale;
    if (player.battle_flags & battle_shield_grows) {
        if (scale >= full_scale) enter_phase(player, battle_shield_is_full, full_shield_seconds);
        else player.shield_time = rules.growth_seconds;
        scale = std::min(scale + rules.growth, full_scale);
    } else if (!(player.battle_flags & battle_shield_shrinks)) {
        enter_phase(player, battle_shield_shrinks, rules.first_loss_seconds);
    } else if (scale > rules.least_scale) {
        scale -= rules.loss;
        player.shield_time = rules.loss_seconds;
    } else {
        switch_shield_off(player);
    }
}

static void show_shield(ShieldNode& shield, PlayerRecord& player)
{
    auto& [axes, position] = shield.transform;
    position = player.position;
    mat3_copy(player.orientation, axes);
    mat3_rotate_x(player.shield_angle, axes);
    mat3_scale(axes, axes, player.shield_scale);
    player.shield_angle -= shield_rules->spin * console_frames();

    if (!Node(shield.node))
        shield.node =
            node_alloc_short(effect_models[shield_model], address_of(shield.transform), {}, node_see_through | node_coloured);
    node_set_word3c(shield.node, as_faint_as(player, shield_colour));
}

static void count_translucency(PlayerRecord& player, const CarRecord& car)
{
    player.translucent_time -= clock_frame_seconds;
    if (player.translucent_time > 0 && !car.wrecked) return;
    player.translucent_time = 0;
    player.fade_state = fade_in;
    player.translucent_alpha = faintest_alpha;
    player.fade_time = fade_in_seconds;
}

GAME_ROUTINE(0x8038F938, void, update_player_shield, s0, s2, s3, s5)
(u32& flags, PlayerRecord& player, const CarRecord& car, s32 index)
{
    if (flags & battle_translucent && player.fade_state != fade_in) count_translucency(player, car);
    if (!(flags & battle_shielded)) return;
    if (car.wrecked) return switch_shield_off(player);

    if ((player.shield_time -= clock_frame_seconds) <= 0) step_shield(player, shield_sizes[car.type]);
    if (flags & battle_shielded) show_shield(shield_nodes[index], player);
}

void fade(PlayerRecord& player)
{
    if (player.fade_state == fade_done) {
        player.translucent_alpha = translucent_alphas[player.flash_frames];
        return;
    }
    player.flash_frames = 0;
    const bool fades_out = player.fade_state == fade_out;
    if (player.fade_time > 0) {
        player.fade_time -= clock_frame_seconds;
        const s32 step = begun_console_frames() * alpha_step;
        player.translucent_alpha = std::clamp(player.translucent_alpha + (fades_out ? -step : step), faintest_alpha, 255);
        if (fades_out && player.translucent_alpha == faintest_alpha) player.fade_state = fade_done;
    } else if (fades_out) {
        player.fade_state = fade_done;
    } else {
        player.fade_state = fade_none;
        player.battle_flags &= ~battle_translucent;
    }
}

}
