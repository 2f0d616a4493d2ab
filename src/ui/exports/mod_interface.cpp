#include "ui/exports/mod_interface.h"

#include "ui/exports/contexts.h"

namespace zarnui {

void ModInterface::show_context(ContextId context)
{
    if (!context.exists()) context_error("Attempted to get the document of an invalid UI context");
    std::unique_lock lock(mutex);
    const bool was_shown = std::erase(shown, context) > 0;
    shown.push_back(context);
    lock.unlock();
    if (was_shown) base::report_error("Attemped to show the same context twice");
}

void ModInterface::hide_context(ContextId context)
{
    std::unique_lock lock(mutex);
    const bool was_shown = std::erase(shown, context) > 0;
    lock.unlock();
    if (!was_shown) base::report_error("Attemped to hide a context that isn't shown");
}

std::vector<ContextId> ModInterface::get_shown_contexts() const
{
    const std::lock_guard lock(mutex);
    return shown;
}

std::string get_texture_source(uint32_t id) { return "?/mod_api/" + std::to_string(id); }

uint32_t ModInterface::issue_texture_id()
{
    const std::lock_guard lock(mutex);
    live_textures.insert(next_texture);
    return next_texture++;
}

uint32_t ModInterface::create_texture(std::span<const uint8_t> pixels, uint32_t width, uint32_t height)
{
    const uint32_t id = issue_texture_id();
    images.queue_image_from_bytes_rgba32(get_texture_source(id), pixels, width, height);
    return id;
}

uint32_t ModInterface::create_texture(std::span<const uint8_t> file)
{
    const uint32_t id = issue_texture_id();
    images.queue_image_from_bytes(get_texture_source(id), file);
    return id;
}

bool ModInterface::destroy_texture(uint32_t id)
{
    images.release_image(get_texture_source(id));
    const std::lock_guard lock(mutex);
    return live_textures.erase(id) > 0;
}

}
