#include "game/race/course/particles.h"

#include "game/core/data/model_file.h"
#include "game/race/car_look/objects.h"
#include "game/race/small_memory.h"
#include "game/scene/particles.h"
#include "game/text/elements.h"
#include "game/vehicle/car.h"

namespace game {

constexpr Global<Ptr<u8>[6]> particle_image_names{0x80117480};

GAME_ROUTINE(0x800B9194, void, init_race_sprite_pool)()
{
    pool_setup(particles, address_of(particle_room), sizeof(Particle), particle_room.size(), false);
    std::ranges::fill(car_effect_flags, 0);
    if (!track_leaves_room()) return;
    for (u32 i = 0; i < particle_images.size(); ++i)
        if (particle_image_names[i])
            find_sprite_by_name(particle_image_names[i], particle_images[i], 0, resource_bank_count - 1);
}

}
