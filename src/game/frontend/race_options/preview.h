// The chosen track, shown large: a picture of it under its fog, and its model, which grows out of the small one and turns.
#pragma once

#include "game/frontend/race_options/outlines.h"

namespace game::frontend::race_options {

struct PreviewMotion {
    f32 first_tube_tilt, first_model_tilt, whole_turn, large_tilt, small_tilt;
};

inline constexpr Global<PreviewMotion> preview_motion{0x803B92D0};
inline constexpr Global<Vec3> first_preview_place{0x803B832C}, small_preview_place{0x803B8338}, large_preview_place{0x803B8344};
inline constexpr Global<s32> preview_node{0x803B8284};  // of a track that is no circuit; -1 for none
inline constexpr Global<s32> track_to_preview{0x803BAC90};
inline constexpr Global<Text[track_count]> track_pictures{0x803B7788};
constexpr Text fog_image{0x803B9260};

void begin_preview();
extern Routine<void()> build_option_preview, update_option_preview, free_option_preview;
extern Routine<void(s32 at_once)> update_option_backdrop;

}
