// Wrecks wait and come back, and cars that can't go on by themselves are fetched. The frames rely on the events of a wreck.

#include "game/core/game_state.h"
#include "game/core/race_rules.h"
#include "game/sound/effects.h"
#include "game/track/routes.h"
#include "game/vehicle/car_update.h"
#include "game/vehicle/physics/contact.h"
#include "game/vehicle/placement.h"
#include "game/vehicle/player.h"

#include <algorithm>
#include <cmath>

namespace game {

constexpr f32 wreck_seconds = 3.5f, battle_wreck_seconds = 2.25f;
constexpr f32 blinking_seconds = 2.0f;
constexpr f32 longest_fall = 50.0f;  // below the lowest point of the route
constexpr f32 longest_stay = 4.0f;   // of a computer car on one segment, in seconds: it can't reverse

static bool is_lost(const CarRecord& car)
{
    const Vec3& place = car.world_position;
    return !std::isfinite(dot(place, place)) || place.y < f32(track_bounds_min->y) - longest_fall;
}

static bool is_stuck(const PlayerRecord& player)
{
    return !player.input && !race_finished && race_clock - std::max(player.following.change_time, 0.0f) > longest_stay;
}

static bool lies_on_side(const CarRecord& car)
{
    return car.orientation.up.y < 0.3f && car.speed < 3.0f && car.collision_strength != 0.0f;
}

static void begin_wreck(CarRecord& car, PlayerRecord& player)
{
    player.reset_event = ResetEvent::Began;
    place_car_on_route(Placement::Respawn, car, 0);
    player.wreck_state = WreckState::Waits;
    player.wreck_time = car.time;
}

// Mishaps are seen in the car's own ticks, so that its ghost has them at the same moment.
GAME_STAND_IN(0x800D138C, void, car_wreck_timer_step)(s16 index)
{
    CarRecord& car = cars[index];
    PlayerRecord& player = players[index];
    if (car.time > car.start_time + blinking_seconds) car.state &= ~car_blinks;

    if (player.race_state > RaceState::Races) {
        if (is_lost(car)) car.rolls_out = 0;
    } else if (player.wreck_state == WreckState::Waits) {
        const f32 seconds = race_mode == RaceMode::Battle ? battle_wreck_seconds : wreck_seconds;
        if (car.time - player.wreck_time > seconds) player.wreck_state = WreckState::Respawns;
    } else if (player.wreck_state == WreckState::None) {
        if (car.wrecked) return begin_wreck(car, player);
        const bool falls = is_lost(car);  // only over the sea is there nothing below a road
        if (falls || is_stuck(player)) {
            respawn_car(index, false);
            if (falls && player.input && player.wreck_state == WreckState::Respawns && race_sounds_enabled)
                start_sound(splash_sound, 0, 1, 2);
        } else if (lies_on_side(car)) {
            post_mode_player_event(index, index, -1);
            car.wrecked = 1;
        }
    }
}

GAME_STAND_IN(0x800D1CE0, void, car_retire_start)(s32 car, f32 time)
{
    cars[car].rolls_out = 1;
    players[car].finished = 1;
    players[car].finish_time = time;
}

}
