#include "base/errors.h"
#include "renderer/present/queues/idle_work.h"
#include "tests/renderer/present/on_screen.h"
#include "tests/renderer/textures/pack_files.h"
#include "tests/thread_count.h"

#include <random>

namespace Vantor {

TEST_F(Window, ShowsWhatOnlyTheMemoryHolds)
{
    open(1280, 960);
    std::mt19937 random(1);
    for (u32 i = 0; i < 320 * 240 / 2; ++i) memory[picture / 4 + i] = u32(random()) | 0x00010001;
    std::string expected;
    for (u32 y = 0; y < 960; ++y)
        for (u32 x = 0; x < 1280; ++x) {
            const u32 line = std::max(y / 4, 1u);  // the screen begins below the first, so the second stands there too
            const u32 pixel = line * 320 + x / 4, word = memory[picture / 4 + pixel / 2];
            for (const u32 shift : {11, 6, 1}) {
                const u32 bits = (pixel % 2 ? word : word >> 16) >> shift & 31;
                expected += char(bits << 3 | bits >> 2);
            }
        }
    retrace();

    const auto isShown = [&] {
        return output_of("import -silent -window root -crop 1280x960+0+0 -depth 8 rgb:-").str() == expected;
    };
    for (const auto antialiasing : {UserConfiguration::Antialiasing::None, UserConfiguration::Antialiasing::MSAA4X}) {
        user.antialiasing = antialiasing;
        application->configure(user);
        waitForPictures(1);
        for (int tries = 0; tries < 20 && !isShown(); ++tries) std::this_thread::sleep_for(20ms);
        EXPECT_TRUE(isShown()) << user.msaaSampleCount();
    }
}

TEST_F(Window, KeepsThePictureWhateverHappens)
{
    open(640, 480);
    application->updateScreen({});
    EXPECT_TRUE(hasColor(320, 240, "000000")) << "registers that describe no picture";

    retrace();
    draw(fill(red));
    EXPECT_TRUE(hasColor(320, 240, "FF0000")) << "as soon as it is drawn";

    SDL_SetWindowSize(window, 600, 400);
    EXPECT_TRUE(hasColor(300, 390, "FF0000", [this] { retrace(); }))
        << "in a window of another size, while the game draws nothing";
    EXPECT_TRUE(hasColor(10, 200, "000000")) << "beside it";

    {
        const u64 pictures = countPictures();
        const Instead lost(vkQueueSubmit2, PFN_vkQueueSubmit2([](auto...) { return VK_ERROR_DEVICE_LOST; }));
        draw(fill(green) + blueCorner());
        waitForPictures(pictures + 1);
    }
    retrace();
    EXPECT_TRUE(hasColor(300, 200, "00FF00")) << "on a new device, without being drawn again";
    EXPECT_TRUE(hasColor(60, 30, "0000FF")) << "with its textures";

    user.antialiasing = UserConfiguration::Antialiasing::MSAA4X;
    user.internalColorFormat = UserConfiguration::InternalColorFormat::Standard;
    user.hardwareResolve = UserConfiguration::HardwareResolve::Disabled;
    application->configure(user);
    waitForPictures(1);
    EXPECT_TRUE(hasColor(60, 30, "0000FF")) << "with other settings";
    draw({list::fill_cycle, list::fillRect(0, 0, 319, 239)});
    EXPECT_TRUE(hasColor(60, 30, "00FF00")) << "the rasteriser still has its image and its colour";

    VI black = showOnScreen(picture);
    black.vVideo = 0;
    application->updateScreen(black);
    EXPECT_TRUE(hasColor(300, 200, "000000")) << "the game turns the screen off";
    draw(fill(red));
    retrace();
    EXPECT_TRUE(hasColor(300, 200, "FF0000")) << "and on";
}

TEST_F(Window, ShowsPicturesThatAreDrawnFinerThanTheyAreShown)
{
    user.resolution = UserConfiguration::Resolution::Manual;
    user.resolutionMultiplier = user.downsampleMultiplier = 2;
    open(320, 240);
    retrace();
    draw(fill(red) +
         List{list::color(list::fill_color, green), list::fillRect(160, 0, 319, 239), list::fillRect(0, 0, 319, 0)});
    EXPECT_TRUE(hasColor(150, 100, "FF0000"));
    EXPECT_TRUE(hasColor(150, 0, "FF0000")) << "the screen begins a line below the picture";
    EXPECT_TRUE(hasColor(170, 100, "00FF00"));
}

TEST_F(Window, ShowsThePacksOfAMakerUntilTheyAreClosed)
{
    open(640, 480);
    retrace();
    const PackFolder folder;
    application->dumpTextures(folder.path);
    draw(fill(red) + blueCorner());
    retrace();
    application->dumpTextures({});
    const base::Path dumped = std::filesystem::directory_iterator(folder.path)->path();
    const u64 hash = std::stoull(dumped.stem(), nullptr, 16);
    const auto paint = [&](const std::string& name, u32 color) {
        return folder.make(name, {manifest({entry(hash, "a", stalls)}), {"a.dds", dds(1, little_endian(color, 4))}});
    };
    PackSet program;
    program.loadReplacementDirectories({paint("program", 0xFF00FFFF)});
    const auto isPainted = [&](const std::string& color) {
        draw(fill(red) + blueCorner());
        return hasColor(60, 30, color);
    };

    application->editTexturePacks([&](PackSet& set) { set.loadReplacementDirectories({paint("maker", 0xFFFFFF00)}); });
    EXPECT_TRUE(isPainted("00FFFF"));
    application->setTexturePacks(program);
    EXPECT_TRUE(isPainted("00FFFF")) << "edits that were not saved would be lost";
    application->closeEditedPacks();
    EXPECT_TRUE(isPainted("FFFF00"));
}

TEST_F(Window, IsOpenedForWhoHasNone)
{
    application.emplace(OwnWindow(), state.rdram, Configuration{.user = user});
    ASSERT_EQ(application->setup(), rhi::Missing::Nothing);
    Uint32 id = 1;
    while (id < 100 && !SDL_GetWindowFromID(id)) ++id;
    SDL_Window* const own = SDL_GetWindowFromID(id);
    ASSERT_TRUE(own);
    int width = 0, height = 0;
    SDL_GetWindowSize(own, &width, &height);
    EXPECT_EQ(std::pair(width, height), std::pair(1280, 720));
    EXPECT_TRUE(SDL_GetWindowFlags(own) & SDL_WINDOW_RESIZABLE);
    EXPECT_STREQ(SDL_GetWindowTitle(own), "Vantor");
    retrace();
    draw(fill(red));
    EXPECT_TRUE(hasColor(640, 512, "FF0000", [this] { retrace(); })) << "in the middle of the screen";
    application.reset();
    EXPECT_FALSE(SDL_GetWindowFromID(id));
}

// As a player with a real GPU finds it.
TEST_F(Window, ShowsAWideViewWithSmoothEdges)
{
    user.aspectRatio = user.extAspectRatio = UserConfiguration::AspectRatio::Expand;
    user.antialiasing = UserConfiguration::Antialiasing::MSAA4X;
    open(640, 360);
    retrace();
    draw(fill(0x00010001) + scene() +
         List{list::plain_cycle, list::no_texture, list::geometryMode(list::shade), list::triangle(0, 1, 2)});
    ASSERT_TRUE(hasColor(230, 250, "FFFFFF"));
    EXPECT_NEAR(application->hudWidening(), 1.0 / 3, 0.01) << "its HUD goes to the edges";

    // Half as wide as the console's screen, which is 480 pixels wide here, and half as high.
    int width = 0, height = 0, shades = 0;
    char times;
    const std::string look = "import -silent -window root -crop 640x360+0+0 +repage -depth 8 ";
    output_of(look + "ppm:- | convert - -format '%k ' -write info:- -threshold 30% -trim -format %wx%h info:-") >> shades >>
        width >> times >> height;
    EXPECT_NEAR(width, 240, 3);
    EXPECT_NEAR(height, 180, 3);
    EXPECT_GT(shades, 2);
}

struct Developer final : DeveloperTools {
    DeveloperView wanted;
    u32 tint = 0;  // of the last draw call
    FrameTimings* timings = nullptr;

