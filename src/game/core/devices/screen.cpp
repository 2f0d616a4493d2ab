#include "game/core/devices/screen.h"

#include "game/core/clock.h"
#include "game/core/upwards.h"

namespace game {

namespace {

// What a refresh rate adds to each mode.
struct PictureDefaults {
    Small<s16> more_width, more_height, x, y;
};

struct Picture {
    Small<s16> left, top, right, bottom;  // of the mode
    Small<s16> more_width, more_height;
    Small<s16> width, height;  // in pixels
    Small<s16> x, y;           // how far it is moved
};

}

constexpr Global<PictureDefaults[2]> picture_defaults{0x8002AFF8};  // at 50 and at 60 Hz
constexpr Global<f32> x_scale_factor{0x8002D4C0};
constexpr Global<f32> y_scale_factor{0x8002D4C4};

constexpr Global<s16> refresh{0x8002EBF8};
constexpr Global<s16> mode_index{0x8002EBFA};
constexpr Global<Ptr<OSViMode>> table_mode{0x8002EBFC};
constexpr Global<Picture> picture{0x8002ECA0};

// The mode is built in these in turn, so that the one in use stays as it is.
constexpr Global<OSViMode[2]> built_modes{0x8002EC00};
constexpr Global<Ptr<OSViMode>> pending_mode{0x8002B014};
constexpr Global<s16> pictures_until_mode{0x8002B010};

constexpr u32 serrated_sync = 1u << 6;  // in the control word
constexpr u32 plain_features = 0xAA;    // no gamma, no dither, no filters
constexpr u32 x_scale_mask = 0xFFF0;

extern Routine<void()> apply_screen_geometry;

static u32 first_of(u32 range) { return range >> 16 & 0x3FF; }
static u32 last_of(u32 range) { return range & 0x3FF; }
static u32 range(s32 first, s32 last) { return u32(first & 0x3FF) << 16 | u32(last & 0x3FF); }

static bool lies_between(s32 edge, const Small<s16> (&limits)[2]) { return limits[0] < edge && edge < limits[1]; }

GAME_ROUTINE(0x80001DFC, u8, vi_mode_index_for_tv_type)()
{
    switch (tv_type) {
    case Television::Ntsc: return 0;
    case Television::Pal: return 14;
    default: return 28;
    }
}

GAME_ROUTINE(0x80001B44, void, set_video_mode)(bool is_60_hz, s16 mode, s16 width, s16 height)
{
    ticks_per_second = is_60_hz ? 60.0f : 50.0f;
    seconds_per_tick = tick_lengths[is_60_hz];
    refresh = is_60_hz;
    mode_index = mode;
    table_mode = address_of(video_modes[mode]);

    picture->left = first_of(table_mode->horizontal_start);
    picture->right = last_of(table_mode->horizontal_start);
    picture->top = first_of(table_mode->fields[0].vertical_start);
    picture->bottom = last_of(table_mode->fields[0].vertical_start);
    if (pending_mode) {
        rescale_viewports(f32(width) / f32(picture->width), f32(height) / f32(picture->height));
    } else {
        const PictureDefaults& defaults = picture_defaults[refresh];
        picture->more_width = defaults.more_width;
        picture->more_height = defaults.more_height;
        picture->x = defaults.x;
        picture->y = defaults.y;
    }
    picture->width = width;
    picture->height = height;
    apply_screen_geometry();
}

GAME_ROUTINE(0x800015F0, void, apply_screen_geometry)()
{
    if (!table_mode) return;
    const s32 left = picture->left + picture->x;
    const s32 right = picture->right + picture->x + picture->more_width;
    const s32 top = picture->top + picture->y;
    const s32 bottom = picture->bottom + picture->y + picture->more_height;
    const f32 x_ratio = f32(picture->right - picture->left) / f32(right - left);
    const f32 y_ratio = f32(picture->bottom - picture->top) / f32(bottom - top);
    const u32 line = 2 * u32(picture->width);  // in bytes

    const OSViMode& plain = *Ptr<OSViMode>(table_mode);
    OSViMode& mode = built_modes[pending_mode == address_of(built_modes[0])];
    pending_mode = address_of(mode);
    mode = plain;
    mode.horizontal_start = u32(left) << 16 | u32(right);
    mode.x_scale = u32(truncate(x_scale_factor * (x_ratio * f32(picture->width))));
    mode.width = u32(picture->width);
    mode.fields[0].origin = mode.fields[1].origin = line;
    if (plain.fields[0].origin != plain.fields[1].origin) {  // each field shows every second line
        mode.fields[1].origin = 2 * line;
        mode.width *= 2;
        mode.x_scale /= 2;
    }
    mode.x_scale &= x_scale_mask;

    const s32 shift = mode.control & serrated_sync ? 2 : 0;
    mode.fields[0].vertical_start = range(top, bottom);
    mode.fields[1].vertical_start = range(top + shift, bottom + shift);
    const u32 y_scale = u32(truncate(y_scale_factor * (y_ratio * f32(picture->height)) + 16.5f));
    for (OSViMode::Field& field : mode.fields) field.y_scale = (field.y_scale & 0xFFFF0000) | y_scale;

    pictures_until_mode = 2;
}

GAME_ROUTINE(0x80001D60, void, apply_pending_video_mode)()
{
    if (pictures_until_mode == 0) return;
    pictures_until_mode -= 1;
    if (pictures_until_mode > 0) return;

    if (s16(pending_mode->fields[0].y_scale) == s16(table_mode->fields[0].y_scale)) osViBlack(0);
    osViSetMode(pending_mode);
    osViSetSpecialFeatures(plain_features);
    miravon::move_picture(picture->x - picture_defaults[refresh].x, picture->y - picture_defaults[refresh].y);
}

GAME_ROUTINE(0x80001E58, void, vi_set_current_mode)() { osViSetMode(table_mode); }

GAME_ROUTINE(0x80001F2C, void, set_screen_offset)(s16 x, s16 y)
{
    if (!pending_mode) return;
    const EdgeLimits& limits = edge_limits[refresh];
    const PictureDefaults& defaults = picture_defaults[refresh];
    if (lies_between(picture->left + x, limits.left) && lies_between(picture->right + x + picture->more_width, limits.right))
        picture->x = defaults.x + x;
    if (lies_between(picture->top + y, limits.top) && lies_between(picture->bottom + y + picture->more_height, limits.bottom))
        picture->y = defaults.y + y;
    apply_screen_geometry();
}

GAME_ROUTINE(0x80001E84, void, get_default_screen_offset)(s32& x, s32& y)
{
    x = picture_defaults[refresh].x;
    y = picture_defaults[refresh].y;
}

GAME_ROUTINE(0x80001ECC, void, get_screen_offset)(s32& x, s32& y)
{
    x = picture->x - picture_defaults[refresh].x;
    y = picture->y - picture_defaults[refresh].y;
}

}
