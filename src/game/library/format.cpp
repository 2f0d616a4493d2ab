#include "game/library/format.h"

#include "game/library/memory.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <string>

namespace game {

constexpr Global<u8[16]> pointer_digits{0x8002D4F8};
constexpr Global<u8[16]> upper_digits{0x8002D514};
constexpr Global<u8[16]> lower_digits{0x8002D528};
constexpr Global<u8[4]> infinity_text{0x8002D4F0};
constexpr Global<u8[4]> not_a_number_text{0x8002D4F4};
constexpr Global<u8[]> null_text{0x8002D50C};
constexpr Global<f64> digit_guard{0x8002D6C0};       // keeps a digit from being a little too small
constexpr Global<f64> smallest_in_full{0x8002D6C8};  // what g shows without an exponent

constexpr s32 no_precision = -1;
constexpr s32 usual_decimals = 6;
constexpr s32 most_decimals = 39;  // zeros stand for the others

extern Routine<s32(f64 value)> game_isnan, game_isinf;

static std::string string_of(Ptr<u8> start, s32 length)
{
    std::string text;
    for (s32 i = 0; i < length; ++i) text += char(start[i]);
    return text;
}

static std::string digits_of(u32 value, char letter)
{
    const u32 base = std::strchr("oO", letter) ? 8 : std::strchr("bB", letter) ? 2 : std::strchr("xXp", letter) ? 16 : 10;
    const Ptr<u8> hexadecimal = letter == 'X' ? upper_digits : letter == 'p' ? pointer_digits : lower_digits;
    std::string digits;
    for (; value; value /= base) digits += value % base < 10 ? char('0' + value % base) : char(hexadecimal[value % base]);
    std::ranges::reverse(digits);
    return digits;
}

namespace {

// Turns a finite number, without its sign, into text.
class FloatText {
    const bool alternate;  // keeps the point, and the zeros of g
    s32 precision;         // how many digits may still come
    const s32 more_zeros;
    f64 fraction;  // what has not become text yet
    std::string whole;
    std::string text;

    char next_digit()
    {
        f64 digit;
        fraction = std::modf(fraction * 10, &digit);
        return char('0' + s32(digit));
    }

    void take_whole_digits(f64 rest)
    {
        while (rest != 0) {
            const f64 digit = std::modf(rest / 10, &rest);
            whole += char('0' + s32((digit + digit_guard) * 10));
        }
        std::ranges::reverse(whole);
    }

    void add_point()
    {
        if (precision > 0 || alternate) text += '.';
    }

    void add_decimals()
    {
        for (; precision > 0 && fraction != 0; --precision) text += next_digit();
    }

    // By the first digit that is not shown, a 5 upwards. True when the number has become 10 and needs a digit more.
    bool round(char dropped)
    {
        if (dropped < '5') return false;
        for (auto digit = text.rbegin(); digit != text.rend(); ++digit) {
            if (*digit == '.') continue;
            if (*digit != '9') return ++*digit, false;
            *digit = '0';
        }
        return true;
    }

    bool round() { return fraction != 0 && round(next_digit()); }

    void end_decimals(bool with_zeros)
    {
        if (with_zeros) {
            text.append(std::size_t(precision + more_zeros), '0');
        } else if (text.find('.') != text.npos) {
            text.erase(text.find_last_not_of('0') + 1);
            if (text.back() == '.') text.pop_back();
        }
    }

    void write_in_full()
    {
        text = whole.empty() ? "0" : whole;
        add_point();
        add_decimals();
        if (round()) text.insert(0, 1, '1');
        end_decimals(true);
    }

    void write_with_exponent(char letter, bool with_zeros)
    {
        s32 exponent = std::max(s32(whole.size()) - 1, 0);
        if (whole.empty()) {
            whole = '0';
            for (; fraction != 0 && whole == "0"; --exponent) whole = next_digit();
        }
        const s32 shown = std::min(precision, s32(whole.size()) - 1);
        text = whole[0];
        add_point();
        text.append(whole, 1, std::size_t(shown));
        precision -= shown;

        const bool cut = shown + 1 < s32(whole.size());
        if (!cut) add_decimals();
        if (cut ? round(whole[std::size_t(shown) + 1]) : round()) {
            text[0] = '1';
            ++exponent;
        }
        end_decimals(with_zeros);

        const std::string digits = std::to_string(std::abs(exponent));
        text += letter;
        text += exponent < 0 ? '-' : '+';
        text += digits.size() < 2 ? '0' + digits : digits;
    }

