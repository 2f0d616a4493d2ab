/*
 * Keeps a node's links, properties and content. Changes to these compute no styles or places:
 * through refresh they mark the node and its tree as in need of new styles and, where boxes may
 * move, a new layout. Whether a node is shown or accepts the focus is read from the properties,
 * its own before the sheet's, and from the nodes above it.
 */
#include "ui/layout/boxes/node.h"

#include "ui/layout/painting/picture.h"
#include "ui/layout/text/text.h"
#include "ui/layout/text/text_field.h"
#include "ui/layout/tree.h"

namespace zarnui {

Node::Node(Tree& tree, std::string_view tag_name, EventSink* sink) : tree(tree), tag(tag_name), sink(sink), subject{tag}
{
    if (tag == "img" || tag == "svg") content = std::make_unique<Picture>(tag == "svg");
    if (tag == "input") content = std::make_unique<TextField>();
}

Node::~Node()
{
    detach();
    if (tree.root == this) tree.root = nullptr;
    // Children belong to others and live on. The text node is freed after this body, and without a
    // parent it doesn't touch child_nodes.
    for (Node* const child : child_nodes) child->parent_node = nullptr;
}

void Node::append(Node& child)
{
    if (child.parent_node) std::erase(child.parent_node->child_nodes, &child);
    child.parent_node = this;
    child_nodes.push_back(&child);
    child.needs_matching = true;
    child.refresh(true);
}

void Node::detach()
{
    tree.forget(*this);
    if (parent_node) std::erase(std::exchange(parent_node, nullptr)->child_nodes, this);
}

bool Node::holds(const Node* node) const
{
    while (node && node != this) node = node->parent_node;
    return node;
}

void Node::refresh(bool moves)
{
    needs_restyling = tree.needs_restyling = true;
    // Adds to an earlier wish for a layout instead of replacing it.
    tree.needs_layout |= moves;
}

void Node::set(Property property, const Value& value)
{
    if (own.set(property, value)) refresh(moves_boxes(property));
}

void Node::clear(Property property)
{
    if (own.clear(property)) refresh(moves_boxes(property));
}

const Value* Node::find(Property property) const
{
    const Value* const value = own.find(property);
    return value ? value : from_sheet.find(property);
}

Properties Node::properties() const
{
    Properties all = from_sheet;
    all.set_all(own);
    return all;
}

void Node::set_markup(std::string_view markup)
{
    if (!text_node) {
        text_node = std::make_unique<Node>(tree, "");
        append(*text_node);
        // Brings the text to the front and keeps the others in order: a, b, text becomes text, a,
        // b.
        std::rotate(child_nodes.begin(), child_nodes.end() - 1, child_nodes.end());
    } else if (static_cast<const Text&>(*text_node->content).source == markup) {
        return;
    }
    text_node->content = std::make_unique<Text>(markup);
    text_node->refresh(true);
}

std::optional<std::string> Node::find_text_attribute(std::string_view name, Point position) const
{
    if (!text_node) return {};
    return static_cast<const Text&>(*text_node->content).find_attribute(name, tree.order.to_local(*text_node, position));
}

void Node::set_source(std::string_view source)
{
    if (std::exchange(picture_source, source) != source) refresh(true);
}

TextField* Node::field() const { return dynamic_cast<TextField*>(content.get()); }

template <class T> std::optional<T> Node::find_keyword(Property property) const
{
    // get_if accepts null, so a property that is not set and one that holds no keyword both give
    // nothing.
    const Keyword* const keyword = std::get_if<Keyword>(find(property));
    return keyword ? std::optional(T(*keyword)) : std::nullopt;
}

bool Node::is_visible() const
{
    return find_keyword<Display>(Property::Display) != Display::None &&
           find_keyword<Visibility>(Property::Visibility) != Visibility::Hidden;
}

// The walk has to end at the tree's root, so nothing in a detached branch is shown.
bool Node::is_shown() const { return is_visible() && (parent_node ? parent_node->is_shown() : this == tree.root); }

bool Node::accepts_focus() const
{
    const std::optional<bool> accepts = find_keyword<bool>(Property::Focus);
    // The nearest node upwards that says something decides; if none does, the focus is accepted.
    return accepts ? *accepts : !parent_node || parent_node->accepts_focus();
}

bool Node::is_tab_stop() const { return find_keyword<TabIndex>(Property::TabIndex) == TabIndex::Auto && accepts_focus(); }

Point Node::corner() const
{
    // A start of 30 in a parent at 100 that is scrolled by 20 gives 110.
    return box.border_box.start + (parent_node ? parent_node->corner() - parent_node->scroll : Point{});
}

}
