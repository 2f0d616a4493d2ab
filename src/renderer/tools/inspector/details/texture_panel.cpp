#include "renderer/tools/inspector/details/texture_panel.h"

#include "renderer/present/application.h"
#include "renderer/tools/inspector/widgets.h"

namespace Vantor {

void changePacks(InspectorFrame& frame, std::function<void(PackSet&)> change)
{
    frame.errands.push_back([change = std::move(change)](Application& application) { application.editTexturePacks(change); });
}

// Nothing when the picture lies outside of the pack.
static std::optional<std::string> findInPack(const base::Path& picture, const base::Path& pack)
{
    std::error_code error;
    const base::Path relative = std::filesystem::relative(picture, pack, error);
    if (error || relative.empty() || *relative.begin() == "..") return {};
    return relative.generic_string();
}

constexpr const char* must_be_upgraded =
    "The texture database must be upgraded before being able to do manual replacements (use the texture hasher tool).";

static bool isOneFolder(const PackSet& packs) { return packs.packs().size() == 1 && packs.packs()[0]->isFolder; }

void tellWhyNotEditable(const PackSet& packs)
{
    ImGui::TextUnformatted(isOneFolder(packs)
                               ? must_be_upgraded
                               : "Properties can only be edited when loading a texture pack as a single directory.");
}

static void askForReplacement(InspectorFrame& frame, u64 hash, ReplacementShift shift)
{
    const PackSet& packs = frame.renderer.packs;
    if (!isOneFolder(packs))
        return frame.dialogs.tell("Textures can only be replaced when loading a texture pack as a single directory.");
    if (!packs.isEditable()) return frame.dialogs.tell(must_be_upgraded);
    const base::Path pack = packs.packs()[0]->source.path;
    const auto replace = [=, &dialogs = frame.dialogs, &errands = frame.errands](const std::vector<base::Path>& pictures) {
        const std::optional<std::string> name = findInPack(pictures[0], pack);
        if (!name) return dialogs.tell("The texture must be relative to the current texture pack's directory.");
        errands.push_back([=, &dialogs](Application& application) {
            application.editTexturePacks([&](PackSet& set) {
                if (!set.setReplacement(hash, *name, shift)) dialogs.tell(*name + " can't be used as a texture.");
            });
        });
    };
    frame.dialogs.ask({Dialogs::Kind::OpenFile, {".dds", ".png"}, {}, replace}, pack);
}

static void drawReplacement(InspectorFrame& frame, u64 hash, const PackSet::Match& match)
{
    constexpr std::array shifts{"None", "Half", "Auto"};
    constexpr std::array operations{"Preload", "Stream", "Stall", "Auto"};
    const std::vector<ReplacementTexture>& entries = match.pack.database.textures;
    const auto entry = std::ranges::find(entries, hash, &ReplacementTexture::hash);
    ReplacementShift shift = entry == entries.end() ? ReplacementShift::Auto : entry->shift;
    ReplacementOperation operation = entry == entries.end() ? ReplacementOperation::Auto : entry->operation;

    const bool isEditable = frame.renderer.packs.isEditable();
    ImGui::BeginDisabled(!isEditable);
    ImGui::Text("Replacement: %s", match.resolved.path.c_str());
    if (choose("Shift", shift, shifts)) changePacks(frame, [=](PackSet& packs) { packs.setReplacementShift(hash, shift); });
    if (choose("Operation", operation, operations))
        changePacks(frame, [=](PackSet& packs) { packs.setReplacementOperation(hash, operation); });
    ImGui::EndDisabled();
    if (!isEditable) tellWhyNotEditable(frame.renderer.packs);
}

void drawTexturePanel(InspectorFrame& frame, u64 hash, ReplacementShift shiftOfNew)
{
    const std::string digits = hashToString(hash);
    ImGui::Text("Hash: 0x%s", digits.c_str());
    ImGui::SameLine();
    if (ImGui::Button("Replace")) askForReplacement(frame, hash, shiftOfNew);
    ImGui::SameLine();
    if (ImGui::Button("Copy hash")) ImGui::SetClipboardText(digits.c_str());
    if (const auto match = frame.renderer.packs.findReplacement(hash)) drawReplacement(frame, hash, *match);
}

}
