// Two coins that spin before each camera, with the number of their kind that the player has found on the track.
#pragma once

#include "game/scene/nodes.h"
#include "game/text/text.h"

namespace game {

struct ViewIconRecord {
    Small<Node> node;
    GAP(0x02, 0x04)
    NodeTransform transform;
};
static_assert(sizeof(ViewIconRecord) == 52);
inline constexpr Global<ViewIconRecord[4][2]> view_icons{0x801541A8};

inline constexpr Global<Text[2]> icon_model_names{0x801161BC};
inline constexpr Global<u32[4]> icon_view_bits{0x80114C48};
inline constexpr Global<f32> large_icon_scale{0x80123DDC}, small_icon_scale{0x80123DD8};  // small for more than two players
constexpr Text icon_count_format{0x80120E2C};

void free_view_icons(s32 view);

}
