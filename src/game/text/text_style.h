// How texts look: their place, colour, depth and alignment.
#pragma once

#include "guest/routine.h"

namespace game {

enum class AlignH : s32 { Left, Centre, Right };
enum class AlignV : s32 { Middle = 1, Top = 3, Bottom = 4 };

inline const Live<AlignH> text_align_h{0x80118E20};
inline const Live<AlignV> text_align_v{0x80118E24};
inline const Live<s16> text_x{0x80149D92};
inline const Live<s16> text_y{0x80149D9E};
inline const Live<f32> text_depth{0x80114744};   // below 0 texts go to the layer, else into the picture at once
inline const Live<u32> text_colour{0x80149B48};  // red, green, blue, alpha
inline const Live<f32> text_alpha{0x80114748};

// How texts are drawn.
inline const Live<u32> drawing_flags{0x80149B88};
constexpr u32 draws_with_depth = 0x10, draws_with_alpha = 0x20, tall_picture = 0x8000;

struct DepthStep {
    f32 distance, depth;
};
inline constexpr Global<DepthStep[]> depth_steps{0x80114750};
extern Routine<void(f32 depth)> set_text_depth;
extern Routine<void(f32 distance)> draw2d_set_depth_from_distance;  // from the camera
extern Routine<void(AlignH horizontal, AlignV vertical)> set_text_alignment;

// Between these two, texts are drawn at once and not with the text layer.
void begin_texts(AlignH horizontal = AlignH::Centre, AlignV vertical = AlignV::Top);
void end_texts();

// By their numbers in the game's palette.
constexpr s32 shadow_colour = 0, normal_colour = 1, bright_colour = 14, pulsing_colour = 22;
struct PaletteColour {
    u32 colour;
    GAP(0x04, 0x08)
};
inline constexpr Global<PaletteColour[pulsing_colour]> text_palette{0x80118E34};
extern Routine<void(s32 colour)> set_text_color;
constexpr s32 choice_colour(bool chosen) { return chosen ? pulsing_colour : normal_colour; }
inline constexpr Global<s32[4]> player_text_colours{0x801146AC};
extern Routine<void(s32 red, s32 green, s32 blue, s32 alpha)> set_text_rgba;
extern Routine<void(u32 strong, u32 weak)> set_text_pulse_colors;
extern Routine<void(u32& colour, f32& alpha, s16& x, s16& y, s8& font, s8& line_spacing, s8& letter_spacing)> reset_text_state;

// The pulsing colour goes to and fro between two.
inline const Live<f32> text_pulse{0x8017A630};  // 0 to 1
extern Routine<void()> update_text_pulse;

}
