/*
 * Runs display lists and raw commands through the machine, and passes each workload on when a full
 * sync ends it. Closing completes the draw calls, finishing loads the textures and hands the
 * workload to the sink, and then an empty one is started. Lists without a sync add to the same
 * workload. A sync at the end of a list may instead be left pending, with the workload kept until
 * completeSync.
 */
#include "renderer/record/state.h"

#include "renderer/record/framebuffers/in_place.h"
#include "renderer/record/limits.h"

#include <utility>

namespace Vantor {

State::State(const Rdram& rdram, WorkloadSink& sink) : rdram(rdram), sink(sink)
{
    machine.rsp.reset();
    startWorkload();
}

void State::startWorkload()
{
    workload.reset(workloadCounter++);
    framebuffers.resetFrame();
    machine.startWorkload();
}

void State::beginDisplayList(u32 address)
{
    // Lists that never sync would let the workload grow without end. One that is too large is
    // dropped here without being shown.
    if (workload.bytes() > largest_workload) startWorkload();
    workload.notes = notes;
    machine.pairs.beginDisplayList(address);
    if (std::exchange(checkRamOnNextList, false)) machine.pairs.checkRam(rdram, sink);
}

void State::runDisplayListHLE(u32 address)
{
    using enum Machine::Sync;
    beginDisplayList(address);
    machine.cursor.start(address);
    Machine::Sync sync = machine.run();
    // Each sync within a list ends a workload of its own, and the run then continues where it
    // stopped.
    for (; sync == Within; sync = machine.run()) fullSync();
    if (sync == None) return finishCutList();

    // Nothing follows, so the game need not wait for all of it.
    closeWorkload();
    syncIsPending = fullSyncPipelined();
    if (!syncIsPending) finishWorkload(true);
}

void State::runRDPCommands(u32 start, u32 end)
{
    beginDisplayList(start);
    const u32 count = end > start ? (end - start) / u32(sizeof(DisplayListCommand)) : 0;
    const auto* const added = rdram.at<DisplayListCommand>(start, count);
    if (!added) return;
    rdpCommands.insert(rdpCommands.end(), added, added + count);
    // Started after the insertion, which may move the commands in memory.
    machine.cursor.start(rdpCommands);
    while (machine.runRDPCommands() != Machine::Sync::None) fullSync();
    // Keeps what the cursor has not consumed: of 10 commands with 2 left, the first 8 go. The next
    // call adds to the rest.
    rdpCommands.erase(rdpCommands.begin(), rdpCommands.end() - std::ptrdiff_t(machine.cursor.rest().size()));
    finishCutList();
}

// Its own sync is never reached.
void State::finishCutList()
{
    if (machine.cursor.isCutOff()) fullSync();
}

void State::closeWorkload()
{
    // The open draw call must be flushed before the last framebuffer pair is ended, and both
    // before the draw calls are finished.
    machine.calls.flush();
    machine.pairs.endLast(machine.calls.setup().colorImage, machine.calls.setup().depthImage);
    finisher.finishDrawCalls();
}

// A workload that is too much to wait for is still shown, but doesn't reach the console's memory.
void State::finishWorkload(bool endsList)
{
    const u64 cost = rendersInPlace() ? costInPlace(workload) : 0;
    const bool inPlace = rendersInPlace() && cost < most_work;
    // Capped before the cast, so that a huge cost can't shrink to a small one in 32 bits.
    machine.cursor.spend(u32(std::min<u64>(cost, most_work)));
    finisher.finishTextures(rdram, inPlace);
    if (endsList && endOfListCallback) endOfListCallback();
    sink.noteDrawn(workload);
    sink.finish(workload, {inPlace, machine.refreshRate});
    if (inPlace) {
        framebuffers.hashTracking(rdram);
        checkRamOnNextList = true;
    }
    // Comes last, since it empties the workload that the steps above read.
    startWorkload();
}

void State::fullSync()
{
    closeWorkload();
    finishWorkload(false);
    machine.cursor.spend(cost_of_sync);
}

void State::clearPicture(u32 address)
{
    constexpr OtherMode fill{0, 0x382C30};
    constexpr u16 width = 320, height = 240;
    // Scissor and rectangle are in quarter pixels, so 320 by 240 becomes 1280 by 960.
    constexpr FixedRect whole{0, 0, width * 4, height * 4};
    machine.rdp.setColorImage({address, RGBA, Bits16, width});
    machine.rdp.setOtherMode(fill);
    machine.rdp.setScissor(0, whole);
    machine.rdp.fillRect(whole);
    fullSync();
}

// Takes all from the console's memory that is still needed. False when the workload can't do without the memory itself.
bool State::fullSyncPipelined()
{
    if (!settings.pipelinedSync || settings.developerMode || rendersInPlace() || textureDump.isOn()) return false;
    const auto samplesFramebuffer = [](const DrawCallTile& tile) { return tile.readsFramebuffer || tile.usesTileCopy; };
    if (std::ranges::any_of(workload.drawCallTiles, samplesFramebuffer)) return false;
    // The copy is made last, when nothing else rules out going on without the memory. If it fails,
    // the caller finishes the workload at once.
    if (!loadSources.snapshot(rdram, workload.loadOperations)) return false;
    sink.noteDrawn(workload);
    return true;
}

void State::completeSync()
{
    // Taking the flag makes a second call do nothing. The drawing was already noted by
    // fullSyncPipelined, so that step is not repeated here.
    if (!std::exchange(syncIsPending, false)) return;
    finisher.finishTextures(loadSources.memory(), false);
    if (endOfListCallback) endOfListCallback();
    sink.finish(workload, {false, machine.refreshRate});
    startWorkload();
}

}
