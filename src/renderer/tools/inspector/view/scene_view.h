// The game's scene where the window shows it.
#pragma once

#include "renderer/tools/inspector/view/debug_drawing.h"
#include "renderer/tools/inspector/view/picking.h"

namespace Vantor {

struct SceneView {
    const Projection& projection;
    rhi::Rect area;       // of the window; a split screen has several scenes
    Matrix toWindow;      // from the scene's places to pixels, before the division by w
    Debug3D::View looks;  // who sees it
};

// As the game's camera sees it, or the one that is flown; of several the first. Nothing while there is no scene.
std::optional<SceneView> findScene(const Workload& workload, const PictureInWindow& shown,
                                   const std::optional<Matrix>& movement);

// The places of the lights that presets and the game give to the scene.
void addLights(Debug3D& drawing, const Projection& scene);

// Once the drawing has ended.
void drawBehindWindows(const Debug3D& drawing, const SceneView& scene);

}
