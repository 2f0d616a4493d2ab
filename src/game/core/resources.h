// What is loaded from the cartridge, by number. A resource is plain data, or a bank of images and models: a model file.
#pragma once

#include "os/messages.h"

namespace game {

// Movable data lie in a block with a handle, and who uses them goes by the handle each time.
enum class Storage : s8 { Any = -1, Fixed, Movable };  // any only where one is looked for

struct Heap;
struct ResourceEntry {
    Small<u8> loaded;
    Small<u8> ready;      // loaded, and prepared for use
    Small<u8> kept;       // when the scene is unloaded
    Small<u8> bank_type;  // 0 for plain data
    Small<u8> mirrored;
    Small<Storage> storage;
    Small<u8> id;
    GAP(0x07, 0x08)
    u32 size;
    Ptr<void> data;         // or its handle; null for an entry that is free
    Ptr<void> prepared_at;  // where its addresses lead

    Ptr<void> address() const { return storage == Storage::Fixed ? data : *data.as<Ptr<void>>(); }
};
static_assert(sizeof(ResourceEntry) == 20);
inline constexpr Global<ResourceEntry[64]> resource_table{0x80156D38};
using Resource = Index<resource_table>;

// A resource that is there already is not loaded again, unless `afresh`. The loader's thread reads it later.
extern Routine<Resource(u8 id, bool afresh, bool later, Storage storage, Ptr<Heap> heap)> resource_load;
extern Routine<bool(Resource resource)> resource_is_ready;
extern Routine<Resource(u8 id, Storage storage)> resource_find;
extern Routine<void(Resource resource)> resource_unload;
extern Routine<void(u8 id)> unload_resource_group;                          // all with this number
extern Routine<void(Resource resource)> resource_retain, resource_release;  // beyond the scene
extern Routine<Ptr<void>(Resource resource)> resource_data;

// A load in two steps, for who has room of its own: the entry takes the type that its number has, then its data.
extern Routine<void(Resource resource)> resource_set_bank_type, resource_read_data;
bool resource_fits(u8 id, Resource place);  // whether it is plain data, and not too many

extern Routine<void(u32)> resource_loader_thread;
inline constexpr Global<MessageQueue> resource_loader_idle{0x80035440};  // a lock, which the loader gives back when it has read
inline constexpr Global<MessageQueue> resource_reads{0x80035410};        // tells when a plain file is there

// model_file.cpp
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
inline constexpr Global<Bank<TextureHeader>[64]> model_texture_headers { 0x80151AE8 };
inline constexpr Global<Bank<PaletteHeader>[64]> model_palette_headers { 0x80138670 };
inline constexpr Global<Bank<ObjectHeader>[64]> model_object_headers { 0x801161F4 };
inline constexpr Global<u8> resource_bank_count{0x80140BDC};         // banks stand below this number
inline constexpr Global<Bank<PathHeader>> path_headers{0x801392D0};  // of the track

extern Routine<void(Resource resource, bool fresh)> resource_postprocess;  // after it was read, or has moved
extern Routine<void(Resource resource)> relocate_display_list_reversed;  // turns its triangles as the world is mirrored or not

}
