// The colours with which the inspector marks draw calls.
#pragma once

#include "renderer/tools/inspector/tabs/debugger_state.h"

namespace Vantor {

constexpr u32 hovered_tint = 0xFF00FF80;

// By how they are matched between frames, or sampled. Without such a wish, all tints of the last frame go.
void tintDrawCalls(Workload& workload, const DebuggerState& state);

void tint(Projection& projection, u32 color);
void tint(FramebufferPair& pair, u32 color);
void tint(Workload& workload, const CallRange& range, u32 color);

}
