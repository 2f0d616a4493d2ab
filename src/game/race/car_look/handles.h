// Finds the models and images of cars and effects by their names, so that nobody has to search while a race runs.
#pragma once

#include "game/race/small_memory.h"
#include "game/scene/model_handles.h"
#include "game/scene/models.h"
#include "game/scene/quads.h"
#include "game/vehicle/player.h"

namespace game {

// A race uses the first of these. The front end has a place for each type in each view.
constexpr s32 car_places = 4 * car_types;

enum class CarPiece : u8 { Body, Bonnet, Skin };
constexpr s32 car_pieces = 3;
inline s16 car_model_handle(s32 car, CarPiece piece) { return model_handles[model::cars + car_pieces * car + u8(piece)]; }

// Those of wheels that turn too fast to be seen come first.
constexpr s32 blurred_rims = 3;
inline constexpr Global<Ptr<TextureHeader>[24]> rim_images{0x80143F68};

// Where there is little memory, all cars have the same.
constexpr s32 only_rims = 13;
inline Ptr<TextureHeader> image_of_rims(s32 rims)
{
    return rim_images[blurred_rims + (track_leaves_room() ? rims : only_rims)];
}

inline constexpr Global<u32[32]> paint_colours{0x801226C0};  // red, green, blue, and a byte without use
inline constexpr Global<u32[32]> paints{0x8013F300};         // the same in 16 bits
inline constexpr Global<u8[4]> team_paints{0x80138664};

extern Routine<void(s32 with_models)> load_car_images;  // without them only the paints
extern Routine<void(s16 car, s16 type, s8 bank)> lookup_car_models;
extern Routine<void()> load_scene_model_handles;  // and builds the objects of the course

// What lies over the paint of a car in the front end; -1 for nothing.
extern Routine<void(s16 type, s16 view, s16 decal)> set_object_part_image;

}