    void inspect(const InspectedRenderer& renderer, Workload& workload) override
    {
        workload.pair().projections.back().drawCalls.back().highlightColor = tint;
        timings = &renderer.timings;
        timings->watch(true);
    }
    const DeveloperView& view() const override { return wanted; }
    bool handleEvent(const SDL_Event&) override { return false; }
    void toggle() override {}
    void update(Application&) override {}
    void create(rhi::RenderDevice&) override {}
    void destroy() override {}
    void draw(rhi::RenderCommandList&, const rhi::RenderFramebuffer&) override {}
};

TEST_F(Window, ShowsWhatDevelopersWantToSee)
{
    Developer developer;
    using namespace list;
    constexpr u32 lens = free + 128, place = free + 192;
    write(lens, Matrix{{{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, -1, -1}, {0, 0, -2, 0}}}});
    write(place, Matrix4::translation(0, 0, -128));
    const List frame = list::fill(depth, Bits16, 320, 240, green) + fill(red) + scene() +
                       List{plain_cycle,         no_texture,          geometryMode(shade), matrix(lens, projection | load),
                            matrix(place, load), vertices(0x8200, 4), triangle(0, 1, 2)};

    tools = &developer;
    user.developerMode = true;
    open(320, 240);
    retrace();
    const struct {
        const char* what;
        void (*choose)(DeveloperView& view);
        const char* color;
    } cases[] = {
        {"what the game shows", [](DeveloperView&) {}, "FFFFFF"},
        {"without its last draw call", [](DeveloperView& view) { view.callLimit = 2; }, "FF0000"},
        {"another picture", [](DeveloperView& view) { view.endPair = 1, view.image = depth; }, "00FF00"},
        {"from beside the scene", [](DeveloperView& view) { view.movement = Matrix4::translation(999, 0, 0); }, "FF0000"}};
    for (const auto& [what, choose, color] : cases) {
        choose(developer.wanted = {});
        draw(frame);
        EXPECT_TRUE(hasColor(100, 160, color)) << what;
    }
    developer.wanted = {};
    developer.wanted.isPaused = true;
    draw(fill(green));
    retrace();
    EXPECT_TRUE(hasColor(100, 160, "FFFFFF")) << "the last workload again, as it is wanted now";
    developer.tint = 0x0000FFFF;
    retrace();
    EXPECT_TRUE(hasColor(100, 160, "0000FF"));

