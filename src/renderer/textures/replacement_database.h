// A pack's manifest, "vantor.json": which picture replaces which of the game's textures, and how.
#pragma once

#include "base/numbers.h"

#include <optional>
#include <string>
#include <vector>

namespace Vantor {

enum class ReplacementOperation {
    Preload,  // with its pack
    Stream,   // in the background, once it is drawn
    Stall,    // once it is drawn, and the frame waits
    Auto,     // as the pack's filters and default say
};

// Filtering takes a texel's place for its middle. With `Half`, a finer picture covers exactly what the game's texture covers.
enum class ReplacementShift { None, Half, Auto };

// How the files are named whose entries have no path.
enum class ReplacementAutoPath { Vantor, Rice };

struct ReplacementConfiguration {
    static constexpr u32 currentHashVersion = 5;

    ReplacementAutoPath autoPath = ReplacementAutoPath::Vantor;
    ReplacementOperation defaultOperation = ReplacementOperation::Stream;
    ReplacementShift defaultShift = ReplacementShift::Half;
    u32 hashVersion = currentHashVersion;
};

struct ReplacementHashes {
    std::string vantor, rice;
};

struct ReplacementTexture {
    std::string path;
    ReplacementHashes hashes;
    ReplacementOperation operation = ReplacementOperation::Auto;
    ReplacementShift shift = ReplacementShift::Auto;

    u64 hash() const;
};

// Chooses for all files that match and whose entries say `Auto`.
template <class Choice> struct ReplacementFilter {
    std::string wildcard;
    Choice choice;
};

struct ReplacementDatabase {
    ReplacementConfiguration config;
    std::vector<ReplacementTexture> textures;
    std::vector<ReplacementFilter<ReplacementOperation>> operationFilters;
    std::vector<ReplacementFilter<ReplacementShift>> shiftFilters;
    std::vector<std::string> extraFiles;  // for the tools that make packs
    bool isComplete = true;               // else the manifest holds more than could be read, which saving would destroy

    // What is wrong is logged. A broken entry is left out; after any other error the database is empty.
    static ReplacementDatabase load(std::string_view manifest);
    std::optional<std::string> save() const;

    // It takes the place of all entries for the same texture.
    void addReplacement(const ReplacementTexture& entry);
};

std::string hashToString(u64 hash);

}
