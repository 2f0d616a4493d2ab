// What is seen of shots. All of it may be missing while too many fly.
#pragma once

#include "game/battle/shots/shots.h"
#include "game/race/car_look/models.h"

namespace game::battle {

struct ShotVisual {
    Ptr<ShotVisual> next;
    NodeWord node;
    NodeTransform transform;
    GAP(0x38, 0x3C)
};
static_assert(sizeof(ShotVisual) == 60);
inline constexpr Global<Pool> shot_visuals{0x80394F70}, impacts{0x8039A5F8};

// A young shot is drawn shorter, or its tail would reach back through its car.
struct ShotLookRules {
    f32 length_after_hit, young_shell_length;
    f32 mine_tumble;  // in each frame of the console, once it has bounced
};
inline constexpr Global<ShotLookRules> shot_look_rules{0x80394DB8};

inline constexpr Global<u8[12]> impact_image_name{0x80394D08};
inline constexpr Global<u32> impact_colour{0x803942E8};

void reset_shot_looks();

void show_shot(ModeShot& shot);  // with each frame of its flight
void show_held_mine(ModeShot& mine, bool is_thrown);
extern Routine<void(ModeShot& shot)> free_shot_visuals;

// A flash where a shot ends, for one frame.
void show_impact(const ModeShot& shot);
void clear_impacts();

}
