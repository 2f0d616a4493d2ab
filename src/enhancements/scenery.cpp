/*
 * Changes the game's drawing distances in its own memory for the time of one scene, noting each
 * old value so that it can be put back afterwards. Stretching and restoring must come in pairs on
 * the frame thread. The other functions supply the culling radius and the picture of late arrows.
 */
#include "enhancements/scenery.h"

#include "game/core/game_state.h"
#include "game/core/race_rules.h"
#include "game/hooks.h"
#include "game/race/course/fog.h"
#include "game/race/course/textures.h"
#include "game/scene/models.h"
#include "game/scene/quads.h"
#include "game/scene/viewports.h"
#include "settings/settings.h"

#include <algorithm>
#include <cmath>

namespace dravik {

using namespace game;

// What the game's memory held. Only its frame thread comes here.
static std::vector<std::pair<Ptr<f32>, f32>> own_distances;

static void stretch(f32& distance, f32 factor)
{
    constexpr f32 farthest = 1e30f;
    // Zero, subnormal, infinite and NaN values are rejected along with negative ones.
    if (!std::isnormal(distance) || distance < 0) return;  // none, or something else in a cartridge that is laid out otherwise
    // Noted before the change, or the old value would be lost.
    own_distances.emplace_back(address_of(distance), distance);
    // The cap keeps a large product from becoming infinite.
    distance = std::min(distance * factor, farthest);
}

static void stretch_views(f32 factor)
{
    for (Viewport& viewport : viewports) stretch(viewport.range, factor);
    stretch(object_range, factor);
}

static void stretch_details(f32 factor)
{
    for (s32 bank = 0; bank < resource_bank_count; ++bank) {
        // Banks that are not ready or have no type are passed over, as their headers cannot be
        // relied on.
        if (!resource_table[bank].ready || !resource_table[bank].bank_type) continue;
        for (ObjectHeader& model : model_object_headers[bank])
            for (s32 i = 0; i < std::min<s32>(model.slot_count, object_slots); ++i) stretch(model.slots[i].distance, factor);
    }
}

void stretch_distances()
{
    own_distances.clear();  // a game that was ended while it drew has left some
    const f32 view_factor = draw_distance_scale, detail_factor = lod_distance_scale;
    // The front end keeps its view distances, while the detail factor below applies there too.
    if (view_factor != 1 && !(state_flags & front_end_states)) stretch_views(view_factor);
    if (detail_factor != 1) stretch_details(detail_factor);
}

void restore_distances()
{
    for (const auto& [place, distance] : own_distances) *place = distance;
    own_distances.clear();
}

u32 pixels_of_late_arrows()
{
    if (!ghost_arrows_after_scenery || race_mode != RaceMode::Ghost || state_flags & front_end_states) return 0;
    const Ptr<TextureHeader> image = image_header(effect_images[marker_image]);
    return image ? gfx::physical(pixels_of(*image)) : 0;
}

void cull_as_chosen()
{
    culling_radius_hook = [] { return culling_radius.load(); };
}

}
