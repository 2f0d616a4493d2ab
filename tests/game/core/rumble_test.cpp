#include "game/core/devices/controllers.h"
#include "game/core/devices/rumble.h"
#include "tests/game/game.h"

using namespace game;

// Variables that their file keeps to itself.
const Global<MessageQueue> retrace_queue{0x80154378};
const Global<u16[10]> patterns{0x8011ECEC};

static std::string motor_trace;
static s32 failures;

namespace rumble_models {

using namespace game;
constexpr Section section = Section::Added;

extern decltype(osMotorInit) init_motor;
GAME_ROUTINE(0x80900A00, s32, init_motor)(Ptr<MessageQueue>, Ptr<OSPfs>, s32 channel)
{
    motor_trace += 'i';
    return channel != 2;
}

extern decltype(osMotorAccess) switch_motor;
GAME_ROUTINE(0x80900A04, s32, switch_motor)(Ptr<OSPfs>, s32 on)
{
    if (failures > 0) return failures--;
    motor_trace += on ? '+' : '-';
    return 0;
}

extern Routine<void(u32)> play;
GAME_ROUTINE(0x80900A08, void, play)(u32)
{
    const auto passes = [](s32 level, s32 count) {
        motor_trace.clear();
        set_rumble_level(2, level);
        for (s32 i = 0; i < count; ++i) {
            send(retrace_queue, nullptr);
            motor_trace += pak_ports[2].motor_runs ? '1' : '0';
        }
        return motor_trace;
    };
    yield_self();  // the other thread starts
    pak_ports[2].has_rumble_pak = 1;
    patterns[3] = 0b0101;  // in the first and the third of ten phases
    EXPECT_EQ(passes(50, 2), "00");
    enable_rumble();
    EXPECT_EQ(passes(50, 2), "+11");
    EXPECT_EQ(pak_ports[2].level, 40);
    EXPECT_EQ(passes(0, 31), std::string(30, '1') + "-0");  // a level less each time
    EXPECT_EQ(passes(3, 20), "000000+1-0000000+1-0+1-000");

    failures = 1;
    EXPECT_EQ(passes(10, 1), "i+1");
    failures = 2;
    EXPECT_EQ(passes(0, 1), "i1");
    rumble_pak_update();
    EXPECT_EQ(motor_trace, "i1i-");
    finish();
}

}

TEST_F(Game, MotorsFollowTheirLevels)
{
    model(osMotorInit, rumble_models::init_motor);
    model(osMotorAccess, rumble_models::switch_motor);
    schedule_thread(create_thread(rumble_thread, 10));
    run(create_thread(rumble_models::play, 5));
}
