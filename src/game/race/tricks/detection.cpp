#include "game/race/tricks/detection.h"

#include "game/core/clock.h"
#include "game/core/game_state.h"
#include "game/core/race_rules.h"
#include "game/library/memory.h"
#include "game/race/tricks/combos.h"
#include "game/vehicle/player.h"
#include "game/vehicle/upwards.h"

#include <algorithm>
#include <cmath>
#include <ranges>

namespace game {

constexpr f32 not_yet = -1;  // in place of a time

namespace {

// When a trick began and ended.
struct Period {
    f32 start, end;

    void begin() { start = race_clock, end = not_yet; }
    f32 finish() { return (end = race_clock) - start; }
};

struct TrickState {
    u32 bits;
    Vec3 roll, flip, spin;  // how far the car has turned about each axis, since this trick began
    Vec3 twist;             // the same, whichever way
    Period flight, on_two_wheels, rear_up, front_up;
    f32 landing_time;
    GAP(0x58, 0x7C)
};
static_assert(sizeof(TrickState) == 124);

struct TurnAngles {
    f32 low, high;                       // between these a turn is whole
    f32 least;                           // one that is broken off counts from here on
    f32 after_positive, after_negative;  // added once it has counted
};

struct Turn {
    s32 axis;
    u32 bit;
    Vec3 TrickState::* sums;
    Ptr<f32> other_limits[2];  // how far the car may turn about the other axes meanwhile
    Ptr<TurnAngles> angles;
    Trick negative, positive;
};

// One end of the car in the air.
struct Wheelie {
    u32 bit;
    Period TrickState::* period;
    Wheel lifted, grounded;  // the left ones
    const Global<s32>&lifted_contacts, &grounded_contacts;
    Ptr<f32> seconds_per_event;
    Trick trick;
};

}

constexpr Global<TrickState[4]> trick_states{0x801569B8};

// Among its bits: the tricks that run, and for each axis a pair that tells which way the car turns.
constexpr u32 two_wheels_run = 0x1, rear_up_runs = 0x2, front_up_runs = 0x4;
constexpr u32 spin_runs = 0x10, roll_runs = 0x20, flip_runs = 0x40, twist_runs = 0x80, flight_runs = 0x100;
constexpr u32 turns_run = spin_runs | roll_runs | flip_runs, air_tricks_run = turns_run | twist_runs | flight_runs;
constexpr u32 tricks_run = air_tricks_run | two_wheels_run | rear_up_runs | front_up_runs;
constexpr u32 turns_positive(s32 axis) { return 0x01000000u << 2 * axis; }
constexpr u32 no_tricks = turns_positive(0) | turns_positive(1) | turns_positive(2);

// Of the car that is being watched.
constexpr Global<s32> contacts{0x80157238};
constexpr Global<s32> front_contacts{0x8015F730}, rear_contacts{0x8015F728}, left_contacts{0x8015B248},
    right_contacts{0x8015B258};
constexpr Global<s32> is_airborne{0x80161360};
constexpr Global<Vec3> turn_rates{0x80161388};
constexpr Ptr<s32> turn_reversed[3] = {Ptr<s32>(0x80156BC8), Ptr<s32>(0x80156BD8), Ptr<s32>(0x80156CE4)};

constexpr Global<f32> idle_seconds{0x8016139C}, seconds_until_scoring_is_over{0x80123F38};
constexpr Global<f32> first_two_wheel_seconds{0x80123F3C}, further_two_wheel_seconds{0x80123F50};  // for each event
constexpr Global<f32> least_twist{0x80123F40}, least_rolling_twist{0x80123F44}, least_whole_twist{0x80123F48};

constexpr s32 standing_contacts = 3;
constexpr f32 free_flight_seconds = 5, free_balance_seconds = 0.25f;  // these bring nothing
constexpr f32 landing_seconds = 1;
constexpr f32 grounded_clearance = 0.75f, lifted_clearance = 2.5f, least_lifted_clearance = 1;

// clang-format off
constexpr Turn flip{0, flip_runs, &TrickState::flip, {Ptr<f32>(0x80123EEC), Ptr<f32>(0x80123EEC)}, Ptr<TurnAngles>(0x80123EF0),
                    Trick::FrontFlip, Trick::BackFlip};
constexpr Turn spin{1, spin_runs, &TrickState::spin, {Ptr<f32>(0x80123F04), Ptr<f32>(0x80123F04)}, Ptr<TurnAngles>(0x80123F08),
                    Trick::Spin, Trick::Spin};
constexpr Turn roll{2, roll_runs, &TrickState::roll, {Ptr<f32>(0x80123F1C), Ptr<f32>(0x80123F20)}, Ptr<TurnAngles>(0x80123F24),
                    Trick::LeftRoll, Trick::RightRoll};
constexpr Wheelie front_up{front_up_runs, &TrickState::front_up, FrontLeft, RearLeft, front_contacts, rear_contacts,
                           Ptr<f32>(0x80123EE4), Trick::FrontUp};
constexpr Wheelie rear_up{rear_up_runs, &TrickState::rear_up, RearLeft, FrontLeft, rear_contacts, front_contacts,
                          Ptr<f32>(0x80123EE8), Trick::RearUp};
// clang-format on

extern Routine<void(s32 player)> track_axis0_turn, track_axis1_turn, track_axis2_turn, track_front_up, track_rear_up;

static auto& about(auto& vector, s32 axis) { return axis == 0 ? vector.x : axis == 1 ? vector.y : vector.z; }
static bool body_touches_track(s32 player) { return players[player].state & car_touches_track; }
static bool is_out_of_hand(s32 player)
{
    return players[player].wreck_state != WreckState::None || cars[player].scripted_step != -1;
}

void forget_running_tricks(s32 player)
{
    game_memset(address_of(trick_states[player]), 0, sizeof(TrickState));
    trick_states[player].bits = no_tricks;
}

GAME_ROUTINE(0x800C3578, void, reset_trick_state)(s32 player)
{
    trick_scores[player].cancelled = 1;
    if (trick_scores[player].changes != 0) post_trick_event(Trick::Landing, player);
    forget_running_tricks(player);
}

GAME_ROUTINE(0x800C3614, void, clear_player_race_states)()
{
    game_memset(trick_scores, 0, trick_scores.size() * sizeof(TrickScore));
    for (TrickScore& score : trick_scores) {
        score.last_event = Trick::Landing;  // or a back flip that comes first would be no change
        score.multiplier = 1;
    }
    for (u32 player = 0; player < trick_states.size(); ++player) forget_running_tricks(s32(player));
    idle_seconds = 0;
    scoring_is_over = 0;
}

static void count_contacts(s32 player)
{
    const auto touches = [&](Wheel wheel) { return s32(cars[player].ground_look[wheel] != ground_none); };
    front_contacts = touches(FrontLeft) + touches(FrontRight);
    rear_contacts = touches(RearLeft) + touches(RearRight);
    left_contacts = touches(FrontLeft) + touches(RearLeft);
    right_contacts = touches(FrontRight) + touches(RearRight);
    contacts = front_contacts + rear_contacts;
    is_airborne = contacts < standing_contacts && !is_out_of_hand(player);
}

static void measure_turning(s32 player)
{
    u32& bits = trick_states[player].bits;
    const Vec3& rotation = players[player].rotation;
    turn_rates = Vec3{std::abs(rotation.x), std::abs(rotation.y), std::abs(rotation.z)};
    const bool has_moved = clock_frame_ticks > 0;  // above 60 frames a second it doesn't in each
    for (s32 axis = 0; axis < 3; ++axis) {
        const u32 positive = turns_positive(axis), negative = positive << 1;
        *turn_reversed[axis] = has_moved && bits & (about(rotation, axis) < 0 ? positive : negative);
        if (*turn_reversed[axis]) bits ^= positive | negative;
    }
}

static bool counts_as_turn(const Turn& turn, f32 angle, s32 player)
{
    if (angle > turn.angles->low && angle < turn.angles->high) return true;
    const bool goes_on = !*turn_reversed[turn.axis] && contacts == 0 && !body_touches_track(player);
    return !goes_on && angle > turn.angles->least;
}

static void track_turn(const Turn& turn, s32 player)
{
    TrickState& state = trick_states[player];
    Vec3& sums = state.*turn.sums;
    const s32 first_other = turn.axis == 0 ? 1 : 0, second_other = turn.axis == 2 ? 1 : 2;
    if (!(state.bits & turn.bit)) {
        const Vec3& rates = turn_rates;
        if (!is_airborne || !(about(rates, turn.axis) > std::max(about(rates, first_other), about(rates, second_other))))
            return;
        state.bits |= turn.bit;
        sums = players[player].rotation;
        return;
    }

    if (!*turn_reversed[turn.axis] && contacts < standing_contacts) sums += players[player].rotation;
    else state.bits &= ~turn.bit;

    const f32 angle = about(sums, turn.axis);
    if (std::abs(about(sums, first_other)) > *turn.other_limits[0] ||
        std::abs(about(sums, second_other)) > *turn.other_limits[1]) {
        state.bits &= ~turn.bit;
    } else if (counts_as_turn(turn, std::abs(angle), player)) {
        state.bits &= ~twist_runs;
        post_trick_event(angle > 0 ? turn.positive : turn.negative, player);
        sums = {};
        about(sums, turn.axis) = angle + (angle > 0 ? turn.angles->after_positive : turn.angles->after_negative);
    }
}

GAME_ROUTINE(0x800C2430, void, track_axis0_turn, t1)(s32 player) { track_turn(flip, player); }
GAME_ROUTINE(0x800C26C4, void, track_axis1_turn, t1)(s32 player) { track_turn(spin, player); }
GAME_ROUTINE(0x800C2944, void, track_axis2_turn, t1)(s32 player) { track_turn(roll, player); }

static void track_twist(s32 player)
{
    TrickState& state = trick_states[player];
    Vec3& sums = state.twist;
    if (!(state.bits & twist_runs)) {
        if (is_airborne) state.bits |= twist_runs, sums = turn_rates;
        return;
    }
    if (contacts == 0) sums += turn_rates;
    if (contacts >= standing_contacts) state.bits &= ~twist_runs;

    const s32 axes = (sums.x > least_twist) + (sums.y > least_twist) + (sums.z > least_rolling_twist);
    if (axes < 2 || sums.x + sums.y + sums.z < least_whole_twist) return;
    state.bits &= ~turns_run;
    post_trick_event(Trick::Twist, player);
    sums = {};
}

// Lets a trick begin or end. Returns how long it has lasted if it ends now, else 0.
static f32 time_trick(u32& bits, u32 bit, Period& period, bool begins, bool ends)
{
    const bool ran = bits & bit;
    if (!(ran ? ends : begins)) return 0;
    bits ^= bit;
    if (ran) return period.finish();
    period.begin();
    return 0;
}

static void reward_balance(Trick trick, s32 player, f32 seconds, f32 seconds_per_event)
{
    for (seconds -= free_balance_seconds; seconds > 0; seconds -= seconds_per_event) post_trick_event(trick, player);
}

static void track_flight(s32 player)
{
    TrickState& state = trick_states[player];
    f32 seconds = time_trick(state.bits, flight_runs, state.flight, contacts == 0, contacts > 0 || body_touches_track(player));
    for (; seconds > free_flight_seconds; seconds -= 1) post_trick_event(Trick::AirTime, player);
}

static void track_two_wheels(s32 player, f32 seconds_per_event)
{
    TrickState& state = trick_states[player];
    const bool begins = contacts == 2 && (left_contacts == 2 || right_contacts == 2);
    const f32 seconds = time_trick(state.bits, two_wheels_run, state.on_two_wheels, begins, contacts != 2);
    reward_balance(Trick::TwoWheels, player, seconds, seconds_per_event);
}

static void track_wheelie(const Wheelie& wheelie, s32 player)
{
    TrickState& state = trick_states[player];
    const auto& clearance = cars[player].clearance;
    const f32 lifted = std::min(clearance[wheelie.lifted], clearance[wheelie.lifted + 1]);
    const auto [lower, higher] = std::minmax(clearance[wheelie.grounded], clearance[wheelie.grounded + 1]);

    const bool begins =
        (contacts == 2 && wheelie.grounded_contacts == 2) || (lower < grounded_clearance && lifted > lifted_clearance);
    const bool goes_on = wheelie.lifted_contacts == 0 && higher <= grounded_clearance && lifted >= least_lifted_clearance;
    const f32 seconds = time_trick(state.bits, wheelie.bit, state.*wheelie.period, begins, !goes_on);
    reward_balance(wheelie.trick, player, seconds, *wheelie.seconds_per_event);
}

GAME_ROUTINE(0x800C2004, void, track_front_up, s1)(s32 player) { track_wheelie(front_up, player); }
GAME_ROUTINE(0x800C220C, void, track_rear_up, s1)(s32 player) { track_wheelie(rear_up, player); }

static void track_landing(s32 player)
{
    TrickState& state = trick_states[player];
    TrickScore& score = trick_scores[player];
    const bool stands = contacts >= standing_contacts, has_combo = score.changes != 0;
    if (state.bits & tricks_run) state.landing_time = not_yet;
    else if (stands && !has_combo) score.wing_seconds = 0;
    else if (stands && state.landing_time == not_yet) state.landing_time = race_clock;

    if (stands && has_combo && state.flight.end != not_yet && race_clock - state.flight.end > landing_seconds)
        post_trick_event(Trick::Landing, player);
}

// Returns false when the car has lost its tricks.
static bool watch_player(s32 player, f32 two_wheel_seconds)
{
    TrickState& state = trick_states[player];
    if (state.bits & air_tricks_run && cars[player].steered_in_air) trick_scores[player].wing_seconds += clock_frame_seconds;
    if (state.bits & tricks_run && is_out_of_hand(player)) {
        state.bits = no_tricks;
        return false;
    }
    count_contacts(player);
    measure_turning(player);
    track_axis2_turn(player);
    track_axis1_turn(player);
    track_axis0_turn(player);
    track_twist(player);
    track_flight(player);
    track_two_wheels(player, two_wheel_seconds);
    track_rear_up(player);
    track_front_up(player);
    track_landing(player);
    players[player].state &= ~car_touches_track;
    return true;
}

// A car that is out of the race stays where it was wrecked, perhaps in the air.
static bool does_a_trick(s32 player)
{
    return players[player].race_state <= RaceState::Races && trick_states[player].bits & tricks_run;
}

static void wait_for_last_tricks()
{
    if (std::ranges::any_of(std::views::iota(0, s32(player_count)), does_a_trick)) {
        idle_seconds = 0;
    } else {
        idle_seconds = idle_seconds + clock_frame_seconds;
        if (idle_seconds >= seconds_until_scoring_is_over) scoring_is_over = 1;
    }
}

GAME_ROUTINE(0x800C2BE0, void, update_trick_detection)()
{
    if (race_finished) wait_for_last_tricks();
    f32 two_wheel_seconds = first_two_wheel_seconds;
    for (s32 player = 0; player < player_count; ++player)
        if (watch_player(player, two_wheel_seconds)) two_wheel_seconds = further_two_wheel_seconds;
}

}
