// A shadow lies on the ground below a car's wheels, and fades as the car rises.
#pragma once

#include "game/scene/quads.h"
#include "game/vehicle/player.h"

namespace game {

// By how much of the distance between the wheels it reaches beyond them.
struct ShadowShape {
    f32 front_width, rear_width, front, rear;
};
inline constexpr Global<ShadowShape[car_types + 1]> shadow_shapes{0x8011F914};  // the last is the wreck's

inline constexpr Global<u32> car_shadow_colour{0x8011AD8C};
constexpr u8 darkest_shadow = 192;

inline constexpr Global<Vec3[4]> marker_corners{0x8011AD90};  // the other quads of a car begin with them too

constexpr u32 with_alpha(u32 colour, u8 alpha) { return (colour & ~0xFFu) | alpha; }

constexpr u16 shadow_options = 0x200, quad_options = 0x1200;  // that only the cartridge's own drawing knows

// The views in which a quad on the ground is drawn.
u16 ground_quad_views();

// Such an object holds the number of a quad in place of a node's. Without a quad it does nothing.
void give_quad(GameObject& object, Ptr<SpriteQuad> quad);
inline SpriteQuad& quad_of(const GameObject& object) { return sprite_quads[Node(object.node).number]; }

void give_shadow(s16 car);

}
