#include "mods/code/native_library.h"

#include "base/log.h"
#include "mods/errors.h"

#include <dlfcn.h>

namespace zarn::mods {

NativeLibrary::NativeLibrary(const base::Path& path) : handle(dlopen(absolute(path).c_str(), RTLD_NOW | RTLD_LOCAL), dlclose)
{
    if (!handle) base::log("%s", dlerror());
}

void* NativeLibrary::find_symbol(const std::string& name) const
{
    void* const symbol = handle ? dlsym(handle.get(), name.c_str()) : nullptr;
    void *own = nullptr, *home = nullptr;
    Dl_info ignored;
    if (!symbol || dlinfo(handle.get(), RTLD_DI_LINKMAP, &own) != 0 || !dladdr1(symbol, &ignored, &home, RTLD_DL_LINKMAP))
        return nullptr;
    return home == own ? symbol : nullptr;
}

void NativeLibrary::check_api_version(const std::string& name) const
{
    constexpr std::uint32_t supported = 1;
    const auto* const version = find<std::uint32_t>("zarn_api_version");
    if (!version) throw CodeFailure{CodeModLoadError::NoSpecifiedApiVersion, name};
    if (*version != supported)
        throw CodeFailure{CodeModLoadError::UnsupportedApiVersion, name + ":" + std::to_string(*version)};
}

}
