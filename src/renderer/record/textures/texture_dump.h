// Writes the game's textures into files, from which makers of texture packs work.
#pragma once

#include "renderer/record/textures/textures.h"

#include <filesystem>

namespace Vantor {

class TextureDump {
    std::filesystem::path folder;
    std::unordered_set<u64> dumped;

    void write(const std::string& name, std::span<const u8> bytes) const;
    void writeLoad(const std::string& name, const Rdram& rdram, const LoadOperation& load, u32 address, u32 size) const;
    void writeTexels(const std::string& name, const Rdram& rdram, const LoadOperation& load, const TileDescriptor& tile,
                     u32 width, u32 height) const;
    void writePalette(const std::string& name, const Rdram& rdram, const LoadOperation& load) const;

public:
    void start(const std::filesystem::path& newFolder);  // everything that is drawn from now on
    void stop() { folder.clear(); }
    bool isOn() const { return !folder.empty(); }

    void write(u64 hash, const Tmem& tmem, const Rdram& rdram, const TileDescriptor& tile, u32 width, u32 height, u32 tlut);
};

}
