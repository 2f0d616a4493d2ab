/*
 * Runs each frame of the menus on events that were queued for it. queue_event() collects them
 * under a lock, and update() swaps them out, settles the screens, handles the events and settles
 * again. Then it decides whether the game may have input, and hands the contexts to the presenter.
 */
#include "ui/menus/user_interface.h"

#include "settings/settings.h"
#include "ui/menus/errors.h"
#include "ui/widgets/glyph.h"

namespace zarnui {

UserInterface::UserInterface(zarninput::Input& input, zarn::mods::ModContext& mod_manager, const zarn::GameEntry& game)
    : screens(input), mods(mod_manager, game.mod_game_id, presenter.images()), launcher(screens, settings, mods, game)
{
    read_key_names();
}

// Runs before the members are destroyed, so the contexts go while the objects behind them still
// exist.
UserInterface::~UserInterface() { destroy_all_contexts(); }

void UserInterface::queue_event(const SDL_Event& event)
{
    if (event.type == SDL_KEYMAPCHANGED) return read_key_names();
    constexpr std::size_t most_waiting = 4096;  // a window that is not drawn takes none
    const bool toggles = screens.input.toggles_menus(event);
    const std::lock_guard lock(events_mutex);
    if (queued_events.size() >= most_waiting) return;
    queued_events.push_back(event);
    // Done under the lock that update() takes as well, so update() cannot unblock the game between
    // the queueing of a toggle and its handling.
    if (toggles) is_toggle_queued = screens.input.game_input_blocked = true;  // the next key is meant for the menus already
}

bool UserInterface::should_show_cursor() const
{
    if (dravik::cursor_always_shown) return true;
    if (dravik::cursor_shown_while_moving)
        return std::chrono::steady_clock::now() - last_mouse_motion < std::chrono::seconds(2);
    return mouse_in_use;
}

// A capture would keep the answer from the prompt.
void UserInterface::interrupt()
{
    screens.input.cancel_scanning();
    screens.change_controls(&zarninput::Controls::stop_player_assignment);
    settings.save_page();
}

void UserInterface::open_quit_game_prompt()
{
    interrupt();
    screens.leader = Leader::Nobody;  // the mouse is shown, but must not choose what comes up under it
    prompt.open_quit_game_prompt();
}

void UserInterface::open_mods_tab()
{
    interrupt();
    screens.hide_all_contexts();
    launcher.update();
    settings.open_tab("mods");
}

void UserInterface::update(Point window_size, MenuKeys::Time now)
{
    const bool shall_ask = is_quit_requested.exchange(false);  // first, or a key from before could answer the question
    std::vector<SDL_Event> events;
    {
        const std::lock_guard lock(events_mutex);
        // The swap keeps the lock short: the handlers run without it, and queue_event() does not
        // wait for them.
        events.swap(queued_events);
        is_toggle_queued = false;
    }
    // With no event and no screen of the program's own, the controls of an earlier frame are kept.
    if (!events.empty() || !screens.shown().empty()) screens.controls = screens.input.get_controls();
    screens.of_mods = mod_interface.get_shown_contexts();
    launcher.update();
    installer.update();
    screens.settle();

    // A window of 1280 points drawn with 2560 pixels gives 2. Until the width is known it is 1.
    const float pixels_per_point = window_width > 0 ? window_size.x / float(window_width) : 1;
    for (const SDL_Event& event : events) {
        const bool is_open = !screens.top().is_none();
        keys.handle(event, pixels_per_point, now);
        // An event goes back to the game only if no screen was on top before it or after it, so
        // the key that opens or closes a menu does not also act in the game.
        if (!is_open && screens.top().is_none()) screens.input.give_back(event);
    }
    keys.repeat(now);
    screens.follow_mouse();
    if (shall_ask) open_quit_game_prompt();
    show_queued_error(prompt);
    screens.settle();
    // Nobody counts as the mouse, so the cursor also shows before anything has been used and when
    // the quit prompt comes up.
    mouse_in_use = screens.leader == Leader::Mouse || screens.leader == Leader::Nobody;
    {
        const std::lock_guard lock(events_mutex);
        // A toggle queued since the swap above keeps the game blocked, although its menu is not
        // open yet.
        screens.input.game_input_blocked = is_toggle_queued || !screens.top().is_none();
    }

    // The lowest come first, so the program's own screens are added after those of mods.
    std::vector<ContextId> drawn = screens.of_mods;
    drawn.insert(drawn.end(), screens.shown().begin(), screens.shown().end());
    presenter.update(drawn, window_size, pixels_per_point);
}

}
