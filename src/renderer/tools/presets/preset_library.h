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
        PresetScene presetScene;                    // nothing chooses another one yet
    };

    // Also decides which draw calls move in frames between the game's, and gives each view its lights.
    Effects apply(Workload& workload);

    // Whether each view gets the brightest of the game's own lights, too: so much brighter, and so far away.
    bool deriveProjectionLight = false;
    f32 projectionLightScale = 1.5f, projectionLightDistance = 25000;

    // What every draw call's material begins with, in the place of 0.
    bool rspLightDiffuseMixOverride = false;
    f32 rspLightDiffuseMix = 1;

private:
    const std::vector<const PresetMaterial*>& resolveMaterials(const DrawCallKey& key);
    MaterialAttributes attributesOf(const DrawCall& call) const;
    void applyTo(const Workload& workload, DrawCall& call, Effects& effects);
    void lightView(const Workload& workload, Projection& projection, const Effects& effects) const;

    Presets presets;
    std::unordered_map<u64, std::vector<const PresetMaterial*>> resolved;  // by the hash of a draw call's key
};

}
