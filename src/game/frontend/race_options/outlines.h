// The small models of the tracks that can be chosen. That of a circuit is a tube, which is made here along its route.
#pragma once

#include "game/frontend/race_options/options.h"
#include "game/scene/nodes.h"
#include "game/text/text.h"

namespace game::frontend::race_options {

struct TrackModel {
    s32 node;  // -1 for none
    f32 x, y, turn, scale;
    f32 preview_scale;
    NodeTransform transform;
};
static_assert(sizeof(TrackModel) == 72);

// Behind the tracks stands the large tube of the preview.
constexpr s32 large_tube = track_count;
inline constexpr Global<TrackModel[track_count + 1]> track_models{0x803B7CE4};
inline constexpr Global<Text[track_count + 1]> track_model_names{0x803B7738};

struct TubeShape {
    f32 preview_size, last_lift, scale;
};
inline constexpr Global<TubeShape> tube_shape{0x803B933C};
inline constexpr Global<s32> tube_sections{0x803B7CD8}, loaded_outline{0x803B7CDC};
inline constexpr Global<u32> tube_colour{0x803B8354};
inline constexpr Global<f32> highlight_phase{0x803B7CE0};  // how far around the tube it stands, from 0 to 1

inline constexpr Global<Vec3> models_origin{0x803B8388};
inline constexpr Global<f32> models_tilt{0x803B92C8}, chosen_model_factor{0x803B92CC};

inline constexpr Global<s32> previewed_track{0x803BAC78};  // -1 for none

extern Routine<void()> build_track_preview_models, update_track_models;
void free_track_models();

void fill_large_tube(s32 track, bool mirrored);
void pose_model(NodeTransform& transform, f32 scale, f32 tilt, const Vec3& position);
void wait_for_graphics();  // before what a picture is drawn from changes

}
