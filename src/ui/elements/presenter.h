// Brings contexts to the window, and the player's input to them. Which are shown, and which gets the input, is the caller's matter.
//
// It never waits for a context: one that another thread has open is drawn as it was last, and its input is kept for it.
#pragma once

#include "ui/elements/context.h"
#include "ui/layout/input_events.h"
#include "ui/layout/painting/render_interface.h"
#include "ui/layout/stage.h"

#include <chrono>

namespace zarnui {

// For the thread that draws, except where it says otherwise. It must outlive the contexts that it has shown.
class Presenter {
public:
    // All text is set in this font, which is one of the assets. Without it the program ends.
    explicit Presenter(std::string_view font_file);

    // For each GPU, one after the other.
    void create(rhi::RenderDevice& device) { render_interface.emplace(device); }
    void destroy() { render_interface.reset(); }

    void send(ContextId context, const InputEvent& event);

    // Runs the updates of the contexts, lays them out and paints them, the lowest first. Handlers may change what is shown, so
    // the list must be a copy. Also for frames in which none is shown.
    void update(std::span<const ContextId> shown, Point window_size, float pixels_per_point = 1);
    void draw(rhi::RenderCommandList& list, const rhi::RenderFramebuffer& window);  // what the last update has painted

    bool is_typing() const { return wishes.typing_area.has_value(); }  // a field for text has the focus
    void toggle_debugger() { stage.inspects_hovered = !stage.inspects_hovered; }

    Images& images() { return stage.images; }        // any thread may queue and release them
    void serve_desktop() { stage.desktop.serve(); }  // the main thread, in each round of its events: cursor, typing, clipboard

private:
    struct Screen {
        DrawList list;
        Desktop::Wishes wishes;  // they last while it is held, or what is typed meanwhile would be lost
        std::deque<InputEvent> waiting;
    };

    void deliver_input(const ContextScope& context, Screen& screen);

    Stage stage;
    const std::chrono::steady_clock::time_point start = std::chrono::steady_clock::now();
    std::map<ContextId, Screen> screens;
    std::vector<const DrawList*> painted;
    Desktop::Wishes wishes;    // of all that are shown
    ContextId typing_context;  // the last that got a key
    std::optional<RenderInterface> render_interface;
};

}
