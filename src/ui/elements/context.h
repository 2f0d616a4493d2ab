// A context is one screen of the interface, with all of its styles and elements.
//
// A thread opens a context before it touches anything in it, and has one open at most. Misuse ends the program.
#pragma once

#include "ui/elements/handles.h"

#include <memory>
#include <mutex>
#include <source_location>

namespace zarnui {

class Document;
class Element;
class Style;
class Tree;

class ContextId {
public:
    uint32_t value = ~0u;  // none

    bool is_none() const { return *this == ContextId{}; }
    auto operator<=>(const ContextId&) const = default;

    void open() const;      // waits while another thread has it open
    bool try_open() const;  // doesn't
    void close() const;

    // From any thread, open or not.
    bool captures_input() const;
    bool captures_mouse() const;
    void set_captures_input(bool captures) const;
    void set_captures_mouse(bool captures) const;
    Document* get_root_element() const;
    void set_autofocus_element(Element* element) const;

    // The rest needs it open. An element's constructor takes its id and then these arguments.
    template <class T, class... Arguments> T* create_element(Arguments&&... arguments) const
    {
        const ResourceId id = reserve_resource_id(true);
        return static_cast<T*>(add_resource(id, std::make_unique<T>(id, std::forward<Arguments>(arguments)...)));
    }
    Style* create_style() const;
    ResourceId reserve_resource_id(bool is_element) const;
    Style* add_resource(ResourceId id, std::unique_ptr<Style> resource) const;

    // An element leaves its parent at once and takes its children along. During an event, it is freed when that is over.
    void destroy_resource(Style* resource) const;
    void take_resource(ResourceId id) const;

    // In whichever context is open.
    static bool has_resource(ResourceId id);
    static Style* get_resource_from_id(ResourceId id);
    static Element* get_element_from_id(ResourceId id);

    Element* get_focused_resource() const;
    void queue_element_update(ResourceId id) const;
    void set_text_queued(Element* element, std::string markup) const;
    void process_updates() const;
    Tree& tree() const;
};

ContextId create_context();  // with none open
bool has_open_context();
ContextId get_current_context();
ContextId try_close_current_context();

// At the end, with none open. A context that its thread doesn't close in time is left to it.
void destroy_all_contexts();

// Closes the thread's context, if it has one open, for as long as it lives.
class ContextAside {
    const ContextId closed = try_close_current_context();

public:
    ContextAside() = default;
    ~ContextAside();
    ContextAside(const ContextAside&) = delete;
};

// Has a context open for as long as it lives; another that was open is set aside.
class ContextScope {
    ContextId opened, set_aside;
    bool is_open = true;

    bool make_way(ContextId context);

public:
    explicit ContextScope(ContextId context);
    ContextScope(ContextId context, std::try_to_lock_t);  // false while another thread has it
    ~ContextScope();
    ContextScope(const ContextScope&) = delete;

    explicit operator bool() const { return is_open; }
};

// While one lives, what is destroyed in the open context is not freed: a handler may destroy the element that it belongs to.
class EventGuard {
    const std::shared_ptr<struct ContextData> context;

public:
    EventGuard();
    ~EventGuard();
    EventGuard(const EventGuard&) = delete;
};

enum class ContextError {
    OpenWithoutClose,
    OpenInvalid,
    CloseWithoutOpen,
    CloseOther,
    DestroyInvalidElement,
    CurrentWithoutOpen,
    CreateWithoutOpen,
    CreateInOther,
    UpdateWithoutOpen,
    UpdateInOther,
    SetTextWithoutOpen,
    SetTextInOther,
    GetWithoutOpen,
    GetFailed,
    DestroyWithoutOpen,
    DestroyInOther,
    DestroyMissing,
    DocumentOfInvalid,
    SetAutofocusOfInvalid,
    Internal,
};

[[noreturn]] void context_error(ContextError error, std::source_location place = std::source_location::current());

}
