#include "renderer/record/state.h"

#include "renderer/record/hash.h"

#include <cstdio>

namespace Vantor {

constexpr u32 all_changes = 0x0FFFFFFF;

State::State(const Rdram& rdram, WorkloadSink& sink) : rdram(rdram), sink(sink)
{
    rsp.reset();
    startWorkload();
}

void State::startWorkload()
{
    workload.reset(workloadCounter++);
    framebuffers.resetFrame();
    extendedOpcode = 0;
    requests = {};
    inVertexTest = pairIsOpen = false;
    loadsTaken = 0;
    rsp.resetExtended();
    rsp.forgetRecords();
    rdp.resetExtended();
    call = {};
    changes = all_changes;
}

// Extended memory has 31 bits, the game's own 24.
u32 State::physical(u32 address, u32 alignment) const
{
    const bool extended = requests.extendedRdram && address >> 31;
    return address & (extended ? 0x7FFFFFFF : 0xFFFFFF) & ~(alignment - 1);
}

void State::resetTask()
{
    rsp.reset();
    changes = all_changes;
}

void State::setupUcode(u32 text, u32 data, bool fromTask)
{
    if (!fromTask) flush();
    text &= 0xFFFFF8;
    data &= 0xFFFFF8;
    if (text != textAddress || data != dataAddress) {
        textAddress = text;
        dataAddress = data;
        const auto found = identifyMicrocode(rdram, text, data, microcodes);
        gbi = found ? findGBI(found->family) : nullptr;
        if (gbi) {
            microcode = *found;
            rsp.constants = gbi->constants;
            rsp.noNearClipping = found->noNearClipping;
        }
    }
    if (!gbi) return;
    if (const auto reset = fromTask ? gbi->reset : gbi->resetFromLoad) reset(*this);
}

// Lists that never sync would fill all memory.
static bool isTooLarge(const Workload& workload)
{
    constexpr u32 most_vertices = 1 << 20, most_draw_calls = 1 << 17;
    return workload.positions.size() > most_vertices || workload.drawCallCount > most_draw_calls ||
           workload.loadOperations.size() > most_vertices;
}

void State::beginDisplayList(u32 address)
{
    if (isTooLarge(workload)) startWorkload();
    displayListAddress = address;
    ++displayListCount;
    if (std::exchange(checkRamOnNextList, false)) checkRam();
}

void State::runDisplayListHLE(u32 address)
{
    beginDisplayList(address);
    cursor.start(address);
    while (gbi && cursor.advance()) {
        const u32 opcode = cursor->opcode();
        if (extendedOpcode && opcode == extendedOpcode) runExtendedGbiCommand(*this, cursor);
        else if (const Handler handler = gbi->handlers[opcode]) handler(*this, cursor);
    }
}

// Triangles are as long as their parts, texture rectangles have two halves.
static u32 rdpCommandLength(u32 command)
{
    if ((command & 0x38) == 0x08) return 4 + (command & 4 ? 8 : 0) + (command & 2 ? 8 : 0) + (command & 1 ? 2 : 0);
    return (command & 0x3E) == 0x24 ? 2 : 1;
}

void State::runRDPCommands(u32 start, u32 end)
{
    beginDisplayList(start);
    const u32 count = end > start ? (end - start) / u32(sizeof(DisplayListCommand)) : 0;
    const auto* const added = rdram.at<DisplayListCommand>(start, count);
    if (!added) return;
    rdpCommands.insert(rdpCommands.end(), added, added + count);

    const Handlers& handlers = findGBI(GBIFamily::RDP)->handlers;
    const std::span<const DisplayListCommand> commands = rdpCommands;
    std::size_t done = 0;
    while (done < commands.size()) {
        const u32 command = commands[done].opcode() & 0x3F, length = rdpCommandLength(command);
        if (length > commands.size() - done) break;
        cursor.start(commands.subspan(done));
        cursor.advance();
        if (extendedOpcode && command == extendedOpcode) {
            runExtendedGbiCommand(*this, cursor);
            done = std::size_t(cursor.place() - commands.data());
        } else {
            if (const Handler handler = handlers[command]) handler(*this, cursor);
            done += length;
        }
    }
    rdpCommands.erase(rdpCommands.begin(), rdpCommands.begin() + std::ptrdiff_t(done));
}

void State::warn(Warning::Kind kind, const std::array<u32, 3>& place, std::string message)
{
    if (settings.developerMode) workload.warnings.push_back({kind, std::move(message), place});
}

void State::checkRam()
{
    framebuffers.snapshotRam(rdram, workload.ramCopies, u32(workload.framebufferPairs.size()));
    for (Framebuffer* const framebuffer : framebuffers.findChangedRam(rdram)) {
        const auto upload = sink.uploadRam(workload, *framebuffer);
        framebuffer->cpuModifiedBytes += framebuffer->widthBytes(upload.changedPixels);
        // One that was mostly drawn anew is better forgotten.
        if (framebuffer->cpuModifiedBytes >= framebuffer->ramBytes / 4) ramUploads.push_back(framebuffer->addressStart);
        else pendingOperations.push_back(RamChanges{framebuffer->addressStart, upload.textureId});
    }
    framebuffers.discardFramebuffers(ramUploads);
}

}
