// The pictures that boxes can show: those that were handed over under a name, and SVG files among the assets.
#pragma once

#include "ui/layout/painting/draw_list.h"

#include <atomic>
#include <map>
#include <mutex>

struct _RsvgHandle;

namespace zarnui {

class Images {
public:
    // From any thread. A name keeps its first image until that is released.
    void queue_image_from_bytes(const std::string& name, std::span<const uint8_t> file);  // PNG or DDS
    void queue_image_from_bytes_rgba32(const std::string& name, std::span<const uint8_t> pixels, uint32_t width,
                                       uint32_t height);
    bool release_image(const std::string& name);  // true when it had been shown

    // For the thread that draws. What is unknown or damaged is null, or has no size.
    SharedTexture find(const std::string& name);
    Point svg_size(const std::string& asset);
    SharedTexture draw_svg(const std::string& asset, Point size);
    uint64_t version() const { return changes; }

private:
    struct Named {
        std::vector<uint8_t> file;  // until it is first shown
        SharedTexture texture;
        bool was_shown = false;
    };
    struct Svg {
        std::shared_ptr<_RsvgHandle> handle;
        Point size;
        std::vector<std::weak_ptr<const Texture>> drawn;
    };

    void add(const std::string& name, Named image);
    Svg& load_svg(const std::string& asset);

    std::mutex mutex;
    std::map<std::string, Named> named;
    std::atomic<uint64_t> changes = 0;
    std::map<std::string, Svg> svgs;
};

}
