/*
 * Derives from each player's camera what is drawn with it. With each frame the camera is copied
 * and mirrored, its follower is moved along, and then the icons and the countdown are brought up
 * to date. An open menu holds the followers and the spin of the icons.
 */
#include "game/scene/views.h"

#include "game/core/clock.h"
#include "game/core/game_state.h"
#include "game/core/race_rules.h"
#include "game/scene/upwards.h"

namespace game {

constexpr u32 no_state = 0xFFFFFFFF;

extern Routine<void(s32 view)> copy_view_fields;
extern Routine<void()> view_icons_tick;

GAME_ROUTINE(0x800B821C, void, view_reset)(s16 view_bit)
{
    // The lowest set bit decides: 3 gives view 0, and 0 gives view 3 just as 8 does.
    const s32 number = view_bit & 1 ? 0 : view_bit & 2 ? 1 : view_bit & 4 ? 2 : 3;
    ViewRecord& view = views[number];
    view.player = number;
    view.camera = {initial_rotation, {0, 0, 0}};
    view.shake = 0;
}

GAME_ROUTINE(0x800B82C8, void, views_reset_all)()
{
    for (const s32 view_bit : {1, 2, 4, 8}) view_reset(view_bit);
    views_update();
}

GAME_ROUTINE(0x800B80C8, void, copy_view_fields)(s32 view)
{
    const Ptr<NodeTransform> follower = view_follower_table[view];
    if (!follower) return;
    // The height is left alone, so the follower moves along the ground plane only.
    follower->position.x = views[view].camera.position.x;
    follower->position.z = views[view].camera.position.z;
}

GAME_ROUTINE(0x800B811C, void, views_update)()
{
    for (s32 i = 0; i < view_count; ++i) {
        ViewRecord& view = views[i];
        view.drawn = view.camera;
        Mat3& rotation = view.drawn.rotation;
        // Mirroring flips the sign of x on both sides of the matrix. Elements with x in one place
        // change sign, while right.x is flipped twice and stays, so the result is still a
        // rotation.
        for (f32* const element : {&rotation.right.y, &rotation.right.z, &rotation.up.x, &rotation.forward.x})
            *element = -*element;
        if (open_menu_number == 0) copy_view_fields(i);
    }
    view_icons_tick();
    update_countdown_display(start_countdown_value > 0);
}

GAME_ROUTINE(0x800B7FF8, void, view_icons_tick)()
{
    // no_state has every bit set and would pass the mask test, so it is ruled out first.
    if (state_flags == no_state || !(state_flags & (state_countdown | state_race_runs))) return;
    if (open_menu_number == 0) icon_spin_angle = icon_spin_angle + clock_frame_seconds * icon_spin_speed;
    if (race_mode >= RaceMode::Single && race_mode <= RaceMode::Tricks) view_icons_update(0);
    if (race_mode == RaceMode::Tricks || race_mode == RaceMode::Battle) battle::update_mode_view_icons();
}

}
