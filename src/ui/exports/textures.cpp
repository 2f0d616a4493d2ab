// How mods show pictures of their own.

#include "ui/elements/image.h"
#include "ui/exports/arguments.h"
#include "ui/exports/mod_interface.h"

namespace zarnui {

// Nothing of what reaches outside the memory: such a picture is never shown.
static std::vector<u8> read_block(Ptr<u8> start, u64 size)
{
    std::vector<u8> bytes(lies_in_memory(start, size) ? size : 0);
    for (u32 index = 0; index < bytes.size(); ++index) bytes[index] = start[index];
    return bytes;
}

MOD_EXPORT(u32, zarnui_create_texture_rgba32, Ptr<u8> pixels, u32 width, u32 height)
{
    const u64 count = std::min<u64>(u64(width) * height, guest::memory_size);
    return ModInterface::current->create_texture(read_block(pixels, count * sizeof(Color)), width, height);
}

MOD_EXPORT(u32, zarnui_create_texture_image_bytes, Ptr<u8> file, u32 size)
{
    return ModInterface::current->create_texture(read_block(file, size));
}

MOD_EXPORT(void, zarnui_destroy_texture, u32 texture)
{
    if (!ModInterface::current->destroy_texture(texture)) mod_error("destroy texture that doesn't exist!");
}

MOD_EXPORT(ResourceId, zarnui_create_imageview, ContextId context, ResourceId parent, u32 texture)
{
    return create_for_mod<Image>(context, parent, get_texture_source(texture)).resource_id;
}

MOD_EXPORT(void, zarnui_set_imageview_texture, ResourceId id, u32 texture)
{
    element_of(id, "set texture of non-element").set_src(get_texture_source(texture));
}

}
