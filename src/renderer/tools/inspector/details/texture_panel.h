#pragma once

#include "renderer/textures/pack_set.h"
#include "renderer/tools/inspector/frame.h"

namespace Vantor {

// Shows what takes the place of one of the game's textures, and lets developers change that in the pack they are making.
void drawTexturePanel(InspectorFrame& frame, u64 hash, ReplacementShift shiftOfNew);

// Changes the packs once the workload is on its way.
void changePacks(InspectorFrame& frame, std::function<void(PackSet&)> change);

// Below properties of a pack that can't be edited.
void tellWhyNotEditable(const PackSet& packs);

}
