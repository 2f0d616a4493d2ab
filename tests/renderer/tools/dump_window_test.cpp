/*
 * Draws eight pictures of moving stripes in a real window while a dumper records them, then checks
 * that the recorded pixels are those pictures, in order and with nothing else between. Each
 * display list is run until the count of shown pictures rises, so one that the display leaves out
 * is drawn again. The application has to end before the window and the dumper do, and the dumper
 * before its dump is read.
 */
#include "renderer/present/application.h"
#include "renderer/tools/dumps/frame_dumper.h"
#include "tests/folder.h"
#include "tests/output_of.h"
#include "tests/renderer/draw/stage.h"
#include "tests/renderer/present/console_screen.h"

using DumpWindow = Vantor::Recorder;

namespace Vantor {

// A present ends up in one of the two counters, so the sum tells that it is dealt with even if the
// display left it out.
static u64 countPictures(const Application& application)
{
    const PresentStatistics statistics = application.getStatistics();
    return statistics.shown + statistics.leftOut;
}

// 40 stripes of colours that move on by one from picture to picture.
TEST_F(DumpWindow, ShowsWhatTheWindowShows)
{
    if (!std::getenv("DISPLAY")) GTEST_SKIP() << "there is no display";
    constexpr u32 width = 320, height = 240, stripe = 8, stripes = width / stripe, pictures = 8;
    // 0x0842 is one step in each of red, green and blue of a 5-5-5-1 colour, and the lowest bit is
    // alpha. Stripe 3 of picture 0 gets 3 * 0x0842 | 1 = 0x18C7.
    const auto colorOf = [](u32 number) { return u32(number * 0x0842 % 0x10000 | 1); };

    const TestFolder folder;
    setenv("VANTOR_FRAME_DUMP", folder.path.c_str(), true);
    std::unique_ptr<FrameDumper> dumper = FrameDumper::createFromEnvironment();
    unsetenv("VANTOR_FRAME_DUMP");
    ASSERT_EQ(SDL_Init(SDL_INIT_VIDEO), 0) << SDL_GetError();
    SDL_Window* const window = SDL_CreateWindow("test", 0, 0, 640, 480, SDL_WINDOW_VULKAN);
    {
        const Configuration configuration{.user = {.resolution = UserConfiguration::Resolution::Original},
                                          .emulator = {.renderToRam = false},
                                          .presentationMode = PresentationMode::PresentEarly};
        Application application(window, state.rdram, configuration, nullptr, dumper.get());
        ASSERT_EQ(application.setup(), rhi::Missing::Nothing);
        application.updateScreen(showOnScreen(picture));
        u64 presents = 1;
        for (u32 i = 0; i < pictures; ++i) {
            List commands{list::colorImage(picture), list::scissor(width, height), list::fill_cycle};
            for (u32 k = 0; k < stripes; ++k) {
                // The fill colour holds two 16-bit pixels, so the factor 0x10001 puts the colour
                // into both halves.
                commands.push_back(list::color(list::fill_color, colorOf(i + k) * 0x10001));
                commands.push_back(list::fillRect(k * stripe, 0, (k + 1) * stripe - 1, height - 1));
            }
            write(list_start, commands + List{list::full_sync, list::end});
            // A busy display leaves some out.
            for (const u64 shown = application.getStatistics().shown; application.getStatistics().shown == shown;) {
                application.runDisplayList({text, ucode, list_start});
                ++presents;
                // Gives up on a present after 500 waits of 2 ms, about a second.
                for (int tries = 0; countPictures(application) < presents && tries < 500; ++tries)
                    std::this_thread::sleep_for(std::chrono::milliseconds(2));
            }
        }
    }
    SDL_DestroyWindow(window);
    SDL_Quit();
    dumper.reset();

    const std::string dump =
        output_of("/usr/bin/python3 tests/renderer/tools/frame_dump.py " + folder.path.string() + " pixels").str();
    const std::string nothing(3 * width * (height - 1), 0);  // as it may show before the first
    std::size_t place = dump.starts_with(nothing) ? nothing.size() : 0;
    u32 found = 0;
    for (u32 i = 0; i < pictures; ++i) {
        std::string expected;
        for (u32 pixel = width; pixel < width * height; ++pixel) {  // the screen begins a line below the picture
            const Color color = fromRGBA16(colorOf(i + pixel % width / stripe));
            expected.append(color.begin(), color.begin() + 3);
        }
        // A picture may have been shown several times: the first copy counts as found and the loop
        // skips the rest. Anything unexpected leaves place short of the end.
        found += dump.compare(place, expected.size(), expected) == 0;
        while (dump.compare(place, expected.size(), expected) == 0) place += expected.size();
    }
    EXPECT_EQ(place, dump.size());
    EXPECT_EQ(found, pictures);
}

}
