/*
 * Follows each controller slot from one visit of the service to the next and brings the port's
 * record into line with it. detect_pak_changes only notes what is inserted or was pulled;
 * service_controller_paks acts on that under the lock, emptying a slot or identifying what has
 * come into it. A pak whose notes are in use or not yet written stays known after it is taken out,
 * and is recognised by its identity when it returns to the same port or another. Until
 * start_pak_thread has run, both routines return at once.
 */
#include "game/saves/paks/paks.h"

#include "game/core/devices/rumble.h"
#include "game/core/upwards.h"
#include "game/library/memory.h"

#include <algorithm>

namespace game {

namespace {

// After NoUse the port stays ready, so the device is not identified again until its slot has been
// emptied.
enum class Found { Pak, NoUse, RumblePak };

}

const Live<u8> pak_manager_active{0x8011EAE0};

constexpr Global<OSThread> motor_thread{0x800349F0};
constexpr s32 motor_thread_id = 2, motor_thread_priority = 6;
constexpr u32 motor_thread_stack = 0x800329F0;

extern Routine<void(s32 port)> clear_pak_port_record;

// Reached only by their addresses.
extern Routine<s32(s32 port)> get_pak_free_bytes;
extern Routine<bool()> pak_true_stub;

// The motor's thread still has to stop a motor that runs.
GAME_ROUTINE(0x800A3724, void, clear_pak_port_record, a3)(s32 port)
{
    PakPortRecord& record = pak_ports[port];
    // The refusal survives as well, so a caller that wants it gone must clear it itself, as
    // start_pak_thread does.
    const s8 refused = record.refused;
    const u8 motor_runs = record.motor_runs;
    game_memset(address_of(record), 0, sizeof record);
    record.refused = refused;
    record.motor_runs = motor_runs;
}

GAME_ROUTINE(0x800A4508, void, start_pak_thread)(Ptr<ShowPakMessage> show_message)
{
    set_pak_message_routine(show_message);
    init_note_handles();
    for (s32 port = 0; port < port_count; ++port) {
        pak_ports[port].refused = 0;
        clear_pak_port_record(port);
    }
    osCreateThread(motor_thread, motor_thread_id, rumble_thread, 0, motor_thread_stack, motor_thread_priority);
    osStartThread(motor_thread);
    // Must be set before the first detection, which would otherwise return without looking.
    pak_manager_active = 1;
    detect_pak_changes();
}

GAME_ROUTINE(0x800A44DC, void, stop_pak_manager)() { pak_manager_active = 0; }

GAME_ROUTINE(0x800A43FC, void, detect_pak_changes)()
{
    if (!pak_manager_active) return;
    for (s32 port = 0; port < port_count; ++port) {
        PakPortRecord& record = pak_ports[port];
        const bool is_filled = slot_stayed_filled(port);
        // Stays set until empty_slot clears it. If a pak is taken out and another put in between
        // two visits of the service, inserted is 1 again by then, and only this tells of the
        // exchange.
        if (record.inserted && !is_filled) record.pulled = 1;
        record.inserted = is_filled;
    }
}

static bool holds_something(s32 port) { return controllers[port].connected && pak_ports[port].inserted; }

static void forget_rumble_pak(PakPortRecord& record)
{
    record.has_rumble_pak = 0;
    record.wanted_level = record.level = 0;
    record.phase = 0;
}

// flush_port_notes takes the lock itself, so it is let go here. The port's record may have changed
// by the time this returns.
static bool flush_meanwhile(s32 port, bool quiet)
{
    pak_mutex_unlock();
    const bool all_written = flush_port_notes(port, quiet);
    pak_mutex_lock();
    return all_written;
}

// A pak that is still needed stays known, in case it comes back.
static void forget_pak(s32 port)
{
    const PakPortRecord& record = pak_ports[port];
    // The flush comes last, so it is tried only when nobody uses the notes. If it fails, the
    // handles and the identity are kept.
    if (record.in_use || record.writing || !flush_meanwhile(port, true)) return;
    release_port_handles(port);
    clear_pak_port_record(port);
}

// Returns whether anything was there.
static bool empty_slot(s32 port)
{
    PakPortRecord& record = pak_ports[port];
    const bool was_filled = record.ready;
    record.pulled = record.ready = record.current = 0;
    if (was_filled) {
        record.report = PakReport::None;
        record.refused = 0;
        if (record.has_rumble_pak) forget_rumble_pak(record);
    }
    // Done on each visit while the slot is empty, not just the first: a pak that was kept for its
    // notes can be let go as soon as they are free.
    if (record.known) forget_pak(port);
    return was_filled;
}

static PakReport init_pak(s32 port, OSPfs& pak)
{
    // Shows afterwards whether the library took up the pak at all. If it is still null, the result
    // counts for nothing and the report is that of a missing pak.
    pak.queue = nullptr;
    const s32 result = osPfsInitPak(address_of(controller_answers), pak, port);
    return pak_ports[port].report = map_pfs_error(pak.queue ? result : PakMissing);
}

// The player may leave the device alone, have it repaired, or exchange it. Nothing when the slot must be looked at anew.
static std::optional<Found> ask_about_device(s32 port, OSPfs& pak)
{
    PakPortRecord& record = pak_ports[port];
    for (;;) {
        const auto [gives_up, repairs] = ask_player(port, PakReport::Damaged, pak_port_state_is_zero);
        // The lock was let go during the question, so the service may have emptied the slot. With
        // ready at 0, the next visit identifies whatever is there then.
        if (!record.ready) return Found::NoUse;
        if (!repairs && gives_up) return record.refused = 1, Found::NoUse;
        if (!repairs) return ask_player(port, PakReport::ChangePak), std::nullopt;
        // To repair is to initialize once more. If that fails with the pak still present, identify
        // starts over; with no pak there, the question is put again.
        if (init_pak(port, pak) == PakReport::None) return Found::Pak;
        if (is_pak_present(pak) == PakOk) return ask_player(port, PakReport::NotRepaired), std::nullopt;
        ask_player(port, PakReport::NothingToRepair);
    }
}

static Found identify(s32 port, OSPfs& pak, bool quiet)
{
    PakPortRecord& record = pak_ports[port];
    while (init_pak(port, pak) == PakReport::Damaged) {
        // A rumble pak also ends up here as damaged, so the motor is tried before the player is
        // troubled.
        if (osMotorInit(address_of(controller_answers), address_of(pak), port) == PakOk) return Found::RumblePak;
        if (quiet) return Found::NoUse;
        if (const auto found = ask_about_device(port, pak)) return *found;
    }
    forget_rumble_pak(record);
    // That the pak is another one than before is no failure here, so it counts as a good pak.
    if (record.report == PakReport::OtherPak) record.report = PakReport::None;
    if (record.report == PakReport::None) return Found::Pak;
    record.refused = 1;
    return Found::NoUse;
}

static bool is_known_as(PakPortRecord& record, OSPfs& pak)
{
    return record.known && game_memcmp(address_of(record.pak.identity), address_of(pak.identity), sizeof pak.identity) == 0;
}

// A pak that is still in its slot has not moved: this one is a copy of its file.
static std::optional<s32> former_port_of(OSPfs& pak, s32 port)
{
    for (s32 other = 0; other < port_count; ++other)
        if (other != port && !holds_something(other) && is_known_as(pak_ports[other], pak)) return other;
    return {};
}

static void make_current(PakPortRecord& record, OSPfs& pak)
{
    game_memcpy(address_of(record.pak), address_of(pak), sizeof pak);
    // Asks through the record's own copy, which must therefore be filled first.
    osPfsFreeBlocks(record.pak, record.free_bytes);
    record.current = 1;
}

static void move_notes(s32 from, s32 to)
{
    PakPortRecord &old = pak_ports[from], &record = pak_ports[to];
    game_memcpy(address_of(pak_notes[to]), address_of(pak_notes[from]), sizeof(List));
    // Both heads lead to the same nodes after the copy, so the old one must let go of them. The
    // receiving port's own notes have to be released before, or its head would be overwritten with
    // them still on it.
    list_head_clear(pak_notes[from]);
    // Keeps port_of right for those who hold these notes.
    for (const NoteReference note : notes_of(to)) (*note)->port = to;
    game_memcpy(address_of(record.notes), address_of(old.notes), sizeof record.notes);
    record.in_use = old.in_use;
    record.dirty = old.dirty;
    old.known = old.current = old.in_use = old.dirty = 0;
    // Makes the next visit empty the old port even if something new is in its slot by then.
    if (old.ready && !old.refused) old.pulled = 1;
}

// Returns whether the port has other notes now.
static bool fill_slot(s32 port, bool quiet, bool (&changed)[port_count])
{
    PakPortRecord& record = pak_ports[port];
    // Set before any question is asked, so that a service running during the message doesn't fill
    // the slot a second time.
    record.ready = 1;
    // The device is identified in a copy, so that the record keeps the former pak's identity to
    // compare with until make_current replaces it.
    const Local<OSPfs> pak;
    game_memcpy(pak, address_of(record.pak), sizeof(OSPfs));
    std::optional<s32> former_port;
    do {
        const Found found = identify(port, *pak, quiet);
        if (found == Found::NoUse) return false;
        // Counts as a change only if the port didn't have a rumble pak noted already.
        if (found == Found::RumblePak) return !std::exchange<u8>(record.has_rumble_pak, 1);

        if (is_known_as(record, *pak)) {
            // The same pak is back: its handles stay valid, so nothing is released or opened, and
            // only what was left unwritten is caught up on.
            make_current(record, *pak);
            if (record.writing) return false;
            find_unwritten_notes(port);
            flush_meanwhile(port, false);
            return false;
        }
        record.known = 1;
        former_port = former_port_of(*pak, port);
        // As long as the former pak's notes are needed, they keep the port, and those of the new
        // pak are not opened.
        if (record.writing || record.in_use || !flush_meanwhile(port, false)) return false;
    } while (record.written);  // the player may have put the old pak back for it

    release_port_handles(port);
    make_current(record, *pak);
    if (!former_port) return open_notes(port), true;
    move_notes(*former_port, port);
    // When a pak goes from port 0 to port 2, port 0 is reported as changed because it lost its
    // notes. Port 2 is not, as it takes over handles that already exist.
    changed[*former_port] = true;
    return false;
}

// While a message is shown, only its port is served.
GAME_ROUTINE(0x800A377C, void, service_controller_paks)(s32, s32 quiet)
{
    if (!pak_manager_active) return;
    bool changed[port_count] = {};
    const Lock lock(controller_line());
    for (s32 port = 0; port < port_count; ++port) {
        if (pak_message_port != no_message_port && pak_message_port != port) continue;
        // Added to the flag rather than assigned, since an earlier port may have taken over this
        // one's notes and marked it.
        if (!holds_something(port) || pak_ports[port].pulled) changed[port] |= empty_slot(port);
        else if (!pak_ports[port].ready) changed[port] |= fill_slot(port, quiet, changed);
    }
    // Overwritten on each full visit, so a change can be seen only until the next one. Whoever
    // needs it longer must keep it, as the scan does in scan_is_due.
    for (s32 port = 0; port < port_count; ++port) pak_ports[port].changed = changed[port];
}

GAME_ROUTINE(0x800A361C, s32, get_pak_port_state)(s32 port) { return pak_ports[port].changed; }
GAME_ROUTINE(0x800A1A3C, s32, get_pak_port_result)(s32 port) { return pak_ports[port].ready; }
GAME_ROUTINE(0x800A35F8, s32, get_pak_port_mode)(s32 port) { return pak_ports[port].refused; }
GAME_ROUTINE(0x800A3598, s32, get_pak_free_bytes)(s32 port) { return pak_ports[port].free_bytes; }
GAME_ROUTINE(0x800A35BC, s32, get_pak_free_pages)(s32 port) { return bytes_to_pak_pages(get_pak_free_bytes(port)); }
GAME_ROUTINE(0x800A35EC, bool, pak_true_stub)() { return true; }

GAME_ROUTINE(0x800A3518, s32, count_free_pak_notes)(s32 port)
{
    // An entry with a file size of zero is a free one. This counts in the record's table and
    // doesn't ask the pak.
    return s32(std::ranges::count(pak_ports[port].notes, 0u, [](const PakNoteEntry& entry) { return entry.file.file_size; }));
}

}
