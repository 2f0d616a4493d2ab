// Texts that are put together for the moment.
#pragma once

#include "game/library/format.h"
#include "game/text/text.h"

namespace game {

// Names come from the players' paks, and texts from mods, so what doesn't fit is left out.
template <u32 room> class FormattedWithin : public Local<u8> {
public:
    FormattedWithin() : Local<u8>(room) {}
    template <class... Values> explicit FormattedWithin(Text format, Values... values) : FormattedWithin()
    {
        write(format, values...);
    }

    template <class... Values> Text write(Text format, Values... values) const
    {
        const Local<u32> words(sizeof...(values));
        [[maybe_unused]] s32 i = 0;
        ((words[i++] = std::bit_cast<u32>(values)), ...);
        format_within(room, *this, format, words);
        return *this;
    }
    Text copy(Text text) const { return copy_within(room, *this, text); }
};
using Formatted = FormattedWithin<256>;

struct OneCharacter : Local<u8> {
    explicit OneCharacter(u8 character) : Local<u8>(2) { (*this)[0] = character; }
};

// One behind the other. A text bank may lack some, which are null.
class Joined : public Local<u8> {
    static constexpr s32 room = 1024, most_characters = room / 2 - 2;  // for they may be pairs

public:
    explicit Joined(std::initializer_list<Text> texts) : Local<u8>(room)
    {
        for (const Text text : texts)
            if (text && text_length(*this) + text_length(text) <= most_characters) append_text(*this, text);
    }
};

}
