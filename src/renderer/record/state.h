// Turns display lists into workloads.
#pragma once

#include "renderer/record/machine.h"
#include "renderer/record/textures/load_sources.h"
#include "renderer/record/workload_finisher.h"

#include <functional>

namespace Vantor {

class State {
public:
    State(const Rdram& rdram, WorkloadSink& sink);

    // For each graphics task, in this order. Addresses are physical.
    void resetTask() { machine.rsp.reset(); }
    void setupUcode(u32 text, u32 data) { machine.setupUcode(text, data, true); }
    void runDisplayListHLE(u32 address);

    // Instead of a task: commands as the rasteriser itself gets them. One that is cut off waits for the next call.
    void runRDPCommands(u32 start, u32 end);

    // Ends the workload and begins the next.
    void fullSync();

    void clearPicture(u32 address);  // a workload of its own, for games that have no picture

    // With pipelinedSync a list may leave its textures to be loaded later, from a copy, while the game goes on. Then
    // completeSync must come before anything else. Any thread may call it.
    bool isSyncPending() const { return syncIsPending; }
    void completeSync();

    // The texture cache dropped them.
    void forgetTextures(std::span<const u64> hashes) { textures.removeHashes(hashes); }

    RecordSettings settings;
    FrameNotes notes;  // of the lists to come
    GBIDatabase microcodes = knownMicrocodes();
    Rdram rdram;
    FramebufferManager framebuffers;
    TextureDump textureDump;

    // Called when a list that ends with a full sync has its textures, by the thread that loads them.
    std::function<void()> endOfListCallback;

private:
    void startWorkload();
    void beginDisplayList(u32 address);
    void closeWorkload();
    void finishWorkload(bool endsList);
    void finishCutList();
    bool fullSyncPipelined();
    bool rendersInPlace() const { return machine.renderToRam.value_or(settings.emulator.renderToRam); }

    WorkloadSink& sink;
    Workload workload;
    u64 workloadCounter = 0;
    Machine machine{settings, rdram, microcodes, workload, framebuffers, sink};
    TextureManager textures{workload.textureUploads};
    WorkloadFinisher finisher{settings, workload, framebuffers, textures, textureDump, sink};
    LoadSources loadSources;
    std::vector<DisplayListCommand> rdpCommands;  // the beginning of one that was cut off
    bool checkRamOnNextList = true, syncIsPending = false;
};

}
