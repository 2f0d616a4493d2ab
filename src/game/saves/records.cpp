#include "game/saves/records.h"

#include "game/core/race_rules.h"
#include "game/saves/paks.h"
#include "game/vehicle/recording.h"

namespace game {

GAME_ROUTINE(0x80094A54, void, remove_profile_from_records)(ProfileReference profile)
{
    for (u32 course = 0; course < record_tables.size(); ++course)
        for (s32 list = 0; list < ranked_lists; ++list) {
            s32* const owners = record_tables[course][list];
            f32* const times = course_record_ram[course].times[list];
            s32 kept = 0;
            for (s32 place = 0; place < ranked_places; ++place)
                if (owners[place] != s32(profile.address)) owners[kept] = owners[place], times[kept++] = times[place];
            for (; kept < ranked_places; ++kept) owners[kept] = nobody, times[kept] = 0;
        }
}

template <class Record> static Ptr<Ptr<Record>> find_by_note(const List& list, Ptr<void> note)
{
    Ptr<Ptr<Record>> found = list.first.as<Ptr<Record>>();
    while (found && (*found)->note != note) found = (*found)->next;
    return found;
}

GAME_ROUTINE(0x80094C28, void, remove_profile_by_key)(Ptr<void> note)
{
    if (const ProfileReference profile = find_by_note<Profile>(open_profiles, note)) {
        for (s32 i = 0; i < player_count; ++i)
            if (player_inputs[i].save_profile == profile) player_inputs[i].save_profile = nullptr;
        remove_profile_from_records(profile);
        list_remove(open_profiles, profile);
    } else if (const auto ghost = find_by_note<GhostRecord>(open_ghosts, note)) {
        list_remove(open_ghosts, ghost);
        *ghost = nullptr;
    }
}

}
