// Model files come in chunks: models with their display lists, images, palettes, the track's paths. What refers to another
// place in the file does so by its distance from the start, until the file is loaded.
#pragma once

#include "game/core/data/resources.h"
#include "game/core/graphics_commands.h"

namespace game {

struct TextureHeader {
    Small<u8> name[16];
    Small<u16> width, height;
    // Where the game keeps format, order and palette is not known. The demonstration cartridge has them here.
    Small<PixelFormat> format;
    Small<PixelSize> pixel_size;
    Small<u8> bottom_up;
    GAP(0x17, 0x18)
    Ptr<void> image;
    u32 flags;
    Ptr<void> palette;
};
static_assert(sizeof(TextureHeader) == 36);
constexpr u32 image_ends_in_s = 1 << 16, image_ends_in_t = 1 << 17;  // else it repeats
constexpr u32 image_is_pixels = 1 << 27;                             // else a display list that loads them

struct PaletteHeader {
    Small<u8> name[16];
    GAP(0x10, 0x14)
    Ptr<void> colours;
};

// In the flags of a vertex. Lettering has the width of its image there, so that it can be read in a mirrored world.
constexpr u32 another_follows = 0x8000, is_prepared = 0x4000, texture_width = 0x1FF;

// A level of detail, the finest first.
struct ObjectSlot {
    Small<u16> image;  // a handle, or 1 + its number in the model's file, or 0
    Small<u16> flags;
    f32 distance;  // up to which it is drawn; 0 for any
    Ptr<GraphicsCommand> commands;
    Ptr<void> _0c;
};
constexpr u32 slot_see_through = 0x1, slot_has_handle = 0x8000;

constexpr s32 object_slots = 4;

struct ObjectHeader {
    Small<u8> name[16];
    f32 radius;
    GAP(0x14, 0x16)
    Small<s16> slot_count;
    ObjectSlot slots[object_slots];
};
static_assert(sizeof(ObjectHeader) == 88);

// A way along which objects move.
struct PathHeader {
    Small<u8> name[16];  // of their type
    u32 flags;
    Small<s16> point_count;
    Small<s16> variant;  // of the polygons that move with them; above 0 where there are any
    Ptr<void> _18, points;
    u32 key;
};
static_assert(sizeof(PathHeader) == 36);

template <class T> struct Bank {
    Ptr<T> headers;
    u32 count;

    T* begin() const { return &headers[0]; }
    T* end() const { return begin() + count; }
};

// By the number of the resource.
inline const Live<Bank<TextureHeader>[64]> model_texture_headers{0x80151AE8};
inline const Live<Bank<PaletteHeader>[64]> model_palette_headers{0x80138670};
inline const Live<Bank<ObjectHeader>[64]> model_object_headers{0x801161F4};
inline const Live<u8> resource_bank_count{0x80140BDC};         // banks stand below this number
inline const Live<Bank<PathHeader>> path_headers{0x801392D0};  // of the track

extern Routine<void(Resource resource, bool fresh)> resource_postprocess;  // after it was read, or has moved
extern Routine<void(Resource resource)> relocate_display_list_reversed;  // turns its triangles as the world is mirrored or not

}
