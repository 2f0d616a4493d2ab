#include "game/saves/records.h"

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

}
