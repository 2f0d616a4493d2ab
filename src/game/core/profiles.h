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

// That of his port; without one, that of his own number.
inline ProfileReference guest_of(const PlayerInputRecord& player)
{
    return address_of(guest_profiles) + (player.port < port_count ? s64(player.port) : &player - &player_inputs[0]);
}

// A player without a profile becomes a guest.
inline ProfileReference profile_of(PlayerInputRecord& player)
{
    if (!player.save_profile) player.save_profile = guest_of(player);
    return player.save_profile;
}

// Null while it is not loaded.
inline Ptr<u8> block_of(ProfileReference profile)
{
    return profile && *profile && (*profile)->block ? *(*profile)->block : nullptr;
}

extern Routine<void(Ptr<u8> controls)> init_default_setting_bytes;

// A pak may hold a name without an end. Who has none yet, or has just lost it with his pak, goes by his guest's.
struct PlayerName : Local<u8> {
    explicit PlayerName(s32 player) : Local<u8>(longest_name + 1)
    {
        const PlayerInputRecord& input = player_inputs[player];
        const ProfileReference profile = input.save_profile ? input.save_profile : guest_of(input);
        for (s32 i = 0; *profile && i < longest_name; ++i) (*this)[i] = (*profile)->name[i];
    }
};

}
