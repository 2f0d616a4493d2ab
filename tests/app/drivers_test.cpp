/*
 * Checks that two graphics drivers draw the game nearly alike. The test plays to four screens and
 * keeps for each the display list with a copy of the game's memory. Then it paints all four with
 * the usual driver and again with another, and counts the pixels that differ. Since both passes
 * work on the same scenes, a difference can't come from the game having run differently.
 */
#include "renderer/record/state.h"
#include "tests/game/played.h"
#include "tests/other_driver.h"
#include "tests/renderer/draw/pixels.h"

using namespace game;
using Vantor::Pixels;

// A list, and all that it names.
struct Scene {
    std::string name;
    miravon::OSTask task;
    std::vector<u8> memory;
};

class Painter : public Vantor::WorkloadSink {
    Vantor::RenderResources resources;
    Vantor::WorkloadRenderer renderer{resources};
    Vantor::Image shown{};

    void finish(Vantor::Workload& workload, const Vantor::SyncInfo&) override
    {
        resources.textures.add(workload);
        EXPECT_TRUE(renderer.draw(workload, {}));
        const auto& pairs = workload.framebufferPairs;
        // A list may draw into several images; the one with the most draw calls is taken for the
        // picture.
        shown = std::ranges::max_element(pairs, {}, &Vantor::FramebufferPair::drawCallCount)->colorImage;
    }

public:
    explicit Painter(rhi::RenderDevice& device) : resources(device, {}, false) {}

    Pixels paint(Scene& scene)
    {
        // The state hands its finished work to this object, so running the list leads to finish,
        // which sets the image that is downloaded below.
        Vantor::State state({scene.memory.data(), u32(scene.memory.size())}, *this);
        // The list names places by address, while the renderer wants offsets into the copied
        // memory.
        const auto physical = [](Ptr<void> place) { return place.address - memory_start; };
        state.resetTask();
        state.setupUcode(physical(scene.task.microcode), physical(scene.task.microcode_data));
        state.runDisplayListHLE(physical(scene.task.data));
        return download(resources,
                        renderer.images.targets.get({shown.address, shown.width, shown.siz, Vantor::RenderTarget::Color}));
    }
};

class Drivers : public Played {
protected:
    std::vector<Scene> scenes;
    std::set<std::string> gpus;

    void see(const std::string& name)
    {
        const std::size_t count = scenes.size();
        host.draw = [this, name, count](const miravon::OSTask& task) {
            // Only the first list after the call is kept. The 16 MB are copied because the game
            // goes on writing to its memory.
            if (scenes.size() == count) scenes.push_back({name, task, {memory, memory + (16 << 20)}});
        };
        ASSERT_TRUE(pass_until([&] { return scenes.size() > count; }, 5)) << name;
    }

    std::vector<Pixels> paint()
    {
        std::vector<Pixels> pictures;
        const auto device = rhi::RenderDevice::create();
        // Without a device there are no pictures and no name is noted, so the check for two names
        // ends the test before a missing picture is used.
        if (!device) return pictures;
        gpus.insert(device->description().name);
        Painter painter(*device);
        for (Scene& scene : scenes) pictures.push_back(painter.paint(scene));
        return pictures;
    }
};

// Small computers have drivers that can do less. Their players see the same game, but for a few specks at edges and far away.
TEST_F(Drivers, ShowTheSameGame)
{
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
    GTEST_SKIP() << "they look at the program alone, which does nothing here that it does nowhere else";
#endif
    play([&] {
        ASSERT_TRUE(reach(state_start_screen, 10));
        pass(1);
        see("title");
        ASSERT_TRUE(walk_to(state_main_menu));
        pass(1);
        see("menu");
    });
    for (const s32 players : {1, 4})
        play([&] {
            ASSERT_TRUE(reach(state_start_screen, 10) && begin_race(players) && reach(state_race_runs, 10));
            pass(2);
            see("race of " + std::to_string(players));
        });
    // A failed ASSERT inside the lambdas leaves only the lambda, so the count is checked here:
    // title, menu, and races of one and four.
    ASSERT_EQ(scenes.size(), 4u);

    const std::vector<Pixels> usual = paint();
    // Must exist before the second paint, which creates its own device and so gets the other
    // driver.
    const OtherDriver driver("/usr/lib/chromium/vk_swiftshader_icd.json");
    const std::vector<Pixels> other = paint();
    // Two different names prove that the driver really changed; otherwise the pictures would be
    // compared with themselves.
    ASSERT_EQ(gpus.size(), 2u) << "install the packages that packages/ lists";
    for (std::size_t i = 0; i < scenes.size(); ++i) {
        const std::vector<Vantor::Color>&colors = usual[i].colors, &others = other[i].colors;
        ASSERT_EQ(colors.size(), others.size());
        std::size_t different = 0;
        for (std::size_t place = 0; place < colors.size(); ++place) {
            int distance = 0;
            for (std::size_t channel = 0; channel < 3; ++channel)
                distance += std::abs(colors[place][channel] - others[place][channel]);
            // The differences of the first three channels are added up: 10, 5 and 1 make 16 and
            // still pass, 17 counts. At 320 x 240 the limit below is 76800 / 40, so fewer than
            // 1920 pixels may differ.
            different += distance > 16;
        }
        EXPECT_LT(different, colors.size() / 40) << scenes[i].name;
    }
}
