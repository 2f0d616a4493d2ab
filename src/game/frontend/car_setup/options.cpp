/*
 * Holds what each player has chosen for his cars, from loading it out of the profile to writing
 * changes back. The tables have the usual values in row 0 and a player's in row player + 1, with a
 * column for each car type. load_choices fills the rows and picks the car; change_option then
 * passes a step on to the function for that option. Stored bytes are brought into range before
 * they reach the tables, since compute_car_stats uses them as indices. change_option does not work
 * out the figures anew.
 */
#include "game/frontend/car_setup/options.h"

#include "game/frontend/car_setup/drum.h"
#include "game/frontend/car_setup/ghosts.h"
#include "game/race/car_look/handles.h"
#include "game/saves/awards.h"
#include "game/saves/profiles/profile_cars.h"
#include "game/saves/profiles/profile_choices.h"
#include "game/vehicle/drivers/controls.h"

#include <algorithm>

namespace game::frontend::car_setup {

namespace {

// An option that is one of a few values, for each player and type.
struct Choice {
    const CarChoices* values = nullptr;
    s32 count = 0;
    s32 place = -1;  // among what a profile keeps of the type
    const Routine<s32(s32 player, s32 value)>* is_earned = nullptr;
};

}

constexpr CarChoices car_transmissions{0x80110E78};
const Live<s16> battle_paints_are_free{0x801164BE};  // one of the extras

// Indexed by Option, so the rows must keep the order of its enumerators. Car and Team are empty,
// as they are kept elsewhere. The counts of the five parts equal the rows of their factor tables,
// so a value below its count is a valid index there.
constexpr Choice choices[]{
    {},
    {&car_transmissions, 8, -1, &frontend_table_get_8},
    {&car_tunings, 3, 0},
    {&car_engines, 9, 1, &frontend_table_get_9},
    {&car_tyres, 5, 2, &frontend_table_get_5},
    {&car_chassis, 6, 3, &frontend_table_get_6},
    {&car_flight_classes, 3, 4},
    {&first_paints, 32, 5},
    {&second_paints, 32, 6},
    {&third_paints, 32, 7},
    {},
    {&car_rims, 21, 8},
    {&car_horns, 10, 9},
};
constexpr s32 front_wheel_place = 10, battle_transmission = 6, trick_wings = 2, team_count = 4;

extern Routine<void(s32 player)> build_option_list;

static ProfileReference profile_in(s32 player) { return profile_of(player_inputs[player]); }
// For Car and Team the pointer to the values is null, and the wheels and ghosts have no row in
// choices, so none of these may be asked for here.
static Small<s8>& cell(s32 player, Option option, s32 type) { return (*choices[option].values)[player + 1][type]; }
static s32 usual_value(Option option, s32 type) { return (*choices[option].values)[0][type]; }
static const auto& wheel_sizes(Option option) { return option == FrontWheels ? front_wheel_sizes : rear_wheel_sizes; }
static bool wears_team_paint() { return race_mode == RaceMode::Battle && !battle_paints_are_free; }

s32 value_of(s32 player, Option option) { return cell(player, option, chosen_cars[player]); }
f32& wheel_size_of(s32 player, Option option) { return wheel_sizes(option)[player + 1][chosen_cars[player]]; }

Paints paints_of(s32 player, s32 type)
{
    const auto paint = [=](Option option) {
        return wears_team_paint() ? u8(team_paints[car_teams[player]]) : u8(cell(player, option, type));
    };
    return {paint(FirstPaint), paint(SecondPaint), paint(ThirdPaint)};
}

GAME_ROUTINE(0x8039D494, bool, is_option_available)(Option option, s32 player)
{
    switch (option) {
    case Wings: return race_mode != RaceMode::Ghost && race_mode != RaceMode::Battle;
    case FirstPaint:
    case SecondPaint:
    // The shift brings this paint's bit to the bottom: with offered_paints at 5, binary 101, the
    // first and third are offered and the second is not.
    case ThirdPaint: return !wears_team_paint() && offered_paints[chosen_cars[player]] >> (option - FirstPaint) & 1;
    case Team: return race_mode == RaceMode::Battle;
    case Rims: return track_leaves_room();
    case Horn:
    case Decal: return false;
    case FrontWheels:
    case RearWheels: return wheel_sizes_are_free;
    case FirstGhost: return ghosts_are_offered && race_mode == RaceMode::Ghost;
    case SecondGhost:
    case ThirdGhost: return expansion_memory_flag && is_option_available(FirstGhost, player);
    default: return true;
    }
}

GAME_ROUTINE(0x8039E3BC, void, build_option_list)(s32 player)
{
    s32& count = option_counts[player] = 0;
    for (s32 option = 0; option < option_count; ++option)
        if (is_option_available(Option(option), player)) option_lists[player][count++] = Option(option);
}

GAME_ROUTINE(0x8039D300, void, compute_car_stats)(s32 player)
{
    // A product lets one weak part lower the figure however good the rest are: factors of 0.9, 1,
    // 0.8, 1 and 0.5 give 0.36.
    for (s32 i = 0; i < figure_count; ++i) {
        const auto factor = [=](const auto& table, Option option) { return table[value_of(player, option)][i]; };
        figures[player][i] = factor(transmission_factors, Transmission) * factor(tuning_factors, Tuning) *
                             factor(engine_factors, Engine) * factor(tyre_factors, Tyres) * factor(chassis_factors, Chassis);
    }
}

static bool may_have(s32 player, Option option, s32 value)
{
    const Choice& choice = choices[option];
    if (value >= choice.count) return false;
    if (option == Wings) return value != trick_wings || race_mode == RaceMode::Tricks;
    return !choice.is_earned || (*choice.is_earned)(player, value);
}

// A pak can hold any byte. That too is lowered, until it is something that the player may have.
static s32 within_reach(s32 player, Option option, u8 stored, s32 step = 1)
{
    // An engine byte of 200 falls to 8, the last of nine, and further while that is not earned.
    // The lowering ends below step, so with a step of 2 a 7 can go by 5 and 3 to 1, but not under
    // zero.
    s32 value = stored;
    while (value >= step && !may_have(player, option, value)) value -= step;
    return value;
}

// Profiles and ghosts keep a wheel's size in hundredths above the smallest.
static s32 hundredths_of(f32 size) { return rounded((size - smallest_wheel) * 100); }
static f32 size_from(s32 hundredths) { return f32(hundredths) / 100 + smallest_wheel; }
// A byte cannot bring the size under 0.75, so just the top is cut: 45 gives 1.2, while 200 would
// give 2.75 and becomes 1.5.
static f32 stored_size(u8 hundredths) { return std::min(size_from(hundredths), largest_wheel); }
static s32 place_of_size(Option option) { return front_wheel_place + option - FrontWheels; }

static void load_type(s32 player, s32 type)
{
    const ProfileReference profile = profile_in(player);
    for (const Option option : {Tuning, Engine, Tyres, Chassis, Wings, FirstPaint, SecondPaint, ThirdPaint, Rims, Horn}) {
        const Choice& choice = choices[option];
        const s32 value = within_reach(player, option, u8(get_profile_table_byte(profile, type, choice.place)));
        cell(player, option, type) = value;
        // What has to be earned is corrected in the profile too. Wings are not: outside the Tricks
        // mode a stored 2 becomes 1 in the table, and the profile keeps its 2.
        if (choice.is_earned) save_block_set_entry(profile, type, choice.place, value);
    }
    for (const Option option : {FrontWheels, RearWheels}) {
        const auto& sizes = wheel_sizes(option);
        const u8 stored = u8(get_profile_table_byte(profile, type, place_of_size(option)));
        sizes[player + 1][type] = wheel_sizes_are_free ? stored_size(stored) : sizes[0][type];
    }
}

// It is the same for all types. A stronger one that is not earned gives way to the next that is shifted alike.
static void load_transmission(s32 player)
{
    const u8 stored = u8(select_record_by_class(profile_in(player)));
    // Battle sets 6 for everybody and leaves the profile alone, so the player's own is there again
    // when a car is taken in another mode.
    const s32 value = race_mode == RaceMode::Battle ? battle_transmission : within_reach(player, Transmission, stored, 2);
    player_inputs[player].transmission = value;
    std::ranges::fill(car_transmissions[player + 1], value);
}

static void take_car(s32 player, s32 position)
{
    car_positions[player] = position;
    // The car is set before the list is built, as is_option_available looks up its paints.
    chosen_cars[player] = car_lists[player][position];
    load_transmission(player);
    build_option_list(player);
}

static void load_car(s32 player)
{
    const auto is_earned = [=](s32 type) { return frontend_table_get_13(player, type); };
    // The remainder turns any byte into a car type. If car_order lacks the type, find ends at
    // car_types; the player then gets the car at player + 1 in his list, and the profile is told
    // after take_car has set it.
    const s32 stored = u8(get_class_byte1(profile_in(player))) % car_types;
    const s32 type = is_earned(stored) ? stored : next_choice(stored, -1, car_types, is_earned);
    const s32 position = s32(std::ranges::find(car_order, type) - car_order.begin());
    take_car(player, position < car_types ? position : player + 1);
    if (position == car_types) set_class_byte1(profile_in(player), chosen_cars[player]);
}

void load_choices(s32 player)
{
    std::ranges::copy(car_order, car_lists[player]);
    car_counts[player] = car_types;
    // The order counts: take_car reads the list copied above, and the figures need both the loaded
    // values and the chosen car.
    for (s32 type = 0; type < car_types; ++type) load_type(player, type);
    load_car(player);
    compute_car_stats(player);
}

void dress_as(s32 view, const InputStream& ghost)
{
    // The remainder keeps a ghost's bytes in range, so tyres of 7 become 2 of the five. Its car
    // type is used as an index just as it comes, so it must be below car_types, which can_be_shown
    // tests when ghosts are picked.
    const auto known = [](Option option, u8 value) { return value % choices[option].count; };
    cell(view, Tyres, ghost.car_type) = known(Tyres, ghost.setup.tyres);
    cell(view, Rims, ghost.car_type) = known(Rims, ghost.setup.rims);
    front_wheel_sizes[view + 1][ghost.car_type] = stored_size(ghost.setup.front_wheel_size);
    rear_wheel_sizes[view + 1][ghost.car_type] = stored_size(ghost.setup.rear_wheel_size);
}

static void change_car(s32 player, s32 step)
{
    const auto is_earned = [=](s32 position) { return frontend_table_get_13(player, car_lists[player][position]); };
    take_car(player, next_choice(car_positions[player], step, car_counts[player], is_earned));
    drum_snaps[player] = 1;
}

static void change_value(s32 player, Option option, s32 step)
{
    const Choice& choice = choices[option];
    const s32 type = chosen_cars[player];
    const auto is_offered = [=](s32 value) { return may_have(player, option, value); };
    const s32 value = step ? next_choice(value_of(player, option), step, choice.count, is_offered) : usual_value(option, type);
    cell(player, option, type) = value;
    // Transmission has the place -1, so it must not reach this call. It is saved by one of its own
    // and copied to player_inputs, which holds it apart from the table.
    if (option != Transmission) return save_block_set_entry(profile_in(player), type, choice.place, value);
    player_inputs[player].transmission = value;
    set_class_byte2(profile_in(player), value);
}

// It stays on whole hundredths, or the errors of its steps would add up.
static void change_wheel_size(s32 player, Option option, s32 step)
{
    const WheelSteps& steps = wheel_steps;
    const bool front = option == FrontWheels;
    f32& size = wheel_size_of(player, option);
    // The sum is rounded to hundredths above 0.75: from 1.0, a step of 0.05 gives 30 and so 1.05.
    size = size_from(hundredths_of(size + f32(step) * (front ? steps.front_step : steps.rear_step)));
    // A step of 0 drops the sum for the usual size. Otherwise the size wraps round: below the
    // least it becomes 1.5, above the most 0.75.
    if (!step) size = wheel_sizes(option)[0][chosen_cars[player]];
    else if (size < (front ? steps.least_front : steps.least_rear)) size = largest_wheel;
    else if (size > (front ? steps.most_front : largest_wheel)) size = smallest_wheel;
    save_block_set_entry(profile_in(player), chosen_cars[player], place_of_size(option), hundredths_of(size));
}

// Somebody must be left to fight against.
static void change_team(s32 player, s32 step)
{
    // A team will do if somebody else is in a different one: with two players and the other in
    // team 1, team 1 is passed over. A single player has nobody to compare with, so any team will
    // do for him.
    const auto has_opponent = [=](s32 team) {
        for (s32 other = 0; other < player_count; ++other)
            if (other != player && car_teams[other] != team) return true;
        return player_count == 1;
    };
    car_teams[player] = step ? next_choice(car_teams[player], step, team_count, has_opponent) : player;
}

bool change_option(s32 player, Option option, s32 step)
{
    if (option == Transmission && race_mode == RaceMode::Battle) return false;
    // change_value works on the rows of choices, so the options without values there have to be
    // taken out before it.
    if (option == Car) change_car(player, step);
    else if (option == Team) change_team(player, step);
    else if (option == FrontWheels || option == RearWheels) change_wheel_size(player, option, step);
    else if (option >= FirstGhost) ghost_of(option) = step_ghost_choice(ghost_of(option), step);
    else if (option != Decal) change_value(player, option, step);
    return true;
}

}
