/*
 * Lays out a table in two phases. The constructor sorts the nodes into groups, columns, rows and
 * cells and gathers the widths that each column's cells need, which is enough to tell how narrow
 * or wide the table can be. Then arrange shares a width among the columns, finds the row heights
 * that follow from it, stretches the rows to a given height and writes the boxes. Cells meet their
 * column by index alone, so the order in which nodes are visited decides where they stand.
 */
#include "ui/layout/boxes/table.h"

#include "ui/layout/boxes/layout.h"

namespace zarnui {

Table::Table(Node& table, const Room& room)
    : table(table), room(room), gaps{gap(table, Across, room), gap(table, Downwards, room)}
{
    add_parts(table);
    // Leaves least <= wanted <= most in each column, which fit_columns needs to grow from one to
    // the next.
    for (Column& column : columns) {
        column.wanted = std::max(column.wanted, column.least);
        column.most = column.has_width ? column.wanted : std::max(column.most, column.least);
    }
}

void Table::add_parts(Node& parent)
{
    for (Node* const child : parent.children()) {
        if (!is_shown_in_flow(*child)) continue;
        const auto display = child->style.keyword<Display>(Property::Display);
        const bool is_column = display == Display::TableColumn || display == Display::TableColumnGroup;
        // A column group with children is entered like a row group, so that its columns are
        // counted one by one; an empty one stands for a single column.
        const bool is_group = display == Display::TableRowGroup || (is_column && !child->children().empty());
        const bool is_cell = !is_group && !is_column && display != Display::TableRow;
        if (is_cell) {
            // Loose cells share a row until another row comes between them or the parent changes:
            // cell, cell, row, cell makes three rows.
            if (rows.empty() || rows.back().node || rows.back().parent != &parent) rows.push_back({nullptr, &parent});
            add_cell(rows.back(), *child);
            continue;
        }
        child->box.has_placed_children = true;
        child->box.border_box = {};
        if (is_group) {
            groups.push_back(child);
            add_parts(*child);
        } else if (is_column) {
            column_nodes.push_back(child);
            // Asking for the column makes it, so columns reaches at least as far as column_nodes,
            // which arrange relies on.
            want_width(column_at(column_nodes.size() - 1), resolve(child->style.length(Property::Width), room[Across]));
        } else {
            rows.push_back({child, &parent});
            for (Node* const cell : child->children())
                if (is_shown_in_flow(*cell)) add_cell(rows.back(), *cell);
        }
    }
}

Table::Column& Table::column_at(std::size_t index)
{
    if (columns.size() <= index) columns.resize(index + 1);
    return columns[index];
}

void Table::want_width(Column& column, std::optional<float> width)
{
    column.has_width |= width.has_value();
    column.wanted = std::max(column.wanted, width.value_or(0));
}

void Table::add_cell(Row& row, Node& node)
{
    const Sizing& cell = row.cells.emplace_back(node, room);
    node.box.margin = {};
    Column& column = column_at(row.cells.size() - 1);
    column.least = std::max(column.least, cell.limited(Across, cell.narrowest()));
    if (cell.given[Across]) want_width(column, cell.limited(Across, *cell.given[Across]));
    else column.most = std::max(column.most, cell.limited(Across, cell.widest()));
}

float Table::sum(float Column::* size) const
{
    float all = 0;
    for (const Column& column : columns) all += column.*size;
    return all;
}

float Table::all_gaps(Axis axis) const
{
    const std::size_t count = axis == Across ? columns.size() : rows.size();
    // Counting at least one keeps the unsigned subtraction from wrapping in an empty table. Three
    // columns 4 apart give 8.
    return gaps[axis] * float(std::max<std::size_t>(count, 1) - 1);
}

// Columns grow from their least widths to those that were given, then to what they hold. The rest goes to those that were given
// none, if there are any.
void Table::fit_columns(float room_for_all)
{
    // Say A needs 20 and was given 100, and B needs 30 and could fill 90. In 100 the share is
    // 50/80, so A gets 70 and B 30. In 160 it is 30/60, for 100 and 60. In 250 both reach their
    // most and B alone takes the 60 left.
    const bool is_scarce = room_for_all <= sum(&Column::wanted);
    const auto from = is_scarce ? &Column::least : &Column::wanted, to = is_scarce ? &Column::wanted : &Column::most;
    const float range = sum(to) - sum(from);
    const float share = range > 0 ? std::clamp((room_for_all - sum(from)) / range, 0.f, 1.f) : 0;
    const bool all_have_widths = std::ranges::all_of(columns, &Column::has_width);
    float growing = 0;
    for (Column& column : columns) {
        column.width = column.*from + (column.*to - column.*from) * share;
        if (all_have_widths || !column.has_width) growing += column.width;
    }
    const float spare = room_for_all - sum(&Column::width);
    if (spare <= 0 || growing <= 0) return;
    for (Column& column : columns)
        if (all_have_widths || !column.has_width) column.width += spare * column.width / growing;
}

// The first lines of its cells stand on one baseline.
void Table::fit_row(Row& row)
{
    const auto own_baseline = [](const Sizing& cell) {
        const Box& box = cell.node->box;
        return baseline(*cell.node, false).value_or(box.border_box.size.y - box.frame().after.y);
    };
    Extent extent;
    for (std::size_t i = 0; i < row.cells.size(); ++i) {
        const Sizing& cell = row.cells[i];
        Box& box = cell.node->box;
        // The size has to be set before own_baseline is asked, which falls back on the box's
        // height.
        box.border_box.size = {columns[i].width, cell.height_for(columns[i].width)};
        box.height_is_definite = false;
        const float above = own_baseline(cell);
        extent.include({above, box.border_box.size.y - above});
    }
    // Needs the lowest baseline of the whole row, hence a second pass. Cells with 10 above and 30
    // below, and 20 above and 5 below, make a row of 50, and the first gets 10 more padding at its
    // top.
    for (const Sizing& cell : row.cells) cell.node->box.padding.before.y += extent.above - own_baseline(cell);
    const auto given = row.node ? resolve(row.node->style.length(Property::Height), room[Downwards]) : std::nullopt;
    row.height = std::max(extent.height(), given.value_or(0));
}

static void add_area(Node& group, const Rect& area)
{
    Rect& whole = group.box.border_box;
    // Uniting with an empty box would stretch the area to that box's corner.
    whole = whole.is_empty() ? area : whole.united(area);
}

float Table::arrange(float width, std::optional<float> height)
{
    fit_columns(width - all_gaps(Across));
    float taken = 0;
    for (Row& row : rows) {
        fit_row(row);
        taken += row.height;
    }
    const float spare = height.value_or(0) - all_gaps(Downwards) - taken;
    // Rows grow in proportion: 20 and 40 with a gap of 5 in a height of 125 leave 60 spare, so
    // both double.
    const float growth = spare > 0 && taken > 0 ? 1 + spare / taken : 1;

    const Point corner = table.box.frame().before;
    std::vector<Node*> placed = groups;
    Point pen = corner;
    for (Row& row : rows) {
        row.height *= growth;
        const Rect area{pen, {width, row.height}};
        if (row.node) {
            row.node->box.border_box = area;
            placed.push_back(row.node);
        }
        if (const auto group = std::ranges::find(groups, row.parent); group != groups.end()) add_area(**group, area);
        for (std::size_t i = 0; i < row.cells.size(); ++i) {
            Node* const cell = row.cells[i].node;
            cell->box.border_box = {pen, {columns[i].width, row.height}};
            placed.push_back(cell);
            pen.x += columns[i].width + gaps.x;
        }
        pen = {corner.x, pen.y + row.height + gaps.y};
    }

    const float all = taken * growth + all_gaps(Downwards);
    pen = corner;
    for (std::size_t i = 0; i < column_nodes.size(); ++i) {
        Node* const column = column_nodes[i];
        column->box.border_box = {pen, {columns[i].width, all}};
        placed.push_back(column);
        if (column->parent() != &table) add_area(*column->parent(), column->box.border_box);
        pen.x += columns[i].width + gaps.x;
    }
    // Until here the boxes are all measured from the table's corner, which lets rows and columns
    // be united into their groups.
    move_into_parents(placed);
    return all;
}

}
