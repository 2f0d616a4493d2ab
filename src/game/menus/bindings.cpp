/*
 * Takes a player's controls from his profile, stores changed ones back, and turns them into the
 * masks that stand in his input record. Between these steps the choice is kept by port, with a
 * flag for each port that tells whether there is anything to store.
 */
#include "game/menus/bindings.h"

#include "game/core/race_rules.h"
#include "game/library/memory.h"
#include "game/saves/profiles/profile_settings.h"

#include <algorithm>

namespace game {

// A pak can hold any number.
void take_stored_bindings(s32 player)
{
    PlayerInputRecord& record = player_inputs[player];
    const auto& stored = (*profile_of(record))->controls;
    auto& chosen = chosen_bindings[record.port];
    // One number past the end of control_masks rejects the whole set in favour of the defaults,
    // since save_race_profile uses each number as an index into that table.
    if (std::ranges::all_of(stored, [](u8 control) { return control < control_masks.size(); }))
        std::ranges::copy(stored, chosen);
    else init_default_setting_bytes(address_of(chosen));
}

// The profile's own choice of rumble stays.
static void keep(ProfileReference profile, Ptr<u8> bindings)
{
    const Local<u8> controls(control_count + 1);
    game_memcpy(controls, bindings, control_count);
    controls[control_count] = (*profile)->rumble;
    store_profile_settings(profile, controls);
}

static void keep(const PlayerInputRecord& player, Ptr<u8> bindings, bool for_guest_too)
{
    const ProfileReference own = player.save_profile;
    if (own) keep(own, bindings);
    // A player without a profile of his own has his choice kept in the guest's.
    if (!own || for_guest_too) keep(guest_of(player), bindings);
}

GAME_ROUTINE(0x800D7E88, void, save_race_profile)(s32 defaults)
{
    for (s32 i = 0; i < player_count; ++i) {
        PlayerInputRecord& player = player_inputs[i];
        const bool has_port = player.port < port_count;
        const Ptr<u8> bindings =
            defaults || !has_port ? address_of(default_bindings) : address_of(chosen_bindings[player.port]);
        if (has_port && bindings_changed[player.port]) {
            bindings_changed[player.port] = 0;
            keep(player, bindings, defaults);
        }
        // The record is written as control_count masks in a row from throttle on, so those fields
        // must stay together and in the order of the actions.
        const Ptr<u32> masks = address_of(player.throttle).as<u32>();
        for (u32 action = 0; action < control_count; ++action) masks[action] = control_masks[bindings[action]];
    }
}

}
