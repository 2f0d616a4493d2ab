#include "game/vehicle/directional_sounds.h"

#include "game/sound/effects.h"
#include "game/vehicle/slots.h"

#include <cmath>

namespace game {

// By direction, which has a bit each for ahead, behind, right and left.
constexpr Global<s16[16]> direction_pans{0x8011F020}, direction_spans{0x8011F040};
constexpr Global<f32> direction_share{0x80124824};  // of the squared distance, from which an axis counts

static u32 direction_of(const Vec3& place)
{
    const f32 squared = place.x * place.x + place.z * place.z, least = squared * direction_share;
    const auto side = [=](f32 way) { return way * std::abs(way) > least ? 1u : way * std::abs(way) < -least ? 2u : 0u; };
    return squared <= 1 ? 0 : side(place.x) << 2 | side(place.z);
}

GAME_ROUTINE(0x800FEA00, s32, start_directional_sound)(s32 sound, s32 car, const Vec3& place, u8 priority)
{
    if (!race_sounds_enabled || car_slots[car].control != Control::Player) return no_sound;
    if (sound == hit_sound) return start_race_sound_locked(sound, car, sound_replaces, priority, 1, 0, 0);
    const u32 direction = direction_of(into_axes(place - players[car].position, players[car].orientation));
    return start_race_sound_locked(sound, car, sound_replaces, priority, 1, direction_pans[direction],
                                   direction_spans[direction]);
}

}
