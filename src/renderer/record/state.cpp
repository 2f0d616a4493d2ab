#include "renderer/record/state.h"

#include "renderer/record/framebuffers/in_place.h"
#include "renderer/record/limits.h"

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
