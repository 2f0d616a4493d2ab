/*
 * Draws red and blue into a real window through the Vulkan renderer and reads the pixels back from
 * the screen, then makes chosen Vulkan calls fail to see the swap chain recover. The fixture opens
 * and closes the window, show() draws and presents one frame, and comesBack() repeats that with a
 * resize wherever the chain asks for one. The later tests put lambdas in place of Vulkan entry
 * points with Instead. Those lambdas have to turn into plain function pointers and so can't
 * capture, which is why their counters and saved functions are static.
 */
#include "tests/gpu.h"
#include "tests/output_of.h"

#include <SDL.h>

using namespace rhi;

namespace {

class Window : public testing::Test {
protected:
    SDL_Window* window = nullptr;

    void SetUp() override
    {
        if (!std::getenv("DISPLAY")) GTEST_SKIP() << "there is no display";
        ASSERT_EQ(SDL_Init(SDL_INIT_VIDEO), 0) << SDL_GetError();
        // Without a border and at 0, 0, a point in the window has the same coordinates on the
        // screen, which colorOnScreen() relies on.
        window = SDL_CreateWindow("test", 0, 0, 320, 200, SDL_WINDOW_VULKAN | SDL_WINDOW_RESIZABLE | SDL_WINDOW_BORDERLESS);
        ASSERT_TRUE(window) << SDL_GetError();
    }
    void TearDown() override
    {
        // TearDown also runs after a skip or a failed SetUp, when there may be no window.
        if (window) SDL_DestroyWindow(window);
        SDL_Quit();
    }

    static std::string colorOnScreen(int x, int y)
    {
        std::string color;
        output_of("import -silent -window root -depth 8 -format '%[hex:p{" + std::to_string(x) + "," + std::to_string(y) +
                  "}]' info:-") >>
            color;
        // An alpha pair may follow the color, so only the six digits of red, green and blue are
        // kept.
        return color.substr(0, 6);
    }
};

}

// Returns false before anything is recorded if there is no picture to draw into, so the caller can
// try again with the same list. The wait after execute() leaves the list idle for the next call's
// begin().
static bool show(RenderSwapChain& chain, RenderCommandList& list)
{
    RenderTexture* const target = chain.acquire();
    if (!target) return false;
    list.begin();
    list.barrier(*target, TextureLayout::ColorWrite, Graphics);
    list.setFramebuffer({target});
    list.clearColor({1, 0, 0, 1});
    // The right half: a chain 320 wide gives x from 160 to 320, one 500 wide from 250 to 500. It
    // is cleared after the red, which covers the whole picture.
    const Rect half{int32_t(chain.width() / 2), 0, int32_t(chain.width()), int32_t(chain.height())};
    list.clearColor({0, 0, 1, 1}, {&half, 1});
    list.barrier(*target, TextureLayout::Present, Graphics);
    list.end();
    list.execute(&chain);
    list.wait();
    return chain.present();
}

TEST_F(Window, ShowsWhatIsDrawnAtEachSize)
{
    const auto device = RenderDevice::create(window);
    ASSERT_TRUE(device);
    const auto list = device->createCommandList();
    RenderSwapChain* const chain = device->swapChain();
    ASSERT_TRUE(chain);
    for (int frame = 0; frame < 8; ++frame) ASSERT_TRUE(show(*chain, *list));
    EXPECT_EQ(colorOnScreen(40, 100), "FF0000");
    EXPECT_EQ(colorOnScreen(280, 100), "0000FF");

    EXPECT_FALSE(chain->needsResize());
    SDL_SetWindowSize(window, 500, 300);
    // The new size arrives through window events, so they are pumped up to 100 times with 10 ms
    // between, about a second in all.
    for (int tries = 0; tries < 100 && !chain->needsResize(); ++tries) SDL_PumpEvents(), SDL_Delay(10);
    chain->setVsync(false);
    ASSERT_TRUE(chain->resize());
    EXPECT_EQ(chain->width(), 500);
    for (int frame = 0; frame < 8; ++frame) ASSERT_TRUE(show(*chain, *list));
    // Both coordinates lie outside the former 320 by 200, so only a picture of the new size can be
    // blue here.
    EXPECT_EQ(colorOnScreen(450, 250), "0000FF");
}

// As whoever shows pictures does it: the next one is another try.
static bool comesBack(RenderSwapChain& chain, RenderCommandList& list)
{
    for (int tries = 0; tries < 5; ++tries) {
        chain.waitForPresents();
        // What resize() returns isn't needed, since show() alone decides whether this try
        // succeeded.
        if (chain.needsResize()) chain.resize();
        if (show(chain, list)) return true;
    }
    return false;
}

