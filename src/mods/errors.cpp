#include "mods/errors.h"

namespace zarn::mods {

const char* error_to_string(ModOpenError error)
{
    using enum ModOpenError;
    switch (error) {
    case DoesNotExist: return "Mod does not exist";
    case NotAFileOrFolder: return "Mod is not a file or folder";
    case FileError: return "Error reading mod file(s)";
    case InvalidZip: return "Mod is an invalid zip file";
    case NoManifest: return "Mod is missing a mod.json";
    case FailedToParseManifest: return "Failed to parse mod's mod.json";
    case InvalidManifestSchema: return "Mod's mod.json has an invalid schema";
    case IncorrectManifestFieldType: return "Incorrect type for field in mod.json";
    case MissingConfigSchemaField: return "Missing required field in config schema in mod.json";
    case IncorrectConfigSchemaType: return "Incorrect type for field in config schema in mod.json";
    case InvalidConfigSchemaDefault: return "Invalid default for option in config schema in mod.json";
    case InvalidVersionString: return "Invalid version string in mod.json";
    case InvalidMinimumZarnVersionString: return "Invalid minimum zarn version string in mod.json";
    case InvalidDependencyString: return "Invalid dependency string in mod.json";
    case MissingManifestField: return "Missing required field in mod.json";
    case DuplicateMod: return "Duplicate mod found";
    case WrongGame: return "Mod is for a different game";
    case InvalidDisableOptionDependency: return "Invalid disable option dependency in mod.json";
    case InvalidHiddenOptionDependency: return "Invalid hidden option dependency in mod.json";
    case DuplicateEnumStrings: return "Duplicate enum strings found in mod.json (enum strings are case insensitive)";
    }
    return "Unknown mod opening error";
}

}
