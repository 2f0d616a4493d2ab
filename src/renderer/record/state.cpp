#include "renderer/record/state.h"

#include "renderer/record/in_place.h"
#include "renderer/record/limits.h"
#include "renderer/record/opcodes.h"

#include <utility>

namespace Vantor {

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
    refreshRate = -1;
    renderToRam.reset();
    rsp.resetExtended();
    rsp.forgetRecords();
    rdp.resetExtended();
    pairs.startWorkload();
    calls.startWorkload();
}

void State::setupUcode(u32 text, u32 data, bool fromTask)
{
    if (!fromTask) calls.flush();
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

void State::beginDisplayList(u32 address)
{
    if (workload.bytes() > largest_workload) startWorkload();
    workload.notes = notes;
    pairs.beginDisplayList(address);
    if (std::exchange(checkRamOnNextList, false)) pairs.checkRam(rdram, sink);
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
    if (!std::exchange(syncAtListEnd, false)) return;
    closeWorkload();
    syncIsPending = fullSyncPipelined();
    if (!syncIsPending) finishWorkload();
}

// Triangles are as long as their parts, texture rectangles have two halves.
static u32 rdpCommandLength(u32 command)
{
    using namespace opcodes::rdp;
    constexpr u32 high_bits = 0xC0, has_shade = 4, has_texture = 2, has_depth = 1;
    const u32 opcode = high_bits | command;
    if (opcode < FirstTriangle || opcode > LastTriangle) return opcode == TexRect || opcode == TexRectFlip ? 2 : 1;
    return 4 + (opcode & has_shade ? 8 : 0) + (opcode & has_texture ? 8 : 0) + (opcode & has_depth ? 2 : 0);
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
        const u32 command = commands[done].opcode() % opcodes::rdp_command_count, length = rdpCommandLength(command);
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

void State::closeWorkload()
{
    calls.flush();
    pairs.endLast(calls.setup().colorImage, calls.setup().depthImage);
    finisher.finishDrawCalls();
}

// A workload that is too much to wait for is still shown, but doesn't reach the console's memory.
void State::finishWorkload()
{
    const u64 cost = rendersInPlace() ? costInPlace(workload) : 0;
    const bool inPlace = rendersInPlace() && cost < most_work;
    cursor.spend(u32(std::min<u64>(cost, most_work)));
    finisher.finishTextures(rdram, inPlace);
    sink.noteDrawn(workload);
    sink.finish(workload, {inPlace, refreshRate});
    if (inPlace) {
        framebuffers.hashTracking(rdram);
        checkRamOnNextList = true;
    }
    startWorkload();
}

void State::fullSync()
{
    closeWorkload();
    finishWorkload();
    cursor.spend(cost_of_sync);
}

// Takes all from the console's memory that is still needed. False when the workload can't do without the memory itself.
bool State::fullSyncPipelined()
{
    if (!settings.pipelinedSync || settings.developerMode || rendersInPlace() || textureDump.isOn()) return false;
    const auto samplesFramebuffer = [](const DrawCallTile& tile) { return tile.readsFramebuffer || tile.usesTileCopy; };
    if (std::ranges::any_of(workload.drawCallTiles, samplesFramebuffer)) return false;
    if (!loadSources.snapshot(rdram, workload.loadOperations)) return false;
    sink.noteDrawn(workload);
    return true;
}

void State::completeSync()
{
    if (!std::exchange(syncIsPending, false)) return;
    finisher.finishTextures(loadSources.memory(), false);
    sink.finish(workload, {false, refreshRate});
    startWorkload();
}

}
