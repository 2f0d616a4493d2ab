// Gives the draw calls of each workload what the presets want them to have.
#pragma once

#include "renderer/tools/presets/presets.h"

#include <unordered_map>

namespace Vantor {

class PresetLibrary {
public:
    const Presets& get() const { return presets; }

    // For one change, or for the widgets of one frame.
    Presets& edit()
    {
        resolved.clear();
        return presets;
    }

    // What the presets make of a workload. Empty without any.
    struct Effects {
        std::vector<LightDescription> lights;
        std::vector<MaterialAttributes> materials;  // of each draw call, by its callIndex
    };

    // Also decides which draw calls move in frames between the game's.
    Effects apply(Workload& workload);

private:
    const std::vector<const PresetMaterial*>& resolveMaterials(const DrawCallKey& key);

    Presets presets;
    std::unordered_map<u64, std::vector<const PresetMaterial*>> resolved;  // by the hash of a draw call's key
};

}
