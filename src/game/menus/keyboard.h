// The keys on the screen with which a player enters a name.
#pragma once

#include "game/core/profiles.h"
#include "game/text/text.h"

namespace game {

// Below the keys of the characters stand three wide ones.
constexpr s32 key_columns = 9, key_count = 54, key_height = 10;
enum Key : s32 { SpaceKey = -3, DeleteKey, EndKey };
inline constexpr Global<Ptr<u8>> key_characters{0x80117420};

struct NameEntry {
    Small<u8> (&name)[longest_name + 1];
    Small<s16>& length;
    Small<s16>& key;  // under the cursor

    void move(u32 buttons) const;
    void type() const;  // with the key under the cursor, which is not the one that ends
    void erase() const;
    void trim() const;  // the spaces at its end
};

// In the current font, around a column and from a line down.
void draw_keys(s32 x, s32 top, s32 chosen, const Text (&wide_names)[3]);

}