    // Zeros before the first digit that counts cost nothing, behind a point too.
    void write_shortest(char exponent_letter)
    {
        precision = std::max(precision, 1);
        const s32 size = s32(whole.size());
        if (precision < size || (size == 0 && fraction != 0 && fraction < smallest_in_full)) {
            --precision;
            return write_with_exponent(exponent_letter, alternate);
        }
        precision -= size;
        text = whole.empty() ? "0" : whole;
        add_point();
        if (precision > 0 && fraction != 0) {
            do text += next_digit();
            while (text.back() == '0');
            --precision;
        }
        add_decimals();
        if (round()) text.insert(0, 1, '1');
        end_decimals(alternate);
    }

public:
    FloatText(f64 value, char letter, s32 decimals, bool alternate)
        : alternate(alternate), precision(std::min(decimals, most_decimals)), more_zeros(decimals - precision)
    {
        f64 integral;
        fraction = std::modf(value, &integral);
        take_whole_digits(integral);
        if (letter == 'f') write_in_full();
        else if (letter == 'g' || letter == 'G') write_shortest(letter == 'g' ? 'e' : 'E');
        else write_with_exponent(letter, true);
    }

    bool is_zero() const { return text.find_first_of("123456789") == text.npos; }
    operator std::string() const { return text; }
};

// What one % asks for.
struct Field {
    bool word = false;
    bool halfword = false;  // unless it is a word
    bool alternate = false;
    bool left = false;
    bool zeros = false;
    s32 width = 0;
    s32 precision = no_precision;
    s32 least_size = 0;  // filled with zeros behind the prefix, which counts
    std::string prefix;  // a sign, or 0x
    std::string text;
};

class Formatter {
    const Ptr<u8> start;
    const u32 room;
    Ptr<u8> end;
    Ptr<u8> format;
    Ptr<u32> values;

    void write(char letter)
    {
        if (end.address - start.address + 1 < room) *end = letter, ++end;
    }

    u32 next_word()
    {
        const u32 word = *values;
        ++values;
        return word;
    }

    f64 next_float()
    {
        values = Ptr<u32>((values.address + 7) & ~7u);
        const f64 value = *values.as<f64>();
        values = values + 2;
        return value;
    }

    void write(const std::string& text)
    {
        for (const char letter : text) write(letter);
    }

    void fill(s32 count, char letter)
    {
        if (count > 0) write(std::string(std::size_t(count), letter));
    }

    s32 read_number()
    {
        s32 number = 0;
        for (; *format >= '0' && *format <= '9'; ++format) number = number * 10 + *format - '0';
        return number;
    }

    s32 read_precision()
    {
        const bool from_values = *format == '*';
        if (from_values) ++format;
        return std::max(from_values ? s32(next_word()) : read_number(), no_precision);
    }

    // They come in any order. Returns the letter behind them, 0 at the end of the format.
    char read_options(Field& field)
    {
        while (const char letter = char(*format)) {
            if (letter >= '1' && letter <= '9') {
                field.width = read_number();
                continue;
            }
            ++format;
            switch (letter) {
            case ' ':
                if (field.prefix.empty()) field.prefix = ' ';
                break;
            case '+': field.prefix = '+'; break;
            case '#': field.alternate = true; break;
            case '-': field.left = true; break;
            case '0': field.zeros = true; break;
            case 'h': field.halfword = true; break;
            case 'l': field.word = true; break;
            case 'L': break;
            case '*':
                field.width = s32(next_word());
                if (field.width < 0) field.left = true, field.width = -field.width;
                break;
            case '.': field.precision = read_precision(); break;
            default: return letter;
            }
        }
        return 0;
    }

