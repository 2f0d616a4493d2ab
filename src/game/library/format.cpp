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

// Flags of a conversion.
constexpr u32 is_word = 0x01, is_halfword = 0x04;  // a word counts more
constexpr u32 is_alternate = 0x08;                 // keeps the point, and the zeros of g
constexpr u32 to_the_left = 0x10, zeros_in_front = 0x20;

constexpr s32 float_room = 352;  // the longest has 309 digits, a point and 39 decimals, behind a byte for one digit more

extern Routine<s32(f64 value)> game_isnan, game_isinf;

// The text of a number begins with the second byte of its room, or with the first if that is filled. The sign is told apart: a
// number that is rounded to zero has none. What is not finite has no text.
extern Routine<s32(f64 value, s32 precision, u32 flags, Ptr<u8> sign, u8 letter, Ptr<u8> room, Ptr<u8> end_of_room)>
    format_float_text;

// By the first digit that is not shown, a 5 upwards: that of the fraction, or the one that was dropped. Returns where the text
// begins now. An exponent grows where the text else would.
extern Routine<Ptr<u8>(f64 fraction, Ptr<s32> exponent, Ptr<u8> first, Ptr<u8> last, u8 dropped, Ptr<u8> sign)>
    round_float_text;
extern Routine<Ptr<u8>(Ptr<u8> end, s32 exponent, u8 letter)> append_float_exponent;  // returns the new end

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

GAME_ROUTINE(0x80004674, Ptr<u8>, round_float_text)
(f64 fraction, Ptr<s32> exponent, Ptr<u8> first, Ptr<u8> last, u8 dropped, Ptr<u8> sign)
{
    Ptr<u8> digit = last;
    const auto step_over = [&](u8 passed) {
        while (digit >= first && (*digit == passed || *digit == '.')) digit = digit + -1;
    };
    if ((fraction != 0 ? s32(fraction * 10) : dropped - '0') < 5) {
        step_over('0');
        if (digit < first) *sign = 0;
        return first;
    }
    step_over('9');
    for (Ptr<u8> zero = digit + 1; zero <= last; ++zero)
        if (*zero != '.') *zero = '0';
    if (digit >= first) return *digit = *digit + 1, first;

    if (exponent) *exponent += 1;
    const Ptr<u8> start = exponent ? first : first + -1;
    *start = '1';
    return start;
}

GAME_ROUTINE(0x80004878, Ptr<u8>, append_float_exponent)(Ptr<u8> end, s32 exponent, u8 letter)
{
    const std::string digits = std::to_string(std::abs(exponent));
    const std::string text = std::string{char(letter), exponent < 0 ? '-' : '+'} + (digits.size() < 2 ? "0" : "") + digits;
    for (const char c : text) *end = c, ++end;
    return end;
}

namespace {

// Turns a finite number, without its sign, into text.
class FloatText {
    const Ptr<u8> sign, end_of_room;
    const bool alternate;
    s32 precision;  // how many digits may still come
    f64 fraction;   // what has not become text yet
    std::string whole;
    bool has_point = false;

    void add(char letter)
    {
        if (end < end_of_room) *end = letter, ++end;
    }
    void add(const std::string& digits)
    {
        for (const char digit : digits) add(digit);
    }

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
        has_point = precision > 0 || alternate;
        if (has_point) add('.');
    }

    void add_decimals()
    {
        for (; precision > 0 && fraction != 0; --precision) add(next_digit());
    }

    void round(Ptr<s32> exponent = nullptr, char dropped = 0)
    {
        if (fraction != 0 || dropped) start = round_float_text(fraction, exponent, start, end + -1, u8(dropped), sign);
    }

    void end_decimals(bool with_zeros)
    {
        if (with_zeros) {
            for (; precision > 0; --precision) add('0');
            return;
        }
        while (has_point && end[-1] == '0') end = end + -1;
        if (has_point && end[-1] == '.') end = end + -1;
    }

    void write_in_full()
    {
        add(whole.empty() ? "0" : whole);
        add_point();
        add_decimals();
        round();
        end_decimals(true);
    }

    void write_with_exponent(u8 letter, bool with_zeros)
    {
        const Local<s32> exponent;
        *exponent = std::max(s32(whole.size()) - 1, 0);
        if (whole.empty()) {
            whole = '0';
            for (; fraction != 0 && whole == "0"; *exponent -= 1) whole = next_digit();
        }
        const std::size_t shown = std::min(std::size_t(precision), whole.size() - 1);
        add(whole[0]);
        add_point();
        add(whole.substr(1, shown));
        precision -= s32(shown);

        if (shown + 1 < whole.size()) {
            fraction = 0;
            round(exponent, whole[shown + 1]);
        } else {
            add_decimals();
            round(exponent);
        }
        end_decimals(with_zeros);
        end = append_float_exponent(end, *exponent, letter);
    }

