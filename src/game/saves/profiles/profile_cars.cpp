/*
 * Keeps each type of car's setup as one byte per choice, so a choice's number is its offset in the
 * section for that type.
 */
#include "game/saves/profiles/profile_cars.h"

#include "game/saves/profiles/profile_block.h"
#include "game/vehicle/car.h"

namespace game {

// The order here is the saved layout: a choice's index is its byte in the section.
constexpr const CarChoices* kept_choices[] = {&car_tunings,  &car_engines,   &car_tyres,    &car_chassis, &car_flight_classes,
                                              &first_paints, &second_paints, &third_paints, &car_rims,    &car_horns};

// The block must be loaded. The byte comes back unsigned, so a stored -1 reads as 255.
GAME_ROUTINE(0x800CDA60, s32, get_profile_table_byte)(ProfileReference profile, u8 type, u8 choice)
{
    return block_of(profile)[car_section(type).data() + choice];
}

GAME_ROUTINE(0x800C7578, void, save_block_set_entry)(ProfileReference profile, u8 type, u8 choice, s8 value)
{
    store_byte(profile, car_section(type), choice, value);
}

// The sizes of the wheels follow the choices, in hundredths above three quarters.
GAME_ROUTINE(0x800C760C, void, write_default_record_entries, s1, s2)(ProfileReference profile, s32 type)
{
    u8 place = 0;
    for (const CarChoices* choices : kept_choices) save_block_set_entry(profile, type, place++, s8((*choices)[0][type]));
    // The front and rear sizes take places 10 and 11, right behind the ten choices. A size of 1.0
    // is kept as 100 - 75 = 25.
    for (const f32 size : {front_wheel_sizes[0][type], rear_wheel_sizes[0][type]})
        save_block_set_entry(profile, type, place++, truncate(size * 100 - 75));
}

}
