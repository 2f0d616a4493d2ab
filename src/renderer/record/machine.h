// What the commands of a list can reach: the console's two graphics processors, and the workload that they fill.
#pragma once

#include "renderer/record/lists/s2dex.h"
#include "renderer/record/rsp/rsp.h"

namespace Vantor {

class Machine {
public:
    enum class Sync { None, Within, AtEnd };  // where in its list a full one is

    Machine(const RecordSettings& settings, Rdram& rdram, const GBIDatabase& microcodes, Workload& workload,
            FramebufferManager& framebuffers, WorkloadSink& sink)
        : settings(settings), rdram(rdram), microcodes(microcodes), workload(workload), framebuffers(framebuffers), sink(sink)
    {}
    void startWorkload();
    void setupUcode(u32 text, u32 data, bool fromTask);

    // Goes on with the list until it ends or syncs. Before it can go on again, the workload must be finished.
    Sync run();

    // The same with a list for the rasteriser alone. It also ends before a command that is cut off.
    Sync runRDPCommands();

    const RecordSettings& settings;
    Rdram& rdram;
    const GBIDatabase& microcodes;
    Workload& workload;
    FramebufferManager& framebuffers;
    WorkloadSink& sink;

    Cursor cursor{rdram};
    PairTracker pairs{workload, framebuffers};
    DrawCallAssembler calls{settings, cursor, workload, framebuffers, pairs};
    RDP rdp{settings, rdram, calls};
    RSP rsp{settings, rdram, cursor, workload, calls, rdp};
    ObjectTextures objectTextures;
    u32 rdpHalf1 = 0;
    u8 extendedOpcode = 0;  // 0: no extended commands
    Sync sync = Sync::None;

    // What extended commands ask of the workload.
    s16 refreshRate = -1;
    std::optional<bool> renderToRam;

private:
    const GBI* gbi = nullptr;
    u32 textAddress = 0, dataAddress = 0;
};

}
