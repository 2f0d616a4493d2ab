/*
 * Draws one quad per car of a player in each view of the others. give_markers sets these objects
 * up once; from then on car_sprite_callback runs for each, works out colour and alpha afresh, and
 * places the four corners either over the car or, in a battle, at the edge of the view. The two
 * placements use different spaces: corners over the car lie in the world, those at the edge are
 * relative to the camera, and the quad's flags must say which.
 */
#include "game/race/car_look/markers.h"

#include "game/core/game_state.h"
#include "game/core/race_rules.h"
#include "game/core/settings.h"
#include "game/library/maths.h"
#include "game/race/car_look/handles.h"
#include "game/race/car_look/objects.h"
#include "game/race/car_look/shadows.h"
#include "game/race/course/sight_lines.h"
#include "game/scene/viewports.h"
#include "game/scene/views.h"
#include "game/vehicle/slots.h"

namespace game {

namespace {

struct EdgePlace {
    s32 quarter_turns;
    f32 x, y;  // right and down
};

}

constexpr f32 edge_width = 19;

// Only its lowest byte is read, as the alpha that a marker has before battle, walls or ghosts
// change it.
constexpr Global<u32> first_marker_colour{0x8011B578};
constexpr Global<u8[12]> firing_alphas{0x8011B56C};  // a translucent car shows when it fires
constexpr s32 computer_marker = 4;
constexpr u8 faintest_alpha = 32, alpha_behind_walls = 112, ghost_alpha = 128;

extern Routine<void(GameObject& marker, s16 active)> car_sprite_callback;

static bool is_battle() { return race_mode == RaceMode::Battle; }
static u32 colour_of_player(s32 player) { return marker_colours[is_battle() ? car_teams[player] : player]; }
// The low bits of a quad's flags choose the views that draw it, and a marker sets just one of
// them: view 2 gives 4.
static u32 flags_in_view(s32 view) { return 1u << view | quad_options | (is_battle() ? quad_has_depth : 0); }

void give_markers(s16 car)
{
    if (player_count < 2 || car_slots[car].control != Control::Player) return;

    const Local<u32> colour;
    *colour = colour_of_player(car);
    s32 place = MarkerObjects;
    for (s32 view = 0; view < view_count; ++view) {
        // Views and players' cars share their numbers, so this leaves out the player's own view.
        // With three views, car 1 gets markers for views 0 and 2, in places 11 and 12.
        if (view == car) continue;
        GameObject& marker = give_object(car, place++, car_sprite_callback);
        marker.detail = view;
        const auto quad = sprite_quad_alloc(4, marker_corners, effect_images[marker_image], colour, flags_in_view(view), true);
        if (quad) quad->depth = 1;
        // Without a quad this also takes the routine away, so car_sprite_callback can count on
        // having one.
        give_quad(marker, quad);
    }
    for (; place < MarkerObjects + 2; ++place) give_quad(players[car].objects[place], nullptr);
}

static u32 marker_colour(s32 index, s32 view)
{
    const CarRecord& car = cars[index];
    const PlayerRecord& player = players[index];
    u8 alpha = u8(first_marker_colour);
    if (is_battle() && player.battle_flags & battle_translucent) {
        const bool fades = player.fade_state == 1 || player.fade_state == 2;
        // The floor of 32 keeps the marker from vanishing wholly, whatever the fade or the firing
        // table gives.
        alpha = std::max<u8>(fades ? player.translucent_alpha : firing_alphas[player.flash_frames], faintest_alpha);
    }
    // The computer's cars leave here, so neither walls nor ghosts alter their alpha.
    if (car.driver != Driver::Player) return with_alpha(marker_colours[computer_marker], alpha);

    if (sight_is_blocked[car.index][view]) alpha = std::min(alpha, alpha_behind_walls);
    // Replaces the alpha instead of capping it: a ghost behind a wall has 128, not 112.
    if (race_mode == RaceMode::Ghost && index > 0) alpha = ghost_alpha;
    return with_alpha(colour_of_player(car.index), alpha);
}

// Nothing for a car in sight.
static std::optional<EdgePlace> place_at_edge(f32 angle, const Viewport& viewport)
{
    const EdgeRules& rules = edge_rules;
    const f32 across = viewport.angle_across, upwards = viewport.angle_upwards;
    const bool is_quarter = view_layout > ViewLayout::Stacked;
    const f32 height = is_quarter ? 16.5f : 14.5f;
    const f32 middle = upwards * (is_quarter ? 0.75f : rules.middle_of_wide_view);
    // A straight line through zero at aside == middle. In a quarter view with upwards at 40,
    // middle is 30, and an aside equal to corner_angle gives 16.5 * 40 * scale = 660 * scale.
    const auto slide = [&](f32 aside, f32 scale) {
        return (1 / (rules.corner_angle - middle)) * ((aside - middle) * (height * (upwards * scale)));
    };

    if (-across * rules.share_in_sight > angle && angle > rules.one_side_until)
        return EdgePlace{3, (across * rules.one_side_scale) * edge_width, slide(-angle, rules.one_side_scale)};
    // Behind the camera the angle jumps from one end of its range to the other, so each end has
    // its own turn before the place along this edge is worked out. The scale enters x twice and y
    // once.
    if (rules.behind_below > angle || angle > rules.behind_above) {
        const f32 aside = rules.behind_below > angle ? angle + rules.turn_below : angle - rules.turn_above;
        const f32 scale = rules.behind_scale;
        return EdgePlace{0, (((across * scale) * edge_width) * aside) * scale, height * (upwards * scale)};
    }
    if (angle > rules.share_in_sight * across && rules.other_side_until > angle)
        return EdgePlace{1, (across * rules.other_side_scale) * -edge_width, slide(angle, rules.other_side_scale)};
    // An angle in none of the three ranges counts as in sight, also one that falls in a gap
    // between two of them.
    return {};
}

static bool put_at_edge(Ptr<Vec3> corners, const Vec3& towards_car, s32 view)
{
    Vec3 seen{};
    mat3_transform_vec3_flip_x(towards_car, seen, views[view].camera.rotation);
    const auto place = place_at_edge(fast_atan2f(-seen.x, seen.z), viewports[view]);
    if (!place) return false;
    const f32 depth = edge_rules->depth_by_angle / viewports[view].angle_across;
    // The places stay the same but are dealt out in a shifted order, which turns the image. With 3
    // quarter turns corner 0 is written to place 3 and corner 1 to place 0. y is subtracted
    // because an EdgePlace counts downwards.
    for (s32 i = 0; i < 4; ++i)
        corners[(place->quarter_turns + i) % 4] = {marker_corners[i].x + place->x, marker_corners[i].y - place->y, depth};
    return true;
}

// It grows with the distance, and so keeps its size on the screen.
static void put_above(Ptr<Vec3> corners, const Vec3& car, f32 distance, s32 view)
{
    constexpr f32 distance_of_own_size = 25, height = 5;
    const f32 size = distance / distance_of_own_size;
    for (s32 i = 0; i < 4; ++i) {
        mat3_transform_vec3_flip_x(marker_corners[i], corners[i], views[view].drawn.rotation);
        corners[i] = car + corners[i] * size;
        // The lift grows with the size, or a big marker would reach down into the car. At a
        // distance of 50 the size is 2, and the quad is raised by 5 + 2 = 7.
        corners[i].y = height + (corners[i].y + size);
    }
}

// As the game does: it goes on after its car has been retired.
GAME_ROUTINE(0x8008C884, void, car_sprite_callback)(GameObject& marker, s16)
{
    const PlayerRecord& player = players[marker.car];
    SpriteQuad& quad = quad_of(marker);
    const bool is_out_of_battle =
        is_battle() && (player.wreck_state != WreckState::None || cars[marker.car].scripted_step >= 0);
    if (!car_markers_shown || !(state_flags & state_race_runs) || is_out_of_battle) return sprite_quad_hide(quad);

    const s32 view = marker.detail;
    const Local<u32> colour;
    *colour = marker_colour(marker.car, view);

    const Local<Vec3> corners(4);
    const Vec3 towards_car = player.position - views[view].camera.position;
    // Outside a battle put_at_edge is not even called, and a car out of sight keeps its marker
    // above it.
    const bool at_edge = is_battle() && put_at_edge(corners, towards_car, view);
    if (!at_edge) put_above(corners, player.position, vec3_length(towards_car), view);
    sprite_quad_update(quad, 4, corners, 0, colour, flags_in_view(view) | quad_textured | (at_edge ? quad_at_camera : 0),
                       false);
}

}
