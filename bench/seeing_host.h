// A PC that shows the game's pictures. It needs a display.
#pragma once

#include "app/host/game_renderer.h"
#include "bench/game.h"

inline std::atomic<const Vantor::Application*> renderer = nullptr;

struct SeeingHost : QuietHost {
    SDL_Window* const window = SDL_CreateWindow("", 0, 0, 640, 480, SDL_WINDOW_VULKAN);
    dravik::TexturePacks texture_packs;

    std::unique_ptr<miravon::renderer::RendererContext> create_render_context() override
    {
        auto context = std::make_unique<dravik::GameRenderer>(window, texture_packs);
        renderer = &context->get_application();
        return context;
    }
};
