#include "renderer/present/application.h"

#include "renderer/present/idle_work.h"
#include "tests/gpu.h"
#include "tests/output_of.h"
#include "tests/renderer/present/console_screen.h"
#include "tests/renderer/present/thread_count.h"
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
    application->updateScreen(showOnScreen(picture));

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

    application->updateScreen(showOnScreen(picture));
    draw(picture, red);
    EXPECT_TRUE(hasColor(640, 480, "FF0000")) << "as soon as it is drawn";

    SDL_SetWindowSize(window, 600, 400);
    for (int tries = 0; tries < 50; ++tries) {
        SDL_PumpEvents();
        application->updateScreen(showOnScreen(picture));
        std::this_thread::sleep_for(10ms);
    }
    EXPECT_TRUE(hasColor(300, 390, "FF0000")) << "in a window of another size, while the game draws nothing";
    EXPECT_TRUE(hasColor(10, 200, "000000")) << "beside it";

    const auto countPictures = [&] {
        const PresentStatistics statistics = application->getStatistics();
        return statistics.shown + statistics.leftOut;
    };
    const auto pictures = countPictures();
    {
        const Instead lost(vkQueueSubmit2, PFN_vkQueueSubmit2([](auto...) { return VK_ERROR_DEVICE_LOST; }));
        draw(picture, green);
        while (countPictures() == pictures) std::this_thread::sleep_for(1ms);
    }
    application->updateScreen(showOnScreen(picture));
    draw(picture, green);
    EXPECT_TRUE(hasColor(300, 200, "00FF00")) << "on a new device";

    user.internalColorFormat = UserConfiguration::InternalColorFormat::Standard;
    application->configure(user);
    draw(picture, red);
    EXPECT_TRUE(hasColor(300, 200, "FF0000")) << "with other settings";

    VI black = showOnScreen(picture);
    black.hVideo = 0;
    application->updateScreen(black);
    EXPECT_TRUE(hasColor(300, 200, "000000")) << "the game turns the screen off";
    draw(picture, red);
    application->updateScreen(showOnScreen(picture));
    EXPECT_TRUE(hasColor(300, 200, "FF0000")) << "and on";
}

// Without a window, since that is somebody else's.
TEST_F(Recorder, StartsAndEndsAtAnyMoment)
{
    const ThreadCount threads;
    std::mt19937 random(1);
    for (int i = 0; i < 5; ++i) {
        Application application(nullptr, state.rdram, {});
        ASSERT_EQ(application.setup(), rhi::Missing::Nothing);
        for (auto pictures = random() % 5; pictures > 0; --pictures) application.clearPicture(picture);
        std::this_thread::sleep_for(std::chrono::microseconds(random() % 20000));
    }
    threads.expectNoMore();
}

TEST(IdleWork, RunsBesideTheRest)
{
    const auto device = rhi::RenderDevice::create();
    RenderResources resources(*device, {}, false);
    const Shared<UserConfiguration> user;
    const IdleWork work(resources, user);
    std::this_thread::sleep_for(20ms);
    EXPECT_FALSE(device->lost());
}

}
