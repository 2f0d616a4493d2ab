#include "renderer/present/application.h"

#include "tests/gpu.h"
#include "tests/output_of.h"
#include "tests/renderer/record/recorder.h"

#include <chrono>
#include <random>

using namespace std::chrono_literals;

namespace Vantor {

// The renderer with its window, on a screen that the test can look at.
class Window : public Recorder {
protected:
    static constexpr u32 red = 0xF801F801, green = 0x07C107C1;

    SDL_Window* window = nullptr;
    std::optional<Application> application;
    UserConfiguration user{.filtering = UserConfiguration::Filtering::Nearest};

    void SetUp() override
    {
        if (!std::getenv("DISPLAY")) GTEST_SKIP() << "there is no display";
        Recorder::SetUp();
        ASSERT_EQ(SDL_Init(SDL_INIT_VIDEO), 0) << SDL_GetError();
        window = SDL_CreateWindow("test", 0, 0, 1280, 960, SDL_WINDOW_VULKAN | SDL_WINDOW_RESIZABLE | SDL_WINDOW_BORDERLESS);
        ASSERT_TRUE(window) << SDL_GetError();
        application.emplace(window, state.rdram, user);
        ASSERT_EQ(application->setup(), rhi::Missing::Nothing);
    }
    void TearDown() override
    {
        application.reset();
        if (window) SDL_DestroyWindow(window);
        SDL_Quit();
    }

    // The console's screen, which begins a line below the picture's address.
    static VI show(u32 address)
    {
        return {.status = 2,
                .origin = address + 640,
                .width = 320,
                .vSync = 525,
                .hVideo = 0x6C02EC,
                .vVideo = 0x2501FF,
                .xScale = 0x200,
                .yScale = 0x400};
    }

    void draw(u32 address, u32 color)
    {
        write(list_start, List{list::colorImage(address),
                               {0xED000000, 320 << 14 | 240 << 2},
                               list::fill_cycle,
                               {0xF7000000, color},
                               list::fillRect(0, 0, 319, 239),
                               list::full_sync,
                               list::end});
        application->runDisplayList({text, ucode, list_start});
    }

    // Waits for it, since the screen has its own time.
    static bool hasColor(int x, int y, const std::string& color)
    {
        const std::string look = "import -silent -window root -depth 8 -format '%[hex:p{" + std::to_string(x) + "," +
                                 std::to_string(y) + "}]' info:-";
        for (int tries = 0; tries < 50; ++tries) {
            SDL_PumpEvents();
            std::string found;
            output_of(look) >> found;
            if (found.substr(0, 6) == color) return true;
            std::this_thread::sleep_for(20ms);
        }
        return false;
    }
};

TEST_F(Window, ShowsWhatOnlyTheMemoryHolds)
{
    std::mt19937 random(1);
    for (u32 i = 0; i < 320 * 240 / 2; ++i) memory[picture / 4 + i] = u32(random()) | 0x00010001;
    std::string expected;
    for (u32 y = 0; y < 960; ++y)
        for (u32 x = 0; x < 1280; ++x) {
            const u32 pixel = y / 4 * 320 + x / 4, word = memory[picture / 4 + pixel / 2];
            for (const u32 shift : {11, 6, 1}) {
                const u32 bits = (pixel % 2 ? word : word >> 16) >> shift & 31;
                expected += char(bits << 3 | bits >> 2);
            }
        }
    application->updateScreen(show(picture));

    const auto isShown = [&] {
        return output_of("import -silent -window root -crop 1280x960+0+0 -depth 8 rgb:-").str() == expected;
    };
    for (int tries = 0; tries < 20 && !isShown(); ++tries) std::this_thread::sleep_for(20ms);
    EXPECT_TRUE(isShown());
}

TEST_F(Window, KeepsThePictureWhateverHappens)
{
    application->updateScreen({});
    EXPECT_TRUE(hasColor(640, 480, "000000")) << "registers that describe no picture";

    application->updateScreen(show(picture));
    draw(picture, red);
    EXPECT_TRUE(hasColor(640, 480, "FF0000")) << "as soon as it is drawn";

    SDL_SetWindowSize(window, 600, 400);
    for (int tries = 0; tries < 50; ++tries) {
        SDL_PumpEvents();
        application->updateScreen(show(picture));
        std::this_thread::sleep_for(10ms);
    }
    EXPECT_TRUE(hasColor(300, 390, "FF0000")) << "in a window of another size, while the game draws nothing";
    EXPECT_TRUE(hasColor(10, 200, "000000")) << "beside it";

    {
        const Instead lost(vkQueueSubmit2, PFN_vkQueueSubmit2([](auto...) { return VK_ERROR_DEVICE_LOST; }));
        draw(picture, green);
        std::this_thread::sleep_for(100ms);
    }
    application->updateScreen(show(picture));
    draw(picture, green);
    EXPECT_TRUE(hasColor(300, 200, "00FF00")) << "on a new device";

    user.internalColorFormat = UserConfiguration::InternalColorFormat::Standard;
    application->configure(user);
    draw(picture, red);
    EXPECT_TRUE(hasColor(300, 200, "FF0000")) << "with other settings";

    VI black = show(picture);
    black.hVideo = 0;
    application->updateScreen(black);
    EXPECT_TRUE(hasColor(300, 200, "000000")) << "the game turns the screen off";
    draw(picture, red);
    application->updateScreen(show(picture));
    EXPECT_TRUE(hasColor(300, 200, "FF0000")) << "and on";
}

}
