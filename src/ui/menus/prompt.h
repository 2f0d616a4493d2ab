// The one dialog through which the program asks the player something, or tells them.
#pragma once

#include "base/files.h"
#include "ui/menus/modal.h"

namespace zarnui {

class Prompt : public Modal {
public:
    struct Answer {
        std::string text;
        ButtonStyle style;
        std::function<void()> action = {};
    };

    explicit Prompt(Screens& screens) : Modal(screens, ThemeColor::BGShadow2) { screens.question = context; }

    // The last answer has the focus. Back and Toggle give no answer: they close the prompt, and `on_dismiss` hears of it.
    // What was open comes back afterwards. One without answers stays until `close_notice`.
    void show_prompt(std::string_view header, std::string_view content, const std::vector<Answer>& answers,
                     std::function<void()> on_dismiss = {});
    void close_notice();
    void open_quit_game_prompt();

    void note_save(const base::Outcome& saved);  // the player is told of the first settings that can't be written

private:
    struct Question {
        std::string header, content;
        std::vector<Answer> answers;
        std::function<void()> on_dismiss;
    };

    void handle(MenuAction action) override;
    std::vector<Hint> hints() const override { return has_answers() ? Modal::hints() : std::vector<Hint>(); }
    bool has_answers() const { return !questions.empty() && !questions.back().answers.empty(); }
    void show_last();
    Question take_last();

    std::vector<Question> questions;  // the last is shown
    bool has_told_of_save = false;
};

}
