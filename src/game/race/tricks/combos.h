// Tricks add up to a combo, which is scored when the car has landed. The more kinds it has, the more each counts.
#pragma once

#include "guest/routine.h"

namespace game {

// The turns come first: about the car's x axis, its z axis and its y axis.
enum class Trick : s32 {
    BackFlip,
    FrontFlip,
    LeftRoll,
    RightRoll,
    Spin,
    Twist,
    TwoWheels,
    FrontUp,
    RearUp,
    AirTime,
    Landing = 11
};
constexpr s32 trick_kinds = 10;

enum class AssistBonus : s8 { None, NoWings, LittleWings };

// Where it is not one of these, a combo's bonus is the number of its kinds.
enum ComboBonus : s8 { OnlySpins = 11, OnlyRolls, OnlyFlips };

struct TrickScore {
    Small<s16> has_news;
    Small<s16> cancelled;  // the landing brings nothing
    f32 event_time;
    s32 best_combo, combo, last_combo, total;
    s32 changes;  // from one kind of event to another, in this combo
    Trick last_event;
    Small<s16> counts[trick_kinds], last_counts[trick_kinds], race_counts[trick_kinds];
    GAP(0x5C, 0x60)
    f32 wing_seconds;
    Small<AssistBonus> assist_bonus, last_assist_bonus;
    Small<s8> combo_bonus, last_combo_bonus;
    s32 multiplier, shown_multiplier, multiplier_steps;
    s32 has_landed;

    Small<s16>& count(Trick trick) { return counts[s32(trick)]; }
};
static_assert(sizeof(TrickScore) == 120);
inline constexpr Global<TrickScore[4]> trick_scores{0x80152038};

extern Routine<void(Trick event, s32 player)> post_trick_event;

}
