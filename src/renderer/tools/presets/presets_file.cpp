#include "renderer/tools/presets/presets_file.h"

#include "base/log.h"
#include "renderer/tools/presets/fields.h"

#include <cmath>
#include <stdexcept>

#include <nlohmann/json.hpp>

namespace Vantor {

using nlohmann::json;

// What a member can't be ends the reading with an exception.
static void take(const json& value, bool& place) { place = value.get<bool>(); }
static void take(const json& value, std::string& place) { place = value.get_ref<const std::string&>(); }

// JSON has no infinity: null is written for it.
static void take(const json& value, f32& place)
{
    place = value.is_null() ? std::numeric_limits<f32>::infinity() : value.get<f32>();
}

// Other programs may write whole numbers with a point.
static void take(const json& value, u64& place)
{
    const f64 fraction = value.is_number_float() ? value.get<f64>() : 0;
    place = !value.is_number_float() ? value.get<u64>() : std::abs(fraction) < 0x1p63 ? u64(s64(fraction)) : 0;
}
static void take(const json& value, u32& place)
{
    u64 number = 0;
    if (value.is_boolean()) number = value.get<bool>();
    else take(value, number);
    place = u32(number);
}
template <std::size_t count> static void take(const json& value, std::array<f32, count>& place)
{
    for (std::size_t i = 0; i < count; ++i) take(value.at(i), place[i]);
}

// Null where there is none.
static const json* find(const json& object, const char* name)
{
    if (!object.is_object()) throw std::invalid_argument("a " + std::string(object.type_name()) + " stands for an object");
    const auto member = object.find(name);
    return member == object.end() ? nullptr : &*member;
}

template <class T> static void take(const json& object, const char* name, T& place, const T& missing = {})
{
    if (const json* const member = find(object, name)) take(*member, place);
    else place = missing;
}

static void takeFields(const json& object, const auto& fields, auto& record)
{
    forEachField(fields, [&](const auto& field) { take(object, field.name, record.*field.member, field.missing); });
}

static void writeFields(json& object, const auto& fields, const auto& record)
{
    forEachField(fields, [&](const auto& field) { object[field.name] = record.*field.member; });
}

static void take(const json& value, PresetScene& preset) { takeFields(value, scene_fields, preset); }
static json describe(const PresetScene& preset)
{
    json value;
    writeFields(value, scene_fields, preset);
    return value;
}

// Older files have the textures' names of then, which nothing has any more.
static void take(const json& value, DrawCallKey& key)
{
    key.tmemHashes = {};
    if (find(value, "textureHashes")) {
        key.tmemHashes.fill(~u64(0));
    } else if (const json* const hashes = find(value, "tmemHashes")) {
        for (std::size_t i = 0; i < std::min(hashes->size(), key.tmemHashes.size()); ++i)
            take(hashes->at(i), key.tmemHashes[i]);
    }
    if (const json* const both = find(value, "combine")) {
        u64 combine = 0;
        take(*both, combine);
        key.combineL = u32(combine);
        key.combineH = u32(combine >> 32);
    } else {
        take(value, "combineL", key.combineL);
        take(value, "combineH", key.combineH);
    }
    take(value, "otherModeL", key.otherModeL);
    take(value, "otherModeH", key.otherModeH);
    take(value, "geometryMode", key.geometryMode);
}

static void take(const json& value, DrawCallMask& mask)
{
    take(value, "otherModeL", mask.otherModeL);
    take(value, "otherModeH", mask.otherModeH);
    take(value, "geometryMode", mask.geometryMode);
    take(value, "attribute", mask.attribute);
}

static void take(const json& value, PresetDrawCall& preset)
{
    take(value, "enabled", preset.enabled);
    if (const json* const filter = find(value, "filter")) {  // of older files
        take(*filter, preset.key);
        u32 attributes = 0;
        take(*filter, "enabledAttributes", attributes);
        preset.mask = {~0u, ~0u, ~0u, u64(s64(s32(attributes)))};
    } else {
        take(value, "key", preset.key);
        take(value, "mask", preset.mask);
    }
    take(value, "materialPresetName", preset.materialPresetName);
}
static json describe(const PresetDrawCall& preset)
{
    const auto& [hashes, combineL, combineH, otherModeL, otherModeH, geometryMode, unused] = preset.key;
    const DrawCallMask& mask = preset.mask;
    return {{"enabled", preset.enabled},
            {"key",
             {{"tmemHashes", hashes},
              {"combineL", combineL},
              {"combineH", combineH},
              {"otherModeL", otherModeL},
              {"otherModeH", otherModeH},
              {"geometryMode", geometryMode}}},
            {"mask",
             {{"otherModeL", mask.otherModeL},
              {"otherModeH", mask.otherModeH},
              {"geometryMode", mask.geometryMode},
              {"attribute", mask.attribute}}},
            {"materialPresetName", preset.materialPresetName}};
}

static void take(const json& value, PresetMaterial& preset)
{
    takeFields(value, material_fields, preset);
    takeFields(value.at("description"), material_attributes, preset.description);
    take(value, "lightPresetName", preset.lightPresetName);
}
static json describe(const PresetMaterial& preset)
{
    json value{{"lightPresetName", preset.lightPresetName}};
    writeFields(value, material_fields, preset);
    writeFields(value["description"], material_attributes, preset.description);
    return value;
}

static void take(const json& value, PresetLights& preset)
{
    take(value, "enabled", preset.enabled);
    const json* const lights = find(value, "lights");
    if (!lights) return;  // other programs leave out an empty list
    for (const json& light : *lights) {
        const auto& name = light.at("name").get_ref<const std::string&>();
        if (name.empty()) continue;
        PresetLights::Entry& entry = preset.lights[name];
        takeFields(light.at("description"), light_fields, entry.description);
        take(light.at("enabled"), entry.enabled);
    }
}
static json describe(const PresetLights& preset)
{
    json lights = json::array();
    for (const auto& [name, light] : preset.lights) {
        lights.push_back({{"name", name}, {"enabled", light.enabled}});
        writeFields(lights.back()["description"], light_fields, light.description);
    }
    return {{"enabled", preset.enabled}, {"lights", std::move(lights)}};
}

// Calls the action with the name of each kind in the file, and the presets of that kind.
static void forEachKind(auto& presets, const auto& action)
{
    action("scenes", presets.scenes);
    action("drawCalls", presets.drawCalls);
    action("materials", presets.materials);
    action("lights", presets.lights);
}

static std::optional<Presets> readPresets(const std::string& text, const base::Path& path)
{
    try {
        const json document = json::parse(text);
        Presets presets;
        forEachKind(presets, [&](const char* kind, auto& named) {
            if (const json* const values = find(document, kind))
                for (const auto& [name, value] : values->get_ref<const json::object_t&>()) take(value, named[name]);
        });
        return presets;
    } catch (const std::exception& error) {
        base::log("The presets in %s are damaged, so they are left out: %s", path.c_str(), error.what());
        return {};
    }
}

std::optional<Presets> loadPresets(const base::Path& path)
{
    const std::optional<std::string> text = base::read_file(path);
    return text ? readPresets(*text, path) : std::nullopt;
}

base::Outcome savePresets(const base::Path& path, const Presets& presets)
{
    json document;
    forEachKind(presets, [&](const char* kind, const auto& named) {
        json& values = document[kind] = json::object();
        for (const auto& [name, preset] : named) values[name] = describe(preset);
    });
    return base::write_file_safely(path, document.dump(4, ' ', false, json::error_handler_t::replace) + '\n');
}

}
