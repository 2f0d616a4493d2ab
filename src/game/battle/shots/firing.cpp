#include "game/battle/shots/firing.h"

#include "game/battle/shots/casings.h"
#include "game/battle/shots/shots.h"
#include "game/battle/shots/trails.h"
#include "game/core/clock.h"
#include "game/library/maths.h"
#include "game/library/memory.h"
#include "game/library/rotations.h"
#include "game/sound/effects.h"

#include <cmath>

namespace game::battle {

extern Routine<void(PlayerRecord& shooter)> update_player_aim;

Vec3 muzzle_of(const PlayerRecord& player, s32 kind)
{
    return kind < weapon::pistol ? muzzles[kind] + weapon_places[kind][cars[player.car].type] : muzzles[weapon::pistol];
}

// The buttons that spread the wings and fetch the car in other races.
static u32 fire_button(const PlayerRecord& player) { return player.input->air_steering; }
static u32 drop_button(const PlayerRecord& player) { return player.input->reset; }

bool presses_fire(const PlayerRecord& player) { return player.input && player.input->input.pressed & fire_button(player); }

void sound_shot(s32 kind, s32 car) { start_sound_if_enabled(shot_sounds[kind], car, 1, 1); }

static void take_ram_off(CarRecord& car)
{
    const auto [front, rear, side, top] = car_body_sizes[car.type];
    const f32 length = std::max(front, rear);
    car.corner[FrontLeft].z = car.corner[FrontRight].z = front;
    car.radius = std::sqrt(length * length + side * side + top * top);
}

void drop_weapon(s32 car)
{
    PlayerRecord& player = players[car];
    if (player.weapon == weapon::ram) take_ram_off(cars[car]);
    player.weapon = weapon::pistol;
    player.ammunition = weapon::never_runs_out;
}

// As the game does: it always goes a whole step, and so wavers around its goal.
static void step_towards(f32 goal, f32& angle, f32 down, f32 up)
{
    if (angle > goal) angle -= down * console_frames();
    else if (angle < goal) angle += up * console_frames();
}

GAME_ROUTINE(0x8038F568, void, update_player_aim)(PlayerRecord& shooter)
{
    const Vec3 lift = shooter.orientation.up * muzzle_of(shooter, shooter.weapon).y;
    f32 nearest = sight_range, yaw = 0, pitch = 0;
    for (const PlayerRecord& target : fighters()) {
        if (!are_enemies(shooter.car, target.car) || !is_fighting(target)) continue;
        const Vec3 way = into_axes(target.position - shooter.position - lift, shooter.orientation);
        if (!(std::abs(way.x) <= 0.5f * way.z && std::abs(way.y) <= way.z && way.z <= nearest)) continue;
        nearest = way.z;
        yaw = fast_atan2f(way.x, way.z);
        pitch = fast_atan2f(way.y, way.z);
    }
    step_towards(yaw, shooter.aim_yaw, aim_steps->left, aim_steps->right);
    step_towards(pitch, shooter.aim_pitch, aim_steps->pitch, aim_steps->pitch);
}

static bool is_aimed(s32 kind)
{
    return kind == weapon::cannon || kind == weapon::machine_gun || kind == weapon::rocket || kind == weapon::pistol;
}

static bool wants_to_fire(const PlayerRecord& player)
{
    if (player.weapon == weapon::mine) return player.charge_state == mine_none;
    if (player.weapon == weapon::ram || !player.input || !is_fighting(player)) return false;
    return presses_fire(player) || (player.weapon == weapon::machine_gun && player.input->input.held & fire_button(player));
}

static void spread(Mat3& axes, const PlayerRecord& player)
{
    mat3_rotate_y(random_float(yaw_spread->range) - yaw_spread->shift - player.aim_yaw, axes);
    mat3_rotate_x(player.aim_pitch + random_float(pitch_spread->range) - pitch_spread->shift, axes);
}

// Gives a shot its direction and its speed.
static void send_off(ModeShot& shot, const PlayerRecord& player)
{
    constexpr f32 grenade_pitch = 0.5f, grenade_speed = 75, missile_speed = 165, rocket_speed = 50;
    Mat3& axes = shot.orientation;
    if (shot.kind == weapon::pistol) mat3_rotate_y(-player.aim_yaw, axes);
    if (shot.kind == weapon::machine_gun) spread(axes, player);
    else if (shot.kind == weapon::grenade) mat3_rotate_x(grenade_pitch, axes);
    else if (is_aimed(shot.kind)) mat3_rotate_x(player.aim_pitch, axes);

    if (shot.kind == weapon::grenade) shot.velocity = player.velocity + axes.forward * grenade_speed;
    if (shot.kind == weapon::missile) shot.speed() = dot(axes.forward, player.velocity) + missile_speed;
    if (shot.kind == weapon::rocket) shot.velocity = player.velocity + axes.forward * rocket_speed;
}

static f32 cooldown_of(s32 kind)
{
    if (kind == weapon::machine_gun) return machine_gun_cooldown;
    return kind == weapon::missile || kind == weapon::shock_wave ? long_cooldown : f32(usual_cooldown);
}

static void fire(ModeShot& shot, PlayerRecord& player)
{
    const ShotKind& kind = shot_kinds[shot.kind];
    player.flash_frames = frames_of_flash;
    sound_shot(shot.kind, player.car);
    player.cooldown = cooldown_of(shot.kind);
    shot.life = shot.kind == weapon::grenade ? f32(grenade_seconds) : kind.life;
    shot.radius = kind.radius;
    send_off(shot, player);
    if (shot.kind == weapon::machine_gun) throw_casing(player);
    if (kind.trail) shot.trail = create_trail_emitter(*kind.trail, shot.position);
    if (player.ammunition > 0) player.ammunition -= 1;
}

// Without a free record nothing changes, and the weapon tries again.
static void make_shot(PlayerRecord& player)
{
    const Ptr<ModeShot> shot = pool_alloc_entry(shots).as<ModeShot>();
    if (!shot) return;
    game_memset(address_of(shot->owner), 0, sizeof(ModeShot) - offsetof(ModeShot, owner));
    shot->owner = player.car;
    shot->kind = player.weapon;
    shot->flags = ModeShot::first_frame;
    shot->previous_position = player.position;
    shot->position = place_on(player, muzzle_of(player, shot->kind));
    mat3_copy(player.orientation, shot->orientation);

    if (shot->kind == weapon::mine) player.charge_state = mine_made;
    else fire(*shot, player);
}

void update_weapon(PlayerRecord& player)
{
    if (is_aimed(player.weapon)) update_player_aim(player);
    if (player.ammunition == 0 || (player.input && player.input->input.pressed & drop_button(player))) {
        drop_weapon(player.car);
        player.aim_pitch = player.aim_yaw = 0;
    }
    if (player.cooldown > 0) player.cooldown -= clock_frame_seconds;
    if (player.cooldown <= 0 && wants_to_fire(player)) make_shot(player);
}

}
