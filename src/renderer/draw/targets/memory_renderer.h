// Draws as the console does, into its memory: for games that read what they draw, or write over it.
#pragma once

#include "renderer/draw/workload_renderer.h"
#include "renderer/record/state.h"

namespace Vantor {

// For the thread that records. Its operations are those of a WorkloadSink.
class MemoryRenderer {
    RenderResources& resources;
    Rdram memory;
    WorkloadRenderer renderer;
    RenderWorker worker;
    std::unordered_map<u32, FramebufferTransfer> transfers;  // by the picture's address
    u64 workloadId = ~0ull;
    u32 drawnPairs = 0;
    u32 readbacks = 0;

    struct Part;
    void readBack(std::vector<Part>& parts, const Framebuffer& framebuffer, RenderTarget::Kind kind, u8 fmt,
                  const FixedRect& area);

public:
    MemoryRenderer(RenderResources& resources, const Rdram& memory);

    void drawInPlace(Workload& workload, u32 end, const EmulatorConfiguration& choice);
    WorkloadSink::RamUpload uploadRam(const Workload& workload, const Framebuffer& framebuffer);
};

}
