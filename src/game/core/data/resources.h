// What is loaded from the cartridge, by number. A resource is plain data, or a bank of images and models: a model file.
#pragma once

#include "game/core/data/files.h"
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
inline const Live<ResourceEntry[64]> resource_table{0x80156D38};
using Resource = Index<resource_table>;

enum class Packing : u32 { None, Lzss, Deflate };
inline constexpr Global<u32[file::count]> file_places{0x8011B5BC}, file_sizes{0x8002E580};  // on the cartridge
inline constexpr Global<Packing[file::count]> file_packings{0x80123564};
inline constexpr Global<u8[file::count]> file_bank_types{0x801234AC};

// A resource that is there already is not loaded again, unless `afresh`. The loader's thread reads it later.
extern Routine<Resource(u8 id, bool afresh, bool later, Storage storage, Ptr<Heap> heap)> resource_load;
extern Routine<bool(Resource resource)> resource_is_ready;
extern Routine<Resource(u8 id, Storage storage)> resource_find;
extern Routine<void(Resource resource)> resource_unload;
extern Routine<void(u8 id)> unload_resource_group;                          // all with this number
extern Routine<void(Resource resource)> resource_retain, resource_release;  // beyond the scene
extern Routine<Ptr<void>(Resource resource)> resource_data;
extern Routine<void(Resource resource, s32, s32)> debug_noop;  // does nothing: mods follow by it which files are used

// A load in two steps, for who has room of its own: the entry takes the type that its number has, then its data.
extern Routine<void(Resource resource)> resource_set_bank_type, resource_read_data;
bool resource_fits(u8 id, Resource place);  // whether it is plain data, and not too many

extern Routine<void(u32)> resource_loader_thread;
inline constexpr Global<MessageQueue> resource_loader_idle{0x80035440};  // a lock, which the loader gives back when it has read
inline constexpr Global<MessageQueue> resource_reads{0x80035410};        // tells when a plain file is there

}
