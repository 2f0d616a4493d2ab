#include "renderer/textures/replacement_database.h"

#include "base/log.h"
#include "renderer/textures/file_system.h"

#include <cinttypes>
#include <nlohmann/json.hpp>

namespace Vantor {

using nlohmann::json;
using Operation = ReplacementOperation;
using Shift = ReplacementShift;

constexpr u32 configuration_version = 3, first_version_with_shift = 3;

// What matches none of the texts is the first value.
NLOHMANN_JSON_SERIALIZE_ENUM(Operation, {{Operation::Preload, "preload"},
                                         {Operation::Stream, "stream"},
                                         {Operation::Stall, "stall"},
                                         {Operation::Auto, "auto"}})
NLOHMANN_JSON_SERIALIZE_ENUM(Shift, {{Shift::None, "none"}, {Shift::Half, "half"}, {Shift::Auto, "auto"}})
NLOHMANN_JSON_SERIALIZE_ENUM(ReplacementAutoPath,
                             {{ReplacementAutoPath::Vantor, "vantor"}, {ReplacementAutoPath::Rice, "rice"}})

// Old manifests have a configuration, but not all of its keys.
static void from_json(const json& object, ReplacementConfiguration& config)
{
    const bool knowsShift = object.value("configurationVersion", 1u) >= first_version_with_shift;
    config = {object.value("autoPath", ReplacementAutoPath::Vantor), object.value("defaultOperation", Operation::Stream),
              object.value("defaultShift", knowsShift ? Shift::Half : Shift::None), object.value("hashVersion", 1u)};
}

static void to_json(json& object, const ReplacementConfiguration& config)
{
    object = {{"configurationVersion", configuration_version},
              {"autoPath", config.autoPath},
              {"defaultOperation", config.defaultOperation},
              {"defaultShift", config.defaultShift},
              {"hashVersion", config.hashVersion}};
}

static void from_json(const json& object, ReplacementHashes& hashes)
{
    const std::string older = object.value("vantorv1", "");
    hashes = {object.value("vantor", older), object.value("rice", "")};
}

// An entry that can't be read is nothing.
static void from_json(const json& object, std::optional<ReplacementTexture>& entry)
try {
    ReplacementTexture read;
    read.path = object.value("path", "");
    read.hashes = object.value("hashes", ReplacementHashes());
    read.operation = object.value("operation", Operation::Auto);
    read.shift = object.value("shift", Shift::Auto);
    entry = std::move(read);
} catch (const json::exception& error) {
    base::log_once(std::string("JSON parsing error: ") + error.what());
}

static void to_json(json& object, const ReplacementTexture& entry)
{
    object = {{"path", entry.path}, {"hashes", {{"vantor", entry.hashes.vantor}, {"rice", entry.hashes.rice}}}};
    if (entry.operation != Operation::Auto) object["operation"] = entry.operation;
    if (entry.shift != Shift::Auto) object["shift"] = entry.shift;
}

static void from_json(const json& object, ReplacementFilter<Operation>& filter)
{
    filter = {withForwardSlashes(object.value("wildcard", "")), object.value("operation", Operation::Stream)};
}

static void from_json(const json& object, ReplacementFilter<Shift>& filter)
{
    filter = {withForwardSlashes(object.value("wildcard", "")), object.value("shift", Shift::Half)};
}

template <class Choice> static void to_json(json& object, const ReplacementFilter<Choice>& filter)
{
    object = {{"wildcard", filter.wildcard}, {std::is_same_v<Choice, Shift> ? "shift" : "operation", filter.choice}};
}

u64 ReplacementTexture::hash() const { return std::strtoull(hashes.vantor.c_str(), nullptr, 16); }

ReplacementDatabase ReplacementDatabase::load(std::string_view manifest)
try {
    const json root = json::parse(manifest);
    ReplacementDatabase database;
    database.config = root.value("configuration", database.config);
    for (auto& entry : root.value("textures", std::vector<std::optional<ReplacementTexture>>())) {
        if (entry) database.textures.push_back(std::move(*entry));
        else database.isComplete = false;
    }
    database.operationFilters = root.value("operationFilters", database.operationFilters);
    database.shiftFilters = root.value("shiftFilters", database.shiftFilters);
    database.extraFiles = root.value("extraFiles", database.extraFiles);
    return database;
} catch (const std::exception& error) {
    base::log("JSON parsing error: %s", error.what());
    ReplacementDatabase empty;
    empty.isComplete = false;
    return empty;
}

std::optional<std::string> ReplacementDatabase::save() const
try {
    const json root{{"configuration", config},
                    {"textures", textures},
                    {"operationFilters", operationFilters},
                    {"shiftFilters", shiftFilters},
                    {"extraFiles", extraFiles}};
    return root.dump(4) + '\n';
} catch (const std::exception& error) {
    base::log("JSON writing error: %s", error.what());
    return {};
}

void ReplacementDatabase::addReplacement(const ReplacementTexture& entry)
{
    const auto isSame = [hash = entry.hash()](const ReplacementTexture& other) { return other.hash() == hash; };
    const auto place = std::ranges::find_if(textures, isSame) - textures.begin();
    std::erase_if(textures, isSame);
    textures.insert(textures.begin() + place, entry);
}

std::string hashToString(u64 hash)
{
    char text[17];
    std::snprintf(text, sizeof text, "%016" PRIx64, hash);
    return text;
}

}
