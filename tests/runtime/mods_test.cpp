/*
 * Checks how mods that fail to open are reported, with a fake context in place of the real scan.
 * The free function scan_mods asks the context for its errors, prints one line for each and then
 * has the context load its configuration.
 */
#include "runtime/mods.h"

#include "base/folders.h"
#include "tests/folder.h"

#include <gtest/gtest.h>

using namespace zarn::mods;

namespace {

struct BrokenMods : ModContext {
    std::vector<ModOpenErrorDetails> scan_mods(const base::Path& folder) override
    {
        return {{folder / "a", "Mod does not exist", ""}, {folder / "b", "Duplicate mod found", "racer"}};
    }
    // Printing to the same captured stream shows that the configuration is loaded after the errors
    // are named.
    void load_mods_config() override { std::printf("list\n"); }
};

}

TEST(Mods, ThatCantBeOpenedAreNamed)
{
    const TestFolder folder;
    base::data_folder = folder.path;
    init_mod_folders();
    // The second call finds the folders already there and must accept that.
    init_mod_folders();
    EXPECT_TRUE(std::filesystem::is_directory(folder.path / "mod_config"));

    set_context(std::make_unique<BrokenMods>());
    testing::internal::CaptureStdout();
    scan_mods();
    const std::string mods = get_mods_folder();
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "Error opening mod " + mods + "/a: Mod does not exist ()\n" +
                                                          "Error opening mod " + mods +
                                                          "/b: Duplicate mod found (racer)\nlist\n");
    // The context is global, so a plain one replaces the fake before other tests run.
    set_context(std::make_unique<ModContext>());
}
