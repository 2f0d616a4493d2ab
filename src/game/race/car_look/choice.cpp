/*
 * Settles a type for each car and loads its model while memory lasts. Players get the type they
 * chose if it fits, and computer drivers draw one that no earlier car has. When nothing fits, a
 * car shares the type and the resource of another. Cars are handled in order, as each choice
 * depends on the slots and the free memory that earlier cars leave.
 */
#include "game/race/car_look/choice.h"

#include "game/core/data/files.h"
#include "game/core/data/heap.h"
#include "game/core/game_state.h"
#include "game/library/maths.h"
#include "game/race/car_look/paint.h"
#include "game/race/upwards.h"
#include "game/vehicle/slots.h"

namespace game {

// Counts the palette too, since the car needs one besides its model.
static bool fits(s32 type) { return heap_free_total(nullptr) >= file_sizes[file::car_model + type] + sizeof(CarPalette); }

static bool fits_as_first_of_its_type(s32 type) { return !resource_find(file::car_model + type, Storage::Any) && fits(type); }

// Goes once through all types, from this one on.
static std::optional<s32> find_type(s32 first, bool (*is_right)(s32 type))
{
    // Starting from type 5 of 8, it would try 5, 6, 7 and then 0 to 4. The result is empty if no
    // type will do.
    for (s32 i = 0; i < car_types; ++i)
        if (const s32 type = (first + i) % car_types; is_right(type)) return type;
    return {};
}

static std::optional<s32> chosen_type(s32 car)
{
    const s32 type = car_slots[car].type;
    return fits(type) ? type : find_type(0, fits);
}

// Draws until the type is new among the cars before this one. The loop can end because there are
// fewer such cars than types.
static s32 draw_new_type(s32 car)
{
    for (;;) {
        const s32 type = truncate(random_float(car_types));
        if (std::none_of(car_slots.begin(), car_slots.begin() + car, [&](const CarSlot& other) { return other.type == type; }))
            return type;
    }
}

// If the drawn type does not fit, one that is not loaded yet is preferred, for variety. Failing
// that, any type that fits will do, even one already in the race.
static std::optional<s32> random_type(s32 car)
{
    const s32 type = draw_new_type(car);
    for (s32 i = 0; i < paints_of_a_car; ++i) car_slots[car].colours[i] = (*car_paint_choices[i])[0][type];
    if (fits(type)) return type;
    if (const auto other = find_type(type, fits_as_first_of_its_type)) return other;
    return find_type(type, fits);
}

static void share_model(s32 car, s32 other)
{
    car_slots[car].type = car_slots[other].type;
    // Type and resource go together, as the model's names are later looked up by type within that
    // resource.
    car_resources[car] = car_resources[other];
}

GAME_ROUTINE(0x800BB140, void, load_car_models)(s32 for_front_end)
{
    if (for_front_end) return frontend::reset_car_model_cache();

    s32 loaded = 0;
    for (s32 car = 0; car < car_types; ++car) {
        const Driver driver = car >= most_cars                ? Driver::None
                              : state_flags & state_demo_race ? Driver::Computer
                                                              : cars[car].driver;
        // Places without a driver take after car 0 and get no palette here.
        if (driver != Driver::Computer && driver != Driver::Player) {
            share_model(car, 0);
            continue;
        }
        if (const auto type = driver == Driver::Player ? chosen_type(car) : random_type(car)) {
            car_slots[car].type = *type;
            car_resources[car] = resource_load(file::car_model + *type, true, false, Storage::Fixed, nullptr);
            ++loaded;
        } else {
            // No type fits any more. A player shares with car 0, a computer driver with a random
            // one of the first cars.
            share_model(car, driver == Driver::Player ? 0 : truncate(random_float(f32(loaded))));
        }
        // Also done for a car that shares its model, so that it still has a palette of its own.
        init_car_palette_slot(car, car_slots[car].type, nullptr);
    }
}

}
