// A computer car has two paces: one scales the speed at which its driver aims, the other lets its time run faster.
// It waits by the first and hurries by the second, depending on the gap to the car that matters to it.

#include "game/vehicle/drivers/pace.h"

#include "game/core/clock.h"
#include "game/core/game_state.h"
#include "game/core/race_rules.h"
#include "game/core/series.h"
#include "game/vehicle/progress.h"
#include "game/vehicle/slots.h"

#include <algorithm>
#include <cmath>
#include <span>

namespace game {

namespace {

// Both from 0 to 1: how much the cars may catch up, and how far back this one is in the field.
struct Situation {
    f32 eagerness, place;
};

// The cartridge has numbers for four formulas.
struct UsualSpeed {
    f32 eager_gain, eager_loss, loss;
    f32 operator()(Situation s) const { return 1.0f + eager_gain * s.eagerness - (loss + eager_loss * s.eagerness) * s.place; }
};
struct UsualTime {
    f32 eager_loss, loss;
    f32 operator()(Situation s) const { return 1.0f - (loss + eager_loss * s.eagerness) * s.place; }
};
struct WaitingSpeed {
    f32 loss, base;
    f32 operator()(Situation s) const { return base - (loss + 0.5f * s.eagerness) * s.place; }
};
struct HurryingTime {
    f32 eager_gain, base, eager_loss, loss;
    f32 operator()(Situation s) const { return base + eager_gain * s.eagerness - (loss + eager_loss * s.eagerness) * s.place; }
};

struct Paces {
    f32 speed, time;
};

struct Targets {
    Paces usual, wanted;
};

// Over which gaps a pace goes from a rule's first formula to its second.
struct Ramp {
    f32 first, second, gap;
};

}

extern Routine<f32(f32 x1, f32 x2, f32 x, f32 y1, f32 y2)> interpolate_clamped;

namespace {

f32 on_ramp(Ramp ramp, f32 first, f32 second) { return interpolate_clamped(ramp.first, ramp.second, ramp.gap, first, second); }

struct WaitsFirst {
    WaitingSpeed waiting;
    UsualSpeed speed;
    UsualTime time;
    Paces wanted(Situation s, Ramp ramp) const { return {on_ramp(ramp, waiting(s), speed(s)), time(s)}; }
};
struct WaitsSecond {
    UsualSpeed speed;
    WaitingSpeed waiting;
    UsualTime time;
    Paces wanted(Situation s, Ramp ramp) const { return {on_ramp(ramp, speed(s), waiting(s)), time(s)}; }
};
struct HurriesFirst {
    HurryingTime hurrying;
    UsualTime time;
    UsualSpeed speed;
    Paces wanted(Situation s, Ramp ramp) const { return {speed(s), on_ramp(ramp, hurrying(s), time(s))}; }
};
struct HurriesSecond {
    UsualTime time;
    HurryingTime hurrying;
    UsualSpeed speed;
    Paces wanted(Situation s, Ramp ramp) const { return {speed(s), on_ramp(ramp, time(s), hurrying(s))}; }
};
struct Crowded {
    f32 loss, eager_speed_gain, eager_speed_loss, eager_time_loss;
};

// The cars in the order of the race.
struct Field {
    s32 count = 0;
    s32 order[most_cars]{};
    s32 company[most_cars]{};  // by car: 1 for a computer car that keeps its pace, 10 for each player near it