    const FrameTimings::Histories histories = developer.timings->get();
    for (std::size_t i = 0; i < histories.size(); ++i)
        EXPECT_TRUE(histories[i].average() > 0 || FrameTime(i) == FrameTime::UpdateScreenChanged) << i;
    application.reset();
}

TEST_F(Window, DrawsSeeThroughSceneryLastWhenAsked)
{
    using namespace list;
    constexpr u32 lens = free + 128, place = free + 192, blended = 0x4810, farthest = 0xFFFCFFFC;
    constexpr DisplayListCommand primitive_only = combine(0xFFFFFF, 0xFFFDF6FB);
    Matrix away = identity;
    away[3][2] = -128;
    write(place, away);
    write(lens, Matrix{{{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, -1, -1}, {0, 0, -2, 0}}}});
    write(free, {call(free + 64), end});
    write(free + 64, {otherMode(0, blended), color(primitive_color, 0x00FF00FF), triangle(0, 1, 2), otherMode(0, 0),
                      color(primitive_color, 0xFF0000FF), triangle(0, 1, 2), end});

    open(320, 240);
    retrace();
    for (const auto& [sortDepth, shown] : {std::pair{0u, "FF0000"}, {2u, "00FF00"}}) {
        application->setSeeThroughSortDepth(sortDepth);
        draw(List{depthImage(depth)} + list::fill(depth, Bits16, 320, 240, farthest) + fill(0x00010001) + scene() +
             List{primitive_only, geometryMode(depth_buffer | shade), matrix(lens, projection | load), matrix(place, load),
                  vertices(0x8200, 4), call(free)});
        EXPECT_TRUE(hasColor(100, 160, shown)) << sortDepth;
    }
}

