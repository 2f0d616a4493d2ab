// What happens to elements, and the callbacks of mods that wait to hear of it.
#pragma once

#include "ui/elements/context.h"
#include "ui/layout/boxes/properties.h"

#include <SDL_keycode.h>

namespace zarnui {

// Click, MouseButton, Navigate, MenuAction and a drag's moves rise from an element to those above it. An element is hovered or
// has the focus while one below it is or has.
enum class EventType : uint32_t { None, Click, Focus, Hover, Enable, Drag, Text, Update, Navigate, MouseButton, MenuAction };

// The mask of the events that an element hears. Updates come without one.
template <class... Types> constexpr uint32_t events(Types... types) { return ((1u << uint32_t(types)) | ... | 0); }

constexpr uint32_t button_events = events(EventType::Click, EventType::Focus, EventType::Hover, EventType::Enable);

enum class DragPhase : uint32_t { Start = 1, Move, End };
enum class MenuAction : uint32_t { None, Accept, Apply, Back, Toggle, TabLeft, TabRight };

struct MenuKey {
    MenuAction action;
    SDL_Keycode key;
};

// Controllers send the keys that no keyboard has.
constexpr MenuKey menu_action_keys[] = {
    {MenuAction::Accept, SDLK_RETURN}, {MenuAction::Apply, SDLK_f},     {MenuAction::Back, SDLK_F15},
    {MenuAction::Toggle, SDLK_ESCAPE}, {MenuAction::TabLeft, SDLK_F16}, {MenuAction::TabRight, SDLK_F17},
};

MenuAction get_menu_action(SDL_Keycode key);

// Positions are in the window's pixels. A click by a key is at 0, 0.
struct EventClick {
    float x, y;
};
struct EventFocus {
    bool active;
};
struct EventHover {
    bool active;
};
struct EventEnable {
    bool active;
};
struct EventDrag {
    float x, y;
    DragPhase phase;
};
struct EventText {
    std::string text;
};
struct EventNavigate {
    NavDirection direction;
};
struct EventMouseButton {
    float x, y;
    uint32_t button;  // 0 left, 1 right, 2 middle
    bool pressed;
};
struct EventMenuAction {
    MenuAction action;
};

struct Event {
    EventType type;
    std::variant<EventClick, EventFocus, EventHover, EventEnable, EventDrag, EventText, EventNavigate, EventMouseButton,
                 EventMenuAction, std::monostate>
        payload = std::monostate{};
    mutable bool stopped = false;

    template <class T> const T& get() const { return std::get<T>(payload); }

    // It rises no further: an arrow doesn't move the focus, and Accept doesn't click.
    void stop() const { stopped = true; }
};

struct UICallback {
    ContextId context;
    uint32_t callback;  // a game address
    uint32_t user_data;

    bool operator==(const UICallback&) const = default;
};

struct QueuedCallback {
    ResourceId resource;
    Event event;
    UICallback callback;
};

// From any thread. Only the newest wait.
void queue_callback(ResourceId resource, const Event& event, const UICallback& callback);
std::deque<QueuedCallback> take_queued_callbacks();  // the oldest first
void put_back_callbacks(const std::deque<QueuedCallback>& callbacks);

}
