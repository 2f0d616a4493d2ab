// Turns display lists into workloads: walks a list, and gives each command to the console's processor that it is meant for.
#pragma once

#include "renderer/record/lists/s2dex.h"
#include "renderer/record/rsp/rsp.h"
#include "renderer/record/textures/load_sources.h"
#include "renderer/record/workload_finisher.h"

namespace Vantor {

class State {
public:
    State(const Rdram& rdram, WorkloadSink& sink);

    // For each graphics task, in this order. Addresses are physical.
    void resetTask() { rsp.reset(); }
    void setupUcode(u32 text, u32 data, bool fromTask = true);
    void runDisplayListHLE(u32 address);

    // Ends the workload and begins the next.
    void fullSync();

    // With pipelinedSync a list may leave its textures to be loaded later, from a copy, while the game goes on. Then
    // completeSync must come before anything else. Any thread may call it.
    bool isSyncPending() const { return syncIsPending; }
    void completeSync();

    RecordSettings settings;
    FrameNotes notes;  // of the lists to come
    GBIDatabase microcodes = knownMicrocodes();
    Rdram rdram;
    FramebufferManager framebuffers;

private:
    void startWorkload();
    void beginDisplayList(u32 address);
    void closeWorkload();
    void finishWorkload();
    bool fullSyncPipelined();
    bool rendersInPlace() const { return renderToRam.value_or(settings.emulator.renderToRam); }

    WorkloadSink& sink;
    Workload workload;
    u64 workloadCounter = 0;
    Cursor cursor{rdram};
    PairTracker pairs{workload, framebuffers};
    WorkloadFinisher finisher{settings, workload, framebuffers, sink};
    LoadSources loadSources;
    bool checkRamOnNextList = true, syncAtListEnd = false, syncIsPending = false;

    const GBI* gbi = nullptr;
    u32 textAddress = 0, dataAddress = 0;

    // What extended commands have asked of the workload.
    s16 refreshRate = -1;
    std::optional<bool> renderToRam;

public:
    TextureManager& textures = finisher.textures;
    TextureDump& textureDump = finisher.textureDump;

    // What follows is for the commands.
    DrawCallAssembler calls{settings, cursor, workload, framebuffers, pairs};
    RDP rdp{settings, rdram, calls};
    RSP rsp{settings, rdram, cursor, workload, calls, rdp};
    u32 rdpHalf1 = 0;
    u8 extendedOpcode = 0;  // 0: no extended commands
    ObjectTextures objectTextures;

    void fullSyncAtListEnd() { syncAtListEnd = true; }
    bool hasReplacement(u64 hash) { return sink.hasReplacement(hash); }
    void setRefreshRate(s16 rate) { refreshRate = rate; }
    void setRenderToRam(bool on) { renderToRam = on; }
    void setDitherNoiseStrength(f32 strength) { workload.ditherNoiseStrength = strength; }
    void setTexcoordWrap(const Float2& wrap) { workload.texcoordWrap = wrap; }
};

}
