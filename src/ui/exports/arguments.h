// What the handles and addresses that a mod passes stand for. Whatever is wrong with them ends the program.
#pragma once

#include "guest/exports.h"
#include "ui/elements/element.h"
#include "ui/exports/contexts.h"

namespace zarnui {

using guest::Ptr;

constexpr ResourceId no_element, root_element{~1u};

// The message goes on from "Fatal error in mod - attempted to ".
[[noreturn]] void mod_error(std::string_view attempt, std::source_location place = std::source_location::current());

// In the open context.
Style& style_of(ResourceId id);
Element& element_of(ResourceId id, std::string_view attempt, std::source_location place = std::source_location::current());
Element* parent_of(ResourceId parent);  // null for none

template <class T, class... Arguments> T& create_for_mod(ContextId context, ResourceId parent, Arguments&&... arguments)
{
    require_open(context);
    return *ContextScope(context).create_element<T>(parent_of(parent), std::forward<Arguments>(arguments)...);
}

bool lies_in_memory(Ptr<u8> start, u64 size);
void require_in_memory(Ptr<u8> start, u64 size);
std::string read_mod_string(Ptr<u8> text);
Color read_color(Ptr<u8> color);

}
