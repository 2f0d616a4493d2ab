#include "app/host/game_renderer.h"

#include "settings/settings.h"
#include "tests/game/played.h"
#include "tests/mods/mod_folder.h"
#include "tests/renderer/textures/pack_files.h"

using namespace dravik;

class TexturePackDoor : public testing::Test {
protected:
    const PackFolder folder;
    TexturePacks packs;

    base::Path make(const char* name, const std::vector<std::string>& entries = {}) const
    {
        return folder.make(name, {manifest(entries), {"a.dds", dds(4)}}).path;
    }
    std::string change()
    {
        const auto opened = packs.take_change();
        if (!opened) return "no change";
        std::string names;
        for (const auto& pack : opened->packs())
            names += pack->source.path.filename().string() + (pack->resolved.empty() ? " " : "* ");
        return names;
    }
};

TEST_F(TexturePackDoor, OpensOwnPacksBelowThoseOfMods)
{
    EXPECT_EQ(change(), "no change");
    packs.set_mod_packs({make("z.vtz"), make("m.vxk"), make("a")});
    packs.trigger_texture_pack_update({make("font"), make("title")});
    EXPECT_EQ(change(), "font title z.vtz m.vxk a ");
    EXPECT_EQ(change(), "no change");
}

TEST_F(TexturePackDoor, KeepsAPackUntilItsNewVersionIsCopied)
{
    const std::vector mods{make("a.vtz"), make("new.vtz"), make("z")};
    std::ofstream(mods[1]) << "the first bytes";
    packs.set_mod_packs(mods);
    EXPECT_EQ(change(), "a.vtz z ");
    std::ofstream(mods[0]) << "the first bytes";
    packs.trigger_texture_pack_update({make("font")});
    EXPECT_EQ(change(), "font a.vtz z ");

    make("a.vtz", {entry(1, "a")});
    make("new.vtz", {entry(1, "a")});
    packs.set_mod_packs(mods);
    EXPECT_EQ(change(), "font a.vtz* new.vtz* z ");
}

// One frame of a race is drawn again and again while the game rests. Its pixels come back to the console's memory.
class RepaintedRace : public Played {
protected:
    static constexpr s32 pixel_count = 320 * 218;

    miravon::OSTask frame;
    std::vector<Ptr<u16>> pictures;  // the game's two, one of which the frame is drawn into

    void take_frame()
    {
        while (host.screens.try_pop()) {}
        pass(0.5f);
        std::set<u32> origins;
        while (const auto screen = host.screens.try_pop()) origins.insert(screen->origin);
        for (const u32 origin : origins) pictures.emplace_back(memory_start | origin);
        while (const auto task = host.display_lists.try_pop()) frame = *task;
    }

    // The share of pixels that have red and blue, but no green.
    f32 draw_magenta(GameRenderer& renderer) const
    {
        for (const Ptr<u16> picture : pictures)
            for (s32 i = 0; i < pixel_count; ++i) picture[i] = 0;
        renderer.send_dl(frame);
        s32 count = 0;
        for (const Ptr<u16> picture : pictures)
            for (s32 i = 0; i < pixel_count; ++i) {
                const u16 pixel = picture[i];
                count += pixel >> 11 > 4 && (pixel >> 6 & 31) == 0 && (pixel >> 1 & 31) > 4;
            }
        return f32(count) / pixel_count;
    }
};

TEST_F(RepaintedRace, ShowsWhatAModPaintedOverItsDumpedTexturesWhileThatIsEnabled)
{
    const ModFolder folder;
    play([&] {
        ASSERT_TRUE(reach(game::state_start_screen, 10));
        ASSERT_TRUE(begin_race(1));
        take_frame();
        TexturePacks packs;
        copy_frames_to_ram = true;
        GameRenderer renderer(nullptr, packs);
        copy_frames_to_ram = false;
        ASSERT_EQ(renderer.get_setup_result(), miravon::renderer::SetupResult::Success);

        const PackFolder dump;
        renderer.get_application().dumpTextures(dump.path);
        EXPECT_LT(draw_magenta(renderer), 0.01f);

        std::string magenta;
        for (int i = 0; i < 128 * 128; ++i) magenta += little_endian(0xFFFF00FF, 4);
        PackFiles files;
        std::vector<std::string> entries;
        for (const base::Path& file : std::filesystem::directory_iterator(dump.path)) {
            if (file.extension() != ".tmem") continue;
            files.push_back({file.stem().string() + ".dds", dds(128, magenta)});
            entries.push_back(entry(std::stoull(file.stem(), nullptr, 16), "", preloads));
        }
        files.push_back(manifest(entries));
        folder.write(folder.mods, {{"paint.vtz", zip_of(files)}});
        zarn::mods::ModContext mods({"dravik"}, std::bind_front(&TexturePacks::set_mod_packs, &packs));
        mods.scan_mods();
        ASSERT_TRUE(mods.load_mods("dravik", "", 0x81000000));
        EXPECT_GT(draw_magenta(renderer), 0.3f);

        // The GPU's resources are made anew for another precision.
        precision = Precision::High;
        EXPECT_GT(draw_magenta(renderer), 0.3f);

        mods.enable_mod("paint", false);
        EXPECT_LT(draw_magenta(renderer), 0.01f);
        mods.enable_mod("paint", true);
        EXPECT_GT(draw_magenta(renderer), 0.3f);
    });
}