TEST_F(Window, ComesBackWhenItsSurfaceIsLost)
{
    const auto device = RenderDevice::create(window);
    const auto list = device->createCommandList();
    RenderSwapChain* const chain = device->swapChain();
    static const auto ask = vkGetPhysicalDeviceSurfaceCapabilitiesKHR;
    static const auto destroy = vkDestroySurfaceKHR;
    static bool isLost;
    // Assigned on each run, as a static's initializer would run only once. The surface stays lost
    // until one is destroyed, so asking again isn't enough to come back.
    isLost = true;
    const Instead asking(vkGetPhysicalDeviceSurfaceCapabilitiesKHR,
                         PFN_vkGetPhysicalDeviceSurfaceCapabilitiesKHR(
                             [](auto... given) { return isLost ? VK_ERROR_SURFACE_LOST_KHR : ask(given...); }));
    const Instead destroying(vkDestroySurfaceKHR, PFN_vkDestroySurfaceKHR([](auto... given) {
                                 isLost = false;
                                 destroy(given...);
                             }));
    EXPECT_TRUE(comesBack(*chain, *list));
}

TEST_F(Window, HandsOverNoChainTwice)
{
    const auto device = RenderDevice::create(window);
    const auto list = device->createCommandList();
    RenderSwapChain* const chain = device->swapChain();
    static const auto create = vkCreateSwapchainKHR;
    static std::vector<VkSwapchainKHR> handedOver;
    const Instead refusing(vkCreateSwapchainKHR, PFN_vkCreateSwapchainKHR([](auto gpu, auto* info, auto... given) {
                               handedOver.push_back(info->oldSwapchain);
                               // The handle is noted before the count is looked at: the first two
                               // calls see sizes 1 and 2 and fail, the third sees 3 and goes
                               // through.
                               return handedOver.size() < 3 ? VK_ERROR_INITIALIZATION_FAILED : create(gpu, info, given...);
                           }));
    chain->setVsync(false);
    EXPECT_TRUE(comesBack(*chain, *list));
    ASSERT_EQ(handedOver.size(), 3);
    // Vulkan retires the old chain even when making the new one fails, so it may be handed over
    // once, and the retries must pass a null handle.
    EXPECT_TRUE(handedOver[0]);
    EXPECT_FALSE(handedOver[1] || handedOver[2]);
}

// As where a card's driver can draw, but not into windows.
TEST_F(Window, GetsItsPicturesFromAnyGpuThatHasSome)
{
    static std::vector<VkPhysicalDevice> present;
    static std::size_t opened, asked, refusals;
    const auto instance = Instance::create(window);
    ASSERT_TRUE(instance);
    present = listAll<VkPhysicalDevice>(vkEnumeratePhysicalDevices, VkInstance(*instance));
    // Makes two entries whatever the machine has: a single GPU is listed twice and further ones
    // are cut off, to match the count of 2 reported below.
    present.resize(2, present[0]);
    static const auto open = vkCreateDevice;
    static const auto create = vkCreateSwapchainKHR;
    const Instead counted(vkCreateDevice, PFN_vkCreateDevice([](auto... given) { return ++opened, open(given...); }));
    const Instead two(vkEnumeratePhysicalDevices, PFN_vkEnumeratePhysicalDevices([](auto, uint32_t* count, auto* found) {
                          *count = 2;
                          // Callers first ask with a null array to learn the count alone.
                          if (found) std::ranges::copy(present, found);
                          return VK_SUCCESS;
                      }));
    const Instead refusing(vkCreateSwapchainKHR, PFN_vkCreateSwapchainKHR([](auto... given) {
                               return ++asked <= refusals ? VK_ERROR_INITIALIZATION_FAILED : create(given...);
                           }));
    for (refusals = 1; refusals < 5; ++refusals) {
        opened = asked = 0;
        const auto device = RenderDevice::openBest(instance, instance->createSurface());
        ASSERT_TRUE(device) << refusals;
        const auto list = device->createCommandList();
        EXPECT_TRUE(comesBack(*device->swapChain(), *list)) << refusals;
        EXPECT_EQ(asked, refusals + 1);
        // Refusals 1, 2, 3 and 4 should open 1, 2, 2 and 3 devices: two refusals use up a device,
        // and the next request needs another one opened.
        EXPECT_EQ(opened, refusals / 2 + 1) << "each is asked twice, since the window may just get another size";
    }
}
