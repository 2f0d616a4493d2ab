#include "ui/menus/errors.h"

#include "base/log.h"
#include "ui/menus/prompt.h"

#include <deque>

namespace zarnui {

static std::mutex errors_mutex;
static std::deque<std::pair<std::string, std::string>> queued_errors;

void queue_error(const std::string& title, const std::string& text)
{
    const std::pair error(title, text.substr(0, text.find_last_not_of('\n') + 1));
    const std::lock_guard lock(errors_mutex);
    if (!std::ranges::count(queued_errors, error)) queued_errors.push_back(error);
}

void log_and_queue_error(const std::string& title, const std::string& text)
{
    base::log("[error] %s %s", title.c_str(), text.c_str());
    queue_error(title, text);
}

void show_queued_error(Prompt& prompt)
{
    std::unique_lock lock(errors_mutex);
    if (queued_errors.empty() || prompt.is_open()) return;
    const auto [title, text] = queued_errors.front();
    queued_errors.pop_front();
    lock.unlock();
    prompt.show_prompt(title, text, {{"OK", ButtonStyle::Elevated}});
}

}
