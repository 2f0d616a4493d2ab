// Functions of the program that markup can call: <b onclick="name:argument">. Elements have such attributes, too.
//
// Mods also write markup, so a function must be safe with any argument, and one that isn't registered is not called.
#pragma once

#include "ui/elements/events.h"

#include <unordered_map>

namespace zarnui {

using UiEventCallback = void (*)(const std::string& argument, const Event& event);

class UiEventListener {
public:
    UiEventListener(UiEventCallback callback, std::string argument) : callback(callback), argument(std::move(argument)) {}

    void process_event(const Event& event) const { callback(argument, event); }

private:
    const UiEventCallback callback;
    const std::string argument;  // from the colon on
};

// For any thread.
class UiEventListenerInstancer {
public:
    void register_callback(const std::string& name, UiEventCallback callback);  // before markup names it
    const UiEventListener* instance(const std::string& value);                  // one for all equal texts; null for none

private:
    std::mutex mutex;
    std::unordered_map<std::string, UiEventCallback> event_callbacks;
    std::unordered_map<std::string, UiEventListener> listeners;
};

UiEventListenerInstancer& get_event_listeners();

}