    // Zeros before the first digit that counts cost nothing, behind a point too.
    void write_shortest(u8 exponent_letter)
    {
        precision = std::max(precision, 1);
        const s32 size = s32(whole.size());
        if (precision < size || (size == 0 && fraction != 0 && fraction < smallest_in_full)) {
            --precision;
            return write_with_exponent(exponent_letter, alternate);
        }
        precision -= size;
        add(whole.empty() ? "0" : whole);
        add_point();
        if (precision > 0 && fraction != 0) {
            char digit;
            do add(digit = next_digit());
            while (digit == '0');
            --precision;
        }
        add_decimals();
        round();
        end_decimals(alternate);
    }

public:
    Ptr<u8> start, end;

    FloatText(f64 value, s32 precision, u32 flags, Ptr<u8> sign, Ptr<u8> start, Ptr<u8> end_of_room)
        : sign(sign), end_of_room(end_of_room), alternate(flags & is_alternate), precision(precision), start(start), end(start)
    {
        f64 integral;
        fraction = std::modf(value, &integral);
        take_whole_digits(integral);
    }

    void write(u8 letter)
    {
        if (letter == 'f') write_in_full();
        else if (letter == 'g' || letter == 'G') write_shortest(letter == 'g' ? 'e' : 'E');
        else write_with_exponent(letter, true);
    }
};

}

GAME_ROUTINE(0x80003C3C, s32, format_float_text)
(f64 value, s32 precision, u32 flags, Ptr<u8> sign, u8 letter, Ptr<u8> room, Ptr<u8> end_of_room)
{
    *sign = value < 0 ? '-' : 0;
    *room = 0;
    if (game_isnan(value) || game_isinf(value)) return 0;
    FloatText text(std::abs(value), precision, flags, sign, room + 1, end_of_room);
    text.write(letter);
    return s32(text.end.address - text.start.address);
}

namespace {

// What one % asks for.
struct Field {
    u32 flags = 0;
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
            case '#': field.flags |= is_alternate; break;
            case '-': field.flags |= to_the_left; break;
            case '0': field.flags |= zeros_in_front; break;
            case 'h': field.flags |= is_halfword; break;
            case 'l': field.flags |= is_word; break;
            case 'L': break;
            case '*':
                field.width = s32(next_word());
                if (field.width < 0) field.flags |= to_the_left, field.width = -field.width;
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
        const bool halfword = (field.flags & (is_word | is_halfword)) == is_halfword && !std::strchr("DUOp", letter);
        const s32 number = !halfword ? s32(word) : is_signed ? s32(s16(word)) : s32(u16(word));
        const bool negative = is_signed && number < 0;
        const u32 value = negative ? -u32(number) : u32(number);

        if (!is_signed) field.prefix.clear();
        if (negative) field.prefix = '-';
        if (letter == 'p') field.prefix = "0x";
        if ((letter == 'x' || letter == 'X') && field.flags & is_alternate && value) field.prefix = {'0', letter};

        field.text = digits_of(value, letter);
        if (value == 0 && field.precision != 0) field.text = '0';
        if ((letter == 'o' || letter == 'O') && field.flags & is_alternate && value) field.text.insert(0, 1, '0');
        field.least_size = field.precision;
        if (field.precision != no_precision) field.flags &= ~zeros_in_front;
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

    void write_number(Field& field, f64 value, char letter)
    {
        const s32 decimals = field.precision == no_precision ? usual_decimals : field.precision;
        const s32 precision = std::min(decimals, most_decimals);
        const Local<u8> sign, room(float_room);
        const s32 length = format_float_text(value, precision, field.flags, sign, u8(letter), room, room + float_room);
        field.text = string_of(room + (*room ? 0 : 1), length);
        if (*sign) field.prefix = '-';
        if (field.flags & is_alternate || !std::strchr("gG", letter))
            field.text.insert(std::min(field.text.find_first_of("eE"), field.text.size()), std::size_t(decimals - precision),
                              '0');
    }

    void convert_float(Field& field, char letter)
    {
        const f64 value = next_float();
        if (game_isnan(value)) {
            field.text = string_of(not_a_number_text, 3);
        } else if (game_isinf(value)) {
            field.text = string_of(infinity_text, 3);
            if (value < 0) field.prefix = '-';
        } else {
            write_number(field, value, letter);
        }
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
        if (!(field.flags & (to_the_left | zeros_in_front))) fill(padding, ' ');
        write(field.prefix);
        if ((field.flags & (to_the_left | zeros_in_front)) == zeros_in_front) fill(padding, '0');
        fill(field.least_size - size, '0');
        write(field.text);
        if (field.flags & to_the_left) fill(padding, ' ');
    }

    void store_size(const Field& field)
    {
        const u32 size = end.address - start.address;
        const Ptr<void> place{next_word()};
        if ((field.flags & (is_word | is_halfword)) == is_halfword) *place.as<u16>() = size;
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
