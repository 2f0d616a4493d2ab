/*
 * Counts sound commands in use at each music tick and has the tick skipped when another retrace
 * already waits in the sound thread's queue.
 */
#include "enhancements/music_tick.h"

#include "game/core/devices/scheduler.h"
#include "game/hooks.h"
#include "game/sound/system.h"

namespace dravik {

using namespace game;

static MusicTickCounts counts;

static bool retrace_waits(const MessageQueue& queue)
{
    // The queue is a ring, so the walk starts at its first message and wraps at the capacity.
    for (s32 i = 0; i < queue.count; ++i)
        if (queue.messages[(queue.first + i) % queue.capacity].as<GameMessage>()->type == MessageType::Retrace) return true;
    return false;
}

static bool is_late()
{
    const auto commands =
        std::ranges::count_if(sound_commands, [](const SoundCommand& command) { return command.in_use != 0; });
    if (commands > counts.most_commands) counts.most_commands = u32(commands);
    ++counts.ticks;

    const bool late = retrace_waits(sound_thread_queue);
    counts.skipped += late;
    return late;
}

MusicTickCounts& skip_late_music_ticks()
{
    music_tick_hook = is_late;
    return counts;
}

}
