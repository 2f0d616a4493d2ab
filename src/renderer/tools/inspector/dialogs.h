// What the inspector asks developers and tells them. The game goes on meanwhile.
#pragma once

#include "base/files.h"

#include <deque>
#include <set>
#include <vector>

namespace Vantor {

class Dialogs {
public:
    enum class Kind { OpenFile, OpenFiles, ChooseFolder, ChooseFolders, SaveFile };

    struct Question {
        Kind kind;
        std::vector<std::string> suffixes = {};  // of the files that it shows, like ".png"; all of them without any
        std::string name = {};                   // that a file to save gets unless another is typed
        std::function<void(const std::vector<base::Path>& paths)> answer;  // called unless it is cancelled
    };
    void ask(Question asked, const base::Path& start = {});  // in that folder, or else in the last one
    void tell(std::string text) { notices.push_back(std::move(text)); }

    // Writes a file that is then chosen.
    void save(const std::string& name, std::string content);

    // In every frame, outside of windows.
    void draw();

private:
    struct Entry {
        std::string name;
        bool isFolder;
    };

    void openFolder(const base::Path& next);
    bool isSuitable(const std::filesystem::directory_entry& entry) const;
    void drawEntries();
    void drawQuestion();
    void answer();
    bool choosesFolders() const { return question->kind == Kind::ChooseFolder || question->kind == Kind::ChooseFolders; }
    bool takesSeveral() const { return question->kind == Kind::OpenFiles || question->kind == Kind::ChooseFolders; }

    std::optional<Question> question;
    base::Path folder;
    std::string typedFolder;
    std::vector<Entry> entries;
    std::set<std::string> chosen;
    std::deque<std::string> notices;
};

}
