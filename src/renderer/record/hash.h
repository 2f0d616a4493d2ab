// Keys of what would take long to compare.
#pragma once

#include "guest/memory.h"

#include <span>
#include <type_traits>
#include <xxhash.h>

namespace Vantor {

inline u64 hash(std::span<const u8> bytes) { return XXH3_64bits(bytes.data(), bytes.size()); }

// Only of records without gaps, since those hold anything.
template <class T> requires std::has_unique_object_representations_v<T> u64 hash(const T& record)
{
    return XXH3_64bits(&record, sizeof(record));
}

}