TEST_F(Window, ShowsWhatTheGameWritesOverAPicture)
{
    for (const bool renderToRam : {false, true}) {
        open(320, 240, renderToRam);
        retrace();
        draw(fill(red));
        draw({list::fillRect(0, 0, 319, 99)});
        std::fill_n(&memory[picture / 4 + 200 * 160], 160 * 4, green);
        retrace();
        EXPECT_TRUE(hasColor(100, 202, "00FF00")) << renderToRam;
        EXPECT_TRUE(hasColor(100, 150, "FF0000")) << "the rest stays";

        std::fill_n(&memory[picture / 4], 160 * 120, 0x003F003F);
        std::fill_n(&memory[picture / 4 + 160 * 120], 160 * 120, 0);
        retrace();
        EXPECT_TRUE(hasColor(100, 150, "000000")) << "unless it is a new picture";
        application.reset();
        SDL_DestroyWindow(std::exchange(window, nullptr));
    }
}

TEST_F(Window, ShowsTheMemoryOnADevelopersKey)
{
    user.developerMode = true;
    open(320, 240);
    std::fill_n(&memory[picture / 4], 160 * 240, green);
    retrace();
    draw(fill(red));
    EXPECT_TRUE(hasColor(100, 100, "FF0000"));
    retrace();
    SDL_Event key{.type = SDL_KEYDOWN};
    key.key.keysym.scancode = SDL_SCANCODE_F3;
    EXPECT_EQ(SDL_PushEvent(&key), 0) << "the game doesn't get it";
    retrace();
    EXPECT_TRUE(hasColor(100, 100, "00FF00"));
}

TEST_F(Window, ShowsFramesInBetweenWhileTheGameDrawsFewerThanWanted)
{
    user.refreshRate = UserConfiguration::RefreshRate::Manual;
    user.refreshRateTarget = 60;
    open(320, 240);
    // So slow a game has time for its frames on any machine.
    application->setRetraceRate(2);
    constexpr u32 place = free;
    constexpr u32 pictures[] = {picture, free + 0x10000};
    for (u32 frame = 0; countPictures() < frame + 10; ++frame) {
        ASSERT_LT(frame, 500);
        application->updateScreen(showOnScreen(pictures[frame % 2]));
        write(place, Matrix4::translation(f32(frame % 2), 0, 0));
        draw(scene() + list::fill(pictures[1 - frame % 2], Bits16, 320, 240, red) +
             List{list::matrix(place, list::load), list::vertices(0x8200, 4), list::plain_cycle, list::no_texture,
                  list::geometryMode(list::shade), list::triangle(0, 1, 2)});
        std::this_thread::sleep_for(50ms);
    }
    EXPECT_TRUE(hasColor(120, 160, "FFFFFF"));
    EXPECT_TRUE(hasColor(300, 20, "FF0000"));
    user.antialiasing = UserConfiguration::Antialiasing::MSAA4X;
    application->configure(user);  // while frames wait
}

TEST_F(Window, RunsListsForTheRasteriserAlone)
{
    open(320, 240);
    retrace();
    const List commands{list::colorImage(picture),      list::scissor(320, 240),
                        list::otherMode(0x300000, 0),   list::color(list::fill_color, green),
                        list::fillRect(0, 0, 319, 239), list::full_sync};
    write(list_start, commands);
    application->runDisplayList({.text = 0,
                                 .data = 0,
                                 .list = list_start,
                                 .fullTask = false,
                                 .listEnd = list_start + u32(std::span(commands).size_bytes())});
    EXPECT_TRUE(hasColor(100, 100, "00FF00"));
}

// This test and the next would never end if the game had to wait.
TEST_F(Window, CopiesFramesToMemoryOnlyWhileTheDisplayLetsIt)
{
    open(320, 240, true);
    static std::atomic<bool> waits, hasWaited;
    static const auto present = vkQueuePresentKHR;
    const Instead slowPresent(vkQueuePresentKHR, PFN_vkQueuePresentKHR([](auto... given) {
                                  return hasWaited = true, waits.wait(true), present(given...);
                              }));
    waits = true;
    for (int frame = 0; frame < 20; frame += hasWaited) {
        retrace();
        draw(fill(red));
    }
    waits = false;
    waits.notify_all();
    while (memory[picture / 4] != green) draw(fill(green));
    EXPECT_TRUE(hasColor(100, 100, "00FF00"));
    application.reset();  // while its functions are still ours
}

