#include "ui/elements/context.h"

#include "ui/elements/document.h"
#include "ui/layout/tree.h"

#include <thread>

#include <cxxabi.h>

namespace zarnui {

using enum ContextError;

struct ContextData {
    std::mutex lock;  // held from open to close
    std::atomic<bool> captures_input = true, captures_mouse = true;
    Document* root = nullptr;

    Tree tree;
    SlotTable<std::unique_ptr<Style>> resources;
    std::vector<ResourceId> pending_updates, pending_texts;
    int running_events = 0;
    std::deque<std::unique_ptr<Style>> destroyed;  // parents before their children, which their destructors may still use

    Element* find_element(ResourceId id)
    {
        const auto* const found = resources.find(id.value);
        return found && *found && (*found)->is_element() ? static_cast<Element*>(found->get()) : nullptr;
    }
};

namespace {

// Is only held around the table, and may be taken with a context open.
std::mutex contexts_lock;
SlotTable<std::shared_ptr<ContextData>> context_table;

thread_local ContextId current_id;
thread_local std::shared_ptr<ContextData> current;

std::shared_ptr<ContextData> find(ContextId id)
{
    const std::lock_guard lock(contexts_lock);
    const auto* const found = context_table.find(id.value);
    return found ? *found : nullptr;
}

std::shared_ptr<ContextData> find(ContextId id, ContextError when_invalid)
{
    std::shared_ptr<ContextData> found = id == current_id ? current : find(id);
    if (!found) context_error(when_invalid);
    return found;
}

ContextData& opened(ContextId id, ContextError when_none, ContextError when_other)
{
    if (!current) context_error(when_none);
    if (id != current_id) context_error(when_other);
    return *current;
}

bool open_context(ContextId id, bool waits)
{
    if (current) context_error(OpenWithoutClose);
    std::shared_ptr<ContextData> context = find(id, OpenInvalid);
    if (waits) context->lock.lock();
    else if (!context->lock.try_lock()) return false;
    current = std::move(context);
    current_id = id;
    return true;
}

}

void context_error(ContextError error, std::source_location place)
{
    constexpr const char* messages[] = {
        "Attempted to open a UI context without closing another UI context",
        "Attempted to open an invalid UI context",
        "Attempted to close a UI context without one being open",
        "Attempted to close a different UI context than the one that's open",
        "Attempted to destroy an invalid UI element",
        "Attempted to get the current UI context with no UI context open",
        "Attempted to create a UI resource with no open UI context",
        "Attempted to create a UI resource in a different UI context than the one that's open",
        "Attempted to update a UI element with no open UI context",
        "Attempted to update a UI element in a different UI context than the one that's open",
        "Attempted to set the text of a UI element with no open UI context",
        "Attempted to set the text of a UI element in a different UI context than the one that's open",
        "Attempted to get a UI resource with no open UI context",
        "Failed to get a UI resource from the current open UI context",
        "Attempted to destroy a UI resource with no open UI context",
        "Attempted to destroy a UI resource in a different UI context than the one that's open",
        "Attempted to destroy a UI resource that doesn't exist in the current context",
        "Attempted to get the document of an invalid UI context",
        "Attempted to set the autofocus element of an invalid UI context",
        "Internal error in UI context",
    };
    const auto code = std::size_t(error);
    const std::string message = code < std::size(messages) ? messages[code] : "Unknown UI context error";
    base::report_error("Fatal error in mod - " + message + ".");
    base::end_program(1, place);
}

ContextId create_context()
{
    const auto context = std::make_shared<ContextData>();
    std::unique_lock lock(contexts_lock);
    const ContextId id{context_table.insert(context)};
    lock.unlock();

    id.open();
    const ResourceId root_id = id.reserve_resource_id(false);
    context->root = static_cast<Document*>(id.add_resource(root_id, std::make_unique<Document>(root_id)));
    id.close();
    return id;
}

// A game thread may have been stopped with a context open.
static bool open_in_time(ContextId id)
{
    using namespace std::chrono_literals;
    const auto end = std::chrono::steady_clock::now() + 100ms;
    while (!id.try_open()) {
        if (std::chrono::steady_clock::now() > end) return false;
        std::this_thread::sleep_for(1ms);
    }
    return true;
}

void destroy_all_contexts()
{
    std::unique_lock lock(contexts_lock);
    const auto handles = context_table.handles();
    lock.unlock();
    for (const uint32_t handle : handles) {
        const ContextId id{handle};
        if (!open_in_time(id)) continue;
        current->root->clear_children();
        for (const uint32_t resource : current->resources.handles())
            if (resource != current->root->resource_id.value && current->resources.find(resource)) id.take_resource({resource});
        id.close();
    }
    lock.lock();
    context_table = {};
}

bool has_open_context() { return current != nullptr; }

ContextId get_current_context()
{
    if (!current) context_error(CurrentWithoutOpen);
    return current_id;
}

ContextId try_close_current_context()
{
    const ContextId id = current_id;
    if (current) id.close();
    return id;
}

void ContextId::open() const { open_context(*this, true); }
bool ContextId::try_open() const { return open_context(*this, false); }

void ContextId::close() const
{
    opened(*this, CloseWithoutOpen, CloseOther).lock.unlock();
    current = nullptr;
    current_id = {};
}

bool ContextId::captures_input() const
{
    const auto context = find(*this);
    return context && context->captures_input;
}

bool ContextId::captures_mouse() const
{
    const auto context = find(*this);
    return context && context->captures_mouse;
}

void ContextId::set_captures_input(bool captures) const
{
    if (const auto context = find(*this)) context->captures_input = captures;
}

void ContextId::set_captures_mouse(bool captures) const
{
    if (const auto context = find(*this)) context->captures_mouse = captures;
}

Document* ContextId::get_root_element() const { return find(*this, DocumentOfInvalid)->root; }
void ContextId::set_autofocus_element(Element* element) const
{
    find(*this, SetAutofocusOfInvalid)->root->autofocus_element = element;
}

Tree& ContextId::tree() const { return opened(*this, CreateWithoutOpen, CreateInOther).tree; }
Element* ContextId::get_focused_resource() const { return Element::of(tree().focused()); }

ResourceId ContextId::reserve_resource_id(bool is_element) const
{
    return {opened(*this, CreateWithoutOpen, CreateInOther).resources.insert() | (is_element ? ResourceId::element_mark : 0)};
}

// "Radio-1074790401" for a zarnui::Radio, for whoever looks for it in the debugger.
static std::string name_of(const Element& element)
{
    const std::unique_ptr<char, decltype(&std::free)> type(
        abi::__cxa_demangle(typeid(element).name(), nullptr, nullptr, nullptr), &std::free);
    const std::string_view name = type.get();
    return std::string(name.substr(name.rfind(':') + 1)) + "-" + std::to_string(element.resource_id.value);
}

Style* ContextId::add_resource(ResourceId id, std::unique_ptr<Style> resource) const
{
    ContextData& context = opened(*this, CreateWithoutOpen, CreateInOther);
    std::unique_ptr<Style>* const slot = context.resources.find(id.value);
    if (!slot || *slot) context_error(Internal);
    *slot = std::move(resource);
    if (Element* const element = context.find_element(id)) {
        element->set_id(name_of(*element));
        element->queue_update_self();
    }
    return slot->get();
}

Style* ContextId::create_style() const
{
    const ResourceId id = reserve_resource_id(false);
    return add_resource(id, std::make_unique<Style>(id));
}

void ContextId::destroy_resource(Style* resource) const
{
    find(*this, DocumentOfInvalid);
    take_resource(resource->resource_id);
}

void ContextId::take_resource(ResourceId id) const
{
    ContextData& context = opened(*this, DestroyWithoutOpen, DestroyInOther);
    if (!context.resources.find(id.value)) context_error(DestroyMissing);
    Element* const element = context.find_element(id);
    if (element == context.root) context_error(DestroyInvalidElement);
    const EventGuard guard;
    context.destroyed.push_back(context.resources.pop(id.value));
    if (!element) return;
    context.root->forget_element(element);
    element->retire();
}

bool ContextId::has_resource(ResourceId id) { return current && current->resources.find(id.value); }

Style* ContextId::get_resource_from_id(ResourceId id)
{
    if (!current) context_error(GetWithoutOpen);
    const auto* const found = current->resources.find(id.value);
    if (!found) context_error(GetFailed);
    return found->get();
}

Element* ContextId::get_element_from_id(ResourceId id)
{
    Style* const resource = get_resource_from_id(id);
    if (resource && !resource->is_element()) context_error(GetFailed);
    return static_cast<Element*>(resource);
}

void ContextId::queue_element_update(ResourceId id) const
{
    ContextData& context = opened(*this, UpdateWithoutOpen, UpdateInOther);
    if (!context.resources.find(id.value)) context_error(UpdateInOther);
    Element* const element = context.find_element(id);
    if (element && !std::exchange(element->awaits_update, true)) context.pending_updates.push_back(id);
}

// Only the last text counts, and a context that is hidden is never updated, so each element has one in the queue at most.
void ContextId::set_text_queued(Element* element, std::string markup) const
{
    ContextData& context = opened(*this, SetTextWithoutOpen, SetTextInOther);
    if (!std::exchange(element->queued_text, std::move(markup))) context.pending_texts.push_back(element->resource_id);
}

void ContextId::process_updates() const
{
    ContextData& context = opened(*this, Internal, Internal);
    const EventGuard guard;
    for (const ResourceId id : std::exchange(context.pending_updates, {})) {
        if (Element* const element = context.find_element(id)) {
            element->awaits_update = false;
            element->deliver({EventType::Update});
        }
    }
    for (const ResourceId id : std::exchange(context.pending_texts, {}))
        if (Element* const element = context.find_element(id))
            element->node.set_markup(*std::exchange(element->queued_text, {}));
}

ContextAside::~ContextAside()
{
    if (!closed.is_none()) closed.open();
}

bool ContextScope::make_way(ContextId context)
{
    if (current && context == current_id) return false;
    set_aside = try_close_current_context();
    return true;
}

ContextScope::ContextScope(ContextId context)
{
    if (make_way(context)) (opened = context).open();
}

ContextScope::ContextScope(ContextId context, std::try_to_lock_t)
{
    if (make_way(context) && (is_open = context.try_open())) opened = context;
}

ContextScope::~ContextScope()
{
    if (!opened.is_none()) opened.close();
    if (!set_aside.is_none()) set_aside.open();
}

EventGuard::EventGuard() : context(current)
{
    if (!context) context_error(CurrentWithoutOpen);
    ++context->running_events;
}

EventGuard::~EventGuard()
{
    while (context->running_events == 1 && !context->destroyed.empty()) {
        const std::unique_ptr<Style> resource = std::move(context->destroyed.front());
        context->destroyed.pop_front();
    }
    --context->running_events;
}

}
