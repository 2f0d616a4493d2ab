#include "renderer/tools/inspector/dialogs.h"

#include "base/folders.h"

#include <algorithm>
#include <imgui.h>
#include <imgui_stdlib.h>
#include <utility>

namespace Vantor {

constexpr const char *question_title = "Choose", *notice_title = "Notice";

void Dialogs::ask(Question asked, const base::Path& start)
{
    question = std::move(asked);
    openFolder(!start.empty() ? start : !folder.empty() ? folder : base::data_folder);
}

void Dialogs::save(const std::string& name, std::string content)
{
    ask({Kind::SaveFile, {}, name, [this, content = std::move(content)](const std::vector<base::Path>& paths) {
             const base::Outcome written = base::write_file_safely(paths[0], content);
             if (!written) tell(paths[0].string() + ": " + written.error.message());
         }});
}

bool Dialogs::isSuitable(const std::filesystem::directory_entry& entry) const
{
    std::error_code ignored;
    if (entry.path().filename().string().starts_with('.')) return false;
    if (entry.is_directory(ignored)) return true;
    const std::vector<std::string>& suffixes = question->suffixes;
    return !choosesFolders() && (suffixes.empty() || std::ranges::count(suffixes, entry.path().extension().string()));
}

// One that can't be read leaves the list as it was.
void Dialogs::openFolder(const base::Path& next)
{
    std::error_code error;
    const base::Path real = std::filesystem::canonical(next, error);
    std::filesystem::directory_iterator files(real, error);
    if (!error) folder = real;
    typedFolder = folder.string();
    if (error) return tell(next.string() + ": " + error.message());
    chosen.clear();
    entries.clear();
    for (; files != std::filesystem::directory_iterator() && !error; files.increment(error))
        if (isSuitable(*files)) entries.push_back({files->path().filename().string(), files->is_directory(error)});
    std::ranges::sort(entries, {}, [](const Entry& entry) { return std::pair(!entry.isFolder, entry.name); });
}

// A click chooses, a second one goes into a folder.
void Dialogs::drawEntries()
{
    std::optional<base::Path> next;
    if (ImGui::Selectable("..")) next = folder.parent_path();
    for (const Entry& entry : entries) {
        const bool isChosen = chosen.contains(entry.name), canBeChosen = entry.isFolder == choosesFolders();
        const std::string label = entry.isFolder ? entry.name + "/" : entry.name;
        if (!ImGui::Selectable(label.c_str(), isChosen, ImGuiSelectableFlags_AllowDoubleClick)) continue;
        if (entry.isFolder && (!canBeChosen || ImGui::IsMouseDoubleClicked(ImGuiMouseButton_Left))) next = folder / entry.name;
        if (!canBeChosen) continue;
        if (question->kind == Kind::SaveFile) question->name = entry.name;
        if (!takesSeveral()) chosen.clear();
        if (isChosen) chosen.erase(entry.name);
        else chosen.insert(entry.name);
    }
    if (next) openFolder(*next);
}

void Dialogs::answer()
{
    std::vector<base::Path> paths;
    if (question->kind == Kind::SaveFile) paths.push_back(folder / question->name);
    else
        for (const std::string& name : chosen) paths.push_back(folder / name);
    if (choosesFolders() && paths.empty()) paths.push_back(folder);
    ImGui::CloseCurrentPopup();
    const Question answered = *std::exchange(question, {});  // it may ask the next one
    answered.answer(paths);
}

void Dialogs::drawQuestion()
{
    if (!ImGui::IsPopupOpen(question_title)) ImGui::OpenPopup(question_title);
    ImGui::SetNextWindowSize({560, 420}, ImGuiCond_Appearing);
    if (!ImGui::BeginPopupModal(question_title)) return;
    ImGui::SetNextItemWidth(-1);
    const bool isEntered = ImGui::InputText("##folder", &typedFolder, ImGuiInputTextFlags_EnterReturnsTrue);
    const bool isTyped = isEntered || ImGui::IsItemDeactivatedAfterEdit();  // also by a click on a button
    const float rows = question->kind == Kind::SaveFile ? 2 : 1;
    ImGui::BeginChild("##entries", {0, -rows * ImGui::GetFrameHeightWithSpacing()}, true);
    drawEntries();
    ImGui::EndChild();
    if (question->kind == Kind::SaveFile) ImGui::InputText("Name", &question->name);
    const bool isComplete =
        question->kind == Kind::SaveFile ? base::is_plain_name(question->name) : choosesFolders() || !chosen.empty();
    ImGui::BeginDisabled(!isComplete);
    const bool isAnswered = ImGui::Button(question->kind == Kind::SaveFile ? "Save" : "Choose");
    ImGui::EndDisabled();
    ImGui::SameLine();
    const bool isCancelled = ImGui::Button("Cancel");
    if (isTyped && !ImGui::IsItemActive()) openFolder(base::Path(typedFolder));
    if (isCancelled) {
        ImGui::CloseCurrentPopup();
        question.reset();
    } else if (isAnswered) {
        answer();
    }
    ImGui::EndPopup();
}

void Dialogs::draw()
{
    if (question && notices.empty()) drawQuestion();
    if (notices.empty()) return;
    if (!ImGui::IsPopupOpen(notice_title)) ImGui::OpenPopup(notice_title);
    if (!ImGui::BeginPopupModal(notice_title, nullptr, ImGuiWindowFlags_AlwaysAutoResize)) return;
    ImGui::TextUnformatted(notices.front().c_str());
    if (ImGui::Button("Close")) {
        notices.pop_front();
        ImGui::CloseCurrentPopup();
    }
    ImGui::EndPopup();
}

}
