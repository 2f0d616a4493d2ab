#include "os/library.h"

namespace miravon {

GAME_ROUTINE(0x8000D91C, u64, u64_rem)(u64 a, u64 b) { return b ? a % b : 0; }
GAME_ROUTINE(0x8000D958, u64, u64_div)(u64 a, u64 b) { return b ? a / b : 0; }
GAME_ROUTINE(0x8000DA58, s64, s64_mul)(s64 a, s64 b) { return a * b; }
GAME_ROUTINE(0x8000D9FC, s64, s64_div)(s64 a, s64 b)
{
    if (b == -1) return -a;  // the lowest number gives itself, where a PC would end the program
    return b ? a / b : 0;
}

GAME_ROUTINE(0x80009B94, f64, u64_to_double)(u64 value) { return f64(value); }
GAME_ROUTINE(0x80009BC8, f32, u64_to_float)(u64 value) { return f32(value); }

GAME_ROUTINE(0x8000D5C0, u32, osVirtualToPhysical)(u32 address) { return virtual_to_physical(address); }

// Caches, and managers whose work other threads of this program do.
#define WITHOUT_EFFECT(address, name) \
    extern Routine<void()> name;      \
    GAME_ROUTINE(address, void, name)() {}
WITHOUT_EFFECT(0x80006A30, osCreateViManager)
WITHOUT_EFFECT(0x80007810, noop_80007810)
WITHOUT_EFFECT(0x8000794C, noop_8000794c)
WITHOUT_EFFECT(0x80007B00, noop_80007b00)
WITHOUT_EFFECT(0x80007B80, noop_80007b80)
WITHOUT_EFFECT(0x80007CA0, osWritebackDCache)
WITHOUT_EFFECT(0x80007E80, noop_80007e80)
WITHOUT_EFFECT(0x80008210, noop_80008210)
WITHOUT_EFFECT(0x80008460, osInvalICache)
WITHOUT_EFFECT(0x800084E0, osInvalDCache)
WITHOUT_EFFECT(0x8000C4B0, noop_8000c4b0)
WITHOUT_EFFECT(0x8000C520, noop_8000c520)
WITHOUT_EFFECT(0x8000D650, noop_8000d650)
WITHOUT_EFFECT(0x8002C5E0, cache_writeback_range)
#undef WITHOUT_EFFECT

extern Routine<s32()> zero_80007730, zero_8000d790;
GAME_ROUTINE(0x80007730, s32, zero_80007730)() { return 0; }
GAME_ROUTINE(0x8000D790, s32, zero_8000d790)() { return 0; }

}
