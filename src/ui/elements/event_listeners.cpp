#include "ui/elements/event_listeners.h"

namespace zarnui {

void UiEventListenerInstancer::register_callback(const std::string& name, UiEventCallback callback)
{
    const std::lock_guard lock(mutex);
    event_callbacks.emplace(name, callback);
}

const UiEventListener* UiEventListenerInstancer::instance(const std::string& value)
{
    const std::lock_guard lock(mutex);
    if (const auto made = listeners.find(value); made != listeners.end()) return &made->second;
    const std::size_t colon = std::min(value.find(':'), value.size());
    const auto found = event_callbacks.find(value.substr(0, colon));
    if (found == event_callbacks.end()) return nullptr;
    return &listeners.try_emplace(value, found->second, value.substr(colon)).first->second;
}

UiEventListenerInstancer& get_event_listeners()
{
    static UiEventListenerInstancer instancer;
    return instancer;
}

}
