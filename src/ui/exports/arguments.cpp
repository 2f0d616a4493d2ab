#include "ui/exports/arguments.h"

#include "mods/files/texts.h"
#include "ui/elements/document.h"

namespace zarnui {

void mod_error(std::string_view attempt, std::source_location place)
{
    base::report_error("Fatal error in mod - attempted to " + std::string(attempt));
    base::end_program(1, place);
}

constexpr char not_found[] = "Failed to get a UI resource from the current open UI context";

Style& style_of(ResourceId id)
{
    if (!has_open_context())
        context_error(id == root_element ? "Attempted to get the current UI context with no UI context open"
                                         : "Attempted to get a UI resource with no open UI context");
    const ContextId context = get_current_context();
    Style* const found = id == root_element ? context.get_root_element() : ContextScope(context).find_resource(id);
    if (!found) context_error(not_found);
    return *found;
}

Element& element_of(ResourceId id, std::string_view attempt, std::source_location place)
{
    if (id == no_element || !style_of(id).is_element()) mod_error(attempt, place);
    return static_cast<Element&>(style_of(id));
}

Element* parent_of(ResourceId parent)
{
    if (parent == no_element) return nullptr;
    if (!style_of(parent).is_element()) context_error(not_found);
    return static_cast<Element*>(&style_of(parent));
}

bool lies_in_memory(Ptr<u8> start, u64 size)
{
    const u32 offset = start.address - guest::memory_start;
    return offset < guest::memory_size && size <= guest::memory_size - offset;
}

void require_in_memory(Ptr<u8> start, u64 size)
{
    if (size > 0 && !lies_in_memory(start, size)) mod_error("pass an address outside of the memory to the UI");
}

std::string read_mod_string(Ptr<u8> text)
{
    require_in_memory(text, 1);
    return zarn::mods::read_text(text);
}

Color read_color(Ptr<u8> color)
{
    require_in_memory(color, sizeof(Color));
    return {color[0], color[1], color[2], color[3]};
}

}
