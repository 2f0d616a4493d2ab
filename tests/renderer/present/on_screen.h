// The renderer with its window, on a screen that tests can look at.
#pragma once

#include "renderer/present/application.h"
#include "tests/gpu.h"
#include "tests/output_of.h"
#include "tests/renderer/draw/stage.h"
#include "tests/renderer/present/console_screen.h"

#include <chrono>

using namespace std::chrono_literals;

namespace Vantor {

class Window : public Recorder {
protected:
    static constexpr u32 red = 0xF801F801, green = 0x07C107C1;

    SDL_Window* window = nullptr;
    std::optional<Application> application;
    DeveloperTools* tools = nullptr;
    UserConfiguration user{.filtering = UserConfiguration::Filtering::Nearest};

    void SetUp() override
    {
        if (!std::getenv("DISPLAY")) GTEST_SKIP() << "there is no display";
        Recorder::SetUp();
        ASSERT_EQ(SDL_Init(SDL_INIT_VIDEO), 0) << SDL_GetError();
        rhi::RenderDevice::chosenHabits = {.hasSamplePositions = true};
    }
    void open(int width, int height, bool renderToRam = false)
    {
        window =
            SDL_CreateWindow("test", 0, 0, width, height, SDL_WINDOW_VULKAN | SDL_WINDOW_RESIZABLE | SDL_WINDOW_BORDERLESS);
        ASSERT_TRUE(window) << SDL_GetError();
        application.emplace(window, state.rdram,
                            Configuration{.user = user,
                                          .emulator = {.renderToRam = renderToRam},
                                          .presentationMode = PresentationMode::PresentEarly},
                            nullptr, nullptr, tools);
        ASSERT_EQ(application->setup(), rhi::Missing::Nothing);
    }
    void TearDown() override
    {
        application.reset();
        rhi::RenderDevice::chosenHabits.reset();
        if (window) SDL_DestroyWindow(window);
        SDL_Quit();
    }

    static List fill(u32 color) { return list::fill(picture, Bits16, 320, 240, color); }
    List blueCorner(u32 left = 0)
    {
        constexpr u32 texels = free;
        std::fill_n(&memory[texels / 4], 4, 0x003F003F);
        return List{list::plain_cycle, list::one_texture, list::textureImage(texels, RGBA, Bits16, 4),
                    list::tile(0, RGBA, Bits16, 1), list::area(list::load_tile, 0, 0, 0, 3 * 4, 4)} +
               list::texRect(left * 4, 0, (left + 64) * 4, 64 * 4);
    }
    void draw(const List& commands)
    {
        write(list_start, commands + List{list::full_sync, list::end});
        application->runDisplayList({text, ucode, list_start});
    }
    void retrace()
    {
        SDL_PumpEvents();
        application->updateScreen(showOnScreen(picture));
    }

    u64 countPictures() const
    {
        const PresentStatistics statistics = application->getStatistics();
        return statistics.shown + statistics.leftOut;
    }
    void waitForPictures(u64 count) const
    {
        while (countPictures() < count) std::this_thread::sleep_for(1ms);
    }

    // Waits for it, since the screen has its own time.
    static bool hasColor(int x, int y, const std::string& color, const std::function<void()>& meanwhile = SDL_PumpEvents)
    {
        const std::string look = "import -silent -window root -depth 8 -format '%[hex:p{" + std::to_string(x) + "," +
                                 std::to_string(y) + "}]' info:-";
        for (int tries = 0; tries < 200; ++tries) {
            meanwhile();
            std::string found;
            output_of(look) >> found;
            if (found.substr(0, 6) == color) return true;
            std::this_thread::sleep_for(20ms);
        }
        return false;
    }
};

}
