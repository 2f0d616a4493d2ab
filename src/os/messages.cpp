#include "os/messages.h"

#include "base/mailbox.h"
#include "os/interruption.h"
#include "os/live_records.h"

#include <algorithm>
#include <vector>

namespace miravon {

using namespace std::chrono_literals;

// Never destroyed: other threads may post until the process is gone.
static auto& external_messages = *new base::Mailbox<ExternalMessage>;
static auto& held_back = *new std::vector<ExternalMessage>;  // found their queues full; the game's threads own them

static void put(MessageQueue& queue, Message message, bool jam)
{
    if (jam) queue.first = (queue.first + queue.capacity - 1) % queue.capacity;
    queue.messages[jam ? queue.first : (queue.first + queue.count) % queue.capacity] = message;
    ++queue.count;
    if (queue.receivers) schedule_thread(*thread_queue_pop(address_of(queue.receivers)));
}

// Whether nothing remains to be done for the message.
static bool deliver(const ExternalMessage& external)
{
    if (!external.queue) return true;
    if (external.queue->count >= external.queue->capacity) return !external.can_wait;
    put(*external.queue, external.message, external.jam);
    return true;
}

static void deliver_or_hold(const ExternalMessage& message)
{
    if (!deliver(message)) held_back.push_back(message);
}

void deliver_external_messages()
{
    std::erase_if(held_back, deliver);
    while (const auto message = external_messages.try_pop()) deliver_or_hold(*message);
}

void enqueue_external_message(const ExternalMessage& message) { external_messages.push(message); }

void forget_external_messages()
{
    held_back.clear();
    while (external_messages.try_pop()) {}
}

static s32 insert(Ptr<MessageQueue> queue, Message message, bool jam, bool wait)
{
    if (!is_game_thread()) {
        enqueue_external_message({.queue = queue, .message = message, .jam = jam});
        return 0;
    }
    deliver_external_messages();
    if (queue) {
        while (queue->count >= queue->capacity) {
            if (!wait) return check_running_queue(), -1;
            wait_in_queue(address_of(queue->senders));
        }
        put(*queue, message, jam);
    }
    check_running_queue();
    return 0;
}

GAME_ROUTINE(0x80006A00, void, osCreateMesgQueue)(Ptr<MessageQueue> queue, Ptr<Message> messages, s32 capacity)
{
    *queue = {nullptr, nullptr, 0, 0, capacity, messages};
    keep_live(queue, sizeof(MessageQueue));
    keep_live(messages, u32(capacity) * sizeof(Message));
}

GAME_ROUTINE(0x800075E0, s32, osSendMesg)(Ptr<MessageQueue> queue, Message message, s32 wait)
{
    return insert(queue, message, false, wait == 1);
}

GAME_ROUTINE(0x80007440, s32, osJamMesg)(Ptr<MessageQueue> queue, Message message, s32 wait)
{
    return insert(queue, message, true, wait == 1);
}

GAME_ROUTINE(0x80007270, s32, osRecvMesg)(Ptr<MessageQueue> queue, Ptr<Message> message, s32 wait)
{
    deliver_external_messages();
    while (queue->count == 0) {
        if (wait != 1) return check_running_queue(), -1;
        wait_in_queue(address_of(queue->receivers));
    }
    if (message) *message = queue->messages[queue->first];
    queue->first = (queue->first + 1) % queue->capacity;
    --queue->count;
    if (queue->senders) schedule_thread(*thread_queue_pop(address_of(queue->senders)));
    check_running_queue();
    return 0;
}

void yield_self()
{
    std::erase_if(held_back, deliver);
    if (const auto message = external_messages.pop_until(std::chrono::steady_clock::now() + 1ms)) deliver_or_hold(*message);
    check_running_queue();
}

void idle_loop()
{
    for (;;) {
        std::erase_if(held_back, deliver);
        check_running_queue();
        if (has_ready_threads()) yield_self();  // they poll, and look again soon
        else if (const auto message = external_messages.pop()) deliver_or_hold(*message);
    }
}

}
