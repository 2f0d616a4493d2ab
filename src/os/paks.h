// Controller paks: the memory cards on which the game keeps its players, records and ghosts. Each port's lies in a file.
#pragma once

#include "base/files.h"
#include "os/messages.h"

namespace miravon {

// Set before a game starts. Both may change while it runs: it then learns that its paks were exchanged.
inline base::Path pak_folder;
inline u32 ports_with_paks = 0b1111;                        // a bit for each that takes one
inline s32 (*pak_banks)(s32 port) = [](s32) { return 1; };  // of 32 KiB; 0 while something else is plugged in

enum PakResult : s32 {
    PakOk,
    PakMissing,
    PakInvalid = 5,  // also for a file that isn't there
    PakFull = 7,
    PakListFull,
    PakFileExists,
    PakWrongDevice = 11,
};

// What the game keeps of a pak.
struct OSPfs {
    s32 status;
    Ptr<MessageQueue> queue;
    s32 channel;
    Small<u8> identity[32], label[32];
    s32 version;
    s32 file_count;
    s32 page_table, page_table_copy, file_list;  // in blocks of 32 bytes
    s32 first_data_page;
    Small<u8> banks, active_bank;
    GAP(0x66, 0x68)
};
static_assert(sizeof(OSPfs) == 0x68);

struct OSPfsState {
    u32 file_size;
    u32 game_code;
    Small<u16> company_code;
    Small<u8> extension[4], game_name[16];
    GAP(0x1E, 0x20)
};
static_assert(sizeof(OSPfsState) == 0x20);

extern Routine<s32(Ptr<MessageQueue> queue, OSPfs& pak, s32 channel)> osPfsInitPak;
extern Routine<s32(OSPfs& pak, s32& bytes)> osPfsFreeBlocks;
extern Routine<s32(OSPfs& pak, s32 file, OSPfsState& state)> osPfsFileState;

// Files have a name of 16 characters and an extension of 4.
extern Routine<s32(OSPfs& pak, u16 company_code, u32 game_code, Ptr<u8> game_name, Ptr<u8> extension, s32& file)> osPfsFindFile;
extern Routine<s32(OSPfs& pak, u16 company_code, u32 game_code, Ptr<u8> game_name, Ptr<u8> extension, s32 size, s32& file)>
    osPfsAllocateFile;
extern Routine<s32(OSPfs& pak, u16 company_code, u32 game_code, Ptr<u8> game_name, Ptr<u8> extension)> osPfsDeleteFile;

// Offset and size are multiples of 32.
constexpr u8 pak_read = 0, pak_write = 1;
extern Routine<s32(OSPfs& pak, s32 file, u8 flag, s32 offset, s32 size, Ptr<u8> data)> osPfsReadWriteFile;

// PakMissing for a port that has no slot for one.
s32 is_pak_present(const OSPfs& pak);

// Whether a port's slot holds something else than when this was asked last.
bool was_slot_exchanged(s32 port);

}
