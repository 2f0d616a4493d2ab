// Where the cameras stand, how they follow, and how the cars that they show lean and skid.

#include "cartridge/data.h"
#include "game/race/cameras/onlookers.h"
#include "game/race/snapshot.h"

#include <numbers>

namespace cartridge {

using namespace game;

static const Subject on_board("cameras on board", [] {
    put<f32>(0x80110688, 1, 3);                    // the bumper's, upwards and ahead
    put<f32>(0x80124518, 0.3);                     // how far the springs are pressed at rest
    put<Vec3>(0x80110690, Vec3{0, 2, 0.5f});       // the driver's eyes
    put<f32>(0x8011069C, 0.9, 0);                  // how long they sway and bounce
    put<f32>(0x80124548, 1e-4, -5000, 5000, 0.5);  // and how far
});

static const Subject outside("cameras outside", [] {
    put<f32>(0x801106C4, 0.7, 1.3, 1.6);  // the heights that an extra gives the models
    put<f32>(0x801108C8, 2, 1.5);         // the seconds of the flight before the start
    put<Vec3>(0x801141BC, Vec3{0, 1, 0});

    put<f32>(0x801244C0, 0.9);       // smoothing
    put<f32>(0x801244C4, 0.25);      // of a car's speed, for the camera that travels
    put<f32>(0x801244C8, 30, 0.01);  // the level chase cameras
    put<f32>(0x801244D4, 0.5);       // the pull on an anchor
    const OrbitPace pace{.seconds_per_step = 0.001f, .angle_per_second = 2 * std::numbers::pi_v<f32> / 6};
    put(holding_pace, pace);
    put(circling_pace, pace);
    put<f32>(0x801244E8, 0.1);  // the step of a wreck's camera

    put<f32>(0x801244EC, 0.0025);                             // the usual camera falls back with speed,
    put<f32>(0x801244F0, 0.3, 0.6, 0.3);                      // lags,
    put<f32>(0x801244FC, 0.5, 0.2);                           // and rolls
    put<f32>(0x80124504, 0.001, 0.001, 0.001, 0.001, 0.001);  // the shortest directions
});

static const Subject leaning("leaning", [] {
    const Ptr<BodyLeanParams> leans = free_room<BodyLeanParams>();
    *leans = {.speeding_up{1000, 3000, 0.05f}, .braking{-1000, 3000, -0.05f}, .turning{500, 3000, 0.05f}};
    put(body_leans, leans);
    const Smoothing smoothing{.kept = 0.9f, .added = 0.1f};
    put(pitch_smoothing, smoothing);
    put(roll_smoothing, smoothing);
});

static const Subject skidding("skidding", [] {
    put(wheel_raises_dust, 1 << 25, 1 << 26, 1 << 27, 1 << 28);
    constexpr u32 smoke_of_wheel[] = {1 << 18, 1 << 19, 1 << 16, 1 << 17};
    const auto smokes = [&](game::Wheel one, game::Wheel other) { return smoke_of_wheel[one] | smoke_of_wheel[other]; };
    put(wheel_raises_smoke, smokes(FrontRight, RearRight), smokes(FrontLeft, RearLeft), smokes(FrontLeft, FrontRight),
        smokes(RearLeft, RearRight));
    put(wheel_marks, 1 << 21, 1 << 22, 1 << 23, 1 << 24);
    const WheelEffectThresholds thresholds{{5, 10, 20, 40, 80}, 0.3f, 0.5f};
    put(wheel_effect_thresholds, thresholds, thresholds, thresholds, thresholds);
});

}
