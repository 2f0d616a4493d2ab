/*
 * Follows textures from the game's memory to replacement packs on disk. The first test checks the
 * upscaler alone. The Hires tests hand textures to HiresPacks, wait for its callback to announce
 * the packs, and then load them from the folder as the renderer's PackSet does. The last test
 * builds a title screen in the console's memory and checks at which address its picture is found.
 */
#include "enhancements/hires/packs.h"

#include "base/folders.h"
#include "enhancements/hires/images.h"
#include "game/core/data/model_file.h"
#include "game/core/game_state.h"
#include "game/core/graphics_commands.h"
#include "game/frontend/start_screen.h"
#include "renderer/textures/pack_set.h"
#include "rhi/image_files.h"
#include "settings/settings.h"
#include "tests/console.h"
#include "tests/folder.h"

#include <condition_variable>
#include <fstream>
#include <gmock/gmock.h>

using namespace dravik;
using namespace Vantor;

namespace {

class Hires : public testing::Test {
protected:
    const TestFolder folder;
    // Guards the two values that the callback changes, since it may come from another thread than
    // the test's.
    std::mutex mutex;
    std::condition_variable changed;
    std::optional<std::vector<base::Path>> registered;
    int registrations = 0;
    std::optional<HiresPacks> packs;

    void SetUp() override
    {
        // Has to be set before start(), so that the packs are made in the test's folder.
        base::data_folder = folder.path;
        hires_font = hires_title = true;
        resolution = Resolution::OfWindow;
        start();
    }
    void TearDown() override
    {
        hires_font = hires_title = false;
        resolution = Resolution::Original;
    }

    void start()
    {
        // Also serves as a restart: the old packs are destroyed before the new ones are created,
        // and just the files remain.
        packs.emplace([this](std::vector<base::Path> now) {
            const std::lock_guard lock(mutex);
            registered = std::move(now);
            ++registrations;
            changed.notify_all();
        });
    }

    // The packs that were told of last, when there is news.
    std::size_t wait()
    {
        std::unique_lock lock(mutex);
        EXPECT_TRUE(changed.wait_for(lock, std::chrono::seconds(20), [this] { return registered.has_value(); }));
        // Takes the news away, so the next wait() needs a new callback. If none came in time, the
        // count is 0.
        return std::exchange(registered, {}).value_or(std::vector<base::Path>()).size();
    }
    std::size_t register_now()
    {
        packs->register_hires_packs();
        return wait();
    }

    // What replaces a texture.
    std::optional<rhi::Image> find(u64 hash) const
    {
        PackSet loaded;
        // The font's pack comes first, and a match there returns before the title's is opened. A
        // test that blocks the title's folder relies on this order.
        for (const char* pack : {"hires_font/v5", "hires_title/v5/pack"}) {
            EXPECT_TRUE(loaded.loadReplacementDirectories({{folder.path / pack}}));
            if (const auto match = loaded.findReplacement(hash))
                return rhi::readImage(*match->pack.files->load(match->resolved.path));
        }
        return {};
    }
};

// A white disc whose surroundings are red, but can't be seen.
Picture disc()
{
    // The middle lies between texels 7 and 8, which are at -1 and 1 in these units.
    constexpr s32 size = 16, middle = 15, radius = 11;  // in halves of a texel
    Picture picture(size, size);
    for (s32 i = 0; i < size * size; ++i) {
        const s32 x = 2 * (i % size) - middle, y = 2 * (i / size) - middle;
        picture.texels[std::size_t(i)] =
            x * x + y * y < radius * radius ? TexelColor{255, 255, 255, 255} : TexelColor{255, 0, 0, 0};
    }
    return picture;
}

}

TEST(Upscaler, MakesSmoothEdgesWithoutTheColourBehindThem)
{
    const Picture fine = upscale(disc());
    ASSERT_EQ(fine.width, 64u);
    f64 worst = 0;
    for (u32 y = 0; y < fine.height; ++y)
        for (u32 x = 0; x < fine.width; ++x) {
            const auto& [red, green, blue, alpha] = fine.at(x, y);
            // Plain filtering would mix the hidden red into the edge and pull green down there.
            EXPECT_TRUE(alpha == 0 || green > 250) << x << ' ' << y;
            const f64 distance = std::hypot(x - 31.5, y - 31.5);
            // Half-covered pixels mark the edge. The radius of 5.5 texels becomes 22 at four times
            // the size, around the middle at 31.5.
            if (alpha > 100 && alpha < 155) worst = std::max(worst, std::abs(distance - 22));
        }
    EXPECT_LT(worst, 1.5) << "the edge is round";
}

