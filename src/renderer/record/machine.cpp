/*
 * Runs display lists by passing each command to the handler that the chosen table holds for its
 * opcode; opcodes without a handler are skipped. setupUcode chooses the table for run, while
 * runRDPCommands has a fixed one. Both move the shared cursor until the list ends or sync is set,
 * then return sync and clear it, so that the next call can go on from the same place.
 */
#include "renderer/record/machine.h"

#include "renderer/record/lists/opcodes.h"

#include <utility>

namespace Vantor {

// The microcode and its addresses stay, so a list can go on with the same table in the next
// workload.
void Machine::startWorkload()
{
    extendedOpcode = 0;
    refreshRate = -1;
    renderToRam.reset();
    rsp.resetExtended();
    rsp.forgetRecords();
    rdp.resetExtended();
    pairs.startWorkload();
    calls.startWorkload();
}

void Machine::setupUcode(u32 text, u32 data, bool fromTask)
{
    text &= 0xFFFFF8;
    data &= 0xFFFFF8;
    // Identifying is skipped when both addresses are the same as last time, but the reset below is
    // done on every call.
    if (text != textAddress || data != dataAddress) {
        textAddress = text;
        dataAddress = data;
        const auto found = identifyMicrocode(rdram, text, data, microcodes);
        gbi = found ? findGBI(found->family) : nullptr;
        if (gbi) rsp.setMicrocode(*found, gbi->constants);
    }
    if (!gbi) return;
    if (const auto reset = fromTask ? gbi->reset : gbi->resetFromLoad) reset(*this);
}

Machine::Sync Machine::run()
{
    while (sync == Sync::None && gbi && cursor.advance()) {
        const u32 opcode = cursor->opcode();
        if (extendedOpcode && opcode == extendedOpcode) runExtendedGbiCommand(*this, cursor);
        else if (const Handler handler = gbi->handlers[opcode]) handler(*this, cursor);
    }
    return std::exchange(sync, Sync::None);
}

// Triangles are as long as their parts, texture rectangles have two halves.
static u32 rdpCommandLength(u32 command)
{
    using namespace opcodes::rdp;
    constexpr u32 high_bits = 0xC0, has_shade = 4, has_texture = 2, has_depth = 1;
    const u32 opcode = high_bits | command;
    if (opcode < FirstTriangle || opcode > LastTriangle) return opcode == TexRect || opcode == TexRectFlip ? 2 : 1;
    // With shade, texture and depth this makes 4 + 8 + 8 + 2 = 22, without them 4.
    return 4 + (opcode & has_shade ? 8 : 0) + (opcode & has_texture ? 8 : 0) + (opcode & has_depth ? 2 : 0);
}

Machine::Sync Machine::runRDPCommands()
{
    const Handlers& handlers = findGBI(GBIFamily::RDP)->handlers;
    while (sync == Sync::None) {
        const u32 command = cursor.peek().opcode() % opcodes::rdp_command_count;
        const bool isExtended = extendedOpcode && command == extendedOpcode;
        // The length is compared before the cursor moves, so a command that is cut off stays
        // unread.
        if (cursor.rest().size() < (isExtended ? 1 : rdpCommandLength(command)) || !cursor.advance()) break;
        if (isExtended) runExtendedGbiCommand(*this, cursor);
        else if (const Handler handler = handlers[command]) handler(*this, cursor);
    }
    return std::exchange(sync, Sync::None);
}

}
