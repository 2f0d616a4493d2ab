/*
 * Carries each shot from frame to frame until its life runs out. update_shot takes the time off,
 * fly moves the shot and looks for what lies in its way, and the kind decides whether it strikes,
 * explodes, bounces or is planted. A shot that is done stays in the pool marked as spent until its
 * time to linger is over. A mine begins in its owner's hands with age and life at 0; a shock wave
 * stays with its owner and grows.
 */
#include "game/battle/shots/shots.h"

#include "game/battle/shots/damage.h"
#include "game/battle/shots/firing.h"
#include "game/battle/shots/shot_looks.h"
#include "game/core/clock.h"
#include "game/library/maths.h"
#include "game/library/rotations.h"
#include "game/race/car_look/bursts.h"
#include "game/race/course/objects.h"
#include "game/race/upwards.h"
#include "game/sound/positions.h"
#include "game/track/queries.h"
#include "game/vehicle/upwards.h"

#include <cmath>

namespace game::battle {

constexpr Global<ModeShot[24]> shot_room{0x80399B60};

constexpr f32 mine_hop_speed = 15;

extern Routine<void(ModeShot& shot)> steer_homing_shot;

void reset_shots() { set_up_pool(shots, shot_room); }

static bool has_motor(const ModeShot& shot) { return shot.kind == weapon::missile || shot.kind == weapon::rocket; }
static bool is_explosive(const ModeShot& shot) { return has_motor(shot) || shot.kind == weapon::grenade; }
// This frame's time is already taken off, so the next update would remove such a shot; a grenade
// goes off on this.
static bool is_in_last_frame(const ModeShot& shot) { return shot.life <= clock_frame_seconds; }

// The emitter is soon another shot's.
static void detach_trail(ModeShot& shot)
{
    // The pointer is cleared too, so the call in remove does nothing for a shot that has exploded.
    if (const Ptr<TrailEmitter> trail = std::exchange(shot.trail, nullptr)) trail->flags |= TrailEmitter::detached;
}

static void remove(ModeShot& shot)
{
    detach_trail(shot);
    free_shot_visuals(shot);
    pool_release_entry(shots, address_of(shot));
}

static void throw_mine(ModeShot& mine, PlayerRecord& owner)
{
    if (owner.ammunition > 0) owner.ammunition -= 1;
    owner.flash_frames = frames_of_flash;
    sound_shot(weapon::mine, mine.owner);
    owner.cooldown = long_cooldown;
    owner.charge_state = mine_none;
    mine.velocity = owner.velocity + mine.orientation.up * mine_hop_speed;
    // A life above 0 ends the carrying, since update_shot takes a mine for held while age and life
    // are both 0.
    mine.life = shot_kinds[weapon::mine].life;
}

// Returns whether it has been thrown.
static bool carry_mine(ModeShot& mine)
{
    PlayerRecord& owner = players[mine.owner];
    if (owner.charge_state == mine_none || owner.weapon != weapon::mine || !is_fighting(owner)) {
        owner.charge_state = mine_none;
        remove(mine);
        return false;
    }
    owner.charge_state = mine_held;
    mine.position = place_on(owner, muzzle_of(owner, weapon::mine));
    mat3_copy(owner.orientation, mine.orientation);
    mat3_rotate_x(held_mine_pitch, mine.orientation);

    const bool is_thrown = presses_fire(owner);
    show_held_mine(mine, is_thrown);
    if (is_thrown) throw_mine(mine, owner);
    return is_thrown;
}

GAME_ROUTINE(0x8038DDDC, void, steer_homing_shot)(ModeShot& shot)
{
    f32 nearest = sight_range;
    std::optional<Vec3> goal;
    for (const PlayerRecord& target : fighters()) {
        if (!are_enemies(shot.owner, target.car) || !is_fighting(target)) continue;
        const Vec3 way = into_axes(target.position - shot.position, shot.orientation);
        const f32 distance = vec3_length(way);
        // In the shot's axes z is ahead, so a target counts only within 45 degrees to either side
        // and up or down: (30, 10, 50) does, (60, 0, 50) does not.
        if (std::abs(way.x) <= way.z && std::abs(way.y) <= way.z && distance < nearest) nearest = distance, goal = way;
    }
    if (!goal) return;
    const f32 frames = console_frames();
    mat3_rotate_y(frames * (goal->x > 0 ? missile_turns->right : missile_turns->left), shot.orientation);
    mat3_rotate_x(frames * (goal->y > 0 ? missile_turns->up : missile_turns->down), shot.orientation);
}

// For this frame.
static Vec3 next_velocity(ModeShot& shot)
{
    constexpr f32 missile_cruising_speed = 100, rocket_thrust = 800;
    const f32 seconds = clock_frame_seconds;
    const Vec3& forward = shot.orientation.forward;
    switch (shot.kind) {
    case weapon::grenade: shot.velocity.y -= gravity * heavy_fall * seconds; return shot.velocity;
    case weapon::mine: {
        // The power makes the loss independent of the frame rate: a share of 0.9 over two console
        // frames leaves 0.81.
        const f32 kept_share = std::pow(f32(flight_rules->mine_speed_share), console_frames());
        shot.velocity.y -= gravity * seconds;
        shot.velocity.x *= kept_share;
        shot.velocity.z *= kept_share;
        return shot.velocity;
    }
    case weapon::missile:
        steer_homing_shot(shot);
        // The gap to cruising speed closes by a part of itself: from 40, a frame of 0.05 seconds
        // adds 3. For a missile velocity.z is this speed and not a direction.
        shot.speed() += (missile_cruising_speed - shot.speed()) * seconds;
        return forward * shot.speed();
    case weapon::rocket: return shot.velocity += forward * rocket_thrust * seconds;
    default: return forward * shot_kinds[shot.kind].speed;
    }
}

static void spend(ModeShot& shot)
{
    // What is left of the flight is replaced by the time to linger, and the flag keeps fly from
    // running again.
    shot.life = has_motor(shot) ? flight_rules->rocket_lingers : flight_rules->shot_lingers;
    shot.flags |= ModeShot::spent;
}

static void explode(ModeShot& shot, const Vec3& from)
{
    constexpr f32 squared_reach = 900, burst_scale = 0.5f;
    spend(shot);
    detach_trail(shot);
    apply_splash_damage(shot.position, from, shot.owner, squared_reach, shot_kinds[shot.kind].damage);
    spawn_burst_effect(address_of(shot.position), false, burst_scale, true);
}

static void strike(ModeShot& shot, Ptr<PlayerRecord> victim)
{
    const s32 damage = shot_kinds[shot.kind].damage;
    spend(shot);
    // Without a victim only the flash is shown. The share that gets past a ram is cut to a whole
    // number: 0.25 of 114 leaves 28.
    if (victim)
        apply_player_damage(players[shot.owner], *victim,
                            shot.flags & ModeShot::warded_off ? truncate(flight_rules->share_past_ram * f32(damage)) : damage);
    show_impact(shot);
}

// It leaves the surface with that share of the speed at which it came, and the extra.
static void bounce(ModeShot& shot, const Mat3& surface, f32 share, f32 extra = 0)
{
    // In the surface's axes y points away from it, so only that part is turned round: -20 with a
    // share of 0.5 leaves at 10, while the sliding speed is kept.
    Vec3 velocity = into_axes(shot.velocity, surface);
    velocity.y = -velocity.y * share + extra;
    shot.velocity = out_of_axes(velocity, surface);
}

static void bounce_grenade(ModeShot& grenade, const Mat3& surface)
{
    bounce(grenade, surface, flight_rules->grenade_bounce);
    sound3d_start_if_enabled(grenade.position, zero_vector, usual_falloff, 0, 1, 0,
                             low_bounce_sound + truncate(random_float(3)), grenade.owner, 0, distant_priority);
}

static void land_mine(ModeShot& mine, const Mat3& surface)
{
    // The first landing hops up at one fixed speed, however hard the fall. After that a mine is
    // planted once x and z are each below 10, so 8 and 9 are slow enough though together they make
    // 12.
    constexpr f32 resting_speed = 10;
    if (!(mine.flags & ModeShot::has_bounced)) {
        mine.flags |= ModeShot::has_bounced;
        bounce(mine, surface, 0, mine_hop_speed);
    } else if (std::abs(mine.velocity.x) < resting_speed && std::abs(mine.velocity.z) < resting_speed) {
        spend(mine);
        build_model_hierarchy(planted_mine_name, parent_by_place, address_of(mine.position), false, mine.owner, true, false);
    } else {
        bounce(mine, surface, flight_rules->mine_bounce);
    }
}

// The cars come first and cut its way short, so a wall that is met after them stands before them.
static void meet_things(ModeShot& shot, const Vec3& start)
{
    constexpr f32 grenade_radius = 0.5f;  // its own is that within which cars set it off
    const Vec3 from = has_motor(shot) ? shot.previous_position : start;
    const Ptr<PlayerRecord> victim = find_shot_car_hit(shot, from);
    Mat3 surface{};
    const bool meets_wall = bool(track_segment_cast(
        start, shot.position, surface, shot.kind == weapon::grenade ? grenade_radius : shot.radius, false, no_surface));
    if (victim || meets_wall) shot.flags |= ModeShot::has_hit;

    if (shot.kind == weapon::mine) {
        if (meets_wall) land_mine(shot, surface);
    } else if (!is_explosive(shot)) {
        if (victim || meets_wall) strike(shot, meets_wall ? nullptr : victim);
    } else if (victim || is_in_last_frame(shot) || (meets_wall && has_motor(shot))) {
        // A grenade comes here only through a car or the end of its time; a wall alone makes it
        // bounce.
        explode(shot, from);
    } else if (meets_wall) {
        bounce_grenade(shot, surface);
    }
}

// Its size is kept as the scale of its node, so without one it does nothing.
static void spread_wave(ModeShot& wave)
{
    if (!wave.visual) return;
    apply_ring_damage(wave);
    auto& [axes, centre] = wave.visual->transform;
    f32& size = Node(wave.visual->node)->scale;
    centre = players[wave.owner].position;
    if (wave.age >= flight_rules->wave_step_age) {
        // Age serves as the timer for growth, so it is set back while life runs on. A frame adds
        // at most one step.
        wave.age -= flight_rules->wave_step_seconds;
        size += 1;
    }
    // Only the diagonal is written, which relies on the upright axes that show_shot gave it.
    axes.right.x = axes.up.y = axes.forward.z = size;
}

static void fly(ModeShot& shot)
{
    const Vec3 start = shot.position;
    shot.position += next_velocity(shot) * clock_frame_seconds;
    if (shot.trail) {
        shot.trail->flags |= TrailEmitter::moved;
        shot.trail->position = shot.position;
    }
    if (shot.kind == weapon::shock_wave) spread_wave(shot);
    else meet_things(shot, start);

    // Until then it is its car's middle, so that a car that stands before the muzzle is hit too.
    if (!(shot.flags & ModeShot::first_frames)) shot.previous_position = start;
}

static void update_shot(ModeShot& shot)
{
    // carry_mine returns false both for a mine still in hand and for one just removed, so nothing
    // below may touch it. One thrown now flies in this same frame.
    if (shot.kind == weapon::mine && shot.age == 0 && shot.life == 0 && !carry_mine(shot)) return;
    shot.life -= clock_frame_seconds;
    shot.age += clock_frame_seconds;
    if (shot.life <= 0) return remove(shot);

    if (!(shot.flags & ModeShot::spent)) fly(shot);
    show_shot(shot);
    constexpr u8 frames = ModeShot::first_frames;
    // Moves the bit of a young shot up one place per frame: 0x10, 0x20, 0x40, then none. The mask
    // keeps it from becoming 0x80, which is has_hit.
    shot.flags = (shot.flags & ~frames) | ((shot.flags & frames) << 1 & frames);
}

GAME_ROUTINE(0x8038E114, void, update_mode6_shots)() { for_each_in(shots, update_shot); }

}
