#include "app/event_loop.h"

#include "runtime/start.h"
#include "settings/settings.h"

#include <utility>

namespace dravik {

static bool switches_full_screen(const SDL_KeyboardEvent& key)
{
    return !key.repeat && (key.keysym.scancode == SDL_SCANCODE_F11 || zarninput::is_alt_enter(key.keysym));
}

void EventLoop::handle_event(const SDL_Event& event)
{
    switch (event.type) {
    case SDL_QUIT:  // which follows a click on the window's close button, but also comes from signals, and those don't ask
        is_quitting = !(std::exchange(window_close_requested, false) && menus.open_quit_game_prompt());
        return;
    case SDL_DROPBEGIN: dropped_files.clear(); return;
    case SDL_DROPFILE:
        dropped_files.emplace_back(event.drop.file);
        SDL_free(event.drop.file);
        return;
    case SDL_DROPTEXT: SDL_free(event.drop.file); return;
    case SDL_DROPCOMPLETE:
        if (!dropped_files.empty()) menus.drop_files(dropped_files);
        return;
    case SDL_WINDOWEVENT: window_close_requested |= event.window.event == SDL_WINDOWEVENT_CLOSE; break;
    case SDL_MOUSEMOTION: menus.note_mouse_motion(); break;
    case SDL_KEYDOWN:
        if (switches_full_screen(event.key)) toggle_fullscreen();
        break;
    }
    if (const std::optional<SDL_Event> passed = input.handle_event(event)) menus.queue_event(*passed);
}

bool EventLoop::handle_events()
{
    constexpr int longest_wait = 10;  // milliseconds; rumble, the cursor and requests of other threads send no event
    SDL_Event event;
    for (int wait = longest_wait; !is_quitting && SDL_WaitEventTimeout(&event, wait); wait = 0) handle_event(event);
    input.finish_events();
    const bool aims = get_mouse_sensitivity() > 0 && !input.game_input_blocked && zarn::is_game_started();
    SDL_ShowCursor(!aims && menus.should_show_cursor());
    if (SDL_GetRelativeMouseMode() != SDL_bool(aims)) SDL_SetRelativeMouseMode(SDL_bool(aims));
    return !is_quitting;
}

}
