#include "game/frontend/race_options/preview.h"

#include "game/core/clock.h"
#include "game/core/series.h"
#include "game/core/settings.h"
#include "game/library/rotations.h"
#include "game/menus/column.h"
#include "game/race/start.h"
#include "game/scene/flat.h"
#include "game/scene/models.h"
#include "game/text/element_table.h"
#include "game/text/panels.h"

#include <algorithm>

namespace game::frontend::race_options {

namespace {

// What the element of the fog is coloured by.
struct FogPaint {
    Rgba colour;
    u32 second_colour;
    PaletteHeader palette;
};

// Of its image. The drawing finds it behind the palette, beyond variables of another screen.
struct FogDrift {
    Small<s16> s, t;
};

}

constexpr Global<ElementGroup> picture_element{0x803B8288}, fog_element{0x803B828C};
constexpr Global<FogPaint> fog{0x803BA1E0};
constexpr Global<FogDrift> fog_drift{0x803BA220};
constexpr Global<NodeTransform> preview_transform{0x803BAC30};
constexpr Global<f32> growth{0x803BACCC}, preview_turn{0x803B8350};  // it grows from 0 to 1

constexpr s32 no_preview = -1, no_track = -1;
constexpr s16 picture_x = 176, picture_y = 32, picture_depth = 0x7F00, fog_depth = 0x7E00;
constexpr u8 picture_flag = 0x01;
constexpr s32 alpha_of_fog_level = 64, drift_of_wind_level = 5, drift_steps = 2048;
constexpr f32 first_scale = 2, growth_speed = 4, turn_seconds = 10;

extern Routine<void()> unlink_option_preview_groups;

static bool is_mirrored()
{
    if (race_mode == RaceMode::Series) return series_races[series_race_number].mirrored == 1;
    return race_mode < RaceMode::Series && setting(Setting::Direction);
}

void begin_preview()
{
    update_option_backdrop(true);
    fog_drift->s = (fog_drift->s + (wind_strength ? wind_strength * drift_of_wind_level : 1)) & (drift_steps - 1);
    fog_drift->t = 0;
    previewed_track = no_track;
    track_to_preview = selected_track;
    growth = 0;
}

GAME_ROUTINE(0x8038AE50, void, unlink_option_preview_groups)()
{
    close_group(picture_element);
    close_group(fog_element);
}

GAME_ROUTINE(0x8038B388, void, free_option_preview)()
{
    unlink_option_preview_groups();
    if (preview_node != no_preview) node_free(Node(s16(preview_node)));
    preview_node = no_preview;
    wait_for_graphics();
}

static Ptr<HudElement> create_picture(Text image, s16 depth)
{
    const Ptr<HudElement> element = create_hud_element(image, picture_x, picture_y);
    if (!element) return nullptr;
    element->depth = depth;
    register_2d_element(*element);
    return element;
}

GAME_ROUTINE(0x8038AEB0, void, build_option_preview)()
{
    unlink_option_preview_groups();
    if (selected_track < track_count) {
        picture_element = create_picture(track_pictures[selected_track], picture_depth);
        if (picture_element) flat_elements[picture_element->place].flags |= picture_flag;
        if (race_option_available(Fog) == 1) fog_element = create_picture(fog_image, fog_depth);
    }
    const s32 track = track_to_preview;
    if (track < circuits) {
        fill_large_tube(track, is_mirrored());
        pose_model(track_models[large_tube].transform, first_scale, preview_motion->first_tube_tilt, first_preview_place);
    } else if (track < obstacle_track && preview_node == no_preview) {
        preview_node = node_alloc_short(find_model(track_model_names[track]), address_of(preview_transform), Node(), 0).number;
        pose_model(preview_transform, first_scale, preview_motion->first_model_tilt, first_preview_place);
    }
    previewed_track = track;
}

static void place_preview()
{
    const TrackModel& model = track_models[previewed_track];
    const auto grown = [](const auto& small, const auto& large) { return small * (1 - growth) + large * growth; };
    NodeTransform& transform = preview_transform;
    transform.position = grown(small_preview_place + Vec3{model.x, model.y, 0}, Vec3(large_preview_place));
    mat3_scale(initial_rotation, transform.rotation, grown(model.scale, model.preview_scale));
    if (is_mirrored()) transform.rotation.right *= -1;
    mat3_rotate_y_local(grown(model.turn, f32(preview_turn)), transform.rotation);
    rotate_matrix_x(grown(preview_motion->small_tilt, preview_motion->large_tilt), transform.rotation);
    track_models[large_tube].transform = transform;
}

// Before another track's model grows, the last one shrinks back.
GAME_ROUTINE(0x8038B3EC, void, update_option_preview)()
{
    const f32 whole_turn = preview_motion->whole_turn, step = growth_speed * clock_frame_seconds;
    preview_turn = preview_turn + clock_frame_seconds * whole_turn / turn_seconds;
    if (preview_turn > whole_turn) preview_turn = preview_turn - whole_turn;
    growth = previewed_track == track_to_preview ? std::min(growth + step, 1.0f) : growth - step;
    if (growth < 0 || previewed_track == no_track) {
        growth = 0;
        free_option_preview();
        build_option_preview();
    }
    place_preview();
}

GAME_ROUTINE(0x8038A634, void, update_option_backdrop)(s32 at_once)
{
    constexpr s32 slowness = 10;
    if (backdrop_row < track_count) backdrop_row = selected_track;
    Rgba& colour = fog->colour;
    for (s32 steps = at_once ? 1 : begun_console_frames(); steps > 0; --steps)
        for (s32 i = 0; Small<u8>* const channel : {&colour.red, &colour.green, &colour.blue})
            *channel += (backdrop_colours[backdrop_row][i++] - *channel) / (at_once ? 1 : slowness);
    colour.alpha = fog_level * alpha_of_fog_level;
    if (!fog_element) return;
    fog->palette.colours = address_of(colour);
    fog->second_colour = 0;
    HudElement& element = *ElementGroup(fog_element);
    element.depth = fog_depth;
    element.alpha = colour.alpha;
    element.colour = address_of(fog->palette);
    register_2d_element(element);
}

}
