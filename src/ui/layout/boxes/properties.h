// What a style can say about a box. Mods pass the numbers of these enumerations.
#pragma once

#include "ui/layout/geometry.h"

#include <cstdint>
#include <string>
#include <variant>
#include <vector>

namespace zarnui {

enum class Unit : uint32_t { Px, Dp, Percent, None, Auto };  // a dp is a 1080th of the window's height, or less in narrow ones
enum class Visibility : uint32_t { Visible, Hidden };
enum class Position : uint32_t { Absolute, Relative, Static };
enum class Display : uint32_t {
    None,
    Block,
    Inline,
    InlineBlock,
    FlowRoot,
    Flex,
    InlineFlex,
    Table,
    InlineTable,
    TableRow,
    TableRowGroup,
    TableColumn,
    TableColumnGroup,
    TableCell,
};
enum class JustifyContent : uint32_t { FlexStart, FlexEnd, Center, SpaceBetween, SpaceAround, SpaceEvenly };
enum class AlignItems : uint32_t { FlexStart, FlexEnd, Center, Baseline, Stretch };
enum class FlexDirection : uint32_t { Row, Column, RowReverse, ColumnReverse };
enum class Overflow : uint32_t { Visible, Hidden, Auto, Scroll };
enum class Cursor : uint32_t { None, Pointer };
enum class FontStyle : uint32_t { Normal, Italic };
enum class TextAlign : uint32_t { Left, Right, Center, Justify };
enum class WhiteSpace : uint32_t { Normal, Pre, Nowrap, PreWrap, PreLine };
enum class OverflowWrap : uint32_t { Normal, Anywhere };
enum class TextTransform : uint32_t { None, Capitalize, Uppercase, Lowercase };
enum class Drag : uint32_t { None, Drag, DragDrop, Block, Clone };
enum class TabIndex : uint32_t { None, Auto };
enum class PointerEvents : uint32_t { None, Auto };
enum class NavDirection : uint32_t { Up, Right, Down, Left };

// Sorted by the kind of their values. Sides go left, top, right, bottom; corners clockwise from the top left.
enum class Property : uint8_t {
    // clang-format off
    Left, Top, Right, Bottom,
    Width, Height, MinWidth, MinHeight, MaxWidth, MaxHeight,
    PaddingLeft, PaddingTop, PaddingRight, PaddingBottom,
    MarginLeft, MarginTop, MarginRight, MarginBottom,
    BorderLeftWidth, BorderTopWidth, BorderRightWidth, BorderBottomWidth,
    TopLeftRadius, TopRightRadius, BottomRightRadius, BottomLeftRadius,
    ColumnGap, RowGap, FlexBasis, FlexGrow, FlexShrink, Opacity,
    FontSize, LetterSpacing, LineHeight,

    Position, Display, OverflowX, OverflowY, FlexDirection, JustifyContent, AlignItems,
    Visibility, Drag, TabIndex, Focus, Cursor, PointerEvents,
    FontStyle, FontWeight, TextAlign, WhiteSpace, OverflowWrap, TextTransform,

    BackgroundColor, BorderLeftColor, BorderTopColor, BorderRightColor, BorderBottomColor, ImageColor, Color,

    Transform,
    NavUp, NavRight, NavDown, NavLeft,  // whether the key leads anywhere, or "#" and the id of its target
    // clang-format on
};

constexpr Property operator+(Property first, int count) { return Property(int(first) + count); }

struct Color {
    uint8_t r = 0, g = 0, b = 0, a = 0;

    bool operator==(const Color&) const = default;
};

struct Length {
    float value = 0;
    Unit unit = Unit::None;  // none: a plain number

    bool is_auto() const { return unit == Unit::Auto; }
    float of(float whole) const { return unit == Unit::Percent ? value * whole / 100 : value; }
    bool operator==(const Length&) const = default;
};

constexpr Length automatic{0, Unit::Auto};

using Keyword = uint16_t;

struct TransformStep {
    enum Kind { Translate, Scale, Rotate } kind;
    Point amount;  // of a rotation: degrees in x
    Unit unit = Unit::None;

    bool operator==(const TransformStep&) const = default;
};
using Transform = std::vector<TransformStep>;

using Value = std::variant<Length, Keyword, Color, std::string, Transform>;

class Properties {
    std::vector<std::pair<Property, Value>> values;

public:
    bool set(Property property, const Value& value);  // true when that changed something
    void set_all(const Properties& others);
    bool clear(Property property);
    const Value* find(Property property) const;
    template <class T> const T* find(Property property) const { return std::get_if<T>(find(property)); }

    auto begin() const { return values.begin(); }
    auto end() const { return values.end(); }
    bool operator==(const Properties&) const = default;
};

// A value for each property, with lengths in pixels or percent.
class ComputedStyle {
    static constexpr auto first_keyword = std::size_t(Property::Position), first_color = std::size_t(Property::BackgroundColor);

    std::array<Length, first_keyword> lengths{};
    std::array<Keyword, first_color - first_keyword> keywords{};
    std::array<Color, std::size_t(Property::Transform) - first_color> colors{};

    void set(Property property, const Value& value, float dp);
    void copy(Property property, const ComputedStyle& from);

public:
    ComputedStyle();
    static ComputedStyle below(const ComputedStyle& parent);  // what a child has before its own properties
    void apply(const Properties& properties, float dp);

    Length length(Property property) const { return lengths[std::size_t(property)]; }
    float number(Property property) const { return length(property).value; }
    template <class T> T keyword(Property property) const { return T(keywords[std::size_t(property) - first_keyword]); }
    Color color(Property property) const { return colors[std::size_t(property) - first_color]; }

    bool is_displayed() const { return keyword<Display>(Property::Display) != Display::None; }
    Position position() const { return keyword<Position>(Property::Position); }
    Overflow overflow(Axis axis) const { return keyword<Overflow>(Property::OverflowX + axis); }
    bool clips() const { return overflow(Across) != Overflow::Visible || overflow(Downwards) != Overflow::Visible; }
    float line_height() const;
};

float tamed(float number);            // finite, and small enough to compute with
bool moves_boxes(Property property);  // else a change of it only needs painting

}
