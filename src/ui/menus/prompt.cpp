#include "ui/menus/prompt.h"

#include "base/log.h"
#include "runtime/start.h"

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

void Prompt::show_notice(std::string_view header, std::string_view content)
{
    show_prompt(header, content, {{"OK", ButtonStyle::Elevated}});
}

void Prompt::open_quit_game_prompt()
{
    show_prompt("Are you sure you want to quit?", "Any progress since your last save will be lost.",
                {{"Quit", ButtonStyle::Danger, zarn::request_exit}, {"Cancel", ButtonStyle::Elevated}});
}

void Prompt::note_save(const base::Outcome& saved)
{
    if (saved) return;
    save_error = saved.error;
    base::log("The settings could not be saved: %s", save_error.message().c_str());
}

void Prompt::tell_of_failed_save()
{
    if (save_error && !is_open() && !std::exchange(has_told_of_save, true))
        show_notice("The settings could not be saved.", save_error.message() + ". They hold until the program ends.");
}

void Prompt::handle(MenuAction action)
{
    if (!has_answers || (action != MenuAction::Back && action != MenuAction::Toggle)) return;
    close_prompt();
    if (const std::function<void()> dismissed = on_dismiss) dismissed();
}

}
