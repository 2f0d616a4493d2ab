/*
 * Draws the widgets for the presets of draw calls, materials and lights, and writes each edit
 * straight into the maps of the library. Whether something changed travels back from the single
 * values through editFields, editNamed and drawKind to PresetEditor::draw. Dear ImGui needs each
 * visible widget called in every frame, so these results are joined without skipping the calls
 * that follow a change.
 */
#include "renderer/tools/presets/preset_editor.h"

#include "renderer/record/draw_calls.h"
#include "renderer/tools/presets/fields.h"

#include <imgui.h>

namespace Vantor {

static bool editValue(const char* name, bool& value) { return ImGui::Checkbox(name, &value); }
static bool editValue(const char* name, u32& value)
{
    // The value changes while it is typed, but the function is true just once, when the widget is
    // left after an edit. The question is about the last item, so nothing may be drawn in between.
    ImGui::InputScalar(name, ImGuiDataType_U32, &value, nullptr, nullptr, "%08X", ImGuiInputTextFlags_CharsHexadecimal);
    return ImGui::IsItemDeactivatedAfterEdit();
}
static bool editValues(const char* name, std::span<f32> values)
{
    // No bounds are given, so any number can be dragged to, by 0.01 for each pixel.
    ImGui::DragScalarN(name, ImGuiDataType_Float, values.data(), int(values.size()), 0.01f, nullptr, nullptr, "%.3f");
    return ImGui::IsItemDeactivatedAfterEdit();
}
static bool editValue(const char* name, f32& value) { return editValues(name, {&value, 1}); }
template <std::size_t count> static bool editValue(const char* name, std::array<f32, count>& values)
{
    return editValues(name, values);
}

static bool editFields(const auto& fields, auto& record)
{
    bool isChanged = false;
    // With || in the place of |=, the fields behind a changed one would vanish for a frame.
    forEachField(fields, [&](const auto& field) { isChanged |= editValue(field.name, record.*field.member); });
    return isChanged;
}

// A node for each, with a button that deletes it.
static bool editNamed(auto& entries, const char* deleteLabel, const auto& drawEntry)
{
    bool isChanged = false;
    for (auto entry = entries.begin(); entry != entries.end();) {
        const bool isOpen = ImGui::TreeNode(entry->first.c_str());
        // Called for folded nodes too, and before any other item, so that drawEntry can still ask
        // whether the mouse is over the node.
        isChanged |= drawEntry(entry->second, isOpen);
        const bool isUnwanted = isOpen && ImGui::Button(deleteLabel);
        if (isOpen) ImGui::TreePop();
        isChanged |= isUnwanted;
        // Erasing gives the entry behind the erased one, whose own iterator can no longer be
        // advanced.
        entry = isUnwanted ? entries.erase(entry) : std::next(entry);
    }
    return isChanged;
}

// Another preset, by its name.
static bool choosePreset(const char* label, std::string& name, const auto& presets)
{
    if (!ImGui::BeginCombo(label, name.c_str())) return false;
    const std::string before = name;
    // What follows ## is an id and is not shown: an empty row that takes the name away.
    if (ImGui::Selectable("##none", name.empty())) name.clear();
    for (const auto& [other, preset] : presets)
        if (ImGui::Selectable(other.c_str(), other == name)) name = other;
    ImGui::EndCombo();
    // Choosing the same name again is no change.
    return name != before;
}

// Uses the same match as PresetLibrary but does not ask whether the preset is enabled, so one that
// is switched off still shows what it would pick.
static void shine(Workload& workload, const PresetDrawCall& preset)
{
    constexpr u32 tint = 0xFF00FF80;
    for (FramebufferPair& pair : workload.framebufferPairs)
        for (Projection& projection : pair.projections)
            for (DrawCall& call : projection.drawCalls)
                if (preset.matches(makeDrawCallKey(workload, call))) call.highlightColor = tint;
}

static bool drawPreset(PresetDrawCall& preset, const Presets& presets)
{
    bool isChanged = editValue("enabled", preset.enabled);
    for (const auto& [name, attribute] : {std::pair("compares textures", DrawAttribute::Texture),
                                          {"compares the combiner", DrawAttribute::Combine},
                                          {"compares other modes", DrawAttribute::OtherMode},
                                          {"compares the geometry mode", DrawAttribute::GeometryMode}}) {
        const u64 bit = u64(1) << u32(attribute);
        // A checkbox needs a bool, so the bit is copied out, and flipped in the mask when the box
        // was clicked.
        bool compares = preset.mask.attribute & bit;
        if (!editValue(name, compares)) continue;
        preset.mask.attribute ^= bit;
        isChanged = true;
    }
    // The call stands before ||, or the list would not be drawn in a frame with another change.
    return choosePreset("material", preset.materialPresetName, presets.materials) || isChanged;
}

// Each attribute beside the mark that the material changes it.
static bool drawPreset(PresetMaterial& preset, const Presets& presets)
{
    bool isChanged = editFields(material_fields, preset);
    isChanged |= choosePreset("lights", preset.lightPresetName, presets.lights);
    MaterialAttributes& attributes = preset.description;
    forEachField(material_attributes, [&](const auto& field) {
        if (field.bit >= 32) return;
        // All the marks have the same label, and would be one widget without an id for each field.
        ImGui::PushID(field.name);
        isChanged |= ImGui::CheckboxFlags("##changes", &attributes.enabledAttributes, 1u << field.bit);
        ImGui::SameLine();
        // A value can be edited without its mark, but changes no draw call until the mark is set.
        isChanged |= editValue(field.name, attributes.*field.member);
        ImGui::PopID();
    });
    return isChanged;
}

static bool drawPreset(PresetLights& preset, const Presets&)
{
    bool isChanged = editValue("for the whole scene", preset.enabled);
    // The single | draws the fields even when the checkbox was just clicked.
    isChanged |= editNamed(preset.lights, "Delete light", [](PresetLights::Entry& light, bool isOpen) {
        return isOpen && (editValue("enabled", light.enabled) | editFields(light_fields, light.description));
    });
    if (!ImGui::Button("Add light")) return isChanged;
    // try_emplace leaves a taken name alone, so the first free number wins: beside Light 1 and
    // Light 3 the new one is Light 2.
    for (std::size_t number = 1; !preset.lights.try_emplace("Light " + std::to_string(number)).second; ++number) {}
    return true;
}

// The id of the kind keeps equal names and buttons of the three kinds apart. They share newName,
// so a name typed under one heading shows under the others.
bool PresetEditor::drawKind(const char* kind, auto& presets, const auto& drawOne)
{
    if (!ImGui::CollapsingHeader(kind)) return false;
    ImGui::PushID(kind);
    bool isChanged = editNamed(presets, "Delete preset", drawOne);
    ImGui::InputText("##name", newName.data(), newName.size());
    ImGui::SameLine();
    // The old text lives until the end of the statement, long enough to become the key. A name
    // that is taken changes nothing, yet the text is cleared; an empty one is refused.
    if (ImGui::Button("New preset") && newName[0]) isChanged |= presets.try_emplace(std::exchange(newName, {}).data()).second;
    ImGui::PopID();
    return isChanged;
}

bool PresetEditor::draw(PresetLibrary& library, Workload& workload)
{
    Presets& presets = library.edit();
    const auto drawFields = [&](auto& preset, bool isOpen) { return isOpen && drawPreset(preset, presets); };
    bool isChanged = drawKind("Draw call library", presets.drawCalls, [&](PresetDrawCall& preset, bool isOpen) {
        if (ImGui::IsItemHovered()) shine(workload, preset);
        return drawFields(preset, isOpen);
    });
    isChanged |= drawKind("Materials", presets.materials, drawFields);
    isChanged |= drawKind("Lights", presets.lights, drawFields);
    return isChanged;
}

// Begins behind the number of presets and goes on while the name is taken: with Draw call 1 and
// Draw call 3 it tries 3, then takes 4.
std::string addPreset(Presets& presets, const DrawCallKey& key)
{
    std::string name;
    for (std::size_t number = presets.drawCalls.size() + 1; name.empty() || presets.drawCalls.contains(name); ++number)
        name = "Draw call " + std::to_string(number);
    // All bits are compared. It names no material yet, so it has no effect until one is chosen.
    presets.drawCalls[name] = {.key = key, .mask = {~0u, ~0u, ~0u, ~u64(0)}};
    return name;
}

}