// The strips of an image become parts of one picture; glyphs are pictures of their own.
TEST_F(Hires, AreMadeOfWholeImagesAndSingleGlyphs)
{
    const Picture whole = disc();
    // A part is given by its first and last texel, both included: columns 0 to 6 and 7 to 15 make
    // glyphs 7 and 9 wide.
    const WantedImages images{{.width = 16, .height = 16, .group = HiresTitle},
                              {.width = 16, .height = 16, .parts = {{0, 0, 6, 15}, {7, 0, 15, 15}}, .group = HiresFont}};
    packs->add(images, {{1, 0, 0, 0, 16, 9, whole.cut(0, 0, 16, 9).texels},
                        {2, 0, 0, 9, 16, 7, whole.cut(0, 9, 16, 7).texels},
                        {3, 1, 0, 0, 16, 16, whole.texels}});
    // The two packs may be announced one after the other.
    while (wait() < 2) {}

    const auto texels_of = [](const Picture& picture) {
        const u8* const first = picture.texels.data()->data();
        return std::vector<u8>(first, first + picture.texels.size() * 4);
    };
    // The strips must equal cuts from the enlarged whole, rows 0 to 35 and 36 to 63. Had they been
    // enlarged one by one, a seam would show between them.
    const Picture fine = upscale(whole);
    EXPECT_EQ(find(1).value().texels, texels_of(fine.cut(0, 0, 64, 36)));
    EXPECT_EQ(find(2).value().texels, texels_of(fine.cut(0, 36, 64, 28)));
    // The glyphs are the opposite case: each is enlarged alone, so that its neighbour doesn't
    // bleed into it. They take 28 and 36 columns of the 64.
    Picture glyphs(64, 64);
    glyphs.paste(upscale(whole.cut(0, 0, 7, 16)), 0, 0);
    glyphs.paste(upscale(whole.cut(7, 0, 9, 16)), 28, 0);
    EXPECT_EQ(find(3).value().texels, texels_of(glyphs));

    start();
    EXPECT_EQ(register_now(), 2u) << "they are there at the next start";
    resolution = Resolution::Original;
    EXPECT_EQ(register_now(), 0u) << "its pixels are too few for them";
    downsampling = 4;
    EXPECT_EQ(register_now(), 2u);
    downsampling = 0;
    resolution = Resolution::Double;
    hires_title = false;
    EXPECT_EQ(register_now(), 1u);

    registrations = 0;
    // 3 is already on disk from above and 4 is new, so just one of them may lead to a callback.
    for (const u64 hash : {3, 4}) packs->add(images, {{hash, 1, 0, 0, 16, 16, whole.texels}});
    wait();
    EXPECT_EQ(registrations, 1) << "what is there is not made again";
}

TEST_F(Hires, AreMissedOnlyWhereTheyCantBeKept)
{
    std::ofstream(folder.path / "hires_title") << "in the way";
    const WantedImages images{{.width = 1, .height = 1, .group = HiresTitle}, {.width = 1, .height = 1, .group = HiresFont}};
    testing::internal::CaptureStderr();
    // Hashes 1 to 4 belong to the title, whose folder can't be made, and 5 to the font. Four
    // failures must give a single line and leave the font's pack alone.
    for (u64 hash = 1; hash < 6; ++hash) packs->add(images, {{hash, hash == 5, 0, 0, 1, 1, {{}}}});
    EXPECT_EQ(wait(), 1u);
    const std::string said = testing::internal::GetCapturedStderr();
    EXPECT_EQ(std::ranges::count(said, '\n'), 1) << said;
    EXPECT_TRUE(find(5));
}

TEST_F(Console, TitlesAreFoundByTheirPixelsAlsoBehindADisplayList)
{
    using namespace game;
    const Global<HudElement> element{free_memory};
    const Global<TextureHeader> image{free_memory + 0x100};
    const Global<GraphicsCommand[3]> list{free_memory + 0x200};
    state_flags = state_start_screen;
    frontend::start_screen_group = address_of(element);
    element->image_name = address_of(image->name);
    element->picture = address_of(image);
    image->width = image->height = 16;
    // The address is filled in below. The sync before it makes the search go past the first
    // command.
    list[0] = gfx::sync;
    list[1] = gfx::set_image(nullptr, 0, 16);
    list[2] = gfx::end;

    // The option is on just for the search, and 0 stands for nothing found.
    const auto found_at = [] {
        hires_title = true;
        const auto images = find_hires_images();
        hires_title = false;
        return images ? images->front().address : 0;
    };
    image->image = list;
    for (const u32 named : {0x00201000, 0x06201000}) {  // with a segment, too
        list[1].low = named;
        EXPECT_EQ(found_at(), 0x201000u) << std::hex << named;
    }
    // Now the header points to pixels and not to a list. Here just the top bit may go: dropping
    // the whole top byte, as with a segment, would turn 81201000 into 201000.
    image->flags = image_is_pixels;
    image->image = Ptr<void>(0x81201000);
    EXPECT_EQ(found_at(), 0x1201000u) << "a mod's own picture lies behind the console's memory";
}
