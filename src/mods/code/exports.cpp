#include "mods/code/exports.h"

#include "mods/files/texts.h"
#include "mods/loaded_mods.h"
#include "runtime/mod_heap.h"
#include "runtime/saves.h"

namespace zarn::mods {

static config::ConfigValue value_of(const Caller& caller, Ptr<u8> option)
{
    return caller.mod.config->get_option_value(read_text(option));
}

// Zero for a text, and for an option that isn't there.
static f64 number_of(const Caller& caller, Ptr<u8> option)
{
    const auto to_number = []<class T>(const T& value) {
        if constexpr (std::is_arithmetic_v<T>) return f64(value);
        else return 0.0;
    };
    return std::visit(to_number, value_of(caller, option));
}

static Ptr<u8> hand_out_path(const base::Path& path)
{
    std::error_code error;
    const base::Path whole = absolute(path, error);
    return hand_out_text((error ? path : whole).native());
}

CALLER_EXPORT(s32, zarn_get_config_u32, const Caller& caller, Ptr<u8> option) { return truncate(number_of(caller, option)); }
CALLER_EXPORT(f64, zarn_get_config_double, const Caller& caller, Ptr<u8> option) { return number_of(caller, option); }

CALLER_EXPORT(Ptr<u8>, zarn_get_config_string, const Caller& caller, Ptr<u8> option)
{
    const config::ConfigValue value = value_of(caller, option);
    const std::string* const text = std::get_if<std::string>(&value);
    return text ? hand_out_text(*text) : nullptr;
}

MOD_EXPORT(void, zarn_free_config_string, Ptr<u8> text) { free(text); }

CALLER_EXPORT(void, zarn_get_mod_version, const Caller& caller, Ptr<s32> major, Ptr<s32> minor, Ptr<s32> patch)
{
    const base::Version& version = caller.mod.manifest.version;
    *major = version.major;
    *minor = version.minor;
    *patch = version.patch;
}

CALLER_EXPORT(void, zarn_change_save_file, const Caller& caller, Ptr<u8> name)
{
    change_save_file(caller.mod.id(), read_text(name));
}

MOD_EXPORT(Ptr<u8>, zarn_get_save_file_path) { return hand_out_path(get_save_file_path()); }
MOD_EXPORT(Ptr<u8>, zarn_get_mod_folder_path) { return hand_out_path(get_mods_folder()); }
CALLER_EXPORT(Ptr<u8>, zarn_get_mod_file_path, const Caller& caller) { return hand_out_path(caller.mod.path); }

CALLER_EXPORT(DependencyStatus, zarn_is_dependency_met, const Caller& caller, Ptr<u8> id)
{
    return caller.loaded.is_dependency_met(caller.mod, read_text(id));
}

}
