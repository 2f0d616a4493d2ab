// Blocks of memory and strings of bytes, as in the C library that the game was linked with.
#pragma once

#include "guest/routine.h"

namespace game {

extern Routine<Ptr<void>(Ptr<void> start, u8 value, u32 size)> game_memset;
extern Routine<void(Ptr<void> start, s32 size)> game_bzero;
extern Routine<Ptr<void>(Ptr<void> to, Ptr<void> from, u32 size)> game_memcpy;  // byte by byte upwards, also where they overlap
extern Routine<Ptr<void>(Ptr<void> to, Ptr<void> from, u32 size)> game_memmove;  // as if there were a copy between them
extern Routine<Ptr<void>(Ptr<void> from, Ptr<void> to, u32 size)> game_bcopy;    // the same, but the source comes first
extern Routine<s32(Ptr<void> one, Ptr<void> other, s32 size)> game_bcmp;         // whether they differ
extern Routine<s32(Ptr<void> one, Ptr<void> other, u32 size)> game_memcmp;       // by how much their first unlike bytes do
extern Routine<Ptr<u8>(Ptr<u8> start, s32 value, u32 size)> game_memchr;         // null when it isn't there

extern Routine<s32(Ptr<u8> string)> game_strlen;
extern Routine<Ptr<u8>(Ptr<u8> string, u8 character)> game_strchr;  // finds the end too
extern Routine<s32(Ptr<u8> one, Ptr<u8> other)> game_strcmp;
extern Routine<s32(Ptr<u8> one, Ptr<u8> other, u32 limit)> game_strncmp;
extern Routine<Ptr<u8>(Ptr<u8> to, Ptr<u8> from)> game_strcpy, game_strcat;
extern Routine<Ptr<u8>(Ptr<u8> string, Ptr<u8> part)> game_strstr;

// Finds an entry of a sorted table, or null. A comparison is given the key, then an entry.
using Comparison = s32(Ptr<u8> key, Ptr<u8> entry);
extern Routine<Ptr<void>(Ptr<void> key, Ptr<void> table, s32 count, s32 size, Ptr<Comparison> compare)> game_bsearch;
extern Routine<s32(Ptr<u8> key, Ptr<u8> entry)> compare_key_name;  // the key's name stands behind a word
extern Routine<s32(Ptr<u8> key, Ptr<u8> entry)> compare_names, compare_names_15;

}
