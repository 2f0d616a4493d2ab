#include "ui/elements/events.h"

namespace zarnui {

MenuAction get_menu_action(SDL_Keycode key)
{
    const MenuKey* const row = std::ranges::find(menu_action_keys, key, &MenuKey::key);
    return row == std::end(menu_action_keys) ? MenuAction::None : row->action;
}

static std::mutex callbacks_lock;
static std::deque<QueuedCallback> callback_queue;
constexpr std::size_t most_callbacks = 1024;

void queue_callback(ResourceId resource, const Event& event, const UICallback& callback)
{
    const std::lock_guard lock(callbacks_lock);
    if (callback_queue.size() == most_callbacks) callback_queue.pop_front();
    callback_queue.push_back({resource, event, callback});
}

std::deque<QueuedCallback> take_queued_callbacks()
{
    const std::lock_guard lock(callbacks_lock);
    return std::exchange(callback_queue, {});
}

void put_back_callbacks(const std::deque<QueuedCallback>& callbacks)
{
    const std::lock_guard lock(callbacks_lock);
    callback_queue.insert(callback_queue.begin(), callbacks.begin(), callbacks.end());
    while (callback_queue.size() > most_callbacks) callback_queue.pop_front();
}

}
