// Finds what the game's own code writes over a drawn picture before it is shown. The picture itself need not be in the console's
// memory for that: whatever differs from the bytes that were there when it was drawn is the game's.
#pragma once

#include "renderer/draw/targets/drawn_images.h"

namespace Vantor {

class WriteWatch {
    const Rdram memory;
    std::map<u32, std::vector<u8>> known;  // by the picture's address

    std::span<const u8> bytesOf(const Framebuffer* picture, const VI& vi) const;

public:
    explicit WriteWatch(const Rdram& memory) : memory(memory) {}

    // For each workload, and at each retrace. Only pictures of the shape that the interface shows are watched.
    void noteDrawn(const Workload& workload, FramebufferManager& framebuffers, const VI& vi);
    std::optional<OverwrittenPicture> findWrites(FramebufferManager& framebuffers, const VI& vi);
};

}
