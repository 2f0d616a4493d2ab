// Reads the members of an object in "mod.json". What is missing or of the wrong type is thrown as an OpenFailure.
#pragma once

#include "mods/errors.h"

#include <algorithm>

#include <nlohmann/json.hpp>

namespace zarn::mods {

using nlohmann::json;
using Texts = std::vector<std::string>;

template <class T> bool holds(const json& value)
{
    if constexpr (std::is_same_v<T, Texts>) return value.is_array() && std::ranges::all_of(value, holds<std::string>);
    else if constexpr (std::is_same_v<T, std::string>) return value.is_string();
    else if constexpr (std::is_same_v<T, bool>) return value.is_boolean();
    else return value.is_number();
}

// Null when there is none. Never a copy: that recurses as deep as the file nests.
inline const json* find_member(const json& object, const char* key)
{
    const auto member = object.find(key);
    return member == object.end() ? nullptr : &*member;
}

struct JsonFields {
    const json& object;
    ModOpenError when_missing, when_mistyped;

    template <class T> T required(const char* key) const
    {
        const json* const member = find_member(object, key);
        if (!member) throw OpenFailure{when_missing, key};
        if (!holds<T>(*member)) throw OpenFailure{when_mistyped, key};
        return member->get<T>();
    }

    template <class T> T optional(const char* key, T otherwise = {}) const
    {
        return object.contains(key) ? required<T>(key) : otherwise;
    }

    // Null when it is missing.
    const json* part(const char* key, json::value_t type) const
    {
        const json* const member = find_member(object, key);
        if (member && member->type() != type) throw OpenFailure{when_mistyped, key};
        return member;
    }
};

}
