// One lock guards the whole sound library. Unlike the game's other locks, its holder may take it again.
// It is taken after the lock of the sound commands, and before the heap's.
#pragma once

#include "os/messages.h"

namespace game {

inline const Live<u8> sound_library_running{0x8002C630};

constexpr s32 no_handle = -1;  // of a sound, a song, a stream or speech

extern Routine<void()> audio_mutex_init, audio_mutex_lock, audio_mutex_unlock;

// By these the library's frame takes it.
extern Routine<void()> synth_lock, synth_unlock;

}

namespace game::synth {

template <const auto& take, const auto& give_back> class LockBy {
public:
    [[nodiscard]] LockBy() { take(); }
    LockBy(const LockBy&) = delete;
    ~LockBy() noexcept(false)
    {
        if (!std::uncaught_exceptions()) give_back();
    }
};
using LibraryLock = LockBy<audio_mutex_lock, audio_mutex_unlock>;

// How the game's threads enter the library. Gives what the work gives, or -1; for work that gives nothing, whether it ran.
template <class Work, class... Arguments> s32 when_running(const Work& work, Arguments... arguments)
{
    const LibraryLock lock;
    if constexpr (!std::is_void_v<decltype(work(arguments...))>) return sound_library_running ? work(arguments...) : no_handle;
    else return sound_library_running ? (work(arguments...), true) : false;
}

}
