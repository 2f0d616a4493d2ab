/*
 * Keeps the contexts in one table and gives a thread one of them at a time to work on. Opening
 * looks the context up, takes its own lock and puts it into thread-local variables, and closing
 * undoes this; a scope does both and brings back what was open before. Styles and elements live in
 * the slots of their context. Updates and texts are queued by id and carried out together, while
 * destroyed objects wait in a list that the outermost event guard empties.
 */
#include "ui/elements/context.h"

#include "ui/elements/document.h"
#include "ui/layout/tree.h"

#include <thread>

#include <cxxabi.h>

namespace zarnui {

struct ContextData {
    std::mutex lock;  // held from open to close
    std::atomic<bool> captures_input = true, captures_mouse = true;
    Document* root = nullptr;

    Tree tree;
    SlotTable<std::unique_ptr<Style>> resources;
    std::vector<ResourceId> pending_updates, pending_texts;
    int running_events = 0;
    std::deque<std::unique_ptr<Style>> destroyed;  // parents before their children, which their destructors may still use

    // Null as well for a plain style and for a slot that is reserved but not filled yet, as while
    // an element's constructor runs.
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

// Both are set and cleared together; a non-null current means that this thread holds that
// context's lock.
thread_local ContextId current_id;
thread_local std::shared_ptr<ContextData> current;

std::shared_ptr<ContextData> find(ContextId id)
{
    // The pointer is copied under the lock, so the context stays alive for the caller even if the
    // table is emptied meanwhile.
    const std::lock_guard lock(contexts_lock);
    const auto* const found = context_table.find(id.value);
    return found ? *found : nullptr;
}

bool open_context(ContextId id, bool waits)
{
    if (current) base::fail("A thread can have one context open");
    std::shared_ptr<ContextData> context = find(id);
    if (!context) base::fail("There is no such context");
    if (waits) context->lock.lock();
    else if (!context->lock.try_lock()) return false;
    current = std::move(context);
    current_id = id;
    return true;
}

}

ContextId create_context()
{
    const auto context = std::make_shared<ContextData>();
    std::unique_lock lock(contexts_lock);
    const ContextId id{context_table.insert(context)};
    // Opening takes contexts_lock again in find, and a std::mutex can't be locked twice by one
    // thread.
    lock.unlock();

    const ContextScope scope(id);
    context->root = scope.create_root();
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
        // A context skipped here keeps living through the pointer of the thread that has it open,
        // even when the table is emptied below.
        if (!open_in_time(id)) continue;
        current->root->clear_children();
        for (const uint32_t resource : current->resources.handles())
            if (resource != current->root->resource_id.value) ContextScope(id).destroy_resource({resource});
        try_close_current_context();
    }
    lock.lock();
    context_table = {};
}

bool has_open_context() { return current != nullptr; }

ContextId get_current_context() { return current_id; }

ContextId try_close_current_context()
{
    // Unlocked first: dropping the pointer may free the context, and its mutex with it, which must
    // not be locked then.
    if (current) current->lock.unlock();
    current = nullptr;
    return std::exchange(current_id, {});
}

void ContextId::open() const { open_context(*this, true); }
bool ContextId::try_open() const { return open_context(*this, false); }

bool ContextId::exists() const { return find(*this) != nullptr; }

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

Document* ContextId::get_root_element() const { return find(*this)->root; }
void ContextId::set_autofocus_element(Element* element) const { get_root_element()->autofocus_element = element; }

// True when the scope has to open the context itself. With A open, a scope for A changes nothing,
// while one for B closes A, opens B, and at its end closes B and opens A again.
bool ContextScope::make_way(ContextId context)
{
    if (current && context == current_id) return false;
    set_aside = try_close_current_context();
    return true;
}

ContextScope::ContextScope(ContextId context)
{
    if (make_way(context)) (opened = context).open();
    data = current.get();
}

ContextScope::ContextScope(ContextId context, std::try_to_lock_t)
{
    if (make_way(context) && context.try_open()) opened = context;
    data = current.get();
}

