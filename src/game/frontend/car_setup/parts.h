// While a single player changes one of his car's parts, they all are shown on it, and that one throbs.
#pragma once

#include "game/frontend/car_setup/state.h"
#include "game/scene/nodes.h"
#include "game/text/text.h"

namespace game::frontend::car_setup {

// Each has a few models, which its values take in turn.
struct PartKind {
    Option option;
    s32 models;
};
constexpr PartKind part_kinds[]{{Engine, 5}, {Chassis, 3}, {Tuning, 3}, {Tyres, 4}, {Transmission, 2}};

// The first two and the last lie in the body. Between them are two for each wheel.
constexpr s32 part_count = 11;
struct Part {
    Small<Node> node;
    Small<s16> model;  // of its kind; -1 for none
    NodeTransform transform;
};
static_assert(sizeof(Part) == 52);

struct PartLight {
    Small<u8> ambient[8], colour[8];  // red, green, blue, and the same again
    Small<s8> direction[3];
    GAP(0x13, 0x28)
};

inline constexpr Global<s32> part_root{0x803B25C8};  // its node; -1 while there is none
inline constexpr Global<Text[std::size(part_kinds)]> part_name_formats{0x803B25EC};
inline constexpr Global<s16[part_count]> kinds_of_parts{0x803B2600};
inline constexpr Global<Part[part_count]> parts{0x803B2618};
inline constexpr Global<PartLight[2]> part_lights{0x803B2858};  // of the others, and of the one that is changed
inline constexpr Global<Vec3> light_direction{0x803B303C};
inline constexpr Global<u32> colour_around_parts{0x803B3054}, colour_without_parts{0x803B3058};
inline constexpr Global<f32> part_throb{0x803B9628};          // also how far those in the body are lifted
inline constexpr Global<f32[2]> left_part_turns{0x803B966C};  // in front, and behind
constexpr Text part_root_model{0x803B85CC};

bool shows_parts(s32 player);
extern Routine<void(s32 around_parts)> set_car_model_tint;
extern Routine<void(s32 player)> update_part_display;
void remove_parts();

}
