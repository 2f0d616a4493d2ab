// Formatted text from mods, to the program's own output.

#include "guest/exports.h"

#include <algorithm>

namespace zarn {

using namespace guest;
constexpr Section section = Section::Added;

extern Routine<s32(Ptr<u8> format, ...)> zarn_printf;

namespace {

// Goes through a format in the game's memory, and through the values behind it.
class Formatter {
    Ptr<u8> next;
    Ptr<u32> values;

    // Of the conversion that is being read.
    std::string flags, shorts;
    // A negative precision counts as none, as in C, so -1 stands for one that wasn't given.
    s32 width = 0, precision = -1;
    bool is_long = false;

    char take()
    {
        const char letter = char(u8(*next));
        ++next;
        return letter;
    }
    // The format's closing zero never matches, so loops over this stop at the end of the text.
    bool next_is(std::string_view letters) const { return *next != 0 && letters.find(char(u8(*next))) != letters.npos; }

    u32 word()
    {
        const u32 value = *values;
        ++values;
        return value;
    }
    u64 long_word()
    {
        // A 64-bit value lies on 8 bytes, high word first. From an address ending in 4, one word
        // is skipped and those at 8 and C are read.
        values.address = (values.address + 7) & ~7u;
        const u64 high = word();
        return high << 32 | word();
    }

    // Mods don't get to ask for gigabytes of blanks.
    s32 number()
    {
        constexpr s32 limit = 4096;
        if (next_is("*")) return take(), std::clamp(s32(word()), -limit, limit);
        s32 result = 0;
        while (next_is("0123456789")) result = std::min(result * 10 + take() - '0', limit);
        // No digits give 0, so "%.f" has precision 0. The limit at every digit also prevents an
        // overflow: 99999 stays at 4096.
        return result;
    }

    template <class T> void print(const std::string& conversion, T value)
    {
        // Width and precision are always passed as values: "%-5d" becomes "%-*.*d" with 5 and -1.
        // The first call only measures, and the second writes into room for the text and its
        // closing zero, which is then dropped.
        const std::string form = "%" + flags + "*.*" + conversion;
        std::string text(std::size_t(std::max(0, std::snprintf(nullptr, 0, form.c_str(), width, precision, value))) + 1, 0);
        std::snprintf(text.data(), text.size(), form.c_str(), width, precision, value);
        text.pop_back();
        output += text;
    }

    void read_conversion()
    {
        flags = shorts = "";
        while (next_is(" #+-0")) flags += take();
        width = number();
        precision = -1;
        if (next_is(".")) take(), precision = number();
        s32 longs = 0;
        while (next_is("hljztL")) {
            const char letter = take();
            if (letter == 'h') shorts += letter;
            // In the game's code a long is one word, so "%ld" reads one, while "%lld" and "%jd"
            // read two.
            longs += letter == 'j' ? 2 : letter == 'l';
        }
        is_long = longs >= 2;
    }

    std::string string()
    {
        const Ptr<u8> text{word()};
        if (!text) return "(null)";
        std::string copy;
        // The precision is tested before the byte is read, so "%.4s" touches at most four bytes
        // and needs no closing zero.
        for (s32 i = 0; i != precision && text[i]; ++i) copy += char(u8(text[i]));
        return copy;
    }

    void convert(Ptr<u8> start)
    {
        const char conversion = take();
        switch (conversion) {
        case '%': output += '%'; break;
        case 'd':
        case 'i':
        case 'u':
        case 'o':
        case 'x':
        case 'X':
            if (is_long) print(std::string("ll") + conversion, long_word());
            else print(shorts + conversion, word());
            break;
        case 'c': print("c", s32(word())); break;
        case 's': print("s", string().c_str()); break;
        case 'p':
            // Replaces whatever the format asked for, so 0x1000 always comes out as 0x00001000.
            flags = "0", width = 0, precision = 8;
            output += "0x";
            print("X", word());
            break;
        case 'e':
        case 'f':
        case 'g':
        case 'a':
        case 'E':
        case 'F':
        case 'G':
        // Variable arguments pass a float as a double, so each of these takes two aligned words.
        case 'A': print(std::string(1, conversion), std::bit_cast<f64>(long_word())); break;
        // Takes the pointer, so that later values stay in step, but stores nothing through it.
        case 'n': word(); break;
        default:
            // An unknown conversion is copied as it stands, from its percent sign on.
            for (; start != next; ++start) output += char(u8(*start));
        }
    }

public:
    std::string output;

    Formatter(Ptr<u8> format, Ptr<u32> values) : next(format), values(values)
    {
        while (*next) {
            const Ptr<u8> start = next;
            if (const char letter = take(); letter != '%') {
                output += letter;
                continue;
            }
            read_conversion();
            // A format that ends within a conversion has nothing to convert: "50%" prints "50".
            if (*next) convert(start);
        }
    }
};

}

GAME_ROUTINE(0x80801000, s32, zarn_printf)(Ptr<u8> format, Ptr<u32> values)
{
    const std::string output = Formatter(format, values).output;
    // Written by length, because "%c" with 0 puts a zero byte into the text, which would end a C
    // string early.
    std::fwrite(output.data(), 1, output.size(), stdout);
    std::fflush(stdout);
    return s32(output.size());
}

// The variable only gives the call a place among the static initialisers, so the name is
// registered without anyone calling this.
static const bool is_offered = (overlays::register_base_export("zarn_printf", zarn_printf.entry), true);

}
