/*
 * Goes through the notes of ports whose pak has changed, and opens those of the game as profiles
 * or ghosts. pak_scan_game_notes first has the ports serviced, then works off scan_is_due, which
 * keeps a port's turn until it is scanned. When a watched note is released, remove_profile_by_key
 * takes its profile or ghost off the list again.
 */
#include "game/saves/paks/pak_scan.h"

#include "game/library/memory.h"
#include "game/saves/ghost_files.h"
#include "game/saves/paks/paks.h"
#include "game/saves/profiles/profile_files.h"
#include "game/saves/records.h"
#include "os/cartridge.h"

#include <algorithm>

namespace game {

const Live<u8> scans_until_all{0x8011742C};  // at 1 every port is scanned, above that none
const Live<u8[port_count]> scan_is_due{0x80117434};

u32 code_of_game()
{
    constexpr u32 place = 0x3B, code_of_demonstration = 0x4452564B;
    const Local<u32> code;
    miravon::copy_from_cartridge(place, code, sizeof(u32));
    return *code ? *code : code_of_demonstration;
}

GAME_ROUTINE(0x80094C28, void, remove_profile_by_key)(NoteReference note)
{
    if (const ProfileReference profile = holder_of<Profile>(open_profiles, note)) {
        // No player may go on pointing at the profile once it is off the list.
        for (PlayerInputRecord& player : player_inputs)
            if (player.save_profile == profile) player.save_profile = nullptr;
        remove_profile_from_records(profile);
        list_remove(open_profiles, profile);
    } else if (const GhostReference ghost = holder_of<GhostRecord>(open_ghosts, note)) {
        list_remove(open_ghosts, ghost);
        *ghost = nullptr;
    }
}

void watch_note(NoteReference note)
{
    (*note)->on_release = remove_profile_by_key;
    (*note)->on_move = replace_handle_reference;
}

void scan_all_paks_next() { scans_until_all = std::max<u8>(scans_until_all, 1); }

static void scan(s32 port)
{
    for (const NoteReference note : notes_of(port)) {
        // Asked again before each note, so that the rest are left alone once the pak is gone.
        if (!pak_ports[port].ready) return;
        if (game_strncmp(game_note_name, address_of((*note)->name), game_name_length) != 0) continue;
        if ((*note)->extension[0] != *profile_extension) open_ghost(note);
        else if (const ProfileReference known = holder_of<Profile>(open_profiles, note)) recall_best_times(known);
        else open_save_profile(note);
    }
}

static void notice_new_paks()
{
    for (s32 port = 0; port < port_count; ++port) {
        const PakPortRecord& record = pak_ports[port];
        if (record.changed && record.ready && !record.has_rumble_pak) scan_is_due[port] = 1;
    }
}

// A message that comes up during a scan scans too, but leaves that port for later.
GAME_ROUTINE(0x800C813C, void, pak_scan_game_notes)(s32 unused, s32 quiet)
{
    notice_new_paks();  // which somebody else's service has found
    service_controller_paks(unused, quiet);
    // Counting from 3, two calls only service the ports and the third scans them all. Ports
    // noticed meanwhile stay due.
    if (scans_until_all > 1) return scans_until_all -= 1;
    // The service writes the changed flags anew, so they are read once before it and once after.
    notice_new_paks();

    if (scans_until_all) std::ranges::fill(scan_is_due, 1);
    scans_until_all = 0;
    const s8 outer_port = scanned_port;
    for (s32 port = 0; port < port_count; ++port) {
        if (port == outer_port || !scan_is_due[port]) continue;
        // Cleared before the scan, so that a change noticed during it makes the port due again.
        scan_is_due[port] = 0;
        scanned_port = port;
        scan(port);
    }
    scanned_port = outer_port;
}

}
