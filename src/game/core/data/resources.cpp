#include "game/core/data/resources.h"

#include "base/errors.h"
#include "game/core/data/files.h"
#include "game/core/data/heap.h"
#include "game/core/data/model_file.h"
#include "game/core/data/packed_data.h"
#include "game/core/devices/scheduler.h"
#include "os/cartridge.h"

#include <algorithm>

namespace game {

constexpr Global<MessageQueue> requests{0x80156BB0};
constexpr Global<Message> request_slot{0x80156BD4};
const Live<s32> requested{0x801569AC};

extern Routine<Resource(u8 id)> resource_find_any;
extern Routine<void(Resource resource)> resource_postprocess_again;

GAME_ROUTINE(0x80097694, Resource, resource_find)(u8 id, Storage storage)
{
    for (Resource resource{0}; u32(resource.number) < resource_table.size(); ++resource.number)
        if (resource->data && resource->id == id && (storage < Storage::Fixed || storage == resource->storage)) return resource;
    return {};
}

static Resource free_resource(u8 id)
{
    const auto found = std::ranges::find_if(resource_table, [](const ResourceEntry& entry) { return !entry.data; });
    if (found == resource_table.end()) base::fail("No room for resource %u: %u are loaded", id, resource_table.size());
    return {s16(found - resource_table.begin())};
}

// One request at a time.
static void read_later(Resource resource)
{
    receive(resource_loader_idle);
    requested = resource.number;
    send(requests, nullptr);
}

GAME_ROUTINE(0x80097798, Resource, resource_load)(u8 id, bool afresh, bool later, Storage storage, Ptr<Heap> heap)
{
    if (const Resource found = afresh ? Resource() : resource_find(id, storage)) {
        relocate_display_list_reversed(found);
        return found;
    }
    const Resource resource = free_resource(id);
    resource->loaded = resource->ready = resource->kept = resource->mirrored = 0;
    resource->id = id;
    resource->storage = storage;
    const u32 size = file_sizes[id];
    if (storage == Storage::Fixed) resource->data = heap_alloc(heap, size);
    else resource->data = heap_alloc_tracked(heap, size);
    resource->size = heap_block_size(resource->data);
    resource_set_bank_type(resource);
    if (later) read_later(resource);
    else resource_read_data(resource);
    return resource;
}

GAME_ROUTINE(0x800972C4, void, resource_set_bank_type)(Resource resource)
{
    const u8 type = file_bank_types[resource->id];
    resource->bank_type = type;
    if (type) resource_bank_count = std::max<s32>(resource_bank_count, resource.number + 1);
}

bool resource_fits(u8 id, Resource place) { return !file_bank_types[id] && file_sizes[id] && file_sizes[id] <= place->size; }

static void read_plain(u32 place, Ptr<void> destination, u32 size)
{
    osPiStartDma(nullptr, 0, dma_read, place, destination, size, address_of(resource_reads));
    receive(resource_reads);
}

GAME_ROUTINE(0x80097164, void, resource_read_data, fp)(Resource resource)
{
    const u8 id = resource->id;
    const Ptr<void> destination = resource->address();
    switch (file_packings[id]) {
    case Packing::None: read_plain(file_places[id], destination, file_sizes[id]); break;
    case Packing::Lzss: rom_load_lzss(file_places[id], destination); break;
    default: rom_load_inflate(file_places[id], destination);
    }
    resource->loaded = 1;
    resource_postprocess(resource, true);
}

GAME_ROUTINE(0x800AC75C, void, resource_loader_thread)(u32)
{
    create_queue(requests, address_of(request_slot), 1);
    for (;;) {
        receive(requests);
        resource_read_data(Resource{s16(requested)});
        send(resource_loader_idle, nullptr);
    }
}

// The processors may still draw from it, or the loader fill it.
static void wait_until_unused(Resource resource)
{
    if (!resource->ready) {
        receive(resource_loader_idle);
        send(resource_loader_idle, nullptr);
    }
    while (gfx_tasks_in_flight) yield_hook();
}

GAME_ROUTINE(0x80096130, void, resource_unload)(Resource resource)
{
    if (!resource || !resource->data) return;
    wait_until_unused(resource);
    heap_free(resource->data);
    resource->data = nullptr;
    model_object_headers[resource.number] = {};
    model_texture_headers[resource.number] = {};
    model_palette_headers[resource.number] = {};
}

GAME_ROUTINE(0x80096288, void, debug_noop)(Resource, s32, s32) {}

GAME_ROUTINE(0x800A4AC4, void, unload_resource_group)(u8 id)
{
    while (const Resource resource = resource_find(id, Storage::Any)) resource_unload(resource);
}

GAME_ROUTINE(0x8009638C, void, resource_retain)(Resource resource)
{
    debug_noop(resource, 0, 0);
    if (!resource) return;
    heap_block_ref(resource->data, false);
    resource->kept = 1;
}

GAME_ROUTINE(0x800AC840, void, resource_release)(Resource resource)
{
    debug_noop(resource, 0, 0);
    if (!resource) return;
    heap_block_ref(resource->data, true);
    resource->kept = 0;
}

GAME_ROUTINE(0x80096298, Ptr<void>, resource_data)(Resource resource)
{
    debug_noop(resource, 0, 0);
    return resource ? resource->data : nullptr;
}

GAME_ROUTINE(0x800AC898, bool, resource_is_ready)(Resource resource)
{
    debug_noop(resource, 0, 0);
    return resource && resource->ready;
}

GAME_ROUTINE(0x800AC820, Resource, resource_find_any)(u8 id) { return resource_find(id, Storage::Any); }
GAME_ROUTINE(0x800AC6F4, void, resource_postprocess_again)(Resource resource) { resource_postprocess(resource, false); }

}
