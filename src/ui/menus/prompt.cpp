#include "ui/menus/prompt.h"

#include "base/log.h"
#include "runtime/start.h"
#include "ui/menus/errors.h"

namespace zarnui {

void Prompt::show_prompt(std::string_view header, std::string_view content, const std::vector<Answer>& answers,
                         std::function<void()> dismissed)
{
    has_answers = !answers.empty();
    on_dismiss = std::move(dismissed);
    const ContextScope scope(context);
    start_dialog(800, header, content);
    Element* const footer = has_answers ? add_dialog_footer() : nullptr;
    for (const Answer& answer : answers) {
        Button* const button = add_button(footer, answer.text, answer.style, [this, action = answer.action] {
            close_prompt();
            if (action) action();
        });
        fill_rest(button);
        context.set_autofocus_element(button);
    }
    screens.show_context(context);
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
    if (!has_answers || (action != MenuAction::Back && action != MenuAction::Toggle)) return;
    close_prompt();
    if (const std::function<void()> dismissed = on_dismiss) dismissed();
}

}
