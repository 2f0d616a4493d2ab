// Model files come in chunks: models with their display lists, images, palettes, the track's paths. What refers to another
// place in the file does so by its distance from the start, until the file is loaded.
#pragma once

#include "game/core/resources.h"

namespace game {

struct TextureHeader {
    Small<u8> name[16];
    Small<u16> width, height;
    // Where the game keeps format and palette is not known. The demonstration cartridge has them here.
    Small<u8> format, pixel_size;
    GAP(0x16, 0x18)
    Ptr<void> image;
    GAP(0x1C, 0x20)
    Ptr<void> palette;
};
static_assert(sizeof(TextureHeader) == 36);

struct PaletteHeader {
    GAP(0x00, 0x14)
    Ptr<void> colours;
};

struct GraphicsCommand;
struct ObjectSlot {
    Small<u16> value;
    Small<u16> flags;
    GAP(0x04, 0x08)
    Ptr<GraphicsCommand> commands;
    Ptr<void> _0c;
};

constexpr s32 object_slots = 4;

struct ObjectHeader {
    Small<u8> name[16];
    GAP(0x10, 0x16)
    Small<s16> slot_count;
    ObjectSlot slots[object_slots];
};
static_assert(sizeof(ObjectHeader) == 88);

struct PathHeader {
    GAP(0x00, 0x18)
    Ptr<void> _18, _1c;
    GAP(0x20, 0x24)
};

template <class T> struct Bank {
    Ptr<T> headers;
    u32 count;

    T* begin() const { return &headers[0]; }
    T* end() const { return begin() + count; }
};

// By the number of the resource.
inline const Live<Bank<TextureHeader>[64]> model_texture_headers { 0x80151AE8 };
inline const Live<Bank<PaletteHeader>[64]> model_palette_headers { 0x80138670 };
inline const Live<Bank<ObjectHeader>[64]> model_object_headers { 0x801161F4 };
inline const Live<u8> resource_bank_count{0x80140BDC};         // banks stand below this number
inline const Live<Bank<PathHeader>> path_headers{0x801392D0};  // of the track

extern Routine<void(Resource resource, bool fresh)> resource_postprocess;  // after it was read, or has moved
extern Routine<void(Resource resource)> relocate_display_list_reversed;  // turns its triangles as the world is mirrored or not

}
