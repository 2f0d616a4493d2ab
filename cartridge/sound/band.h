// The instruments on which the demonstration's songs are played.
#pragma once

#include "cartridge/sound/bank.h"

namespace cartridge::sound {

// Each has the program of its number. None plays above its key here.
enum Channel : u8 { Bass, Chords, Arpeggio, Tune, Echo, Kick, Snare, HiHat };
constexpr s32 highest_bass = 57, highest_chord = 69, highest_tune = 81;
constexpr s32 drum_key = 60;

constexpr u16 menu_music = 6;  // of the songs; the others are those of races

Orchestra add_band_to(Bank& bank, u16 song_count);

}
