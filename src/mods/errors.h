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

const char* error_to_string(ModOpenError error);

// Thrown by the steps that deal with one mod. Whoever goes through the mods catches it and goes on with the next.
template <class Error> struct Failure {
    Error error;
    std::string parameter = {};  // names what is wrong
};
using OpenFailure = Failure<ModOpenError>;

}
