// Where developers make and change presets, with Dear ImGui.
#pragma once

#include "renderer/tools/presets/preset_library.h"

namespace Vantor {

class PresetEditor {
    std::array<char, 64> newName{};

    bool drawKind(const char* kind, auto& presets, const auto& drawPreset);

public:
    // True when something was changed, and is worth to be kept. Draw calls shine while the mouse is over their preset.
    bool draw(PresetLibrary& library, Workload& workload);
};

// A preset that only this draw call and those just like it match. Gives its name.
std::string addPreset(Presets& presets, const DrawCallKey& key);

}
