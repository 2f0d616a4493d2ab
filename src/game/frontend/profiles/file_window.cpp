/*
 * Moves a cursor through a column whose middle rows show the profiles of one port. move first
 * tries to shift the files under a cursor at the window's edge, and otherwise search walks the
 * rows. Both write row and file together; file refers to the caller's variable.
 */
#include "game/frontend/profiles/file_window.h"

#include "game/saves/paks/notes.h"
#include "game/saves/profiles/profile_files.h"

namespace game::frontend::profiles {

ProfileReference first_profile() { return ProfileReference(open_profiles->first.address); }

ProfileReference neighbour_on_port(ProfileReference profile, s32 direction, s32 port)
{
    const auto step = [=](ProfileReference from) { return direction > 0 ? (*from)->next : (*from)->previous; };
    // A null profile enters the list at the end from which the direction leads inwards.
    profile = profile ? step(profile) : direction > 0 ? first_profile() : ProfileReference(open_profiles->last.address);
    while (profile && !((*profile)->note && port_of((*profile)->note) == port)) profile = step(profile);
    return profile;
}

bool is_open(ProfileReference profile) { return Nodes<Profile>(open_profiles).contains(profile); }

void FileWindow::move(s32 direction, s32 row_count, CanRest can_rest)
{
    if (row == (direction < 0 ? first_file_row : last_file_row) && is_open(file)) {
        const ProfileReference before = file;
        do file = neighbour_on_port(file, direction, port);
        while (file && !can_rest(row));
        // The row stays; only the files have moved.
        if (file) return;
        file = before;
    }
    search(direction, row_count, can_rest);
}

void FileWindow::search(s32 direction, s32 row_count, CanRest can_rest)
{
    // A closed profile must not be followed through its links.
    if (!is_open(file)) file = nullptr;
    for (s32 i = 0; i < row_count; ++i) {
        // Up from row 0 of 12 gives row 11.
        row = (row + row_count + direction) % row_count;
        const bool has_file = is_file_row(row) && row - first_file_row < files;
        file = has_file ? neighbour_on_port(file, direction, port) : nullptr;
        if (can_rest(row)) return;
    }
}

}
