/*
 * Gives shots a model in flight and a flash where they hit. A visual is a pool entry that owns a
 * scene node and the transform handed to that node, so a shot is moved on screen by writing into
 * the transform. Mines get theirs from show_held_mine while they are carried, other shots from
 * show_shot. Both pools can run dry; the pointer then stays null and the shot goes on unseen.
 * reset_shot_looks has to set the pools up first.
 */
#include "game/battle/shots/shot_looks.h"

#include "game/core/clock.h"
#include "game/library/rotations.h"
#include "game/race/car_look/shadows.h"
#include "game/scene/models.h"

#include <array>

namespace game::battle {

namespace {

struct ImpactQuadEntry {
    Ptr<ImpactQuadEntry> next;
    Ptr<SpriteQuad> quad;
};

// Kept leaves the axes as the last frame made them, so that a mine's tumble adds up.
enum class Axes : s32 { OfShot, Upright, Kept };

}

// A mine takes two of these, one for itself and one for its light, so they can run out before the
// 24 shots do.
constexpr Global<ShotVisual[24]> visual_room{0x8039AE98};
constexpr Global<ImpactQuadEntry[24]> impact_room{0x8039A538};
constexpr Global<u16> impact_image{0x80394F88};  // 0 until it is needed

extern Routine<Ptr<ShotVisual>(ShotModel model, Node parent, u32 flags, s32 has_no_transform)> create_shot_visual;
extern Routine<void(Axes axes, ModeShot& shot)> update_shot_visual;

void reset_shot_looks()
{
    impact_image = 0;
    set_up_pool(impacts, impact_room);
    set_up_pool(shot_visuals, visual_room);
}

GAME_ROUTINE(0x8038D328, Ptr<ShotVisual>, create_shot_visual, s1, s2, s3, s4)
(ShotModel model, Node parent, u32 flags, s32 has_no_transform)
{
    const Ptr<ShotVisual> visual = pool_alloc_entry(shot_visuals).as<ShotVisual>();
    if (visual)
        visual->node =
            node_alloc_short(shot_models[model], has_no_transform ? nullptr : address_of(visual->transform), parent, flags);
    return visual;
}

// The light goes first, since its node hangs from the mine's. Both pointers are cleared on the
// way, so a second call does nothing.
GAME_ROUTINE(0x8038E088, void, free_shot_visuals, s1)(ModeShot& shot)
{
    for (const Ptr<ShotVisual> visual : {std::exchange(shot.light, nullptr), std::exchange(shot.visual, nullptr)}) {
        if (!visual) continue;
        node_free(visual->node);
        pool_release_entry(shot_visuals, visual);
    }
}

// A shell that hits within its first frames gets the length after a hit, a bullet only in its very
// first; what hits later is drawn whole.
static f32 length_share(const ModeShot& shot)
{
    const bool is_young_shell = shot.kind == weapon::cannon && shot.flags & ModeShot::first_frames;
    const bool is_new_bullet = shot_kinds[shot.kind].model == bullet_model && shot.flags & ModeShot::first_frame;
    if (shot.flags & ModeShot::has_hit) return is_young_shell || is_new_bullet ? shot_look_rules->length_after_hit : 1;
    return is_young_shell ? shot_look_rules->young_shell_length : 1;
}

GAME_ROUTINE(0x8038D200, void, update_shot_visual, a0, s1)(Axes wanted, ModeShot& shot)
{
    if (!shot.visual) return;
    auto& [axes, position] = shot.visual->transform;
    position = shot.position;
    if (wanted == Axes::OfShot) mat3_copy(shot.orientation, axes);
    if (wanted == Axes::Upright) mat3_copy(initial_rotation, axes);
    // Under Kept this would pile up from frame to frame, but a mine's share is 1. The other axes
    // have just been copied afresh.
    axes.forward *= length_share(shot);
    if (shot.flags & ModeShot::has_bounced) mat3_rotate_x(shot_look_rules->mine_tumble * console_frames(), axes);
}

void show_shot(ModeShot& shot)
{
    if (shot.kind == weapon::mine) return update_shot_visual(Axes::Kept, shot);
    const bool is_wave = shot.kind == weapon::shock_wave;
    // From here on spread_wave moves and sizes it, and another update would undo its growth.
    if (is_wave && shot.visual) return;
    if (!shot.visual) shot.visual = create_shot_visual(shot_kinds[shot.kind].model, {}, is_wave ? node_see_through : 0, false);
    update_shot_visual(is_wave ? Axes::Upright : Axes::OfShot, shot);
}

static void give_visuals(ModeShot& mine)
{
    mine.visual = create_shot_visual(mine_model, {}, node_coloured, false);
    if (mine.visual)
        mine.light = create_shot_visual(mine_light_model, mine.visual->node, node_coloured | node_in_parents_place, true);
    if (mine.light) node_set_param(mine.light->node, image_header(team_lights[car_teams[mine.owner]]), all_slots);
}

// The call with is_thrown set is the last for a mine, and leaves it opaque and at full size for
// its flight.
void show_held_mine(ModeShot& mine, bool is_thrown)
{
    constexpr f32 held_scale = 0.5f;
    if (!mine.visual) give_visuals(mine);
    if (!mine.visual) return;

    const PlayerRecord& owner = players[mine.owner];
    const u32 colour = is_thrown ? with_alpha(owner.colour, 255) : as_faint_as(owner, owner.colour);
    for (const Ptr<ShotVisual> visual : {mine.visual, mine.light})
        if (visual) node_set_word3c(visual->node, colour);
    mine.visual->transform.position = mine.position;
    mat3_scale(mine.orientation, mine.visual->transform.rotation, is_thrown ? 1 : held_scale);
}

// The flash lies across the line of flight: a cannon shell's impact size of 10 gives a square of
// 20 by 20.
void show_impact(const ModeShot& shot)
{
    const f32 size = shot_kinds[shot.kind].impact_size;
    const Vec3 middle = shot.position, aside = shot.orientation.right * size, up = shot.orientation.up * size;
    const Local<Vec3> corners(4);
    std::ranges::copy(std::array{middle - aside - up, middle + aside - up, middle + aside + up, middle - aside + up},
                      &*corners);
    if (!impact_image) find_image(impact_image_name, impact_image);

    const Ptr<ImpactQuadEntry> impact = pool_alloc_entry(impacts).as<ImpactQuadEntry>();
    if (!impact) return;
    impact->quad = sprite_quad_alloc(4, corners, impact_image, address_of(impact_colour), shadow_options | all_views, true);
    // clear_impact dereferences the quad, so no entry may stay in the pool without one.
    if (!impact->quad) pool_release_entry(impacts, impact);
}

static void clear_impact(ImpactQuadEntry& impact)
{
    sprite_quad_free(*impact.quad);
    pool_release_entry(impacts, address_of(impact));
}

void clear_impacts() { for_each_in(impacts, clear_impact); }

}
