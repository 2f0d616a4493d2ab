#include "cartridge/image.h"
#include "game/core/devices/controllers.h"
#include "game/core/race_rules.h"
#include "game/vehicle/car.h"
#include "game/vehicle/drivers/controls.h"
#include "game/vehicle/player.h"
#include "game/vehicle/simulation.h"
#include "tests/game/game.h"

using namespace game;

namespace game {

extern Routine<void()> process_controller_ports;

}

TEST_F(Game, SticksAreMeasuredAndActAsButtons)
{
    ControllerState& controller = controllers[1];
    controller.connected = 1;
    const struct {
        s32 x, y, reads;
        u32 buttons, held;
        f32 stick_x, stick_y;
    } cases[] = {
        {56, -56, 1, 1, 1, 0.8f, -0.8f}, {57, -57, 1, 0, 0x2800, 57 / 70.0f, -57 / 70.0f},
        {90, 0, 1, 0, 0x2000, 1, 0},     {90, 0, 30, 0, 0x2000, 1, 0},
        {-45, 0, 1, 0, 0, -0.5f, 0},     {-35, 0, 1, 0x40000, 0x40000, -0.5f, 0},  // measures anew
    };
    for (const auto& read : cases) {
        controller.buttons = read.buttons;
        controller.stick_x = read.x;
        controller.stick_y = read.y;
        const u32 before = tick_held[1];
        for (s32 i = 0; i < read.reads; ++i) process_controller_ports();
        EXPECT_EQ(tick_held[1], read.held) << read.x;
        EXPECT_EQ(tick_pressed[1], read.reads > 1 ? 0 : read.held & ~before) << read.x;
        EXPECT_FLOAT_EQ(tick_sticks[1].x, read.stick_x) << read.x;
        EXPECT_FLOAT_EQ(tick_sticks[1].y, read.stick_y) << read.x;
    }
    EXPECT_TRUE(tick_held[0] == 0 && tick_sticks[0].x == 0);
}

TEST_F(Game, CarsFollowTheirPlayers)
{
    cartridge::write_to_memory();
    constexpr u32 up = 1, down = 2, back = 4, air = 8, reset = 16, gas = 32;
    constexpr s32 car = 3, port = 2;
    player_count = 1;
    PlayerInputRecord& player = player_inputs[0];
    player.car = car;
    player.port = port;
    player.gear_up = up, player.gear_down = down, player.reverse = back, player.air_steering = air, player.reset = reset;
    cars[car].index = car;
    players[car].speed = 200 * 4;

    const struct {
        PedalSource throttle, brake;
        u32 held, pressed;
        Vec2 stick;
        f32 throttle_pedal, brake_pedal, steering;
        s32 gear;
    } cases[] = {
        {PedalSource::StickY, PedalSource::StickY, 0, 0, {0.5f, 0.53f}, 8 / 15.0f, 0, 16 / 127.0f, 0},
        {PedalSource::StickY, PedalSource::StickYToo, 0, up, {-0.5f, -0.53f}, 0, 8 / 15.0f, -16 / 127.0f, 1},
        {PedalSource(gas), PedalSource::AnalogLeft, gas, up, {0, 1}, 1, 0, 0, 2},
        {PedalSource(gas), PedalSource(air), air, down, {1, 0}, 0, 1, 1, 1},
        {PedalSource(gas), PedalSource(air), back, up, {1, 0}, 1, 0, 1, -1},
        {PedalSource(gas), PedalSource(air), 0, up, {1, 0}, 0, 0, 1, 4},
        {PedalSource(gas), PedalSource(air), 0, up, {1, 0}, 0, 0, 1, 4},
        {PedalSource(gas), PedalSource(air), back, 0, {1, 0}, 1, 0, 1, -1},
        {PedalSource(gas), PedalSource(air), 0, reset, {1, 0}, 0, 0, 1, 4},
    };
    const CarRecord& driven = cars[car];
    for (const auto& input : cases) {
        player.throttle = input.throttle;
        player.brake = input.brake;
        tick_held[port] = input.held;
        tick_pressed[port] = input.pressed;
        tick_sticks[port] = input.stick;
        apply_player_inputs();
        const auto line = &input - cases;
        EXPECT_EQ(driven.throttle_pedal, input.throttle_pedal) << line;
        EXPECT_EQ(driven.brake_pedal, input.brake_pedal) << line;
        EXPECT_EQ(driven.steering, input.steering) << line;
        EXPECT_EQ(driven.wanted_gear, input.gear) << line;
        EXPECT_EQ(driven.air_steering_button, (input.held & air) != 0) << line;
        EXPECT_EQ(driven.reset_button, (input.pressed & reset) != 0) << line;
    }

    player.throttle = PedalSource::AnalogRight, player.brake = PedalSource::AnalogLeft;
    controllers[port].right_pedal = 255, controllers[port].left_pedal = 85;
    apply_player_inputs();
    EXPECT_EQ(driven.throttle_pedal, 1);
    EXPECT_EQ(driven.brake_pedal, 5 / 15.0f);

    track_mirror_flag = 1;
    apply_player_inputs();
    EXPECT_EQ(driven.steering, -1);
    player.steering = Steering::DeadZone;
    tick_sticks[port].x = 0.05f;
    apply_player_inputs();
    EXPECT_EQ(driven.steering, 0);

    race_mode = RaceMode::Ghost;
    cars[1].tick_seconds = 2 / 60.0f;
    reset_race_clock(210);
    EXPECT_FLOAT_EQ(race_clock, -3.5f);
    EXPECT_TRUE(race_ticks == -210 && cars[0].last_tick == -210 && cars[1].last_tick == -105);
}
