/*
 * Keeps the open questions as a stack and shows the last of them. show_prompt() puts one on top,
 * and an answer or a dismissal takes it off again. After each change show_last() builds the dialog
 * anew for whatever is then on top, or leaves it hidden if nothing is.
 */
#include "ui/menus/prompt.h"

#include "base/log.h"
#include "runtime/start.h"
#include "ui/menus/errors.h"

namespace zarnui {

void Prompt::show_prompt(std::string_view header, std::string_view content, const std::vector<Answer>& answers,
                         std::function<void()> on_dismiss)
{
    if (!is_open()) questions.clear();  // those that were hidden with all screens get no answer any more
    // Asking the same thing again moves it to the top with its new answers instead of stacking it
    // twice. The earlier on_dismiss is dropped without a call.
    std::erase_if(questions, [&](const Question& asked) { return asked.header == header && asked.content == content; });
    questions.push_back({std::string(header), std::string(content), answers, std::move(on_dismiss)});
    show_last();
}

void Prompt::close_notice()
{
    std::erase_if(questions, [](const Question& asked) { return asked.answers.empty(); });
    // A prompt that was hidden with all screens must not come back just because a notice ends.
    if (is_open()) show_last();
}

void Prompt::show_last()
{
    screens.hide_context(context);
    if (questions.empty()) return;
    const ContextScope scope(context);
    start_dialog(800, questions.back().header, questions.back().content);
    // Without answers there is no footer, and the loop below does not run, so the null goes
    // unused.
    Element* const footer = has_answers() ? add_dialog_footer() : nullptr;
    for (const Answer& answer : questions.back().answers) {
        Button* const button = add_button(footer, answer.text, answer.style, [this, action = answer.action] {
            take_last();
            if (action) action();
        });
        fill_rest(button);
        context.set_autofocus_element(button);
    }
    screens.show_context(context);
}

// Hands the question out by value, so its on_dismiss can still be called after the removal.
// Callers act only afterwards, so that a new question asked by the action is not the one taken
// off.
Prompt::Question Prompt::take_last()
{
    Question question = std::move(questions.back());
    questions.pop_back();
    show_last();
    return question;
}

void Prompt::open_quit_game_prompt()
{
    show_prompt("Are you sure you want to quit?", "Any progress since your last save will be lost.",
                {{"Quit", ButtonStyle::Danger, zarn::request_exit}, {"Cancel", ButtonStyle::Elevated}});
}

void Prompt::note_save(const base::Outcome& saved)
{
    if (saved) return;
    const std::string reason = saved.error.message();
    base::log("The settings could not be saved: %s", reason.c_str());
    if (!std::exchange(has_told_of_save, true))
        queue_error("The settings could not be saved.", reason + ". They hold until the program ends.");
}

void Prompt::handle(MenuAction action)
{
    if (!has_answers() || (action != MenuAction::Back && action != MenuAction::Toggle)) return;
    if (const std::function<void()> dismissed = take_last().on_dismiss) dismissed();
}

}
