/*
 * Turns notes on the paks into listed profiles and creates new ones. A note that is found goes
 * through open_save_profile: it is read, repaired, put into the list, its best times are merged,
 * and its block is let go again. load_profile brings the block back for use, and pak_file_release
 * writes and frees it. create_profile makes a note and leaves its block loaded. A profile is
 * referred to by its place in profile_places, whose address also serves as the owner key in the
 * best times.
 */
#include "game/saves/profiles/profile_files.h"

#include "game/core/clock.h"
#include "game/library/format.h"
#include "game/library/memory.h"
#include "game/saves/awards.h"
#include "game/saves/ghost_files.h"
#include "game/saves/paks/notes.h"
#include "game/saves/paks/pak_scan.h"
#include "game/saves/profiles/profile_block.h"
#include "game/saves/profiles/profile_repair.h"
#include "game/saves/profiles/profile_settings.h"
#include "game/saves/records.h"

#include <algorithm>
#include <string_view>

namespace game {

namespace {

// The block begins with these members as they lie on the pak, so their order and sizes are fixed.
struct ProfileHead {
    u32 checksum;
    u32 identity[2];  // when and where it was made
    Small<u8> version;
    Small<u8> name[longest_name + 1];
    GAP(0x1A, 0x1C)
};

}

constexpr s32 most_profiles = port_count * notes_on_pak;
// A ProfileReference points to a place here, and the place points to the record.
const Live<Ptr<Profile>[most_profiles]> profile_places { 0x8013C128 };
const Live<Profile[most_profiles]> profile_records{0x8013E5D8};

// A note's name is the game's, then some letters of the player's.
constexpr s32 letters_in_note_name = 6, number_digits = 5;
constexpr s32 note_name_length = game_name_length + letters_in_note_name;

static ProfileHead& head_of(ProfileReference profile) { return *block_of(profile).as<ProfileHead>(); }

void copy_player_name(Text destination, Ptr<u8> source)
{
    // Exactly longest_name bytes are copied, so the source needs no terminator and the destination
    // needs room for one byte more.
    game_memcpy(destination, source, longest_name);
    destination[longest_name] = 0;
    if (Codes(destination).pairs) *destination = '*';
}

// Each note has a record of its own, unless the profile of a pak that has moved to another port still holds that.
static ProfileReference take_record(NoteReference note)
{
    // Slot 3 on port 1 tries place notes_on_pak + 3 first, then those behind it, going round at
    // the end.
    s32 i = port_of(note) * notes_on_pak + (*note)->slot;
    while (Nodes<Profile>(open_profiles).contains(address_of(profile_places[i]))) i = (i + 1) % most_profiles;
    profile_places[i] = address_of(profile_records[i]);
    profile_records[i].block = (*note)->buffer;
    return address_of(profile_places[i]);
}

static void enlist(ProfileReference profile)
{
    Profile& record = **profile;
    copy_player_name(address_of(record.name), address_of(head_of(profile).name));
    std::ranges::copy(head_of(profile).identity, record.identity);
    const auto comes_later = [&](Profile& other) { return game_strcmp(address_of(other.name), address_of(record.name)) > 0; };
    // The search stops at the first name that is strictly later, so among equal names the newcomer
    // comes last.
    list_insert(open_profiles, profile, Nodes<Profile>(open_profiles).find(comes_later));
}

GAME_ROUTINE(0x800C7EC8, ProfileReference, open_save_profile, s0)(NoteReference note)
{
    // A note of another size in pages can't be a profile and is turned down before its data are
    // read.
    if (holder_of<Profile>(open_profiles, note) || (*note)->pages != bytes_to_pak_pages(profile_size)) return nullptr;
    read_whole_pak_note(note);
    if (!(*note)->buffer) return nullptr;

    const ProfileReference profile = take_record(note);
    (*profile)->note = note;
    watch_note(note);
    // False means that the note was of another version and has been deleted, so its record never
    // enters the list.
    if (!repair_if_damaged(profile)) return nullptr;
    game_memcpy(address_of((*profile)->controls), block_of(profile) + controls_section.data(), controls_section.size);
    // This must come before enlist, because an empty list is what tells the first profile. The
    // block must still be loaded too, as the settings are read from it.
    if (!settings_are_chosen && !open_profiles->first) take_settings(profile);
    enlist(profile);
    merge_save_best_times(profile);
    // Writes what was repaired and frees the block. The profile stays listed without its data.
    pak_file_release(profile);
    return profile;
}

void recall_best_times(ProfileReference profile)
{
    Profile& record = **profile;
    const bool was_loaded = bool(record.block);
    // One that isn't loaded gets its block for the merge only; one in use keeps it.
    if (!was_loaded) {
        read_whole_pak_note(record.note);
        record.block = (*record.note)->buffer;
    }
    merge_save_best_times(profile);
    if (!was_loaded) pak_file_release(profile);
}

GAME_ROUTINE(0x800C7308, void, pak_file_release)(ProfileReference profile)
{
    Profile& record = **profile;
    // A guest has no note to write to or to read back from, so his block stays.
    if (!record.block || !record.note) return;
    // Writing comes before freeing, or the changes would go with the buffer.
    flush_save_file(record.note, true);
    free_save_file_buffer(record.note);
    record.block = nullptr;
}

static void open_all()
{
    codes_entered[extras_code] = ghosts_may_be_saved = 1;
    all_cars_open = all_tracks_open = all_parts_open = 1;
}

GAME_ROUTINE(0x800CCEFC, bool, load_profile)(ProfileReference profile)
{
    Profile& record = **profile;
    // What follows is done once for each load, not for each call.
    if (record.block) return true;
    read_whole_pak_note(record.note);
    record.block = (*record.note)->buffer;
    if (!record.block || !repair_if_damaged(profile)) return false;
    // The controls in the record win over those on the pak; the block changes only if they differ.
    store_profile_settings(profile, address_of(record.controls));
    if (game_strcmp(address_of(record.name), name_that_opens_all) == 0) open_all();
    return true;
}

GAME_ROUTINE(0x800CD058, void, delete_profile)(ProfileReference profile)
{
    if (!(*profile)->note) init_profile_defaults(profile);
    else if (load_profile(profile)) delete_pak_note((*profile)->note);
}

GAME_ROUTINE(0x800CC848, bool, is_profile_note_current)(ProfileReference profile, s32 asks_pak)
{
    const NoteReference note = (*profile)->note;
    return !note || (pak_ports[port_of(note)].ready && (!asks_pak || is_note_unchanged(note)));
}

GAME_ROUTINE(0x800CD544, bool, clear_profile_records)(ProfileReference profile)
{
    if (!load_profile(profile)) return false;
    const NoteReference note = (*profile)->note;
    game_memset(records_of(profile), 0, sizeof(ProfileRecords));
    mark_save_dirty(note, records_of(profile).as<u8>(), sizeof(ProfileRecords));
    // The times leave the lists only once the write has succeeded. After a failure they stay
    // there, and the block is let go.
    if (!flush_save_file(note, false)) return pak_file_release(profile), false;
    remove_profile_from_records(profile);
    if (note) flush_port_notes(port_of(note), true);
    return true;
}

static u8 note_character(u8 typed)
{
    constexpr std::string_view kept = "ABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789.:@!*-=' ";
    // Small letters are not among those kept, so an 'a' turns into '*'.
    return kept.find(char(typed)) != kept.npos ? typed : '*';
}

// A number tells apart those whose names begin alike. It takes the last places, with zeros where the name has left a gap.
static void make_note_name(Text note_name, Text name, s32 number)
{
    game_memset(note_name, 0, note_name_length + 1);
    game_memcpy(note_name, profile_note_template, game_name_length + 1);
    for (s32 i = 0; i < letters_in_note_name && name[i]; ++i) note_name[game_name_length + i] = note_character(name[i]);
    if (number == 0) return;

    const Local<u8> digits(16);
    game_sprintf(digits, note_number_format, number_digits, number);
    // The number is laid in from the right and spares the letters that it doesn't need: ROBERT
    // with 12 becomes ROBE12, BO with 1 becomes BO0001. Five digits leave the first of the six
    // letters alone.
    const Text places = note_name + (note_name_length - number_digits);
    for (s32 i = number_digits - 1; i >= 0; --i, number /= 10)
        if (number > 0 || !places[i]) places[i] = digits[i];
}

// As the pak would spell it back, which drops the blanks at its end.
static bool is_taken(s32 port, Text note_name)
{
    // A name of AB and a blank is thus compared as AB. The test for an end at that length keeps it
    // from matching ABC.
    s32 length = game_strlen(note_name);
    while (length > 0 && note_name[length - 1] == ' ') --length;
    return bool(notes_of(port).find([&](SaveFileHandle& note) {
        return game_strncmp(address_of(note.name), note_name, length) == 0 && !note.name[length] &&
               game_strcmp(address_of(note.extension), sought_extension) == 0;
    }));
}

GAME_ROUTINE(0x800CD104, ProfileReference, create_profile)(s32 port, Text name)
{
    const Local<u8> note_name(note_name_length + 1);
    // Number 0 adds no digits, so the plain name is tried first, then 1, 2 and so on until one is
    // free.
    s32 number = 0;
    do make_note_name(note_name, name, number++);
    while (is_taken(port, note_name));
    const NoteReference note = create_pak_note(port, note_name, created_extension, profile_size, company_code, code_of_game());
    if (!note) return nullptr;

    const ProfileReference profile = take_record(note);
    // The defaults come first because they clear the record up to its block. The note and the
    // settings that hold now are then put over them.
    init_profile_defaults(profile);
    (*profile)->note = note;
    watch_note(note);
    give_settings(profile);
    ProfileHead& head = head_of(profile);
    head.identity[0] = retrace_count;
    // The port takes the three low bits and the address those above, so profiles made at the same
    // count in different places still differ.
    head.identity[1] = u32(port) | profile.address << 3;
    // The block was zeroed, so a name of any length is already ended.
    for (s32 i = 0; i < longest_name && name[i]; ++i) head.name[i] = name[i];
    // The checksum can be made only when the head is filled. enlist then copies the name and the
    // identity from there.
    seal(profile, head_section);
    enlist(profile);

    mark_save_dirty(note, block_of(profile), profile_size);
    if (!flush_save_file(note, false)) {
        // A profile that couldn't be written is taken back whole, so that no unfinished note is
        // left behind.
        remove_profile_by_key(note);
        delete_pak_note(note);
        return nullptr;
    }
    flush_port_notes(port, true);
    return profile;
}

}
