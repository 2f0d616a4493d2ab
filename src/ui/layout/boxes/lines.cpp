/*
 * Sets texts and boxes into lines. The constructor flattens the children into one row of pieces
 * and notes in parts which pieces belong to which node. place then takes line after line from that
 * row, measures the boxes on it and gives each piece a pen on the baseline; from these, place_part
 * works out the box of each part's node. Until move_into_parents runs near the end, these places
 * count from the same origin as the corner given to place.
 */
#include "ui/layout/boxes/lines.h"

#include "ui/layout/boxes/layout.h"
#include "ui/layout/text/text.h"

namespace zarnui {

static bool is_text(const Node& node) { return node.tag.empty(); }
static Display display_of(const Node& node) { return node.style.keyword<Display>(Property::Display); }

static bool stands_in_line(const Node& node)
{
    const Display display = display_of(node);
    return is_text(node) || display == Display::Inline || display == Display::InlineBlock || display == Display::InlineFlex ||
           display == Display::InlineTable;
}

std::size_t count_in_lines(std::span<Node* const> children)
{
    std::size_t count = 0;
    bool is_text_alone = true;
    for (const Node* const child : children) {
        if (is_shown_in_flow(*child) && !stands_in_line(*child)) break;
        // Children out of the flow are counted but decide nothing: a text and an absolute box give
        // 0, a text and an inline box before a block give 2.
        is_text_alone &= !is_shown_in_flow(*child) || is_text(*child);
        ++count;
    }
    return is_text_alone ? 0 : count;
}

Lines::Lines(const Node& block, std::span<Node* const> children, const Room& room, float width)
    : block(block), children(children), room(room), width(width)
{
    for (Node* const child : children)
        if (is_shown_in_flow(*child)) add(*child);
}

void Lines::add(Node& node)
{
    const std::size_t index = parts.size();
    const bool is_whole = !is_text(node) && (node.content || display_of(node) != Display::Inline);
    // A blank without width lets the line break beside the box. A block inside an inline box gets
    // breaks instead, and so a line of its own; of two such blocks in a row, the second adds no
    // break before it, which would make an empty line.
    const LinePiece::Kind around = stands_in_line(node) ? LinePiece::Blank : LinePiece::Break;
    if (is_whole && !pieces.empty() && pieces.back().kind != LinePiece::Break) add_piece(around, 0);
    // Pushed before its children are added, which keeps the outermost first. They may make parts
    // grow, so the end is set by index and not through a reference.
    parts.push_back({&node, pieces.size(), 0});
    if (is_text(node)) add_words(node);
    else if (is_whole) add_whole_box(node);
    else add_inline_box(node);
    parts[index].end = pieces.size();
    if (is_whole) add_piece(around, 0);
}

// The blanks without width around boxes are no gaps, so a text after a box keeps its first blank.
bool Lines::is_after_gap() const { return pieces.empty() || pieces.back().kind == LinePiece::Break || pieces.back().is_gap(); }

void Lines::add_words(Node& node)
{
    auto& text = static_cast<Text&>(*node.content);
    const std::vector<Text::Word>& words = text.words_within(width);
    for (std::size_t index = text.skips_first_blank() && is_after_gap(); index < words.size(); ++index) {
        const Text::Word& word = words[index];
        // As letters, the blanks of a text that can't wrap neither break a line nor grow when it
        // is justified.
        const bool stays = word.kind == LinePiece::Blank && !text.can_wrap();
        pieces.push_back({{stays ? LinePiece::Letters : word.kind, word.width}, nullptr, index, text.extent(word)});
    }
}

void Lines::add_inline_box(Node& node)
{
    const Sizing sizing(node, room);
    node.box.has_placed_children = true;
    const Edges edges = node.box.margin + node.box.frame();
    // The edges travel as letters, so they stay with the words next to them: a margin of 4 and a
    // frame of 6 make a piece of 10.
    if (edges.before.x != 0) add_piece(LinePiece::Letters, edges.before.x);
    for (Node* const child : node.children())
        if (is_shown_in_flow(*child)) add(*child);
    if (edges.after.x != 0) add_piece(LinePiece::Letters, edges.after.x);
}

void Lines::add_whole_box(Node& node)
{
    const Sizing sizing(node, room);
    node.box.border_box.size.x = sizing.fitting_width(width);
    add_piece(LinePiece::Letters, node.box.border_box.size.x + sizing.margins(Across));
    pieces.back().box = &node;
}

// A box stands on the baseline with its own, if it has one.
void Lines::measure(Piece& piece) const
{
    if (!piece.box) return;
    const Sizing sizing(*piece.box, room);
    Box& box = piece.box->box;
    // The size and height_is_definite must be set before baseline is asked, which arranges the
    // children by them.
    box.border_box.size.y = sizing.height_for(box.border_box.size.x);
    box.height_is_definite = sizing.given[Downwards].has_value();
    const bool is_block = display_of(*piece.box) == Display::InlineBlock;
    const std::optional<float> own = is_block && piece.box->style.clips() ? std::nullopt : baseline(*piece.box, is_block);
    const float outer = box.border_box.size.y + sizing.margins(Downwards);
    // With an outer height of 30, a margin of 5 above and an own baseline at 12, 17 are above the
    // line's baseline and 13 below; without an own one, all 30 are above.
    const float above = own ? box.margin.before.y + *own : outer;
    piece.extent = {above, outer - above};
}

float Lines::place(Point corner)
{
    const auto align = block.style.keyword<TextAlign>(Property::TextAlign);
    float y = corner.y;
    for (std::size_t next = 0; next < pieces.size();) {
        const LineBreak line = take_line(pieces, next, width);
        const Node* const box = pieces[line.first].box;
        const bool is_block_alone = box && !stands_in_line(*box);
        Extent extent = is_block_alone ? Extent{} : block.letters.in_line(block.style.line_height());
        for (std::size_t i = line.first; i < line.end; ++i) {
            measure(pieces[i]);
            extent.include(pieces[i].extent);
        }
        const auto [before, per_blank] = align_line(pieces, line, width, align);
        Point pen{corner.x + before, y + extent.above};
        // Goes on to next, beyond line.end, so that blanks at the line's end are marked as not
        // shown.
        for (std::size_t i = line.first; i < next; ++i) {
            Piece& piece = pieces[i];
            piece.pen = pen;
            piece.is_shown = i < line.end;
            piece.wider_blanks = per_blank;
            if (piece.is_shown) pen.x += piece.width + (piece.is_gap() ? per_blank : 0);
        }
        y += extent.height();
    }
    std::vector<Node*> placed;
    for (const Part& part : parts) {
        place_part(part);
        placed.push_back(part.node);
    }
    move_into_parents(placed);
    for (Node* const child : children)
        if (child->style.position() == Position::Absolute) child->box.border_box.start = corner;
    return y - corner.y;
}

static void enclose_fragments(Box& box)
{
    Rect& area = box.border_box = {};
    if (box.fragments.empty()) return;
    // The edge pieces included the margins, which are no part of the border box. A single fragment
    // is both first and last: 80 wide at 100 with margins of 10 and 5, it becomes 65 wide at 110.
    box.fragments.front().start.x += box.margin.before.x;
    box.fragments.front().size.x -= box.margin.before.x;
    box.fragments.back().size.x -= box.margin.after.x;
    area = box.fragments.front();
    for (const Rect& fragment : box.fragments) area = area.united(fragment);
    for (Rect& fragment : box.fragments) fragment.start = fragment.start - area.start;
}

void Lines::place_part(const Part& part)
{
    Node& node = *part.node;
    Box& box = node.box;
    // Compares with this node, since the first piece of an inline box may be a box inside it.
    if (part.first < part.end && pieces[part.first].box == &node) {
        const Piece& piece = pieces[part.first];
        box.border_box.start = piece.pen + Point{box.margin.before.x, box.margin.before.y - piece.extent.above};
        return;
    }

    // Letters may be higher than their line, but what lies behind them must not cover the one above.
    const Edges frame = box.frame();
    const float line_height = node.style.line_height();
    const Extent reach = node.letters.height() > line_height ? node.letters.in_line(line_height) : node.letters;
    std::vector<Text::Line> lines;
    box.fragments.clear();
    const Piece* last = nullptr;
    for (std::size_t i = part.first; i < part.end; ++i) {
        const Piece& piece = pieces[i];
        if (!piece.is_shown) continue;
        const float end = piece.pen.x + piece.width + (piece.is_gap() ? piece.wider_blanks : 0);
        // Pieces of one line share the height of their pen, so another height begins a new
        // fragment.
        if (!last || last->pen.y != piece.pen.y) {
            const float top = piece.pen.y - reach.above - frame.before.y;
            box.fragments.push_back({{piece.pen.x, top}, {0, reach.height() + frame.sum().y}});
            lines.push_back({piece.word, piece.word, 0, piece.pen, piece.wider_blanks});
        }
        box.fragments.back().size.x = lines.back().width = end - box.fragments.back().start.x;
        lines.back().end_word = piece.word + 1;
        last = &piece;
    }
    enclose_fragments(box);
    // This has to come after enclose_fragments, which sets the corner, and before
    // move_into_parents, which may change it.
    for (Text::Line& line : lines) line.pen = line.pen - box.border_box.start;
    if (is_text(node)) static_cast<Text&>(*node.content).place(std::move(lines), box.border_box.size.x);
}

}
