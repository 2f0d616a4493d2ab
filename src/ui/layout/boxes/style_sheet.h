// Rules that give properties to all boxes of a kind, written as in CSS.
//
// Selectors know tags, one class, ancestors, :hover, :active and :not(:active). What isn't understood is left out.
#pragma once

#include "ui/layout/boxes/properties.h"

#include <map>
#include <optional>
#include <string_view>

namespace zarnui {

// What a selector looks at.
struct Subject {
    std::string_view tag, class_name = {};
    bool hovered = false, active = false;
    const Subject* parent = nullptr;
};

class StyleSheet {
public:
    std::map<std::string, Color, std::less<>> color_names;

    void add(std::string_view text);  // its rules win over earlier ones that are as specific
    Properties match(const Subject& subject) const;

private:
    struct Selector {
        std::string tag, class_name;  // empty: any
        bool hovered = false, active = false, inactive = false;

        bool matches(const Subject& subject) const;
    };
    struct Rule {
        std::vector<Selector> path;  // the outermost first
        int specificity = 0;
        Properties properties;

        bool matches(const Subject& subject) const;
    };

    void add_rule(std::string_view selectors, const Properties& properties);
    void declare(Properties& properties, std::string_view name, const std::vector<std::string_view>& words) const;
    std::optional<Value> read_value(Property property, std::string_view keywords, std::string_view word) const;

    std::vector<Rule> rules;  // the strongest last
};

// As a sheet would set them, one a line. Those of all sides are told once where they are equal.
std::vector<std::string> describe(const Properties& properties);

}
