// The empty routines among those of the game's sound. Mods may call them.

#include "guest/routine.h"

namespace game {

// The list and the definitions below hold the same 35 names in the same order, rising by address.
// A routine added to one needs its line in the other, under the same name.
extern Routine<void()> noop_80091af0, noop_80091af8, noop_80091bfc, noop_800953b4, noop_800953bc, noop_800953c4, noop_800954a0,
    noop_800957f8, noop_8009591c, noop_80095cf4, noop_80095cfc, noop_80095eb8, noop_80097ac4, noop_80097acc, noop_80097ad4,
    noop_80097adc, noop_80097ae4, noop_80097aec, noop_80097af4, noop_80097c98, noop_800986d4, noop_8009886c, noop_80098adc,
    noop_800a4b40, noop_800a4e50, noop_800a5014, noop_800a51d8, noop_800a5d2c, noop_800af064, noop_800bf01c, noop_800d52c4,
    noop_800d52cc, noop_800d536c, noop_800d63b0, noop_800d6690;

// The name repeats the macro's address in small letters: 0x80091AF0 gives noop_80091af0. The two
// have to agree, as a caller has only the name to tell which address is meant.
GAME_ROUTINE(0x80091AF0, void, noop_80091af0)() {}
GAME_ROUTINE(0x80091AF8, void, noop_80091af8)() {}
GAME_ROUTINE(0x80091BFC, void, noop_80091bfc)() {}
GAME_ROUTINE(0x800953B4, void, noop_800953b4)() {}
GAME_ROUTINE(0x800953BC, void, noop_800953bc)() {}
GAME_ROUTINE(0x800953C4, void, noop_800953c4)() {}
GAME_ROUTINE(0x800954A0, void, noop_800954a0)() {}
GAME_ROUTINE(0x800957F8, void, noop_800957f8)() {}
GAME_ROUTINE(0x8009591C, void, noop_8009591c)() {}
GAME_ROUTINE(0x80095CF4, void, noop_80095cf4)() {}
GAME_ROUTINE(0x80095CFC, void, noop_80095cfc)() {}
GAME_ROUTINE(0x80095EB8, void, noop_80095eb8)() {}
// Seven routines follow at steps of 8 bytes, from 0x80097AC4 to 0x80097AF4. That is the room of an
// empty MIPS routine, the jump back and its delay slot, so a last digit mistyped here can hit a
// neighbour.
GAME_ROUTINE(0x80097AC4, void, noop_80097ac4)() {}
GAME_ROUTINE(0x80097ACC, void, noop_80097acc)() {}
GAME_ROUTINE(0x80097AD4, void, noop_80097ad4)() {}
GAME_ROUTINE(0x80097ADC, void, noop_80097adc)() {}
GAME_ROUTINE(0x80097AE4, void, noop_80097ae4)() {}
GAME_ROUTINE(0x80097AEC, void, noop_80097aec)() {}
GAME_ROUTINE(0x80097AF4, void, noop_80097af4)() {}
GAME_ROUTINE(0x80097C98, void, noop_80097c98)() {}
GAME_ROUTINE(0x800986D4, void, noop_800986d4)() {}
GAME_ROUTINE(0x8009886C, void, noop_8009886c)() {}
GAME_ROUTINE(0x80098ADC, void, noop_80098adc)() {}
GAME_ROUTINE(0x800A4B40, void, noop_800a4b40)() {}
GAME_ROUTINE(0x800A4E50, void, noop_800a4e50)() {}
GAME_ROUTINE(0x800A5014, void, noop_800a5014)() {}
GAME_ROUTINE(0x800A51D8, void, noop_800a51d8)() {}
GAME_ROUTINE(0x800A5D2C, void, noop_800a5d2c)() {}
GAME_ROUTINE(0x800AF064, void, noop_800af064)() {}
GAME_ROUTINE(0x800BF01C, void, noop_800bf01c)() {}
// This one and the next are 8 bytes apart too.
GAME_ROUTINE(0x800D52C4, void, noop_800d52c4)() {}
GAME_ROUTINE(0x800D52CC, void, noop_800d52cc)() {}
GAME_ROUTINE(0x800D536C, void, noop_800d536c)() {}
GAME_ROUTINE(0x800D63B0, void, noop_800d63b0)() {}
GAME_ROUTINE(0x800D6690, void, noop_800d6690)() {}

}
