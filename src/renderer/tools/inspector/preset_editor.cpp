/*
 * Lets developers edit the presets of a PresetLibrary in one ImGui window and keeps them in a JSON
 * file. The constructor loads the file, draw changes the library in place, and nothing reaches the
 * disk until save runs. In a tab, choosePreset finds the entry that is shown and hands it to the
 * code that draws its fields. Presets refer to each other by name: a draw call names a material,
 * and a material names its lights.
 */
#include "renderer/tools/inspector/preset_editor.h"

#include "renderer/record/rdp/draw_calls.h"
#include "renderer/tools/inspector/inspector_files.h"
#include "renderer/tools/inspector/widgets.h"
#include "renderer/tools/presets/fields.h"
#include "renderer/tools/presets/presets_file.h"

#include <imgui_stdlib.h>

namespace Vantor {

constexpr const char* editor_title = "Draw call library";

// A damaged file is put aside, so that no new one takes its place.
PresetEditor::PresetEditor() : file(findInspectorFile("presets.json"))
{
    std::error_code ignored;
    // With no folder or no file yet, the library simply starts empty. Without a folder, file stays
    // null and save can only tell the user so.
    if (!file || !std::filesystem::exists(*file, ignored)) return;
    if (std::optional<Presets> presets = loadPresets(*file)) library.edit() = std::move(*presets);
    else base::put_aside(*file);
}

void PresetEditor::save(Dialogs& dialogs) const
{
    if (!file) return dialogs.tell("There is no folder for presets.");
    const base::Outcome saved = savePresets(*file, library.get());
    dialogs.tell(saved ? "The presets are saved in " + file->string() : file->string() + ": " + saved.error.message());
}

void PresetEditor::createFromDrawCall(const DrawCallKey& key)
{
    auto& presets = library.edit().drawCalls;
    // The count gives a first guess, and taken names are passed over. With "Draw call 1" and "Draw
    // call 3" there are two, so 3 is tried, found taken, and 4 is used. try_emplace leaves a taken
    // entry as it is.
    for (std::size_t number = presets.size() + 1;; ++number) {
        const auto [place, isNew] = presets.try_emplace("Draw call " + std::to_string(number));
        if (!isNew) continue;
        place->second.key = key;
        // All bits are set, so the masks start at their strictest. The fields under "Compares:"
        // are there to clear some of them.
        place->second.mask = {~0u, ~0u, ~0u, ~u64(0)};
        drawCalls.shown = place->first;
        break;
    }
    // Remembered until the next draw, which opens the window, brings it to the front and selects
    // the tab of draw calls.
    isAskedFor = true;
}

static void drawValue(const char* name, bool& value) { ImGui::Checkbox(name, &value); }
static void drawValue(const char* name, f32& value) { ImGui::DragFloat(name, &value, 0.01f); }
static void drawValue(const char* name, Float3& value) { ImGui::DragFloat3(name, value.data(), 0.01f); }
static void drawValue(const char* name, Float4& value) { ImGui::DragFloat4(name, value.data(), 0.01f); }
static void drawValue(const char* name, u32& value)
{
    ImGui::InputScalar(name, ImGuiDataType_U32, &value, nullptr, nullptr, "%08X", ImGuiInputTextFlags_CharsHexadecimal);
}

// The type of the member picks the drawValue overload, so a field of a new type needs an overload
// of its own.
static void drawFields(const auto& fields, auto& record)
{
    forEachField(fields, [&](const auto& field) { drawValue(field.name, record.*field.member); });
}

// Each has a box that says whether the preset changes it at all.
static void drawAttributes(MaterialAttributes& attributes)
{
    forEachField(material_attributes, [&](const auto& field) {
        // Such a field has no bit to switch it on, and shifting by this number would be undefined.
        if (field.bit == ~0u) return;
        bool isOn = attributes.enabledAttributes >> field.bit & 1;
        // The boxes all have the same hidden label, so the field's name must make their IDs
        // differ.
        ImGui::PushID(field.name);
        // Checkbox returns true only when it was clicked, so the XOR flips just this bit: 0101
        // with bit 1 becomes 0111.
        if (ImGui::Checkbox("##enabled", &isOn)) attributes.enabledAttributes ^= 1u << field.bit;
        ImGui::PopID();
        ImGui::SameLine();
        ImGui::BeginDisabled(!isOn);
        drawValue(field.name, attributes.*field.member);
        ImGui::EndDisabled();
    });
}

// Writes to chosen only on a click. A name whose preset is gone therefore stays, and is still
// shown in the closed box.
static void chooseName(const char* label, std::string& chosen, const auto& presets)
{
    if (!ImGui::BeginCombo(label, chosen.c_str())) return;
    if (ImGui::Selectable("(none)", chosen.empty())) chosen.clear();
    forEachWithId(presets, [&](int, const auto& preset) {  // a file may have one without a name
        if (ImGui::Selectable(preset.first.c_str(), preset.first == chosen)) chosen = preset.first;
    });
    ImGui::EndCombo();
}

static void drawDrawCall(PresetDrawCall& preset, const Presets& presets)
{
    drawValue("enabled", preset.enabled);
    chooseName("Material", preset.materialPresetName, presets.materials);
    group("Compares:", [&] {
        for (const DrawAttribute attribute :
             {DrawAttribute::Texture, DrawAttribute::Combine, DrawAttribute::OtherMode, DrawAttribute::GeometryMode}) {
            bool isOn = preset.mask.attribute >> u32(attribute) & 1;
            if (ImGui::Checkbox(drawAttributeName(u32(attribute)), &isOn)) preset.mask.attribute ^= u64(1) << u32(attribute);
        }
        drawValue("otherModeL", preset.mask.otherModeL);
        drawValue("otherModeH", preset.mask.otherModeH);
        drawValue("geometryMode", preset.mask.geometryMode);
    });
}

// Null while none is shown.
template <class Preset> Preset* PresetEditor::choosePreset(std::map<std::string, Preset>& presets, Choice& choice)
{
    // Draws the row for choosing, adding and deleting, then looks up the shown name afresh in each
    // frame, so no pointer into the map is kept between frames.
    chooseName("Preset", choice.shown, presets);
    ImGui::InputText("##next", &choice.next);
    ImGui::SameLine();
    // The new name becomes the shown one first. If it is taken already, try_emplace changes
    // nothing and the old preset is shown.
    if (ImGui::Button("Add preset") && !choice.next.empty()) presets.try_emplace(choice.shown = choice.next);
    const auto shown = presets.find(choice.shown);
    if (shown == presets.end()) return nullptr;
    const bool isDeleted = ImGui::Button("Delete preset");
    ImGui::Separator();
    if (!isDeleted) return &shown->second;
    // The caller gets null and so can't touch the erased entry. The name stays in choice.shown,
    // where the next lookup finds nothing.
    presets.erase(shown);
    return nullptr;
}

void PresetEditor::drawLights(PresetLights& preset)
{
    drawValue("enabled", preset.enabled);
    // choosePreset is already drawn once in this tab for the preset itself. Without an ID of their
    // own, the same labels would clash here.
    ImGui::PushID("lamps");
    if (PresetLights::Entry* const light = choosePreset(preset.lights, lamps)) {
        drawValue("enabled", light->enabled);
        drawFields(light_fields, light->description);
    }
    ImGui::PopID();
}

void PresetEditor::draw(Dialogs& dialogs)
{
    ImGui::SetNextWindowCollapsed(true, ImGuiCond_FirstUseEver);
    ImGui::SetNextWindowPos({660, 20}, ImGuiCond_FirstUseEver);
    ImGui::SetNextWindowSize({420, 460}, ImGuiCond_FirstUseEver);
    // The wish is taken back as it is read, so the user can collapse the window or change tabs
    // afterwards. The SetNextWindow calls must come before Begin to count for this window.
    const bool isShown = std::exchange(isAskedFor, false);
    if (isShown) {
        ImGui::SetNextWindowCollapsed(false);
        ImGui::SetNextWindowFocus();
    }
    if (ImGui::Begin(editor_title) && ImGui::BeginTabBar("##kinds")) {
        Presets& presets = library.edit();
        ImGui::PushItemWidth(ImGui::GetContentRegionAvail().x * 0.5f);
        const auto tab = [&](const char* name, auto& named, Choice& choice, const auto& drawPreset,
                             ImGuiTabItemFlags flags = 0) {
            if (!ImGui::BeginTabItem(name, nullptr, flags)) return;
            // Null means that none is chosen or that it was just deleted; then only the choosing
            // row is drawn.
            if (auto* const preset = choosePreset(named, choice)) drawPreset(*preset);
            ImGui::EndTabItem();
        };
        tab(
            "Draw calls", presets.drawCalls, drawCalls, [&](PresetDrawCall& preset) { drawDrawCall(preset, presets); },
            isShown ? ImGuiTabItemFlags_SetSelected : 0);
        tab("Materials", presets.materials, materials, [&](PresetMaterial& preset) {
            drawFields(material_fields, preset);
            chooseName("Lights", preset.lightPresetName, presets.lights);
            drawAttributes(preset.description);
        });
        tab("Lights", presets.lights, lights, [&](PresetLights& preset) { drawLights(preset); });
        // These values belong to the library itself and not to a named preset, so there is nothing
        // to choose first.
        if (ImGui::BeginTabItem("Game's light")) {
            drawValue("deriveProjectionLight", library.deriveProjectionLight);
            ImGui::DragFloat("Brightness", &library.projectionLightScale, 0.01f);
            ImGui::DragFloat("Distance", &library.projectionLightDistance, 100);
            ImGui::EndTabItem();
        }
        tab("Scenes", presets.scenes, scenes, [](PresetScene& preset) { drawFields(scene_fields, preset); });
        ImGui::PopItemWidth();
        ImGui::EndTabBar();
        ImGui::Separator();
        if (ImGui::Button("Save presets")) save(dialogs);
        ImGui::SameLine();
        // The effects come from the last apply, which inspect calls before the windows are drawn.
        // An edit made above shows in this number only after the next apply.
        ImGui::Text("%zu lights of presets in this frame", effects.lights.size());
    }
    ImGui::End();
}

}
