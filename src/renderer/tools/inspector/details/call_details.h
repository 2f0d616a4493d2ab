#pragma once

#include "renderer/tools/inspector/frame.h"

namespace Vantor {

// All that the renderer has recorded of one draw call.
struct InspectedCall {
    const FramebufferPair& pair;
    const Projection& projection;
    const DrawCall& call;
    bool isSelected;  // then what is selected of it is unfolded
};
void drawCallDetails(InspectorFrame& frame, const InspectedCall& inspected);

void drawMatrix(const char* caption, const Matrix& matrix);
void drawTransformGroup(const char* caption, const TransformGroup& group);

}
