#include "game/vehicle/slots.h"

#include "game/core/game_state.h"
#include "game/core/race_rules.h"
#include "game/core/series.h"
#include "game/library/maths.h"
#include "game/library/memory.h"
#include "game/track/sections.h"
#include "game/vehicle/drivers/pace.h"
#include "game/vehicle/simulation.h"

#include <algorithm>
#include <cmath>

namespace game {

constexpr Global<s32> next_point_list{0x801161D0};  // computer cars take them in turn, from race to race

extern Routine<void(CarRecord& car, PlayerRecord& player)> init_player_lap_state;

static s32 draw_grid_place(s32 slot)
{
    for (;;) {
        const s32 place = random_int() * car_count / 0x8000;
        const auto takes_it = [=](const CarSlot& other) { return other.grid_place == place; };
        if (std::none_of(car_slots.begin(), car_slots.begin() + slot, takes_it)) return place;
    }
}

// Players start behind the computer. A series draws its first grid, and after that goes by the standings.
static s32 grid_place_of(s32 slot)
{
    if (race_mode == RaceMode::Series && series_race_number > 0)
        return series_entries[slot < 2 ? series_player ^ slot : slot].standing;
    if (slot < player_count) return car_count - player_count + slot;
    return race_mode == RaceMode::Series ? draw_grid_place(slot) : slot - player_count;
}

GAME_ROUTINE(0x800FAF6C, void, assign_car_slots)()
{
    const bool without_computer = races_in_arena() || race_mode == RaceMode::Obstacles;
    car_count = player_count + (without_computer ? 0 : std::min<s32>(computer_cars, most_cars - player_count));

    for (s32 i = 0; i < most_cars; ++i) {
        CarSlot& slot = car_slots[i];
        slot.track = selected_track;
        slot.flags = i < car_count ? slot_taken : 0;
        slot.control = i >= car_count ? Control::Empty : i < player_count ? Control::Player : Control::Computer;
        if (i < car_count) slot.grid_place = grid_place_of(i);
    }
}

// Tells a car's records who drives it, and counts it in if anybody does.
static void seat_driver(s32 index)
{
    CarRecord& car = cars[index];
    const CarSlot& slot = car_slots[index];
    car.drone = slot.control == Control::Computer;
    car.in_race = index < car_count && slot.flags & slot_races;
    car.driver = Driver::None;
    if (!car.in_race) return;

    cars[active_car_count].index = index;
    active_car_count += 1;
    players[index].car = index;
    players[index].race_position = slot.grid_place;
    car.driver = slot.control < Control::Player ? Driver::Computer : Driver::Player;
}

static void append(const Global<s16[most_cars]>& list, const Global<s16>& count, s32 car)
{
    list[count] = car;
    count += 1;
}

GAME_ROUTINE(0x800EC914, void, build_car_lists)()
{
    active_car_count = 0;
    for (s32 i = 0; i < most_cars; ++i) seat_driver(i);

    drone_count = computer_car_count = player_car_count = 0;
    for (s32 i = 0; i < active_car_count; ++i) {
        const s32 index = cars[i].index;
        if (cars[index].driver == Driver::Player) {
            append(player_car_list, player_car_count, index);
        } else {
            append(computer_car_list, computer_car_count, index);
            if (cars[index].drone) append(drone_list, drone_count, index);
        }
    }
    race_ticks = 0;
    race_clock = 0;
}

GAME_ROUTINE(0x800EC270, void, init_player_lap_state)(CarRecord& car, PlayerRecord& player)
{
    RouteState& following = player.following;
    following.point = following.list = 0;
    following.along = following.aside = 0.0f;
    following.marker = -1;
    following.change_time = race_clock;
    if (car.driver == Driver::Computer) {
        following.list = following.preferred_list = next_point_list;
        next_point_list = next_point_list < 3 ? next_point_list + 1 : 0;
    }
    if (track_sections->start_section == 0) car.starts_at_first_section = 1;
    player.route = -1;
    player.route_point = player.main_point = 0;
}

GAME_ROUTINE(0x800B27E4, void, clear_car_part_slots)(PlayerRecord& player)
{
    for (GameObject& object : player.objects) {
        object.update = nullptr;
        object.node = Node();
    }
}

static void clear_records(s32 index)
{
    CarRecord& car = cars[index];
    PlayerRecord& player = players[index];
    const f32 tick_seconds = car.tick_seconds;  // a ghost's is set already
    game_memset(address_of(car), 0, sizeof car);
    game_memset(address_of(player), 0, sizeof player);
    car.tick_seconds = tick_seconds;

    car.physics = car_physics_params[0];
    car.collides = car.settled = 1;
    car.speed_pace = car.time_pace = car.time_scale = 1.0f;
    car.scripted_step = car.wing_sound = -1;

    player.view = player.blink_count = -1;
    player.camera_mode = player.camera_mode_after_reset = CameraMode::Chase;
    player.race_distance = f32(car_slots[index].control == Control::Player ? index - most_cars : player_count - index - 1);
    player.settled = 1;
    player._104 = -100.0f;
    clear_car_part_slots(player);
}

u32 start_state_of(s32 index)
{
    if (cars[index].driver != Driver::Player) return 0;
    const s32 option = car_start_options[index];
    return option == 1 ? car_is_wreck | car_burns : option == 2 ? car_is_wreck : 0;
}

static void equip(CarRecord& car, PlayerRecord& player, const CarSlot& slot)
{
    const s32 row = player.input ? car.index + 1 : 0, type = slot.type;
    car.type = type;
    car.transmission = player.input ? s32(player.input->transmission) : 0;
    car.automatic = !(car.transmission & 1);
    car.tuning = car_tunings[row][type];
    car.engine = player.input ? s32(car_engines[row][type]) : car.index & 3;
    car.tyres = car_tyres[row][type];
    car.chassis = car_chassis[row][type];
    car.rims = car_rims[row][type];
    std::ranges::copy(slot.colours, car.colours);
    car.takes_part = player.takes_part = 1;
}

void measure_body(CarRecord& car)
{
    const auto [front, rear, side, top] = car_body_sizes[car.type];
    for (s32 w = 0; w < 4; ++w) car.corner[w] = {w % 2 ? -side : side, top, w <= FrontRight ? front : -rear};
    const f32 length = std::max(front, rear);
    car.radius = std::sqrt(length * length + side * side + top * top);
}

static void prepare_car(s32 index)
{
    CarRecord& car = cars[index];
    PlayerRecord& player = players[index];
    if (car.driver == Driver::Player) player.input = address_of(player_inputs[index]);
    player.state = car.state = start_state_of(index);
    if (player.input || car.drone) equip(car, player, car_slots[index]);
    else measure_body(car);
    car.next_section = track_sections->section_count == 1 ? s32(track_sections->loop_entry_section) : 1;
    init_player_lap_state(car, player);
}

GAME_ROUTINE(0x800EC2F8, void, init_car_records)()
{
    active_car_count = 0;
    for (s32 i = 0; i < most_cars; ++i) {
        if (i < car_count) clear_records(i);
        seat_driver(i);
        if (cars[i].in_race) prepare_car(i);
    }
    if (state_flags & state_demo_race) {
        cars[0].transmission = 0;
        cars[0].automatic = 1;
    }
    leaders_keep_pace = 0;
    drone_row = next_drone_row = drone_count + (player_car_count >= 2 ? split_screen_rows : 0);
    drone_column = -1;
    next_drone = 0;
}

}
