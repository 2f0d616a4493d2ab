// The images and palettes of a track that change during a race.
#pragma once

#include "game/core/data/model_file.h"
#include "game/race/course/loading.h"

namespace game {

struct TextureSwap {
    Ptr<u8> name;  // null ends the list
    GAP(0x04, 0x09)
    Small<s8> kind;
    GAP(0x0A, 0x0C)
    f32 time;
    Ptr<void> contents;
};
static_assert(sizeof(TextureSwap) == 20);

struct AnimationFrame {
    Ptr<u8> name;
    Ptr<TextureHeader> image;
    Ptr<void> pixels;
};

struct TextureAnimation {
    Small<s16> frame_count;  // 0 ends the list
    Small<s16> first_frame;
    GAP(0x04, 0x06)
    Small<s16> frame;
    f32 time_left, frame_seconds;
    Ptr<AnimationFrame> frames;
};
static_assert(sizeof(TextureAnimation) == 20);

inline constexpr Global<Ptr<TextureSwap>[track_count]> texture_swaps { 0x8011A840 };
inline constexpr Global<Ptr<TextureAnimation>[track_count]> texture_animations { 0x8011A31C };

Ptr<void> pixels_of(const TextureHeader& image);

// Looks their names up, once the track is loaded.
extern Routine<void()> resolve_track_texture_tables;

}
