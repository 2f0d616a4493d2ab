#include "ui/exports/callbacks.h"

#include "mods/files/texts.h"
#include "runtime/mod_heap.h"
#include "ui/elements/events.h"
#include "ui/exports/contexts.h"
#include "ui/exports/mod_interface.h"

namespace zarnui {

using guest::Ptr;

namespace {

// Mods know this layout. What doesn't apply to an event is 0.
struct EventRecord {
    EventType type;
    u32 context;
    f32 x, y;
    u32 detail;
    u32 pressed;
    Ptr<u8> text;
    u32 reserved;
};
static_assert(sizeof(EventRecord) == 32);

}

template <class Payload> static void fill_record(EventRecord& record, const Payload& event)
{
    if constexpr (requires { event.x; }) record.x = event.x, record.y = event.y;
    if constexpr (requires { event.active; }) record.detail = event.active;
    if constexpr (requires { event.phase; }) record.detail = u32(event.phase);
    if constexpr (requires { event.direction; }) record.detail = u32(event.direction);
    if constexpr (requires { event.action; }) record.detail = u32(event.action);
    if constexpr (requires { event.button; }) record.detail = event.button, record.pressed = event.pressed;
    if constexpr (requires { event.text; }) {
        record.detail = u32(event.text.size());
        record.text = zarn::mods::hand_out_text(event.text);
    }
}

static void call_back(const QueuedCallback& queued)
{
    const guest::Local<EventRecord> record;
    record->type = queued.event.type;
    record->context = queued.callback.context.value;
    std::visit([&](const auto& payload) { fill_record(*record, payload); }, queued.event.payload);
    const Ptr<u8> text = record->text;  // the mod may write over the record
    guest::call<void, ResourceId, EventType, u32, u32>(guest::routine_at(queued.callback.callback), queued.resource,
                                                       queued.event.type, record.address, queued.callback.user_data);
    if (text) zarn::free(text.as<void>());
}

void run_mod_callbacks()
{
    const ContextId left_open = try_close_current_context();
    std::deque<QueuedCallback> waiting;
    std::vector<std::pair<ResourceId, UICallback>> done;  // whose click has shown or hidden a screen
    for (const QueuedCallback& queued : take_queued_callbacks()) {
        const ContextId context = queued.callback.context;
        const std::pair heard(queued.resource, queued.callback);
        const bool is_click = queued.event.type == EventType::Click;
        if (is_click && std::ranges::count(done, heard)) continue;  // a double click must not do so twice
        const auto is_of_context = [&](const QueuedCallback& other) { return other.callback.context == context; };
        if (std::ranges::any_of(waiting, is_of_context) || !context.try_open()) {
            waiting.push_back(queued);
            continue;
        }
        const std::vector<ContextId> shown = ModInterface::current->get_shown_contexts();
        if (ContextScope(context).find_resource(queued.resource)) call_back(queued);
        if (is_click && ModInterface::current->get_shown_contexts() != shown) done.push_back(heard);
        try_close_current_context();  // the mod may have closed it, or opened another
    }
    put_back_callbacks(waiting);
    if (!left_open.is_none()) open_context(left_open);
}

}
