// What a tree does with the pointer and with keys.

#include "ui/layout/stage.h"
#include "ui/layout/text/text_field.h"
#include "ui/layout/tree.h"

namespace zarnui {

void Tree::input(Stage& stage, const InputEvent& event)
{
    lay_out(stage);
    std::visit([&](const auto& kind) { handle(stage, kind); }, event);
}

void Tree::follow_pointer()
{
    const PaintOrder::Hit hit = pointer ? order.hit(*pointer) : PaintOrder::Hit{};
    needs_painting |= std::exchange(hovered_bar, hit.bar) != hit.bar;
    move(hover_chain, hit.node);
}

void Tree::point_into_field(Node& node, bool selects)
{
    if (!node.field() || node.disabled) return;
    node.field()->point(order.to_local(node, *pointer).x - node.box.content_area().start.x, selects);
    needs_painting = true;
}

static Drag drag_of(const Node& node) { return node.style.keyword<Drag>(Property::Drag); }

bool Tree::drags_copy() const { return draggable && dragging && pointer && drag_of(*draggable) == Drag::Clone; }

void Tree::handle(Stage&, const PointerMoved& event)
{
    pointer = event.position;
    if (grip.node) return drag_bar();
    if (pressed) point_into_field(*pressed, true);
    follow_pointer();

    constexpr float trembling = 3;  // pixels that a click may slip
    const Point slip = event.position - press_position;
    if (draggable && !dragging && std::hypot(slip.x, slip.y) > trembling) {
        dragging = true;
        send(*draggable, {NodeEvent::DragStart, press_position});
    }
    if (draggable && dragging) send(*draggable, {NodeEvent::Drag, event.position});
    needs_painting |= drags_copy();
}

// What is held is dragged on, also outside of the window.
void Tree::handle(Stage&, const PointerLeft& event)
{
    if (event.is_elsewhere || (!pressed && !grip.node)) drop_pointer();
}

void Tree::drop_pointer()
{
    release(nullptr);
    pointer.reset();
    follow_pointer();
}

void Tree::handle(Stage&, const PointerButton& event)
{
    const bool is_main = event.button == 0;
    pointer = event.position;
    follow_pointer();
    if (is_main && event.pressed && hovered_bar.node) return grip_bar();
    Node* const target = hovered();
    if (is_main && event.pressed && target) press(*target);
    if (target && !grip.node)
        send(*target, {event.pressed ? NodeEvent::Press : NodeEvent::Release, event.position, event.button});
    if (is_main && !event.pressed) release(target);
}

void Tree::press(Node& target)
{
    pressed = &target;
    press_position = *pointer;
    dragging = false;
    for (Node* node = &target; node; node = node->parent()) mark_state(*node, &Subject::active, true);
    point_into_field(target, false);

    for (draggable = &target; draggable && drag_of(*draggable) == Drag::None;) draggable = draggable->parent();
    if (draggable && drag_of(*draggable) == Drag::Block) draggable = nullptr;

    Node* stop = &target;
    while (stop && (stop->disabled || !stop->is_tab_stop())) stop = stop->parent();
    move(focus_chain, stop);
}

// A click goes to the innermost node that was both pressed and released on.
void Tree::release(Node* target)
{
    needs_painting |= drags_copy();
    needs_painting |= std::exchange(grip, {}).node != nullptr;
    Node* clicked = std::exchange(pressed, nullptr);
    Node* const dragged = std::exchange(draggable, nullptr);
    for (Node* node = clicked; node; node = node->parent()) mark_state(*node, &Subject::active, false);
    while (clicked && !clicked->holds(target)) clicked = clicked->parent();

    const bool was_dragging = std::exchange(dragging, false);
    if (was_dragging && dragged) send(*dragged, {NodeEvent::DragEnd, pointer.value_or(press_position)});
    if (!was_dragging && clicked) send(*clicked, {NodeEvent::Click, pointer.value_or(press_position)});
}

TextField* Tree::focused_field() const
{
    return focused() && !focused()->disabled && focused()->is_shown() ? focused()->field() : nullptr;
}

void Tree::finish_edit(const std::string& text_before)
{
    focused()->refresh(false);
    if (focused()->field()->text() != text_before) send(*focused(), {NodeEvent::Change});
}

void Tree::handle(Stage&, const TextTyped& event)
{
    TextField* const field = focused_field();
    if (!field) return;
    const std::string before = field->text();
    field->type(event.text);
    finish_edit(before);
}

void Tree::handle(Stage& stage, const KeyPressed& event)
{
    if (focused()) scroll_into_view(*focused(), false);
    if (TextField* const field = focused_field()) {
        const std::string before = field->text();
        if (field->press(event, stage.desktop)) return finish_edit(before);
    }
    Node* const receiver = key_receiver ? key_receiver : root;
    Node* const target = focused() && focused() != root ? focused() : receiver;
    if (!send(*target, {.kind = NodeEvent::Key, .key = event.key})) return;

    const bool accepts = event.key == SDLK_RETURN || event.key == SDLK_KP_ENTER || event.key == SDLK_SPACE;
    if (accepts && target == focused() && target->is_tab_stop() && target->is_shown()) send(*target, {NodeEvent::Click});
    if (event.key == SDLK_TAB) step_focus(event.shift ? -1 : 1);
}

void Tree::step_focus(int step)
{
    std::vector<Node*> stops = tab_stops();
    if (stops.empty()) return;
    if (step < 0) std::ranges::reverse(stops);
    const auto current = std::ranges::find(stops, focused());
    focus(stops.end() - current > 1 ? *current[1] : *stops.front());
}

}
