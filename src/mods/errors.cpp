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

std::string to_string(const OpenFailure& failure)
{
    return error_to_string(failure.error) + (failure.parameter.empty() ? "" : " (" + failure.parameter + ")");
}

const char* error_to_string(ModLoadError error)
{
    using enum ModLoadError;
    switch (error) {
    case MinimumZarnVersionNotMet: return "Mod requires a newer version of this project";
    case MissingDependency: return "Missing dependency";
    case WrongDependencyVersion: return "Wrong dependency version";
    case FailedToLoadCode: return "Failed to load mod code";
    case RomPatchConflict: return "ROM patch mod conflict";
    case FailedToLoadPatch: return "Invalid ROM patch";
    }
    return "Unknown mod loading error";
}

const char* error_to_string(CodeModLoadError error)
{
    using enum CodeModLoadError;
    switch (error) {
    case HasSymsButNoBinary: return "Mod has a symbol file but no binary file";
    case HasBinaryButNoSyms: return "Mod has a binary file but no symbol file";
    case FailedToParseSyms: return "Failed to parse mod symbol file";
    case MissingDependencyInManifest: return "Dependency is present in mod symbols but not in the manifest";
    case FailedToLoadNativeCode: return "Failed to load offline mod library";
    case FailedToLoadNativeLibrary: return "Failed to load mod library";
    case FailedToFindNativeExport: return "Failed to find native export";
    case FailedToTranslate: return "Failed to translate mod";
    case InvalidReferenceSymbol: return "Reference symbol does not exist";
    case InvalidImport: return "Imported function not found";
    case InvalidCallbackEvent: return "Event for callback not found";
    case InvalidFunctionReplacement: return "Function to be replaced does not exist";
    case InvalidHook: return "Function to be hooked does not exist";
    case ModConflict: return "Conflicts with other mod";
    case DuplicateExport: return "Duplicate exports in mod";
    case NoSpecifiedApiVersion: return "Mod DLL does not specify an API version";
    case UnsupportedApiVersion: return "Mod DLL has an unsupported API version";
    }
    return "Code mod loading internal error";
}

}
