#include "ui/layout/tree.h"

#include "ui/layout/boxes/layout.h"
#include "ui/layout/painting/canvas.h"
#include "ui/layout/stage.h"

namespace zarnui {

void Tree::restyle(Stage& stage, Node& node, bool parent_changed, bool parent_matched)
{
    const Node* const parent = node.parent();
    const bool matches = std::exchange(node.needs_matching, false) || parent_matched;
    bool changes = std::exchange(node.needs_restyling, false) || parent_changed;
    node.subject.parent = parent ? &parent->subject : nullptr;
    if (matches && !node.tag.empty()) {
        const Properties before = std::exchange(node.from_sheet, stage.sheet.match(node.subject));
        if (before != node.from_sheet) changes = needs_layout = true;
    }
    if (changes) {
        node.style = parent ? ComputedStyle::below(parent->style) : ComputedStyle();
        node.style.apply(node.from_sheet, stage.dp());
        node.style.apply(node.own, stage.dp());
        node.letters = stage.fonts.extent(node.style.number(Property::FontSize));
        if (node.content) {
            node.content->restyle(node, stage);
            needs_layout |= !node.box.fragments.empty();  // only the layout knows the lines that it shares with others
        }
        needs_ordering = true;
    }
    for (Node* const child : node.children()) restyle(stage, *child, changes, matches);
}

void Tree::lay_out(Stage& stage)
{
    const bool was_resized = std::exchange(size, stage.size) != stage.size;
    const uint64_t version = stage.images.version();
    if (std::exchange(images_version, version) != version || was_resized) root->refresh(true);

    if (std::exchange(needs_restyling, false)) restyle(stage, *root, false, false);
    if (std::exchange(needs_layout, false)) {
        lay_out_boxes(*root, stage);
        needs_ordering = true;
    }
    if (size.y > 0)
        for (const Reveal& wish : std::exchange(reveals, {})) reveal(wish);
    if (std::exchange(needs_ordering, false)) {
        order.build(*root, stage);
        needs_painting = true;
    }
}

void Tree::paint(Stage& stage, DrawList& list)
{
    glide(stage.seconds - std::exchange(last_seconds, stage.seconds));
    lay_out(stage);
    needs_painting |= std::exchange(inspected_hovered, stage.inspects_hovered) != stage.inspects_hovered;
    if (!needs_painting) return;
    follow_pointer();  // something else may have come under it
    lay_out(stage);

    static std::atomic<uint64_t> paintings = 0;
    const std::vector<DrawList::Run> shown = std::exchange(list.runs, {});  // keeps the textures that are still needed
    list.vertices.clear();
    list.indices.clear();
    list.version = ++paintings;
    Canvas canvas(list, stage.fonts);
    order.paint(stage, canvas, hovered_bar, {grip.node, grip.axis});
    if (drags_copy()) order.paint_copy(*draggable, *pointer - press_position, stage, canvas);
    if (stage.inspects_hovered && hovered()) inspect(*hovered(), stage, canvas);
    needs_painting = false;
}

Desktop::Wishes Tree::wishes() const
{
    Desktop::Wishes wishes;
    if (hovered()) wishes.cursor = hovered_bar.node ? Cursor::None : hovered()->style.keyword<Cursor>(Property::Cursor);
    if (focused_field()) wishes.typing_area = Rect{focused()->corner(), focused()->box.border_box.size};
    return wishes;
}

// Of a node that leaves the tree, and of all below it. They are told nothing.
void Tree::forget(const Node& node)
{
    const auto leaves = [&](const Node* other) { return node.holds(other); };
    for (Chain* const chain : {&focus_chain, &hover_chain}) {
        if (leaves(chain->leaf)) chain->leaf = node.parent();
        std::erase_if(chain->told, leaves);
    }
    for (Node** const remembered : {&key_receiver, &pressed, &draggable, &hovered_bar.node, &grip.node})
        if (leaves(*remembered)) *remembered = nullptr;
    std::erase_if(glides, [&](const Glide& glide) { return leaves(glide.node); });
    std::erase_if(reveals, [&](const Reveal& wish) { return leaves(wish.node); });
    needs_layout = true;
}

bool Tree::send(Node& target, NodeEvent event)
{
    std::vector<Node*> path{&target};
    while (event.kind <= NodeEvent::Key && path.back()->parent()) path.push_back(path.back()->parent());
    for (Node* const node : path) {
        event.at_target = node == &target;
        if (node->sink) node->sink->on_event(event);
        if (event.stopped) return false;
    }
    return true;
}

// Each step looks at the chain anew, since whoever is told may move it again.
void Tree::move(Chain& chain, Node* leaf)
{
    chain.leaf = leaf;
    for (;;) {
        const auto left =
            std::find_if(chain.told.rbegin(), chain.told.rend(), [&](Node* node) { return !node->holds(chain.leaf); });
        const bool joins = left == chain.told.rend();
        Node* next = joins ? nullptr : *left;
        for (Node* node = chain.leaf; joins && node; node = node->parent())
            if (!std::ranges::count(chain.told, node)) next = node;
        if (!next) return;

        if (joins) chain.told.push_back(next);
        else std::erase(chain.told, next);
        if (&chain == &hover_chain) mark_state(*next, &Subject::hovered, joins);
        needs_painting = true;
        send(*next, {joins ? chain.joins : chain.leaves});
    }
}

void Tree::mark_state(Node& node, bool Subject::* state, bool on)
{
    node.subject.*state = on;
    node.needs_matching = needs_restyling = true;
}

bool Tree::focus(Node& node)
{
    if (!root->holds(&node) || !node.accepts_focus()) return false;
    if (focused() != &node) scroll_into_view(node, false);  // first, since it may ask for more when it hears of the focus
    move(focus_chain, &node);
    return true;
}

void Tree::blur() { move(focus_chain, nullptr); }

static void add_tab_stops(Node& node, std::vector<Node*>& stops)
{
    if (!node.is_visible() || node.disabled) return;
    if (node.is_tab_stop()) stops.push_back(&node);
    for (Node* const child : node.children()) add_tab_stops(*child, stops);
}

std::vector<Node*> Tree::tab_stops() const
{
    std::vector<Node*> stops;
    add_tab_stops(*root, stops);
    return stops;
}

}
