#include "game/sound/system.h"
#include "tests/game/loaded_game.h"

using namespace game;

TEST_F(LoadedGame, SoundOrdersWaitForTheThread)
{
    const struct {
        f32 volume, seconds, sent_volume, sent_seconds;
    } fades[] = {{0.5f, 2, 0.5f, 2}, {1.7f, -1, 1, 0}, {-0.5f, 0, 0, 0}, {NAN, 0, 0, 0}};
    for (const auto& fade : fades) {
        sound_post_volume_fade(fade.volume, fade.seconds, 1, 0);
        const auto command = try_receive(sound_thread_queue).value().as<SoundCommand>();
        EXPECT_TRUE(command->type == -1 && command->order == SoundOrder::FadeVolume && command->in_use);
        EXPECT_EQ(std::bit_cast<f32>(u32(command->values[0])), fade.sent_volume);
        EXPECT_EQ(std::bit_cast<f32>(u32(command->values[1])), fade.sent_seconds);
        EXPECT_EQ(command->values[2], 0x01000000u);
    }
    for (int i = 0; i < 200; ++i) sound_post_stop_all();  // more than there is room for
    int waiting = 0;
    while (try_receive(sound_thread_queue)) ++waiting;
    EXPECT_EQ(waiting, 128 - 4);
}
