// Boxes on a track that push cars away. Only the cartridge's objects use them.
#pragma once

#include "game/vehicle/car.h"

namespace game {

struct PushingBox {
    f32 left, right, front, back;  // in its own axes
    GAP(0x10, 0x1C)
    f32 mass;
};

struct PushingObject {
    Ptr<PushingBox> box;
    Mat3 orientation;
    Vec3 position, velocity;
};

extern Routine<void(CarRecord& car, const Vec3& direction)> add_local_push;  // of a fixed strength

// The point of contact is given in the object's axes. A hard blow wrecks the car.
extern Routine<void(u32, CarRecord& car, const PushingObject& object, const Vec3& direction, const Vec3& contact)>
    push_car_from_box;

}
