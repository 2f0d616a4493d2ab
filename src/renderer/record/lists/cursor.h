// The way through a display list.
#pragma once

#include "guest/display_list_command.h"
#include "renderer/record/rdram.h"

#include <vector>

namespace Vantor {

class Cursor {
    const Rdram& rdram;
    DisplayListCommand command;
    const DisplayListCommand *following = nullptr, *end = nullptr;
    std::vector<const DisplayListCommand*> callers;
    u32 budget = 0;

public:
    explicit Cursor(const Rdram& rdram) : rdram(rdram) {}

    void start(u32 address);
    void start(std::span<const DisplayListCommand> commands);

    // Takes the next command. False when the list has ended.
    bool advance();
    const DisplayListCommand* operator->() const { return &command; }

    // Takes what follows the command and belongs to it.
    DisplayListCommand next() { return following < end ? *following++ : DisplayListCommand(); }
    DisplayListCommand peek() const { return following < end ? *following : DisplayListCommand(); }
    std::span<const DisplayListCommand> rest() const { return {following, end}; }

    void jump(u32 address);
    void call(u32 address);
    void endList();
    void stop() { following = end; }

    // A list may be wrong in any way, so the work that it can cause is limited (limits.h). False when that is used up.
    bool spend(u32 work);
    bool isCutOff() const { return budget == 0; }

    u32 depth() const { return u32(callers.size()); }
};

}
