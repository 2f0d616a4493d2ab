#include "game/core/display_list.h"

#include <atomic>
#include <cstdio>

namespace game {

// The lists lie behind the game's own memory, where they have more room than the game gave them. Each begins at a multiple of
// its size.
constexpr Ptr<GraphicsCommand> first_list{0x80820000};
constexpr u32 list_size = 0x20000;
constexpr u32 closing_size = 4 * sizeof(GraphicsCommand);

static Ptr<GraphicsCommand> list_start(s32 number) { return first_list + number * s64(list_size / sizeof(GraphicsCommand)); }

Ptr<GraphicsCommand> scene_list_start() { return list_start(current_slot); }
Ptr<GraphicsCommand> screen_list_start() { return list_start(2 + current_slot); }

void DisplayList::put(u32 high, u32 low) const
{
    const Ptr<GraphicsCommand> command = next;
    *command = {high, low};
    next = command + 1;
}

void DisplayList::add(u32 high, u32 low) const
{
    if (position().address % list_size < list_size - closing_size) return put(high, low);
    static std::atomic<bool> reported = false;
    if (!reported.exchange(true)) std::fprintf(stderr, "A picture has too many parts; some are left out\n");
}

void DisplayList::fill(s32 left, s32 top, s32 right, s32 bottom) const
{
    const auto corner = [](s32 x, s32 y) { return u32(x & 0x3FF) << 14 | u32(y & 0x3FF) << 2; };
    add(0xF6000000 | corner(right, bottom), corner(left, top));
}

void DisplayList::end_picture(Ptr<GraphicsCommand> last_call) const
{
    if (last_call) put(0xDE000000, last_call.address);
    put(0xE9000000, 0);
    end();
}

}
