#include "game/sound/library/lock.h"

namespace game {

const Live<MessageQueue> token_queue{0x80038368};
const Live<Message> token{0x80038380};

static Ptr<OSThread> owner;
static s32 depth;

GAME_ROUTINE(0x80014550, void, audio_mutex_init)()
{
    depth = 0;
    create_lock(token_queue, address_of(token));
}

GAME_ROUTINE(0x80014594, void, audio_mutex_lock)()
{
    if (token_queue->capacity == 0) return;  // the library has never run, so there is nothing to guard
    if (depth == 0 || owner != this_thread()) receive(token_queue);
    owner = this_thread();
    ++depth;
}

GAME_ROUTINE(0x800145DC, void, audio_mutex_unlock)()
{
    if (depth > 0 && owner == this_thread() && --depth == 0) try_send(token_queue, nullptr);
}

GAME_ROUTINE(0x80014624, void, synth_lock)() { audio_mutex_lock(); }
GAME_ROUTINE(0x80014650, void, synth_unlock)() { audio_mutex_unlock(); }

}
