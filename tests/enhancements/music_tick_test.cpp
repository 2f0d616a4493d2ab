/*
 * Fills a two-place sound queue by hand and asks the music tick's hook after each step whether it
 * skips, then checks the counters that skip_late_music_ticks keeps.
 */
#include "enhancements/music_tick.h"
#include "game/core/devices/scheduler.h"
#include "game/hooks.h"
#include "game/sound/system.h"
#include "tests/system.h"

using namespace game;
using MusicTick = System;

TEST_F(MusicTick, IsSkippedOnlyBehindARetraceThatWaits)
{
    // The names refer to the running counters, so what is read at the end covers all three ticks.
    const auto& [ticks, skipped, most_commands] = dravik::skip_late_music_ticks();
    const Ptr<GameMessage> retrace{free_memory};
    retrace->type = MessageType::Retrace;
    create_queue(sound_thread_queue, Ptr<Message>(free_memory + 0x10), 2);

    send(sound_thread_queue, alloc_sound_command());
    send(sound_thread_queue, alloc_sound_command());
    EXPECT_FALSE(dravik::music_tick_hook());
    receive(sound_thread_queue).as<SoundCommand>()->in_use = 0;
    send(sound_thread_queue, retrace);  // round the end of the queue
    EXPECT_TRUE(dravik::music_tick_hook());
    for (int i = 0; i < 2; ++i) receive(sound_thread_queue);
    EXPECT_FALSE(dravik::music_tick_hook());

    EXPECT_TRUE(ticks == 3 && skipped == 1 && most_commands == 2);
}
