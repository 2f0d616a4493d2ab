// Texts that are put together for the moment.
#pragma once

#include "game/library/format.h"
#include "game/text/text.h"

namespace game {

// Names come from the players' paks, so what doesn't fit is left out.
class Formatted : public Local<u8> {
    static constexpr u32 room = 256;

public:
    template <class... Values> explicit Formatted(Text format, Values... values) : Local<u8>(room)
    {
        const Local<u32> words(sizeof...(values));
        [[maybe_unused]] s32 i = 0;
        ((words[i++] = std::bit_cast<u32>(values)), ...);
        format_within(room, *this, format, words);
    }
};

struct OneCharacter : Local<u8> {
    explicit OneCharacter(u8 character) : Local<u8>(2) { (*this)[0] = character; }
};

// One behind the other. A text bank may lack some, which are null.
struct Joined : Local<u8> {
    explicit Joined(std::initializer_list<Text> texts) : Local<u8>(1024)
    {
        for (const Text text : texts)
            if (text) append_text(*this, text);
    }
};

}
