#include "ui/elements/presenter.h"

#include "ui/elements/base_style_sheet.h"
#include "ui/layout/assets.h"
#include "ui/layout/tree.h"

namespace zarnui {

Presenter::Presenter(std::string_view font_file)
    : stage{.fonts{get_asset_path(font_file), get_asset_path("Symbola.ttf")},
            .sheet = load_base_style_sheet(get_asset_path("zarn.rcss"))}
{}

void Presenter::send(ContextId context, const InputEvent& event)
{
    constexpr std::size_t most_waiting = 1024;
    if (std::holds_alternative<KeyPressed>(event)) typing_context = context;
    Screen& screen = screens[context];
    if (screen.waiting.size() == most_waiting) screen.waiting.pop_front();
    screen.waiting.push_back(event);
    if (const ContextScope scope{context, std::try_to_lock}) deliver_input(scope, screen);
}

void Presenter::deliver_input(const ContextScope& context, Screen& screen)
{
    while (!screen.waiting.empty()) {
        const InputEvent event = std::move(screen.waiting.front());
        screen.waiting.pop_front();
        const EventGuard guard;
        context.tree().input(stage, event);
    }
}

void Presenter::update(std::span<const ContextId> shown, Point window_size, float pixels_per_point)
{
    stage.size = window_size;
    stage.seconds = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
    if (auto pasted = stage.desktop.take_clipboard(); pasted && !typing_context.is_none())
        send(typing_context, TextTyped{*pasted});

    // What was meant for a screen that is gone must not press its buttons when it comes back.
    for (auto& [context, screen] : screens)
        if (std::ranges::find(shown, context) == shown.end()) screen.waiting.clear();

    wishes = {};
    painted.clear();
    for (const ContextId context : shown) {
        Screen& screen = screens[context];
        if (const ContextScope scope{context, std::try_to_lock}) {
            deliver_input(scope, screen);
            scope.process_updates();
            const EventGuard guard;
            scope.tree().paint(stage, screen.list);
            screen.wishes = scope.tree().wishes();
        }
        if (screen.wishes.cursor) wishes.cursor = screen.wishes.cursor;
        if (screen.wishes.typing_area) wishes.typing_area = screen.wishes.typing_area;
        painted.push_back(&screen.list);
    }
    if (auto& area = wishes.typing_area) area = {area->start * (1 / pixels_per_point), area->size * (1 / pixels_per_point)};
    stage.desktop.wish(wishes);
}

void Presenter::draw(rhi::RenderCommandList& list, const rhi::RenderFramebuffer& window)
{
    if (render_interface) render_interface->draw(list, window, painted);
}

}
