#include "renderer/present/application.h"
#include "renderer/tools/inspector/details/texture_panel.h"
#include "renderer/tools/inspector/widgets.h"

#include <unistd.h>

namespace Vantor {

static void drawPackDefaults(InspectorFrame& frame, const ReplacementConfiguration& config)
{
    constexpr std::array shifts{"None", "Half"};
    constexpr std::array operations{"Preload", "Stream", "Stall"};
    ReplacementShift shift = config.defaultShift;
    ReplacementOperation operation = config.defaultOperation;
    const bool isEditable = frame.renderer.packs.isEditable();
    ImGui::BeginDisabled(!isEditable);
    if (choose("Default Shift", shift, shifts)) changePacks(frame, [=](PackSet& packs) { packs.setDefaultShift(shift); });
    if (choose("Default Operation", operation, operations))
        changePacks(frame, [=](PackSet& packs) { packs.setDefaultOperation(operation); });
    if (operation != ReplacementOperation::Stream) {
        ImGui::TextUnformatted("Operation modes other than 'Stream' are not good for performance.");
        ImGui::TextUnformatted("Only set this if you know what you're doing!");
    }
    ImGui::EndDisabled();
    if (!isEditable) tellWhyNotEditable(frame.renderer.packs);
}

static void askForPacks(InspectorFrame& frame, Dialogs::Kind kind)
{
    frame.dialogs.ask(
        {kind, {".vtz"}, {}, [&errands = frame.errands, &dialogs = frame.dialogs](const std::vector<base::Path>& paths) {
             std::vector<TexturePackSource> sources;
             for (const base::Path& path : paths) sources.push_back({path});
             errands.push_back([&dialogs, sources](Application& application) {
                 application.editTexturePacks([&](PackSet& packs) {
                     if (!packs.loadReplacementDirectories(sources)) dialogs.tell("A texture pack can't be opened.");
                 });
             });
         }});
}

static void savePack(InspectorFrame& frame)
{
    const bool isSaved = frame.renderer.packs.saveReplacementDatabase();
    frame.dialogs.tell(isSaved ? "The texture pack's database is saved." : "The texture pack's database can't be saved.");
}

static void toggleDump(InspectorFrame& frame)
{
    if (frame.renderer.dumpsTextures) {
        frame.errands.push_back([](Application& application) { application.dumpTextures({}); });
        return;
    }
    const auto start = [&dialogs = frame.dialogs, &errands = frame.errands](const std::vector<base::Path>& folders) {
        const base::Path& folder = folders[0];
        if (access(folder.c_str(), W_OK) != 0)
            return dialogs.tell(folder.string() + ": " + std::generic_category().message(errno));
        errands.push_back([folder](Application& application) { application.dumpTextures(folder); });
    };
    frame.dialogs.ask({Dialogs::Kind::ChooseFolder, {}, {}, start});
}

static void drawPackButtons(InspectorFrame& frame)
{
    const PackSet& packs = frame.renderer.packs;
    if (ImGui::Button("Load pack")) askForPacks(frame, Dialogs::Kind::OpenFile);
    ImGui::SameLine();
    if (ImGui::Button("Load directory")) askForPacks(frame, Dialogs::Kind::ChooseFolder);
    ImGui::SameLine();
    ImGui::BeginDisabled(!packs.isEditable());
    if (ImGui::Button("Save directory")) savePack(frame);
    ImGui::EndDisabled();
    ImGui::SameLine();
    if (ImGui::Button(frame.renderer.dumpsTextures ? "Stop dumping textures" : "Start dumping textures")) toggleDump(frame);

    if (ImGui::Button("Load packs")) askForPacks(frame, Dialogs::Kind::OpenFiles);
    ImGui::SameLine();
    if (ImGui::Button("Load directories")) askForPacks(frame, Dialogs::Kind::ChooseFolders);
    if (packs.isEditable()) {
        ImGui::SameLine();
        if (ImGui::Button("Remove unused entries")) changePacks(frame, [](PackSet& set) { set.removeUnusedEntries(); });
    }
    if (frame.renderer.packsAreEdited) {
        ImGui::SameLine();
        if (ImGui::Button("Unload textures"))
            frame.errands.push_back([](Application& application) { application.closeEditedPacks(); });
    }
}

void drawTexturesTab(InspectorFrame& frame)
{
    const auto& packs = frame.renderer.packs.packs();
    for (const auto& pack : packs) ImGui::Text("Texture replacement path: %s", pack->source.path.c_str());
    if (!packs.empty()) drawPackDefaults(frame, packs[0]->database.config);
    drawPackButtons(frame);
}

}
