// Who plays: a profile from a controller pak, or a guest, whose profile lasts until the console is switched off.
#pragma once

#include "game/core/devices/controllers.h"
#include "game/core/devices/pak_ports.h"

namespace game {

constexpr s32 longest_name = 12;
constexpr u32 control_count = 10;

struct Profile {
    ProfileReference next, previous;
    NoteReference note;  // its file on the pak; null for a guest
    u32 identity[2];
    Small<u8> name[longest_name + 1];
    Small<u8> controls[control_count];  // of the game's actions
    Small<s8> rumble;
    Ptr<Ptr<u8>> block;  // its data; null while they are not loaded
};
static_assert(sizeof(Profile) == 48);

inline const Live<Ptr<Profile>[port_count]> guest_profiles { 0x80146150 };

// A player without a profile becomes the guest of his place.
inline ProfileReference profile_of(PlayerInputRecord& player)
{
    if (!player.save_profile) player.save_profile = address_of(guest_profiles) + player.profile % port_count;
    return player.save_profile;
}

// Null while it is not loaded.
inline Ptr<u8> block_of(ProfileReference profile)
{
    return profile && *profile && (*profile)->block ? *(*profile)->block : nullptr;
}

extern Routine<void(Ptr<u8> controls)> init_default_setting_bytes;

// A pak may hold a name without an end.
struct PlayerName : Local<u8> {
    explicit PlayerName(s32 player) : Local<u8>(longest_name + 1)
    {
        const ProfileReference profile = profile_of(player_inputs[player]);
        for (s32 i = 0; *profile && i < longest_name; ++i) (*this)[i] = (*profile)->name[i];
    }
};

}
