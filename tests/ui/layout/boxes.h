// A tree whose nodes are styled by lines of CSS.
#pragma once

#include "ui/layout/assets.h"
#include "ui/layout/stage.h"
#include "ui/layout/tree.h"

#include <deque>

struct Boxes {
    zarnui::Stage stage{.fonts{zarnui::get_asset_path("InterVariable.ttf"), zarnui::get_asset_path("Symbola.ttf")},
                        .size{800, 600}};
    zarnui::Tree tree;
    // A deque, because the tree and the tests hold references to nodes, and emplace_back on a
    // vector could move them. The body is nodes[0], and the others follow in the order of their
    // creation.
    std::deque<zarnui::Node> nodes;
    zarnui::DrawList list;

    Boxes()
    {
        stage.sheet.add("body { font-size: 20px; line-height: 24px } strong { font-weight: bold }"
                        "scrollbarvertical { width: 12px } scrollbarhorizontal { height: 12px }");
        tree.root = &nodes.emplace_back(tree, "body");
    }

    // The style is parsed as a sheet of its own and set on the node property by property, so it
    // doesn't touch the sheet of the stage.
    zarnui::Node& add(zarnui::Node& parent, const std::string& style, std::string_view tag = "div")
    {
        zarnui::StyleSheet sheet;
        sheet.add("* {" + style + "}");
        zarnui::Node& node = nodes.emplace_back(tree, tag);
        for (const auto& [property, value] : sheet.match({tag})) node.set(property, value);
        parent.append(node);
        return node;
    }
    zarnui::Node& add(const std::string& style, std::string_view tag = "div") { return add(*tree.root, style, tag); }

    void frame()
    {
        // Time moves by a fixed step, so animations don't depend on the real clock.
        stage.seconds += 1.0 / 60;
        tree.paint(stage, list);
    }
};
