// Messages between the game's threads, and the locks that are made of them.
#pragma once

#include "os/threads.h"

#include <optional>

namespace miravon {

using namespace guest;

// A number or the address of a record.
using Message = Ptr<void>;

struct MessageQueue {
    Ptr<OSThread> receivers;  // wait for a message
    Ptr<OSThread> senders;    // wait for room
    s32 count;
    s32 first;
    s32 capacity;
    Ptr<Message> messages;
};
static_assert(sizeof(MessageQueue) == 24);

// The console's own functions. Who does not wait gets -1 when there is no room or no message.
extern Routine<void(Ptr<MessageQueue> queue, Ptr<Message> messages, s32 capacity)> osCreateMesgQueue;
extern Routine<s32(Ptr<MessageQueue> queue, Message message, s32 wait)> osSendMesg, osJamMesg;  // a jam goes before all others
extern Routine<s32(Ptr<MessageQueue> queue, Ptr<Message> message, s32 wait)> osRecvMesg;

inline void create_queue(MessageQueue& queue, Ptr<Message> messages, s32 capacity)
{
    osCreateMesgQueue(address_of(queue), messages, capacity);
}

inline void send(MessageQueue& queue, Message message) { osSendMesg(address_of(queue), message, 1); }
inline bool try_send(MessageQueue& queue, Message message) { return osSendMesg(address_of(queue), message, 0) == 0; }

inline Message receive(MessageQueue& queue)
{
    const Local<Message> message;
    osRecvMesg(address_of(queue), message, 1);
    return *message;
}

inline std::optional<Message> try_receive(MessageQueue& queue)
{
    const Local<Message> message;
    if (osRecvMesg(address_of(queue), message, 0) != 0) return {};
    return *message;
}

// A lock is a queue with a single message, which the holder has taken out. Nobody can take it twice.
inline void create_lock(MessageQueue& lock, Ptr<Message> message)
{
    create_queue(lock, message, 1);
    send(lock, nullptr);
}

// For a lock that whoever needs it first creates.
inline void create_lock_once(const Global<u8>& exists, MessageQueue& lock, Ptr<Message> message)
{
    if (exists) return;
    exists = 1;
    create_lock(lock, message);
}

class Lock {
    MessageQueue& queue;

public:
    [[nodiscard]] explicit Lock(MessageQueue& queue) : queue(queue) { receive(queue); }
    Lock(const Lock&) = delete;

    // A game thread ends by an exception out of a call that may wait, like this one. It keeps its locks, as on the console.
    ~Lock() noexcept(false)
    {
        if (!std::uncaught_exceptions()) try_send(queue, nullptr);
    }
};

// A message from a thread that is not the game's. The game's threads put it into its queue when they next call for messages.
struct ExternalMessage {
    Ptr<MessageQueue> queue = {};  // null for a device that the game doesn't listen to
    Message message = {};
    bool jam = false;
    bool can_wait = false;  // while its queue is full; else it is lost then
};
void enqueue_external_message(const ExternalMessage& message);
void forget_external_messages();  // when the game has ended

void yield_self();              // waits a moment for the devices, then lets threads of higher priority run
[[noreturn]] void idle_loop();  // of the thread that runs when no other can

}

namespace game {
using namespace miravon;
}
