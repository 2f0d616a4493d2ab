// Words for what the inspector's windows do all the time with Dear ImGui.
#pragma once

#include "renderer/tools/presets/fields.h"

#include <array>
#include <imgui.h>
#include <span>
#include <string>

namespace Vantor {

void indented(const auto& lines)
{
    ImGui::Indent();
    lines();
    ImGui::Unindent();
}

void group(const char* caption, const auto& lines)
{
    ImGui::TextUnformatted(caption);
    indented(lines);
}

// What is folded away until it is clicked. Equal labels need different ids.
void node(const char* id, const std::string& label, const auto& lines)
{
    if (!ImGui::TreeNode(id, "%s", label.c_str())) return;
    lines();
    ImGui::TreePop();
}
void header(const char* label, const auto& lines)
{
    if (ImGui::CollapsingHeader(label)) indented(lines);
}

void forEachWithId(auto&& values, const auto& action)
{
    int number = 0;
    for (auto& value : values) {
        ImGui::PushID(number);
        action(number++, value);
        ImGui::PopID();
    }
}

// Each with its name, as a list of fields has it.
void showFields(const auto& fields, const auto& record)
{
    forEachField(fields, [&](const auto& field) {
        const auto& value = record.*field.member;
        using Value = std::remove_cvref_t<decltype(value)>;
        if constexpr (std::is_same_v<Value, u32>) ImGui::Text("%s: %08X", field.name, value);
        else if constexpr (std::is_scalar_v<Value>) ImGui::Text("%s: %g", field.name, f64(value));
        else if constexpr (std::is_same_v<Value, Float4>)
            ImGui::Text("%s: %g %g %g %g", field.name, value[0], value[1], value[2], value[3]);
        else ImGui::Text("%s: %g %g %g", field.name, value[0], value[1], value[2]);
    });
}

// True when another one was chosen.
template <class Choice> bool choose(const char* label, Choice& choice, std::span<const char* const> names)
{
    int number = int(choice);
    if (!ImGui::Combo(label, &number, names.data(), int(names.size()))) return false;
    choice = Choice(number);
    return true;
}

inline void showNamed(const char* caption, u32 value, std::span<const char* const> names)
{
    if (value < names.size() && names[value]) ImGui::Text("%s %s", caption, names[value]);
    else ImGui::Text("%s Unknown (%u)", caption, value);
}

// Some bits of a register or a mode. Without names they are shown as a number.
struct BitField {
    const char* caption;
    u32 shift, mask = 1;
    std::array<const char*, 4> names = {};
};

inline void showBits(std::span<const BitField> fields, u32 value)
{
    for (const auto& [caption, shift, mask, names] : fields) {
        const u32 bits = value >> shift & mask;
        if (names[0]) ImGui::Text("%s: %s", caption, names[bits]);
        else ImGui::Text("%s: %u", caption, bits);
    }
}

}
