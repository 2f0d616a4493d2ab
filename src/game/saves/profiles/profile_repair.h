// A section of a profile whose checksum is wrong begins anew; the others stay as they are.
#pragma once

#include "game/core/profiles.h"

namespace game {

// Whether anything is wrong with a loaded profile. One of another version can't be repaired: it is deleted, and the answer is no.
extern Routine<bool(ProfileReference profile, s32 repairs)> validate_save_blocks;

// Returns whether the profile is still there.
bool repair_if_damaged(ProfileReference profile);

}
