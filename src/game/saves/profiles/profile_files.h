// The profiles on the paks. Each has a record for as long as its pak is known; its data are loaded while a player uses it.
#pragma once

#include "game/core/profiles.h"
#include "game/library/lists.h"
#include "game/text/text.h"

namespace game {

inline const Live<List> open_profiles{0x8012E6D8};  // by name

extern Routine<ProfileReference(NoteReference note)> open_save_profile;  // null when it is open already, or of no use
extern Routine<ProfileReference(s32 port, Text name)> create_profile;    // null when the pak doesn't take it
extern Routine<bool(ProfileReference profile)> load_profile;             // and repairs it
void recall_best_times(ProfileReference profile);                        // those that others have kept out of the lists
extern Routine<void(ProfileReference profile)> pak_file_release;         // after it has written what has changed
extern Routine<void(ProfileReference profile)> delete_profile;           // a guest's begins anew
extern Routine<bool(ProfileReference profile)> clear_profile_records;    // whether they are gone from the pak
extern Routine<bool(ProfileReference profile, s32 asks_pak)> is_profile_note_current;

// A name from a pak may have no end, or pretend to be a text of pairs.
void copy_player_name(Text destination, Ptr<u8> source);

inline constexpr Text profile_note_template{0x801211F8}, note_number_format{0x80121204};
inline constexpr Text sought_extension{0x801211DC}, created_extension{0x801211E0};
inline constexpr Text name_that_opens_all{0x801211CC};

}
