// Texts as the interface gets them: UTF-8, with tags around some of their parts.
#pragma once

#include <map>
#include <string>
#include <vector>

namespace zarnui {

// Stand among the letters for <br/>, and around a paragraph.
constexpr char32_t line_break = U'\u2028', paragraph_break = U'\u2029';

struct Markup {
    using Attributes = std::map<std::string, std::string, std::less<>>;
    struct Span {
        std::string tag, class_name;  // <zarn-color primary> has a class, too
        std::size_t parent;
        Attributes attributes = {};
    };
    struct Piece {
        std::u32string letters;
        std::size_t span;
    };

    // Tags that are never closed end with the text. What is no tag and no entity is shown as it stands.
    explicit Markup(std::string_view text);

    std::vector<Span> spans{1};  // the first is the whole text
    std::vector<Piece> pieces{1};

private:
    void add_tag(std::string_view tag);
};

// Bytes that are no UTF-8 become the replacement character.
std::u32string from_utf8(std::string_view text);
std::string to_utf8(std::u32string_view letters);

}
