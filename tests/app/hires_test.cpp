#include "app/host/game_renderer.h"
#include "base/folders.h"
#include "enhancements/hires/packs.h"
#include "enhancements/scenes.h"
#include "game/core/data/model_file.h"
#include "game/frontend/start_screen.h"
#include "rhi/image_files.h"
#include "settings/settings.h"
#include "tests/game/played.h"
#include "tests/renderer/textures/pack_files.h"

using namespace dravik;
using Vantor::SeenTexture;
using Vantor::WantedImages;

// The start screen, as the program draws it.
class FinerTitle : public Played {
protected:
    const PackFolder folder;
    TexturePacks packs;
    std::vector<SeenTexture> seen;
    WantedImages images;

    void SetUp() override
    {
        Played::SetUp();
        base::data_folder = folder.path;
        hires_font = hires_title = true;
        resolution = Resolution::Double;
        follow_scenes();
    }
    void TearDown() override
    {
        Played::TearDown();
        scene_hook = [](bool) {};
        hires_font = hires_title = false;
        resolution = Resolution::Original;
    }

    // Gives how many of its textures the port wants to see, when the program has started anew.
    std::size_t draw()
    {
        GameRenderer renderer(nullptr, packs);
        seen.clear();
        renderer.get_application().setImageWatcher([this](const WantedImages& wanted, std::vector<SeenTexture> textures) {
            images = wanted;
            std::ranges::move(textures, std::back_inserter(seen));
        });
        for (int frame = 0; frame < 3; ++frame) {
            while (host.display_lists.try_pop()) {}
            while (!host.display_lists.try_pop()) pass(0.02f);
            pass(0.1f);
            while (const auto task = host.display_lists.try_pop()) renderer.send_dl(*task);
        }
        return seen.size();
    }

    void make_packs()
    {
        std::atomic<std::size_t> registered = 0;
        HiresPacks hires([&](std::vector<base::Path> made) {
            registered = made.size();
            packs.trigger_texture_pack_update(std::move(made));
        });
        hires.add(images, seen);
        while (registered < hires_group_count) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
};

TEST_F(FinerTitle, IsMadeOnceAndGivesWayToMods)
{
    play([&] {
        ASSERT_TRUE(reach(game::state_start_screen, 10));
        pass(0.5f);
        ASSERT_GT(draw(), 2u);
        std::set<int> groups;
        std::set<u64> hashes;
        for (const SeenTexture& texture : seen) {
            groups.insert(images[texture.image].group);
            hashes.insert(texture.hash);
        }
        EXPECT_EQ(groups, (std::set<int>{HiresFont, HiresTitle}));

        make_packs();
        EXPECT_EQ(draw(), 0u) << "the packs have them all";

        const u64 hash = *hashes.begin();
        const auto mod = folder.make("mod.vtz", {manifest({entry(hash, "painted")}), {"painted.png", "x"}});
        packs.set_mod_packs({mod.path});
        const Vantor::PackSet set = packs.take_change().value();
        EXPECT_EQ(set.findReplacement(hash)->resolved.path, "painted.png");
        EXPECT_TRUE(set.findReplacement(*hashes.rbegin()));
    });
}

// The console's texture memory only has room for some rows, so a picture comes in strips, and plain ones are one texture.
TEST_F(FinerTitle, HasNoLinesWhereItIsPlain)
{
    play([&] {
        ASSERT_TRUE(reach(game::state_start_screen, 10));
        pass(0.5f);
        const auto title = game::frontend::start_screen_group->picture.as<game::TextureHeader>();
        const s32 pairs_of_texels = title->width * title->height / 2;
        for (s32 i = pairs_of_texels / 2; i < pairs_of_texels; ++i) title->image.as<u32>()[i] = 0x5BBF5BBF;
        ASSERT_GT(draw(), 2u);
        make_packs();

        const auto places = [&](u64 hash) { return std::ranges::count(seen, hash, &SeenTexture::hash); };
        const auto plain = std::ranges::max_element(seen, {}, [&](const SeenTexture& texture) { return places(texture.hash); });
        ASSERT_GT(places(plain->hash), 10);
        const Vantor::PackSet set = packs.take_change().value();
        const auto found = set.findReplacement(plain->hash);
        ASSERT_TRUE(found);
        const auto made = rhi::readImage(found->pack.files->load(found->resolved.path).value());
        for (const u8 texel : made.value().texels) ASSERT_GT(texel, 0x50) << "darker than the sky";
    });
}

TEST_F(FinerTitle, OfTheDemonstrationIsThereWithItsFirstPicture)
{
    play([&] {
        ASSERT_TRUE(reach(game::state_start_screen, 10));
        pass(0.5f);
        const auto use = [&](std::vector<base::Path> ready) { packs.trigger_texture_pack_update(std::move(ready)); };
        HiresPacks(use, base::program_folder() / demonstration_pictures).register_hires_packs();
        EXPECT_EQ(draw(), 0u) << "nothing is left to be made";
    });
}
