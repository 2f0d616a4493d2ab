#include "renderer/record/machine.h"

#include <utility>

namespace Vantor {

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

}
