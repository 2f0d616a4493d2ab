// A context is one screen of the interface, with all of its styles and elements.
//
// A thread opens a context before it touches anything in it, and has one open at most.
#pragma once

#include "ui/elements/handles.h"

#include <memory>
#include <mutex>

namespace zarnui {

class Document;
class Element;
class Style;
class Tree;
struct ContextData;

// What any thread may ask, whether it has the context open or not.
class ContextId {
public:
    uint32_t value = ~0u;  // none

    bool is_none() const { return *this == ContextId{}; }
    auto operator<=>(const ContextId&) const = default;

    bool exists() const;
    bool captures_input() const;
    bool captures_mouse() const;
    void set_captures_input(bool captures) const;
    void set_captures_mouse(bool captures) const;
    Document* get_root_element() const;
    void set_autofocus_element(Element* element) const;

    // For whoever can't hold a `ContextScope`, with none open.
    void open() const;      // waits while another thread has it open
    bool try_open() const;  // doesn't
};

ContextId create_context();
bool has_open_context();
ContextId get_current_context();
ContextId try_close_current_context();  // gives what it has closed, or none

// At the end, with none open. A context that its thread doesn't close in time is left to it.
void destroy_all_contexts();

// Has a context open for as long as it lives, and offers what needs that. Another that was open is set aside.
class ContextScope {
    ContextId opened, set_aside;
    ContextData* data;  // null while another thread has it

    bool make_way(ContextId context);
    ResourceId reserve_resource_id(bool is_element) const;
    Style* add_resource(ResourceId id, std::unique_ptr<Style> resource) const;
    Document* create_root() const;
    friend ContextId create_context();

public:
    explicit ContextScope(ContextId context);
    ContextScope(ContextId context, std::try_to_lock_t);  // false while another thread has it
    ~ContextScope();
    ContextScope(const ContextScope&) = delete;

    explicit operator bool() const { return data; }

    // An element's constructor takes its id and then these arguments.
    template <class T, class... Arguments> T* create_element(Arguments&&... arguments) const
    {
        const ResourceId id = reserve_resource_id(true);
        return static_cast<T*>(add_resource(id, std::make_unique<T>(id, std::forward<Arguments>(arguments)...)));
    }
    Style* create_style() const;
    Style* find_resource(ResourceId id) const;  // null for none

    // An element leaves its parent at once and takes its children along. During an event, it is freed when that is over.
    void destroy_resource(ResourceId id) const;

    Tree& tree() const;
    Element* get_focused_resource() const;
    void queue_element_update(Element& element) const;
    void set_text_queued(Element& element, std::string markup) const;
    void process_updates() const;
};

// While one lives, what is destroyed in the open context is not freed: a handler may destroy the element that it belongs to.
class EventGuard {
    const std::shared_ptr<ContextData> context;

public:
    EventGuard();
    ~EventGuard();
    EventGuard(const EventGuard&) = delete;
};

}
