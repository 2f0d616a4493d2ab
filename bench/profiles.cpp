// How long the game needs to find all that four full paks of 62 banks hold, and to save a profile on one of them.

#include "base/save_writer.h"
#include "bench/game.h"
#include "bench/report.h"
#include "bench/time.h"
#include "game/core/game_state.h"
#include "game/core/upwards.h"
#include "game/library/memory.h"
#include "game/saves/ghost_files.h"
#include "game/saves/paks/pak_scan.h"
#include "game/saves/paks/paks.h"
#include "game/saves/profiles/profile_block.h"
#include "game/saves/profiles/profile_files.h"
#include "tests/folder.h"

#include <future>

using namespace game;

// Fills four paks with profiles and ghosts, then times a scan of them and the saving of one
// profile. All of it runs inside the game's hook, once the paks have started, while main waits for
// a promise. The paks are copied to another folder before the scan, so what is on the disk has to
// be complete by then. Both figures are the time of the calling thread alone.
static void add_ghost(s32 port, Text name, s32 pages)
{
    const NoteReference note = create_pak_note(port, name, name, u32(pages) * 256, company_code, code_of_game());
    InputStream& head = *(*note)->buffer->as<InputStream>();
    head.version = ghost_version;
    head.head_checksum = head_checksum_of(head);
    mark_save_dirty(note, *(*note)->buffer, sizeof head);
    flush_save_file(note, false);
    free_save_file_buffer(note);
}

// Half of the notes are profiles, and ghosts share all other pages.
static void fill(s32 port)
{
    const Local<u8> name(game_name_length + 2);
    game_memcpy(name, game_note_name, game_name_length);
    // Counting down gives each note another letter, the last one B, and lets each ghost take its
    // share of what is still free: 100 pages for three ghosts go as 33, 33 and 34.
    for (s32 left = notes_on_pak; left > 0; --left) {
        name[game_name_length] = 'A' + left;
        if (left > notes_on_pak / 2) pak_file_release(create_profile(port, name + game_name_length));
        else add_ghost(port, name, get_pak_free_pages(port) / left);
    }
}

static void measure()
{
    for (s32 port = 0; port < port_count; ++port) fill(port);
    // The files are copied below, and a copy made during a save could lack some of it.
    base::finish_saving(std::chrono::seconds(60));

    // In another folder the paks have yet to be read from the disk.
    const TestFolder copies;
    // The exchange returns the old folder as the source and makes the copies' folder the current
    // one in the same step.
    std::filesystem::copy(std::exchange(pak_folder, copies.path), copies.path);
    // Every pak counts as pulled, and one scan and a check for changes go by untimed, before the
    // scan that is measured.
    for (s32 port = 0; port < port_count; ++port) pak_ports[port].pulled = 1;
    pak_scan_game_notes(0, 0);
    detect_pak_changes();
    const double scan = thread_milliseconds([] { pak_scan_game_notes(0, 0); });
    report("four full paks of 62 banks, read and scanned", scan, "ms", at_most(100));

    const ProfileReference profile = open_profiles->first.as<Ptr<Profile>>();
    load_profile(profile);
    // Nothing in the profile was changed, so it is marked by hand, over its full size; otherwise
    // there might be nothing to write.
    mark_save_dirty((*profile)->note, block_of(profile), profile_size);
    report("saving a profile", thread_milliseconds([] { write_dirty_pak_notes(true); }), "ms", at_most(16.7));
    base::finish_saving(std::chrono::seconds(60));
}

int main()
{
    static std::promise<void> measured;
    {
        const TestFolder folder;
        pak_folder = folder.path;
        pak_banks = [](s32) { return 62; };
        // Called again and again, it does nothing until the paks have started. Then it first puts
        // an empty hook in its place, because a second set_value on the promise would throw.
        dravik::reset_rewind_hook = [] {
            if (!paks_started) return;
            dravik::reset_rewind_hook = [] {};
            measure();
            measured.set_value();
        };
        static BlindHost host;
        start_game(host);
        measured.get_future().wait();
    }
    // The folder's destructor has run at the end of the scope above; _Exit itself runs none, so
    // the static host isn't destroyed under the running game.
    std::_Exit(0);
}
