#include "game/battle/looks.h"

#include "game/race/car_look/shadows.h"
#include "game/scene/models.h"
#include "game/text/elements.h"

namespace game::battle {

static s8 last_bank() { return s8(resource_bank_count - 1); }

static void find_models(const auto& names, const auto& handles)
{
    for (u32 i = 0; i < names.size(); ++i) handles[i] = s16(find_model_by_name(names[i], 0, last_bank(), 0));
}

static void find_images(const auto& names, const auto& handles)
{
    for (u32 i = 0; i < names.size(); ++i) find_image(names[i], handles[i]);
}

void find_image(Ptr<u8> name, u16& handle) { find_sprite_by_name(name, handle, 0, last_bank()); }

void find_looks()
{
    find_models(shot_model_names, shot_models);
    find_models(effect_model_names, effect_models);
    find_images(team_light_names, team_lights);
    find_images(smoke_image_names, smoke_images);
}

u32 as_faint_as(const PlayerRecord& player, u32 colour)
{
    constexpr u8 faintest = 48;
    return player.battle_flags & battle_translucent ? with_alpha(colour, std::max<u8>(player.translucent_alpha, faintest))
                                                    : colour;
}

}
