#include "game/loop/screens.h"

#include "game/core/clock.h"
#include "game/core/data/files.h"
#include "game/core/data/model_file.h"
#include "game/core/data/resources.h"
#include "game/core/game_state.h"
#include "game/core/race_rules.h"
#include "game/frontend/screens.h"
#include "game/loop/demo_race.h"
#include "game/menus/backdrop.h"
#include "game/menus/controls/screen.h"
#include "game/menus/settings/settings_screens.h"
#include "game/saves/paks/pak_scan.h"
#include "game/saves/paks/paks.h"
#include "game/scene/quads.h"

#include <algorithm>
#include <span>

namespace game {

namespace {

struct Screen {
    u32 state;
    void (*run)();
};

}

extern Routine<void()> scroll_overlay_textures;

// The battle overlay has another routine at this address.
static void run_pak_check()
{
    const Ptr<void()> screen = frontend::check_controller_paks;
    screen();
}

static void run_main_menu()
{
    track_mirror_flag = 0;
    if (const Resource models = resource_find(file::front_end, Storage::Any)) relocate_display_list_reversed(models);
    frontend::run_main_menu_screen();
}

// The first one whose bit is set runs.
constexpr Screen screens[] = {
    {state_boot_screen, [] { frontend::run_boot_screen(); }},
    {state_pak_check, run_pak_check},
    {state_start_screen, [] { frontend::run_start_screen(); }},
    {state_demo_race, [] { run_demo_race_state(); }},
    {state_main_menu, run_main_menu},
    {state_records, [] { frontend::run_records_screen(); }},
    {state_profiles, [] { frontend::run_profile_screen(); }},
    {state_race_kinds, [] { frontend::run_mode_select_screen(); }},
    {state_series, [] { frontend::run_series_screen(); }},
    {state_race_options, [] { frontend::run_race_options_screen(); }},
    {state_car_setup, [] { frontend::run_car_setup_screen(); }},
    {state_settings, [] { run_settings_screen(); }},
    {state_controls, [] { run_controls_screen(); }},
    {state_sounds, [] { run_sound_screen(); }},
    {state_screen_position, [] { screen_position_menu_update(); }},
    {state_pak_manager, [] { frontend::run_pak_manager_screen(); }},
    {state_unlockable_options, [] { frontend::run_unlockable_options_screen(); }},
};

GAME_ROUTINE(0x800FD238, void, dispatch_screen)()
{
    const u32 state = state_flags;
    const auto screen = std::ranges::find_if(screens, [=](const Screen& screen) { return state & screen.state; });
    if (screen != std::end(screens)) screen->run();
    scroll_overlay_textures();
    pak_scan_game_notes(0, 0);
}

// Moves a picture along one of its axes. Once it lies wholly beside the image, it goes back by the image's size. Its way in a
// short frame is less than its vertices can tell, so it is kept with its fractions.
static void scroll(SpriteQuad& quad, Small<s16> QuadVertex::* coordinate, s32 texels, f32 speed, f32 (&kept)[4])
{
    const f32 size = f32(texels * 32);
    const std::span vertices(quad.vertices, std::size_t(std::clamp<s32>(quad.vertex_count, 0, 4)));
    s32 behind = 0;
    for (std::size_t i = 0; i < vertices.size(); ++i) {
        if (const s32 place = vertices[i].*coordinate; truncate(kept[i]) != place) kept[i] = f32(place);  // it is new
        kept[i] += size * (clock_frame_seconds * speed);
        behind += (kept[i] >= size) - (kept[i] <= -size);
    }
    const f32 shift = behind == 4 ? -size : behind == -4 ? size : 0;
    for (std::size_t i = 0; i < vertices.size(); ++i) vertices[i].*coordinate = truncate(kept[i] += shift);
}

GAME_ROUTINE(0x800FC9F8, void, scroll_overlay_textures)()
{
    for (s32 view = 0; view < 4; ++view) {
        const Ptr<SpriteQuad> quad = view_pictures[view];
        if (!quad) continue;
        MovingPicture& picture = moving_pictures[view_count - 1][view];
        scroll(*quad, &QuadVertex::s, view_image->width, picture.speed_s, picture.corners_s);
        scroll(*quad, &QuadVertex::t, view_image->height, picture.speed_t, picture.corners_t);
        corners_kept[view_count - 1] = 1;
    }
}

}