ContextScope::~ContextScope()
{
    if (!opened.is_none()) try_close_current_context();
    // This may wait, and another thread may have changed that context in between.
    if (!set_aside.is_none()) set_aside.open();
}

Tree& ContextScope::tree() const { return data->tree; }
Element* ContextScope::get_focused_resource() const { return Element::of(data->tree.focused()); }

ResourceId ContextScope::reserve_resource_id(bool is_element) const
{
    return {data->resources.insert() | (is_element ? ResourceId::element_mark : 0)};
}

// "Radio-1074790401" for a zarnui::Radio, for whoever looks for it in the debugger.
static std::string name_of(const Element& element)
{
    const std::unique_ptr<char, decltype(&std::free)> type(
        abi::__cxa_demangle(typeid(element).name(), nullptr, nullptr, nullptr), &std::free);
    const std::string_view name = type.get();
    // For "zarnui::Radio" the last colon is at 7, so the name starts at 8; without a colon, npos +
    // 1 is 0 and keeps it whole.
    return std::string(name.substr(name.rfind(':') + 1)) + "-" + std::to_string(element.resource_id.value);
}

Style* ContextScope::add_resource(ResourceId id, std::unique_ptr<Style> resource) const
{
    Style* const added = resource.get();
    *data->resources.find(id.value) = std::move(resource);
    // The name and the first update wait until here, since typeid gives the final class only after
    // construction, and find_element needs the filled slot.
    if (Element* const element = data->find_element(id)) {
        element->set_id(name_of(*element));
        element->set_enabled_state(element->parent && !element->parent->is_enabled());
        element->queue_update_self();
    }
    return added;
}

Document* ContextScope::create_root() const
{
    const ResourceId id = reserve_resource_id(false);
    return static_cast<Document*>(add_resource(id, std::make_unique<Document>(id)));
}

Style* ContextScope::create_style() const
{
    const ResourceId id = reserve_resource_id(false);
    return add_resource(id, std::make_unique<Style>(id));
}

Style* ContextScope::find_resource(ResourceId id) const
{
    const auto* const found = data->resources.find(id.value);
    return found ? found->get() : nullptr;
}

void ContextScope::destroy_resource(ResourceId id) const
{
    if (!data->resources.find(id.value)) return;
    Element* const element = data->find_element(id);
    const EventGuard guard;
    data->destroyed.push_back(data->resources.pop(id.value));
    if (!element) return;
    data->root->forget_element(element);
    // This destroys the children in turn, which puts them behind their parent in the list.
    element->retire();
}

void ContextScope::queue_element_update(Element& element) const
{
    if (!std::exchange(element.awaits_update, true)) data->pending_updates.push_back(element.resource_id);
}

// Only the last text counts, and a context that is hidden is never updated, so each element has one in the queue at most.
void ContextScope::set_text_queued(Element& element, std::string markup) const
{
    if (!std::exchange(element.queued_text, std::move(markup))) data->pending_texts.push_back(element.resource_id);
}

void ContextScope::process_updates() const
{
    const EventGuard guard;
    // The queue is taken out whole, so what a handler queues now waits for the next call.
    for (const ResourceId id : std::exchange(data->pending_updates, {})) {
        if (Element* const element = data->find_element(id)) {
            // Cleared before the event, or the handler couldn't queue the element again.
            element->awaits_update = false;
            element->deliver({EventType::Update});
        }
    }
    // Texts come after the updates, so a text set by an Update handler is shown in the same pass.
    for (const ResourceId id : std::exchange(data->pending_texts, {}))
        if (Element* const element = data->find_element(id)) element->node.set_markup(*std::exchange(element->queued_text, {}));
}

EventGuard::EventGuard() : context(current) { ++context->running_events; }

EventGuard::~EventGuard()
{
    // Only the outermost guard frees. The count stays at 1 meanwhile, so guards in the destructors
    // reach 2 and leave what they add to this loop.
    while (context->running_events == 1 && !context->destroyed.empty()) {
        const std::unique_ptr<Style> resource = std::move(context->destroyed.front());
        context->destroyed.pop_front();
    }
    --context->running_events;
}

}
