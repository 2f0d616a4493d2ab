/*
 * Walks through commands in memory, with a stack of places to return to and a budget of work. Each
 * `start` sets the bounds, empties the stack and refills the budget.
 */
#include "renderer/record/lists/cursor.h"

#include "base/log.h"
#include "renderer/record/limits.h"

namespace Vantor {

void Cursor::start(std::span<const DisplayListCommand> commands)
{
    following = commands.data();
    end = following + commands.size();
    callers.clear();
    budget = most_work;
}

void Cursor::start(u32 address)
{
    start(std::span<const DisplayListCommand>());
    // The length of the list is not known here, so the end of memory bounds it.
    end = reinterpret_cast<const DisplayListCommand*>(rdram.end());
    jump(address);
}

bool Cursor::advance()
{
    if (following >= end || !spend(1)) return false;
    command = *following++;
    return true;
}

void Cursor::jump(u32 address)
{
    following = rdram.at<DisplayListCommand>(address);
    if (!following) stop();
}

void Cursor::call(u32 address)
{
    if (depth() == greatest_list_depth) {
        // The budget is never greater than this, so the whole list is cut off, not just the call.
        spend(most_work);
        return;
    }
    callers.push_back(following);
    jump(address);
}

void Cursor::endList()
{
    if (callers.empty()) {
        stop();
        return;
    }
    following = callers.back();
    callers.pop_back();
}

bool Cursor::spend(u32 work)
{
    if (budget > work) {
        budget -= work;
        return true;
    }
    if (budget) base::log("Vantor: a display list was cut off: it does more than any game needs");
    budget = 0;
    stop();
    return false;
}

}
