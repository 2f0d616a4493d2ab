// A format for printf that knows where it stands in the source.
#pragma once

#include <source_location>
#include <string_view>
#include <type_traits>

namespace base {

// The compiler checks only formats that are bare pointers, so this one checks itself. Widths can't be among the values.
template <class... Values> struct Format {
    const char* text;
    std::source_location place;

    consteval Format(const char* text, std::source_location place = std::source_location::current()) : text(text), place(place)
    {
        std::string_view rest = text;
        if (!(is_next<Values>(rest) && ...) || take_conversion(rest)) throw "The format doesn't fit its values";
    }

private:
    // Leaves what follows the next conversion, and gives its letter.
    static consteval char take_conversion(std::string_view& rest)
    {
        while (rest.find('%') != rest.npos) {
            rest.remove_prefix(rest.find_first_not_of("0123456789.-+# hlz", rest.find('%') + 1));
            const char letter = rest.front();
            rest.remove_prefix(1);
            if (letter != '%') return letter;
        }
        return 0;
    }
    template <class Value> static consteval bool is_next(std::string_view& rest)
    {
        const std::string_view letters = std::is_convertible_v<Value, const char*> ? "s"
                                         : std::is_floating_point_v<Value>         ? "fg"
                                         : std::is_scalar_v<Value>                 ? "cdiuxX"
                                                                                   : "";
        return letters.find(take_conversion(rest)) != letters.npos;
    }
};

}
