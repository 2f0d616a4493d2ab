#include "game/text/text_style.h"

#include "game/core/frame.h"
#include "game/scene/flat.h"
#include "game/text/font.h"

namespace game {

constexpr f32 last_distance = 32000;

constexpr Global<u32> strong_pulse{0x80118E28}, weak_pulse{0x80118E2C};
const Live<u8> pulse_runs{0x80118E1C};

extern Routine<f32()> get_text_pulse;

GAME_ROUTINE(0x800B65B4, void, set_text_depth)(f32 depth)
{
    text_depth = depth;
    if (depth > 0) {
        drawing_flags |= draws_with_depth;
        dl_set_prim_depth(u16(truncate(depth)));
    } else {
        drawing_flags &= ~draws_with_depth;
    }
}

GAME_ROUTINE(0x800B669C, void, set_text_alignment)(AlignH horizontal, AlignV vertical)
{
    text_align_h = horizontal;
    text_align_v = vertical;
}

void begin_texts(AlignH horizontal, AlignV vertical)
{
    set_text_depth(0.0f);
    set_text_alignment(horizontal, vertical);
}

void end_texts()
{
    set_text_alignment(AlignH::Left, AlignV::Top);
    set_text_depth(-1.0f);
}

GAME_ROUTINE(0x800B7360, void, set_text_rgba)(s32 red, s32 green, s32 blue, s32 alpha)
{
    const u32 colour = u32(red & 0xFF) << 24 | u32(green & 0xFF) << 16 | u32(blue & 0xFF) << 8 | u32(alpha & 0xFF);
    if (colour == text_colour) return;
    text_colour = colour;
    set_up_colour = nullptr;
}

static u32 pulse_colour()
{
    if (!pulse_runs) {
        pulse_runs = 1;
        update_text_pulse();
        register_frame_callback(update_text_pulse);
    }
    u32 colour = 0;
    for (s32 shift = 24; shift >= 0; shift -= 8) {
        const auto channel = [=](u32 of) { return f32(of >> shift & 0xFF); };
        colour = colour << 8 | u32(truncate(channel(strong_pulse) * text_pulse + channel(weak_pulse) * (1 - text_pulse)));
    }
    return colour;
}

GAME_ROUTINE(0x800B74A0, void, set_text_color)(s32 number)
{
    const u32 colour = number == pulsing_colour ? pulse_colour() : text_palette[number].colour;
    set_text_rgba(s32(colour >> 24), s32(colour >> 16), s32(colour >> 8), s32(colour));
}

GAME_ROUTINE(0x800BEA30, f32, get_text_pulse)() { return text_pulse; }

GAME_ROUTINE(0x800BEA3C, void, set_text_pulse_colors)(u32 strong, u32 weak)
{
    strong_pulse = strong;
    weak_pulse = weak;
}

GAME_ROUTINE(0x800B6748, void, reset_text_state, a0, a1, a2, a3, t0, t1, t2)
(u32& colour, f32& alpha, s16& x, s16& y, s8& font, s8& line_spacing, s8& letter_spacing)
{
    colour = 0xE6E6E6FF;
    alpha = -1;
    x = y = 0;
    font = line_spacing = letter_spacing = -1;
}

static f32 depth_at(f32 distance)
{
    if (!(distance > depth_steps[0].distance && depth_steps[0].distance < last_distance)) return distance;
    s32 i = 1;
    while (depth_steps[i].distance < distance && depth_steps[i].distance < last_distance) ++i;
    const DepthStep &from = depth_steps[i - 1], &to = depth_steps[i];
    return (distance - from.distance) * (to.depth - from.depth) / (to.distance - from.distance) + from.depth;
}

GAME_ROUTINE(0x800F6928, void, draw2d_set_depth_from_distance)(f32 distance) { set_text_depth(depth_at(distance)); }

}
