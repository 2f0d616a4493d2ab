#include "game/saves/ghost_files.h"
#include "game/saves/paks/pak_scan.h"
#include "game/saves/profiles/profile_files.h"

namespace game {

GAME_STAND_IN(0x800949D4, void, replace_handle_reference)(NoteReference note, NoteReference other)
{
    if (const ProfileReference profile = holder_of<Profile>(open_profiles, note)) (*profile)->note = other;
    else if (const GhostReference ghost = holder_of<GhostRecord>(open_ghosts, note)) (*ghost)->note = other;
}

}
