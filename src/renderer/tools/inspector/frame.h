// What the inspector's windows work on while one frame of them is built.
#pragma once

#include "renderer/tools/inspector/dialogs.h"
#include "renderer/tools/inspector/plot.h"
#include "renderer/tools/inspector/preset_editor.h"
#include "renderer/tools/inspector/tabs/debugger_state.h"
#include "renderer/tools/inspector/view/debug_drawing.h"

namespace Vantor {

// A change of the renderer. It waits until the workload is on its way.
using Errand = std::function<void(Application&)>;

struct InspectorFrame {
    const InspectedRenderer& renderer;
    Workload& workload;
    DebuggerState& debugger;
    Dialogs& dialogs;
    Debug3D& drawing;
    PresetEditor& presets;
    const PresetLibrary::Effects& effects;  // of the presets on this workload
    std::vector<Errand>& errands;
    std::span<PlottedLine> plotted;  // one for each FrameTime
};

// The tabs of the window.
void drawConfigurationTab(InspectorFrame& frame);
void drawTexturesTab(InspectorFrame& frame);
void drawDebuggerTab(InspectorFrame& frame);
void drawRenderTab(InspectorFrame& frame);

}