TEST_F(Window, LetsTheGameGoOnWhileTheDisplayWaits)
{
    open(320, 240);
    static std::atomic<bool> acquireWaits, presentWaits;
    static const auto acquire = vkAcquireNextImageKHR;
    static const auto present = vkQueuePresentKHR;
    const Instead slowAcquire(vkAcquireNextImageKHR, PFN_vkAcquireNextImageKHR([](auto... given) {
                                  return acquireWaits.wait(true), acquire(given...);
                              }));
    const Instead slowPresent(vkQueuePresentKHR,
                              PFN_vkQueuePresentKHR([](auto... given) { return presentWaits.wait(true), present(given...); }));
    const auto play = [&](u32 lastColor) {
        for (int frame = 0; frame < 60; ++frame) {
            retrace();
            draw(fill(frame == 59 ? lastColor : 0));
        }
    };
    for (const auto& [waits, color, shown] : {std::tuple{&presentWaits, red, "FF0000"}, {&acquireWaits, green, "00FF00"}}) {
        *waits = true;
        play(color);
        *waits = false;
        waits->notify_all();
        EXPECT_TRUE(hasColor(100, 100, shown));
    }

    constexpr u32 drawn_once = free + 0x10000;
    presentWaits = true;
    play(green);
    draw(list::fill(drawn_once, Bits16, 320, 240, green) + blueCorner());
    play(red);
    presentWaits = false;
    presentWaits.notify_all();
    EXPECT_TRUE(hasColor(100, 100, "FF0000"));
    application->updateScreen(showOnScreen(drawn_once));
    draw({list::colorImage(drawn_once), list::fillRect(0, 200, 319, 239)});
    EXPECT_TRUE(hasColor(30, 30, "0000FF")) << "what had to wait has kept its textures";

    SDL_HideWindow(window);
    const u64 pictures = countPictures(), shown = application->getStatistics().shown;
    play(red);
    waitForPictures(pictures + 60);
    EXPECT_LE(application->getStatistics().shown, shown + 1) << "while nobody can see the window";
    SDL_ShowWindow(window);
    retrace();
    EXPECT_TRUE(hasColor(100, 100, "FF0000"));
    application.reset();  // while its functions are still ours
}

// Without a window, since that is somebody else's.
TEST_F(Recorder, StartsAndEndsAtAnyMoment)
{
    const ThreadCount threads;
    std::mt19937 random(1);
    for (int i = 0; i < 5; ++i) {
        Application application(nullptr, state.rdram, {.emulator = {.renderToRam = false}});
        ASSERT_EQ(application.setup(), rhi::Missing::Nothing);
        for (auto pictures = random() % 5; pictures > 0; --pictures) application.clearPicture(picture);
        std::this_thread::sleep_for(std::chrono::microseconds(random() % 20000));
    }
    threads.expectNoMore();
}

TEST_F(Recorder, EndsWithAMessageWhenNoGpuTakesTheLostOnesPlace)
{
    const auto loseGpuAndDriver = [&] {
        Application application(nullptr, state.rdram, {.user = {.idleWorkActive = false}});
        application.setup();
        base::show_error = [](const std::string&, const char* title) { std::fprintf(stderr, "box: %s\n", title); };
        setenv("VK_ICD_FILENAMES", "/nowhere.json", true);
        vkQueueSubmit2 = [](auto...) { return VK_ERROR_DEVICE_LOST; };
        application.clearPicture(picture);
        application.updateScreen({});
    };
    EXPECT_EXIT(loseGpuAndDriver(), testing::ExitedWithCode(1),
                "on a new one.\n[^U]*Unable to initialize graphics API.\n"
                "Vantor could not start again on a new graphics device \\(3\\).\n"
                "Vantor: no new graphics device could be set up; the game ends.\n.*box: Graphics device lost\n");
}

TEST(IdleWork, KeepsTheGpuBusyIfThatIsWanted)
{
    const auto device = rhi::RenderDevice::create();
    RenderResources resources(*device, {}, false);
    static std::atomic<int> lists;
    static const auto submit = vkQueueSubmit2;
    const Instead counted(vkQueueSubmit2, PFN_vkQueueSubmit2([](auto... given) { return ++lists, submit(given...); }));
    Shared<Configuration> configuration({.user = {.idleWorkActive = false}});
    const IdleWork work(resources, configuration);
    std::this_thread::sleep_for(20ms);
    EXPECT_EQ(lists, 0);
    configuration.set({});
    for (int tries = 0; tries < 1000 && lists < 3; ++tries) std::this_thread::sleep_for(10ms);
    EXPECT_GE(lists, 3);
}

}
