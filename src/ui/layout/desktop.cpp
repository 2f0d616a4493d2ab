/*
 * Passes requests between the drawing thread and the main thread through fields guarded by one
 * mutex. The drawing side leaves its wishes, a text to copy or a request for the clipboard; serve
 * takes them on the main thread and makes the SDL calls. Clipboard text comes back in pasted,
 * which take_clipboard empties, so it is handed out once.
 */
#include "ui/layout/desktop.h"

#include <utility>

#include <SDL.h>

namespace zarnui {

static void show_cursor(std::optional<Cursor> cursor)
{
    static SDL_Cursor* hand = nullptr;
    if (hand) SDL_FreeCursor(hand);  // which brings the arrow back
    hand = cursor == Cursor::Pointer ? SDL_CreateSystemCursor(SDL_SYSTEM_CURSOR_HAND) : nullptr;
    if (hand) SDL_SetCursor(hand);
}

static void allow_typing(const std::optional<Rect>& area)
{
    if (!area) return SDL_StopTextInput();
    SDL_Rect rect{int(area->start.x), int(area->start.y), int(area->size.x), int(area->size.y)};
    SDL_SetTextInputRect(&rect);
    SDL_StartTextInput();
}

void Desktop::serve()
{
    std::unique_lock lock(mutex);
    const Wishes wishes = wanted;
    const std::optional<std::string> to_copy = std::exchange(copied, {});
    const bool pastes = std::exchange(wants_clipboard, false);
    lock.unlock();  // another program's clipboard can be slow to answer

    // Wishes stay in place between rounds, so SDL is called only where they differ from what was
    // last granted.
    if (wishes.cursor != granted.cursor) show_cursor(wishes.cursor);
    if (wishes.typing_area != granted.typing_area) allow_typing(wishes.typing_area);
    granted = wishes;
    if (to_copy) SDL_SetClipboardText(to_copy->c_str());
    if (!pastes) return;
    char* const text = SDL_GetClipboardText();
    lock.lock();
    // Null becomes an empty text, so that whoever asked still gets an answer.
    pasted = text ? text : "";
    SDL_free(text);
}

void Desktop::wish(const Wishes& wishes)
{
    const std::lock_guard lock(mutex);
    wanted = wishes;
}

void Desktop::copy(std::string text)
{
    const std::lock_guard lock(mutex);
    copied = std::move(text);
}

void Desktop::ask_for_clipboard()
{
    const std::lock_guard lock(mutex);
    wants_clipboard = true;
}

std::optional<std::string> Desktop::take_clipboard()
{
    const std::lock_guard lock(mutex);
    return std::exchange(pasted, {});
}

}