    std::span<const s32> cars() const { return {order, std::size_t(count)}; }
};

}

constexpr Global<f32> shortest_ramp{0x80124638};
constexpr Global<f32> start_time_pace{0x8012463C}, start_time_pace_step{0x80124640};
constexpr Global<f32> players_near{0x80124648};  // squared

// In a frame of the console.
constexpr Global<f32> speed_pace_fall{0x801247E0}, speed_pace_rise{0x801247E4}, time_pace_step{0x801247E8};

constexpr Global<HurriesFirst> behind_rival{0x80124650};
constexpr Global<WaitsFirst> near_rival{0x80124674};
constexpr Global<Crowded> near_crowded_rival{0x80124690};
constexpr Global<HurriesSecond> leader{0x801246A0};
constexpr Global<WaitsFirst> lone_leader{0x801246C4};
constexpr Global<HurriesSecond> lone_last{0x801246E0};
constexpr Global<WaitsSecond> last{0x80124704};
constexpr Global<HurriesSecond> nearer_to_follower{0x80124720};
constexpr Global<WaitsSecond> nearer_to_leader{0x80124744};
constexpr Global<HurriesSecond> far_behind_players{0x80124760};
constexpr Global<WaitsSecond> behind_players{0x80124784};
constexpr Global<HurriesSecond> before_players{0x801247A0};
constexpr Global<WaitsFirst> far_before_players{0x801247C4};

constexpr s32 no_catch_up = 5;
constexpr s32 player_company = 10;

GAME_ROUTINE(0x800F92C8, f32, interpolate_clamped, f12, f14, f16, f18, f20)(f32 x1, f32 x2, f32 x, f32 y1, f32 y2)
{
    if (x1 < x2 ? x < x1 : x > x1) return y1;
    if (x1 < x2 ? x > x2 : x < x2) return y2;
    if (std::abs(x1 - x2) < shortest_ramp) return (y1 + y2) * 0.5f;
    const f32 slope = (y1 - y2) / (x1 - x2);
    return y1 - x1 * slope + x * slope;
}

static bool is_player(s32 car) { return cars[car].driver == Driver::Player; }
static s32 place_of(const Field& field, s32 car) { return std::min<s32>(players[car].race_position, field.count - 1); }
static f32 lead_over(s32 car, s32 other) { return players[car].race_distance - players[other].race_distance; }

static f32 squared_distance(s32 car, s32 other)
{
    const Vec3 between = players[other].position - players[car].position;
    return dot(between, between);
}

static Field rank_cars()
{
    Field field{.count = active_car_count};
    for (s32 place = 0; place < field.count; ++place) {
        s32 i = 0;
        while (i < field.count - 1 && players[cars[i].index].race_position != place) ++i;
        field.order[place] = cars[i].index;
    }
    return field;
}

// A player who has no other one near gets the nearer of the computer cars before and behind as a rival.
static void find_rivals(Field& field)
{
    for (const s32 car : field.cars()) {
        if (!is_player(car)) cars[car].rival = car;
        for (const s32 other : field.cars())
            if (other != car && is_player(car) && is_player(other) && squared_distance(car, other) < players_near)
                field.company[car] += player_company;
    }
    for (const s32 player : field.cars()) {
        if (!is_player(player) || field.company[player] >= player_company) continue;
        s32 rival = -1;
        for (const s32 place : {place_of(field, player) - 1, place_of(field, player) + 1}) {
            if (place < 0 || place >= field.count) continue;
            const s32 car = field.order[place];
            if (cars[car].driver != Driver::Computer || field.company[car] != 0) continue;
            if (rival < 0 || squared_distance(car, player) < squared_distance(rival, player)) rival = car;
        }
        if (rival < 0) continue;
        ++field.company[player], ++field.company[rival];
        cars[rival].rival = player;
    }
}

template <class Rule> static Targets follow(const Global<Rule>& rule, Situation situation, Ramp ramp)
{
    return {{rule->speed(situation), rule->time(situation)}, rule->wanted(situation, ramp)};
}

static Targets keep_to_rival(const Field& field, s32 car, Situation situation)
{
    const s32 rival = cars[car].rival;
    const f32 lead = lead_over(car, rival);
    if (lead < -20.0f) return follow(behind_rival, situation, {-300.0f, -60.0f, lead});
    if (field.company[rival] < 2) return follow(near_rival, situation, {200.0f, 60.0f, lead});

    const Crowded& rule = near_crowded_rival;
    const Paces paces{UsualSpeed{rule.eager_speed_gain, rule.eager_speed_loss, rule.loss}(situation),
                      UsualTime{rule.eager_time_loss, rule.loss}(situation)};
    return {paces, paces};
}

static Targets keep_in_field(const Field& field, s32 car, Situation situation)
{
    const s32 place = place_of(field, car);
    const f32 ahead = lead_over(car, field.order[std::max(place - 1, 0)]);
    const f32 behind = lead_over(car, field.order[std::min(place + 1, field.count - 1)]);

    if (place == 0) {
        if (behind >= 200.0f) return follow(lone_leader, situation, {500.0f, 200.0f, behind});
        return follow(leader, situation, {200.0f, 0.0f, behind});
    }
    if (place == field.count - 1) {
        if (ahead < -150.0f) return follow(lone_last, situation, {-150.0f, -300.0f, ahead});
        return follow(last, situation, {-150.0f, 0.0f, ahead});
    }
    if (ahead > -150.0f && behind < 150.0f) {
        const f32 middle = (ahead + behind) / 2.0f;
        if (middle >= 0.0f) return follow(nearer_to_leader, situation, {behind - middle, 200.0f, behind});
        return follow(nearer_to_follower, situation, {ahead - middle, -200.0f, ahead});
    }
    const std::span before = field.cars().first(u32(place)), after = field.cars().subspan(u32(place));
    if (std::ranges::count_if(before, is_player) >= std::ranges::count_if(after, is_player)) {
        if (ahead < -150.0f) return follow(far_behind_players, situation, {-150.0f, -300.0f, ahead});
        return follow(behind_players, situation, {-150.0f, 0.0f, ahead});
    }
    if (behind < 150.0f) return follow(before_players, situation, {150.0f, 0.0f, behind});
    return follow(far_before_players, situation, {500.0f, 150.0f, behind});
}

static Situation situation_of(const Field& field, s32 car)
{
    Situation situation{1.0f - f32(catch_up_level) / f32(no_catch_up), 0.0f};
    const s32 place = place_of(field, car);
    if (catch_up_level != no_catch_up && field.count > 1)
        situation.place = (place == 0 ? 0.5f : f32(place)) / f32(field.count - 1);
    if (race_mode == RaceMode::Series) {
        const s32 course = selected_track + (track_variant ? series_courses : 0);
        situation.eagerness *= f32(series_entries[car].rating[course]) * 0.125f + 0.75f;
    }
    return situation;
}

static bool leads_a_player(const Field& field, s32 car)
{
    return std::ranges::any_of(field.cars(),
                               [&](s32 other) { return is_player(other) && place_of(field, car) < place_of(field, other); });
}

static void approach(f32& pace, f32 target, f32 fall, f32 rise)
{
    if (pace < target) pace = std::min(pace + rise, target);
    else if (pace > target) pace = std::max(pace - fall, target);
}

static void adjust_pace(const Field& field, s32 index)
{
    CarRecord& car = cars[index];
    const Situation situation = situation_of(field, index);
    auto [usual, wanted] = car.rival != index ? keep_to_rival(field, index, situation) : keep_in_field(field, index, situation);
    if (race_finished || all_cars_coast) wanted.time = usual.time;
    if (leaders_keep_pace && leads_a_player(field, index)) wanted = usual;
    const f32 frames = console_frames();
    approach(car.speed_pace, wanted.speed, frames * speed_pace_fall, frames * speed_pace_rise);
    approach(car.time_pace, wanted.time, frames * time_pace_step, frames * time_pace_step);
}

GAME_ROUTINE(0x800F93A0, void, update_computer_car_pace)()
{
    update_car_race_flags();
    Field field = rank_cars();
    s32 computers = 0;
    for (const s32 car : field.cars())
        if (!is_player(car)) players[car].computer_rank = computers++;

    const bool demo = state_flags & state_demo_race;
    if (demo || race_clock < 5.0f) {
        // The grid draws apart: those in front start faster.
        for (const s32 car : field.cars()) {
            if (is_player(car)) continue;
            cars[car].speed_pace = 1.0f;
            if (!demo)
                cars[car].time_pace = f32(computers - players[car].computer_rank - 1) * start_time_pace_step + start_time_pace;
        }
        return;
    }
    if (computers == 0) return;

    find_rivals(field);
    for (s32 i = 0; i < field.count; ++i)
        if (cars[cars[i].index].drone) adjust_pace(field, cars[i].index);
}

}
