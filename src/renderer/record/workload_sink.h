#pragma once

#include "renderer/record/workload.h"

namespace Vantor {

struct SyncInfo {
    bool inPlace = false;  // the pairs were drawn by drawInPlace
    s16 refreshRate = -1;  // that the game asked for; -1 for none
};

// Takes what was recorded.
class WorkloadSink {
public:
    virtual ~WorkloadSink() = default;

    // All its draw calls are there, and the game has not gone on yet. Its textures may come later.
    virtual void noteDrawn(const Workload&) {}

    // What remains of the workload afterwards is recorded over, so it can be swapped with an old one.
    virtual void finish(Workload& workload, const SyncInfo& info) = 0;

    // Only with renderToRam: draws the pairs before this one, unless they were drawn, and writes their pixels into memory.
    virtual void drawInPlace(Workload&, u32 /*end*/) {}

    // The game's processor wrote into a framebuffer. Gives how many pixels differ from what was drawn, and a texture of them.
    struct RamUpload {
        u32 changedPixels;
        u64 textureId;
    };
    virtual RamUpload uploadRam(Workload&, const Framebuffer&) { return {0, 0}; }

    // Whether a texture pack has a picture for it.
    virtual bool hasReplacement(u64 /*hash*/) { return false; }

    // Whether to show the port a texture of the wanted image at that address.
    virtual bool wantsTexture(u64 /*hash*/, u32 /*image*/) { return false; }
};

}
