// Tables: rows of cells, whose columns are as wide as they need.
//
// What is no row stands in one with its neighbours, and what is no cell counts as one.
#pragma once

#include "ui/layout/boxes/sizing.h"

namespace zarnui {

class Table {
public:
    Table(Node& table, const Room& room);

    float narrowest() const { return sum(&Column::least) + all_gaps(Across); }
    float widest() const { return sum(&Column::most) + all_gaps(Across); }
    float arrange(float width, std::optional<float> height);  // gives the height that it takes

private:
    struct Row {
        Node* node;  // null where there is none around its cells
        const Node* parent;
        std::vector<Sizing> cells = {};
        float height = 0;
    };
    struct Column {
        float least = 0, wanted = 0, most = 0;  // those that were given a width want that, the others their least
        bool has_width = false;
        float width = 0;
    };

    void add_parts(Node& parent);
    void add_cell(Row& row, Node& node);
    Column& column_at(std::size_t index);
    static void want_width(Column& column, std::optional<float> width);
    void fit_columns(float room_for_all);
    void fit_row(Row& row);

    float sum(float Column::* size) const;
    float all_gaps(Axis axis) const;

    Node& table;
    const Room room;
    const Point gaps;
    std::vector<Node*> groups, column_nodes;
    std::vector<Row> rows;
    std::vector<Column> columns;
};

}
