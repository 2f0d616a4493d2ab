// A library of the PC that belongs to a mod.
#pragma once

#include "base/files.h"

#include <memory>

namespace zarn::mods {

class NativeLibrary {
    std::unique_ptr<void, int (*)(void*)> handle;

    void* find_symbol(const std::string& name) const;

public:
    explicit NativeLibrary(const base::Path& path);  // the log tells why it fails
    explicit operator bool() const { return handle != nullptr; }

    // A function or a variable of its own, not of a library that it uses. Null when it has none.
    template <class T> T* find(const std::string& name) const { return reinterpret_cast<T*>(find_symbol(name)); }

    // Throws a CodeFailure that begins with the given name, unless it was made for this program.
    void check_api_version(const std::string& name) const;
};

}
