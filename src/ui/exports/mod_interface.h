// What mods have put on the screen. There is one at a time, from before any mod runs; any thread may use it.
#pragma once

#include "ui/elements/context.h"
#include "ui/layout/painting/images.h"

#include <set>

namespace zarnui {

class ModInterface {
public:
    inline static ModInterface* current = nullptr;

    explicit ModInterface(Images& images) : images(images) { current = this; }
    ~ModInterface() { current = nullptr; }
    ModInterface(const ModInterface&) = delete;

    void show_context(ContextId context);
    void hide_context(ContextId context);
    std::vector<ContextId> get_shown_contexts() const;  // the lowest first

    // No id is given twice.
    uint32_t create_texture(std::span<const uint8_t> pixels, uint32_t width, uint32_t height);
    uint32_t create_texture(std::span<const uint8_t> file);
    bool destroy_texture(uint32_t id);  // false when there is none

private:
    uint32_t issue_texture_id();

    Images& images;
    mutable std::mutex mutex;
    std::vector<ContextId> shown;
    std::set<uint32_t> live_textures;
    uint32_t next_texture = 0;
};

std::string get_texture_source(uint32_t id);

}
