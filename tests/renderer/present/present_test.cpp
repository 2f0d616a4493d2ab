#include "renderer/present/frames/frame_times.h"
#include "renderer/present/user_configuration.h"
#include "renderer/present/window.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <thread>

using namespace Vantor;

TEST(UserConfiguration, ForcesValuesIntoTheirRange)
{
    UserConfiguration wild;
    EXPECT_EQ(wild.aspectTarget, 1.7777777910232544);
    wild.graphicsAPI = UserConfiguration::GraphicsAPI::Metal;  // no platform of ours has it
    wild.antialiasing = UserConfiguration::Antialiasing(7);
    EXPECT_EQ(wild.msaaSampleCount(), 1);
    wild.displayBuffering = UserConfiguration::DisplayBuffering(-3);
    wild.resolutionMultiplier = 40;
    wild.downsampleMultiplier = 0;
    wild.extAspectTarget = 0.1;
    wild.refreshRateTarget = 5000;

    UserConfiguration expected;
    expected.antialiasing = UserConfiguration::Antialiasing::MSAA8X;
    expected.resolutionMultiplier = 32;
    expected.extAspectTarget = 0.10000000149011612;
    expected.refreshRateTarget = 1000;
    wild.validate();
    EXPECT_EQ(wild, expected);
    EXPECT_EQ(wild.msaaSampleCount(), 8);
}

TEST(FrameTimes, AreNotedBetweenEvents)
{
    FrameTimeHistory history(3);
    history.log();
    std::this_thread::sleep_for(std::chrono::milliseconds(2));
    history.log();
    EXPECT_EQ(history.samples[0], 0);
    EXPECT_GE(history.samples[1], 2);

    history.push(6);
    history.push(7);
    EXPECT_EQ(history.samples[0], 7);

    FrameTimeHistory young(4);
    EXPECT_EQ(young.average(), 0);
    young.push(9);
    young.push(3);
    EXPECT_EQ(young.average(), 6);
}

TEST(FrameTimes, AreKeptByPreciseSleep)
{
    using Milliseconds = std::chrono::duration<double, std::milli>;
    Milliseconds least{1000};
    for (int i = 0; i < 20; ++i) {
        const auto time = Clock::now() + std::chrono::microseconds(1500);
        preciseSleepUntil(time);
        least = std::min(least, Milliseconds(Clock::now() - time));
    }
    EXPECT_GE(least.count(), 0);
    EXPECT_LT(least.count(), 0.1);
}

TEST(ApplicationWindow, SeesEventsFirstAndFillsTheScreen)
{
    SDL_SetHint(SDL_HINT_VIDEODRIVER, "dummy");
    ASSERT_EQ(SDL_Init(SDL_INIT_VIDEO), 0) << SDL_GetError();
    SDL_Window* const window = SDL_CreateWindow("test", 0, 0, 100, 100, 0);
    const auto rejects_users = [](void*, SDL_Event* event) { return int(event->type != SDL_USEREVENT); };
    SDL_SetEventFilter(rejects_users, nullptr);
    const auto arrives = [](uint32_t type) {
        SDL_Event event{.type = type};
        SDL_PushEvent(&event);
        SDL_PumpEvents();
        return SDL_PeepEvents(&event, 1, SDL_GETEVENT, type, type) == 1;
    };
    {
        SDL_Event quit{.type = SDL_QUIT};
        SDL_PushEvent(&quit);
        const ApplicationWindow seen(window, [](const SDL_Event& event) { return event.type == SDL_KEYDOWN; });
        EXPECT_TRUE(SDL_HasEvent(SDL_QUIT)) << "what was waiting is still there";
        EXPECT_FALSE(arrives(SDL_KEYDOWN));
        EXPECT_FALSE(arrives(SDL_USEREVENT)) << "the filter before it still decides";
        EXPECT_TRUE(arrives(SDL_KEYUP));
    }
    EXPECT_TRUE(arrives(SDL_KEYDOWN));
    for (const bool fills : {true, false}) {
        ApplicationWindow(window).setFullScreen(fills);
        EXPECT_EQ(bool(SDL_GetWindowFlags(window) & SDL_WINDOW_FULLSCREEN), fills);
    }
    SDL_DestroyWindow(window);
    SDL_Quit();
    EXPECT_EQ(roundRefreshRate(59), 60);
    EXPECT_EQ(roundRefreshRate(143), 143);
}
