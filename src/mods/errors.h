// Why a mod can't be opened or loaded.
#pragma once

#include <string>

namespace zarn::mods {

enum class ModOpenError {
    DoesNotExist,
    NotAFileOrFolder,
    FileError,
    InvalidZip,
    NoManifest,
    FailedToParseManifest,
    InvalidManifestSchema,
    IncorrectManifestFieldType,
    MissingConfigSchemaField,
    IncorrectConfigSchemaType,
    InvalidConfigSchemaDefault,
    InvalidVersionString,
    InvalidMinimumZarnVersionString,
    InvalidDependencyString,
    MissingManifestField,
    DuplicateMod,
    WrongGame,
    InvalidDisableOptionDependency,
    InvalidHiddenOptionDependency,
    DuplicateEnumStrings,
};

enum class ModLoadError {
    MinimumZarnVersionNotMet,
    MissingDependency,
    WrongDependencyVersion,
    FailedToLoadCode,
    RomPatchConflict,
    FailedToLoadPatch,
};

enum class CodeModLoadError {
    HasSymsButNoBinary,
    HasBinaryButNoSyms,
    FailedToParseSyms,
    MissingDependencyInManifest,
    FailedToLoadNativeCode,
    FailedToLoadNativeLibrary,
    FailedToFindNativeExport,
    FailedToTranslate,
    InvalidReferenceSymbol,
    InvalidImport,
    InvalidCallbackEvent,
    InvalidFunctionReplacement,
    InvalidHook,
    ModConflict,
    DuplicateExport,
    NoSpecifiedApiVersion,
    UnsupportedApiVersion,
};

const char* error_to_string(ModOpenError error);
const char* error_to_string(ModLoadError error);
const char* error_to_string(CodeModLoadError error);

// Thrown by the steps that deal with one mod. Whoever goes through the mods catches it and goes on with the next.
template <class Error> struct Failure {
    Error error;
    std::string parameter = {};  // names what is wrong
};
using OpenFailure = Failure<ModOpenError>;
std::string to_string(const OpenFailure& failure);  // for the player
using CodeFailure = Failure<CodeModLoadError>;

}
