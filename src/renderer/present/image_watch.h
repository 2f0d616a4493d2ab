// Shows the port the images of which it makes finer copies.
#pragma once

#include "renderer/record/workload.h"

#include <functional>
#include <unordered_set>

namespace Vantor {

// Once some of an image is new, it gets all that the next frame shows of it: copies that are made of a part have wrong edges.
class ImageWatch {
public:
    using Watcher = std::function<void(const WantedImages& images, std::vector<SeenTexture> textures)>;
    Watcher watcher;

    bool wants(u64 texture, u32 image, bool isReplaced)
    {
        if (!watcher) return false;
        const bool isDue = due.contains(image);
        if (!isReplaced && known.insert(texture).second && !isDue) found.insert(image);
        return isDue;
    }

    void endFrame(Workload& workload)
    {
        if (!workload.seenTextures.empty()) {
            const WantedImages& images = *workload.notes.wantedImages;
            for (const SeenTexture& texture : workload.seenTextures) due.erase(images[texture.image].address);
            watcher(images, std::exchange(workload.seenTextures, {}));
        }
        due.merge(found);
        found.clear();
    }

private:
    std::unordered_set<u64> known;       // textures
    std::unordered_set<u32> found, due;  // images: in this frame, and to be shown with the next one that has them
};

}
