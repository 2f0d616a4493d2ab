// The window in which developers make presets, and the file that keeps them.
#pragma once

#include "renderer/tools/inspector/dialogs.h"
#include "renderer/tools/presets/preset_library.h"

namespace Vantor {

class PresetEditor {
public:
    PresetEditor();

    // For each workload, whether the window is open or not.
    const PresetLibrary::Effects& apply(Workload& workload) { return effects = library.apply(workload); }

    // Makes a preset that picks out just this draw call, and shows it.
    void createFromDrawCall(const DrawCallKey& key);

    void draw(Dialogs& dialogs);

private:
    // One kind of presets: the one that is shown, and the name for the next.
    struct Choice {
        std::string shown, next = "New preset name";
    };

    template <class Preset> Preset* choosePreset(std::map<std::string, Preset>& presets, Choice& choice);
    void drawLights(PresetLights& preset);
    void save(Dialogs& dialogs) const;

    const std::optional<base::Path> file;
    PresetLibrary library;
    PresetLibrary::Effects effects;
    Choice drawCalls, materials, lights, lamps, scenes;
    bool isAskedFor = false;
};

}
