#include "ui/layout/text/markup.h"

#include <algorithm>

#include <glib.h>

namespace zarnui {

static char32_t take_letter(std::string_view& text)
{
    constexpr char32_t replacement = U'\uFFFD';
    const gunichar letter = g_utf8_get_char_validated(text.data(), gssize(text.size()));
    const bool is_valid = g_unichar_validate(letter);
    text.remove_prefix(is_valid ? std::size_t(g_unichar_to_utf8(letter, nullptr)) : 1);
    return is_valid ? letter : replacement;
}

std::u32string from_utf8(std::string_view text)
{
    std::u32string letters;
    while (!text.empty()) letters += take_letter(text);
    return letters;
}

std::string to_utf8(std::u32string_view letters)
{
    std::string text;
    char bytes[6];
    for (const char32_t letter : letters) text.append(bytes, std::size_t(g_unichar_to_utf8(letter, bytes)));
    return text;
}

static char32_t take_letter_or_entity(std::string_view& text)
{
    constexpr std::pair<std::string_view, char32_t> entities[] = {
        {"&lt;", '<'}, {"&gt;", '>'}, {"&amp;", '&'}, {"&quot;", '"'}};
    for (const auto& [entity, letter] : entities) {
        if (!text.starts_with(entity)) continue;
        text.remove_prefix(entity.size());
        return letter;
    }
    return take_letter(text);
}

Markup::Markup(std::string_view text)
{
    while (!text.empty()) {
        const bool opens = text.size() > 1 && text[0] == '<' && (g_ascii_isalpha(text[1]) || text[1] == '/');
        const std::size_t end = opens ? text.find_first_of("<>", 1) : text.npos;
        if (end != text.npos && text[end] == '>') {
            add_tag(text.substr(1, end - 1));
            text.remove_prefix(end + 1);
        } else {
            pieces.back().letters += take_letter_or_entity(text);
        }
    }
}

static std::string without_entities(std::string_view text)
{
    std::u32string letters;
    while (!text.empty()) letters += take_letter_or_entity(text);
    return to_utf8(letters);
}

static Markup::Attributes read_attributes(std::string_view text)
{
    constexpr std::string_view blanks = " \t\r\n/";
    const auto take = [&](std::size_t end) {
        const std::string_view taken = text.substr(0, end);
        text.remove_prefix(std::min(taken.size() + 1, text.size()));
        return std::string(taken);
    };
    Markup::Attributes attributes;
    while (text.find_first_not_of(blanks) != text.npos) {
        text.remove_prefix(text.find_first_not_of(blanks));
        const std::size_t name_end = text.find_first_of(" \t\r\n/=");
        const bool has_value = name_end != text.npos && text[name_end] == '=';
        const std::string name = take(name_end);
        const bool is_quoted = has_value && !text.empty() && (text[0] == '"' || text[0] == '\'');
        const char quote = is_quoted ? text[0] : ' ';
        text.remove_prefix(is_quoted);
        if (has_value) attributes[name] = without_entities(take(text.find(quote)));
        else attributes["class"] = name;
    }
    return attributes;
}

void Markup::add_tag(std::string_view tag)
{
    const bool closes = tag.starts_with('/');
    tag.remove_prefix(closes);
    const std::string_view name = tag.substr(0, tag.find_first_of(" /"));
    const std::size_t open = pieces.back().span;
    if (name == "br") pieces.back().letters += line_break;
    if (name == "p" || name == "h1") pieces.back().letters += paragraph_break;

    if (closes) {
        std::size_t closed = open;
        while (closed != 0 && spans[closed].tag != name) closed = spans[closed].parent;
        if (closed != 0) pieces.push_back({{}, spans[closed].parent});
    } else if (name != "br" && !tag.ends_with('/')) {
        pieces.push_back({{}, spans.size()});
        Attributes attributes = read_attributes(tag.substr(name.size()));
        spans.push_back({std::string(name), attributes["class"], open, std::move(attributes)});
    }
}

}
