// Groups draw calls by the images that they are drawn into, and tells the framebuffers' records what was drawn.
#pragma once

#include "renderer/record/workload_sink.h"

namespace Vantor {

class PairTracker {
public:
    PairTracker(Workload& workload, FramebufferManager& framebuffers) : workload(workload), framebuffers(framebuffers) {}
    void startWorkload() { isOpen = false; }
    void beginDisplayList(u32 address);

    // Looks for what the game's processor wrote into pictures since they were drawn.
    void checkRam(const Rdram& rdram, WorkloadSink& sink);

    bool drawsInto(const Image& colorImage, u32 depthImage) const;
    void open(const Image& colorImage, u32 depthImage);  // and ends the one before
    void endBeforeReading(u64 start, u64 end);
    void endLast(const Image& colorImage, u32 depthImage);

    void recordLoad(const LoadOperation& load, bool makesCopies)
    {
        framebuffers.recordLoad(load, makesCopies, pendingOperations);
    }

private:
    void endFramebufferPair(FramebufferPair::FlushReason reason);
    bool trackFramebuffer(Framebuffer& framebuffer, u8 fmt, const FixedRect& area);
    void handOverOperations(FramebufferPair& pair);

    Workload& workload;
    FramebufferManager& framebuffers;
    bool isOpen = false;
    u32 displayListAddress = 0;
    u64 displayListCount = 0;

    // For the next pair that ends.
    std::vector<FramebufferOperation> pendingOperations;
    std::vector<u32> ramUploads;
};

}
