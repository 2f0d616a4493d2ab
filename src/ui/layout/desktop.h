// What the interface needs of the window system, which only the main thread may call.
#pragma once

#include "ui/layout/boxes/properties.h"

#include <mutex>
#include <optional>

namespace zarnui {

class Desktop {
public:
    struct Wishes {
        std::optional<Cursor> cursor;  // none while nothing is hovered
        std::optional<Rect> typing_area;
    };

    // On the main thread, once for each round of its events.
    void serve();

    // For the thread that draws.
    void wish(const Wishes& wishes);
    void copy(std::string text);
    void ask_for_clipboard();
    std::optional<std::string> take_clipboard();  // once it has come

private:
    std::mutex mutex;
    Wishes wanted;
    std::optional<std::string> copied, pasted;
    bool wants_clipboard = false;

    Wishes granted;  // the main thread's own
};

}