    void convert_integer(Field& field, char letter)
    {
        const bool is_signed = letter == 'd' || letter == 'i' || letter == 'D';
        const u32 word = next_word();
        const bool halfword = field.halfword && !field.word && !std::strchr("DUOp", letter);
        const s32 number = !halfword ? s32(word) : is_signed ? s32(s16(word)) : s32(u16(word));
        const bool negative = is_signed && number < 0;
        const u32 value = negative ? -u32(number) : u32(number);

        if (!is_signed) field.prefix.clear();
        if (negative) field.prefix = '-';
        if (letter == 'p') field.prefix = "0x";
        if ((letter == 'x' || letter == 'X') && field.alternate && value) field.prefix = {'0', letter};

        field.text = digits_of(value, letter);
        if (value == 0 && field.precision != 0) field.text = '0';
        if ((letter == 'o' || letter == 'O') && field.alternate && value) field.text.insert(0, 1, '0');
        field.least_size = field.precision;
        if (field.precision != no_precision) field.zeros = false;
    }

    void convert_string(Field& field)
    {
        Ptr<u8> string{next_word()};
        if (!string) string = null_text;
        const auto limit = field.precision == no_precision ? nullptr : game_memchr(string, 0, u32(field.precision));
        const bool whole = field.precision == no_precision || limit;
        field.text = string_of(string, whole ? game_strlen(string) : field.precision);
        field.prefix.clear();
    }

    void convert_float(Field& field, char letter)
    {
        const f64 value = next_float();
        bool negative = value < 0;
        if (game_isnan(value)) {
            field.text = string_of(not_a_number_text, 3);
        } else if (game_isinf(value)) {
            field.text = string_of(infinity_text, 3);
        } else {
            const s32 decimals = field.precision == no_precision ? usual_decimals : field.precision;
            const FloatText text(std::abs(value), letter, decimals, field.alternate);
            field.text = text;
            negative = negative && !text.is_zero();
        }
        if (negative) field.prefix = '-';
    }

    void convert(Field& field, char letter)
    {
        switch (letter) {
        case 'd':
        case 'i':
        case 'D':
        case 'u':
        case 'U':
        case 'o':
        case 'O':
        case 'x':
        case 'X':
        case 'p':
        case 'b':
        case 'B': return convert_integer(field, letter);
        case 'e':
        case 'E':
        case 'f':
        case 'g':
        case 'G': return convert_float(field, letter);
        case 's': return convert_string(field);
        case 'c':
            field.text = char(next_word());
            field.prefix.clear();
            return;
        default: field.text = letter;
        }
    }

    void write_field(const Field& field)
    {
        const s32 size = s32(field.prefix.size() + field.text.size());
        const s32 padding = field.width - std::max(size, field.least_size);
        if (!field.left && !field.zeros) fill(padding, ' ');
        write(field.prefix);
        if (!field.left && field.zeros) fill(padding, '0');
        fill(field.least_size - size, '0');
        write(field.text);
        if (field.left) fill(padding, ' ');
    }

    void store_size(const Field& field)
    {
        const u32 size = end.address - start.address;
        const Ptr<void> place{next_word()};
        if (field.halfword && !field.word) *place.as<u16>() = size;
        else *place.as<u32>() = size;
    }

    void write_conversion()
    {
        Field field;
        const char letter = read_options(field);
        if (letter == 0) return;
        if (letter == 'n') return store_size(field);
        convert(field, letter);
        write_field(field);
    }

public:
    Formatter(Ptr<u8> destination, u32 room, Ptr<u8> format, Ptr<u32> values)
        : start(destination), room(room), end(destination), format(format), values(values)
    {}

    s32 run()
    {
        while (*format) {
            const char letter = char(*format);
            ++format;
            if (letter == '%') write_conversion();
            else write(letter);
        }
        *end = 0;
        return game_strlen(start);
    }
};

}

s32 format_within(u32 room, Ptr<u8> destination, Ptr<u8> format, Ptr<u32> values)
{
    return Formatter(destination, room, format, values).run();
}

GAME_ROUTINE(0x80002CD0, s32, game_format_core)(Ptr<u8> destination, Ptr<u8> format, Ptr<u32> values)
{
    return format_within(0xFFFFFFFF, destination, format, values);
}

GAME_ROUTINE(0x80004990, s32, game_sprintf)(Ptr<u8> destination, Ptr<u8> format, Ptr<u32> values)
{
    return game_format_core(destination, format, values);
}

GAME_ROUTINE(0x80002BF0, s32, game_isnan)(f64 value) { return std::isnan(value); }
GAME_ROUTINE(0x80002C60, s32, game_isinf)(f64 value) { return std::isinf(value); }

}
