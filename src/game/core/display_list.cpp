#include "game/core/display_list.h"

#include "base/log.h"

namespace game {

// The lists lie behind the game's own memory, where they have more room than the game gave them.
constexpr Ptr<GraphicsCommand> first_list{0x80C00000};
constexpr u32 closing_size = 4 * sizeof(GraphicsCommand);

static Ptr<GraphicsCommand> list_start(s32 number) { return first_list + number * s64(list_size / sizeof(GraphicsCommand)); }

Ptr<GraphicsCommand> scene_list_start() { return list_start(current_slot); }
Ptr<GraphicsCommand> screen_list_start() { return list_start(2 + current_slot); }

void DisplayList::put(GraphicsCommand command) const
{
    *position() = command;
    next = position() + 1;
}

void DisplayList::add(std::span<const GraphicsCommand> commands) const
{
    const bool is_own_list = position().address >= first_list.address;  // the cartridge's code keeps its lists elsewhere
    if (is_own_list && position().address % size + commands.size_bytes() > size - closing_size)
        return base::log_once("A picture has too many parts; some are left out");
    for (const GraphicsCommand& command : commands) put(command);
}

void DisplayList::end_picture(Ptr<GraphicsCommand> last_call) const
{
    if (last_call) put(gfx::call(last_call));
    put(gfx::full_sync);
    end();
}

}
