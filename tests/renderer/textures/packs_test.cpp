#include "renderer/textures/low_mip_cache.h"
#include "renderer/textures/replacement_pool.h"
#include "tests/gpu.h"
#include "tests/output_of.h"
#include "tests/renderer/textures/pack_files.h"

#include <fnmatch.h>
#include <random>
#include <sys/stat.h>

namespace Vantor {

using Method = ZippedFile::Method;
using Operation = ReplacementOperation;
using Shift = ReplacementShift;

class Packs : public testing::Test {
protected:
    const PackFolder folder;
    PackSet packs;

    void load(const std::vector<TexturePackSource>& sources) { ASSERT_TRUE(packs.loadReplacementDirectories(sources)); }
    std::string pathOf(uint64_t hash) const
    {
        const auto match = packs.findReplacement(hash);
        return match ? match->resolved.path : "none";
    }
};

TEST_F(Packs, HaveTheFilesThatOtherToolsSee)
{
    const PackFiles files{{"a.png", "one"}, {"deep/er/b.dds", std::string(9000, 'x')}, {"z", dds(8), Method::Zstandard}};
    const TexturePackSource loose = folder.make("loose", files), ours = folder.make("ours.vtz", files);
    const std::string there = "cd " + loose.path.string() + " && ";
    output_of(there + "zip -qr ../zip.zip . && /usr/bin/python3 -m zipfile -c ../python.zip .");
    for (const auto& source : {loose, ours, {folder.path / "zip.zip"}, {folder.path / "python.zip"}}) {
        const auto system = openFileSystem(source);
        std::vector<std::string> names = system->list();
        std::ranges::sort(names);
        EXPECT_EQ(names, (std::vector<std::string>{"a.png", "deep/er/b.dds", "z"})) << source.path;
        for (const ZippedFile& file : files) EXPECT_EQ(base::text_of(system->load(file.name).value()), file.content);
        EXPECT_FALSE(system->find("deep"));
        EXPECT_FALSE(system->load("a.png", 2));
    }
}

TEST_F(Packs, AreAFolderOfAnArchive)
{
    const PackFiles files{
        {"pack/a", "old"}, {"./pack\\in\\b", ""}, {"packed/c", ""}, {"pack/d", "", Method(12)}, {"pack/a", "new"}};
    const auto system = openFileSystem({folder.make("a.zip", files).path, "pack"});
    EXPECT_EQ(system->list(), (std::vector<std::string>{"a", "in/b"}));
    EXPECT_EQ(base::text_of(system->load("a").value()), "new");
}

TEST_F(Packs, MayBeWrittenOverWhileTheyAreOpen)
{
    const auto system =
        openFileSystem(folder.make("a.vtz", {{"first", std::string(100'000, 'x'), Method::Stored}, {"last", "x"}}));
    EXPECT_TRUE(system->load("last"));
    folder.make("a.vtz", {{"first", "y"}});
    EXPECT_FALSE(system->load("first"));
    EXPECT_FALSE(system->load("last"));
}

TEST_F(Packs, FindTheFilesOfTheirEntries)
{
    const std::string outside = folder.make("outside", {{"secret.png", "x"}}).path / "secret.png";
    const std::pair<std::string, std::string> cases[] = {
        {"both.png", "both.dds"},
        {"./in\\\\one.DDS", "in/one.png"},
        {"in/one", "in/one.png"},
        {"odd.x", "odd.x.png"},
        {"capital.PNG", "capital.PNG"},
        {"missing", "none"},
        {"../outside/secret.png", "none"},
        {"in/../../outside/secret", "none"},
        {outside, "none"},
        {"odd.x.png\\u0000", "none"},
    };
    std::vector<std::string> entries;
    for (const auto& [written, expected] : cases) entries.push_back(entry(entries.size(), written));
    entries.insert(entries.end(), {entry(100, "missing"), entry(100, "odd.x"), entry(100, "both"), entry(0xABC, ""),
                                   entry(0xDEF, ""), R"({"path": 5})", "[]", entry(101, "both")});
    PackFiles files{manifest(entries)};
    for (const char* name : {"both.png", "both.dds", "in/one.png", "odd.x.png", "capital.PNG", "in/0000000000000ABC.v5.DDS",
                             "0000000000000def.jpg", "../outside/secret.png"})
        files.push_back({name, "x"});

    for (const char* name : {"loose", "packed.vtz"}) {
        load({folder.make(name, files)});
        for (uint64_t i = 0; i < std::size(cases); ++i) EXPECT_EQ(pathOf(i), cases[i].second) << name << ' ' << cases[i].first;
        EXPECT_EQ(pathOf(100), "odd.x.png") << "the first that has a file";
        EXPECT_EQ(pathOf(0xABC), "in/0000000000000ABC.v5.DDS");
        EXPECT_EQ(pathOf(0xDEF), "none");
        EXPECT_EQ(pathOf(101), "both.dds") << "behind broken entries";
    }
}

TEST_F(Packs, FollowTheirFiltersAndNamingScheme)
{
    const auto named = [](int hash, const std::string& key, const std::string& more = "") {
        return R"({"hashes": {"vantorv1": ")" + std::to_string(hash) + R"(", "rice": ")" + key + "\"}" + more + '}';
    };
    const std::string rules = R"(, "configuration": {"autoPath": "rice", "hashVersion": 5},
        "operationFilters": [{"wildcard": "hud\\*", "operation": "stall"}, {"wildcard": "*_all*", "operation": "preload"}],
        "shiftFilters": [{"wildcard": "hud/*"}])";
    load({folder.make(
        "pack", {manifest({named(1, "a#0"), named(2, "b"), named(3, "c_2"), named(4, "c_2", stalls), named(5, "d")}, rules),
                 {"hud/G#A#0_rgb.png", "x"},
                 {"hud/G#B_all.png", "x"},
                 {"G#C_2_rgb.png", "x"},
                 {"G_#D.png", "x"},
                 {"z/._G#B_all.png", "a Mac's notes"}})});
    const std::pair<Operation, Shift> expected[] = {{Operation::Stall, Shift::Half},
                                                    {Operation::Preload, Shift::Half},
                                                    {Operation::Stream, Shift::None},
                                                    {Operation::Stall, Shift::None}};
    for (uint64_t hash = 1; hash <= 4; ++hash) {
        const ReplacementResolvedPath& resolved = packs.findReplacement(hash).value().resolved;
        EXPECT_EQ(std::pair(resolved.operation, resolved.shift), expected[hash - 1]) << hash;
    }
    EXPECT_EQ(pathOf(5), "none");
}

TEST(Wildcards, AgreeWithTheCLibrary)
{
    std::minstd_rand random;
    const auto word = [&](std::string_view letters) {
        std::string text(random() % 7, 0);
        for (char& letter : text) letter = letters[random() % letters.size()];
        return text;
    };
    for (int i = 0; i < 20'000; ++i) {
        const std::string wildcard = word("ab/**?"), path = word("aab/*");
        ASSERT_EQ(matchesWildcard(wildcard, path), fnmatch(wildcard.c_str(), path.c_str(), FNM_NOESCAPE) == 0)
            << wildcard << ' ' << path;
    }
}

TEST(Manifests, AreWrittenInTheNewestLayout)
{
    const ReplacementDatabase old = ReplacementDatabase::load(R"({"configuration": {}, "extraFiles": ["é"], "unknown": 1,
        "shiftFilters": [{"wildcard": "a\\*", "shift": "HALF"}], "operationFilters": [{}],
        "textures": [{"hashes": {"vantorv1": "1", "vantor": "2"}, "operation": 7}, {"path": "b", "shift": "half"}]})");
    const TestFolder folder;
    ASSERT_TRUE(base::write_file_safely(folder.path / "json", old.save().value()));
    EXPECT_EQ(output_of("jq -c . " + (folder.path / "json").string()).str(),
              R"({"configuration":{"autoPath":"vantor","configurationVersion":3,"defaultOperation":"stream",)"
              R"("defaultShift":"none","hashVersion":1},"extraFiles":["é"],)"
              R"("operationFilters":[{"operation":"stream","wildcard":""}],"shiftFilters":[{"shift":"none","wildcard":"a/*"}],)"
              R"("textures":[{"hashes":{"rice":"","vantor":"2"},"operation":"preload","path":""},)"
              R"({"hashes":{"rice":"","vantor":""},"path":"b","shift":"half"}]})"
              "\n");
    EXPECT_EQ(ReplacementDatabase::load("{}").config.defaultShift, Shift::Half);
    EXPECT_EQ(ReplacementDatabase::load(R"({"configuration": {"configurationVersion": 7}})").config.defaultShift, Shift::Half);
}

TEST_F(Packs, WinByTheirOrder)
{
    const auto pack = [&](const std::string& name, const ZippedFile& list) {
        return folder.make(name, {list, {name + ".png", "x"}});
    };
    const auto first = pack("first", manifest({entry(1, "first"), entry(2, "first")}));
    const auto second = pack("second.any", {"VANTOR.json", manifest({entry(1, "second.any")}).content});
    const auto foreign = pack("foreign", manifest({entry(1, "foreign")}, R"(, "configuration": {"hashVersion": 4})"));
    const std::string nested = std::string(200'000, '[') + std::string(200'000, ']');
    load({first, second, foreign, pack("cut", {packDatabaseName, "{"}), pack("deep", manifest({nested})),
          pack("bare", {"readme", ""})});
    EXPECT_EQ(pathOf(1), "second.any.png");
    EXPECT_EQ(pathOf(2), "first.png");

    ASSERT_EQ(mkfifo((folder.path / "pipe").c_str(), 0600), 0);
    for (const char* wrong : {"missing", "pipe", "first/first.png"}) {
        load({second, first});
        EXPECT_EQ(pathOf(1), "first.png");
        EXPECT_FALSE(packs.loadReplacementDirectories({first, {folder.path / wrong}, second}));
        EXPECT_EQ(pathOf(1), "second.any.png") << "without the one that can't be opened";
    }
}

TEST_F(Packs, AreEditedAndSaved)
{
    const auto source =
        folder.make("pack", {manifest({entry(1, "a"), entry(1, "b"), entry(2, ""), entry(3, "gone"), entry(4, "a")}),
                             {"a.dds", dds(4)},
                             {"b.dds", dds(4)},
                             {"in/c.dds", dds(4)},
                             {"d.dds.png", dds(4)},
                             {"broken.png", "x"}});
    load({source});
    const PackSet before = packs;
    EXPECT_TRUE(packs.setReplacement(1, "in\\c.dds", Shift::Half));
    EXPECT_TRUE(packs.setReplacement(4, "d.dds.png", Shift::Auto));
    for (const char* wrong : {"broken.png", "missing.png", "../pack/a.dds"})
        EXPECT_FALSE(packs.setReplacement(1, wrong, Shift::Auto));
    packs.setDefaultShift(Shift::None);
    packs.setDefaultOperation(Operation::Stall);
    packs.setReplacementOperation(4, Operation::Preload);
    packs.setReplacementShift(5, Shift::Half);
    packs.removeUnusedEntries();
    EXPECT_EQ(before.findReplacement(1)->resolved.path, "a.dds");

    for (const char* when : {"edited", "loaded anew"}) {
        const auto &one = packs.findReplacement(1).value().resolved, &four = packs.findReplacement(4).value().resolved;
        EXPECT_EQ(std::tie(one.path, one.operation, one.shift), std::tuple("in/c.dds", Operation::Stall, Shift::Half)) << when;
        EXPECT_EQ(std::tie(four.path, four.operation, four.shift), std::tuple("d.dds.png", Operation::Preload, Shift::None))
            << when;
        EXPECT_EQ(packs.packs()[0]->database.textures.size(), 3u) << when;
        EXPECT_TRUE(packs.saveReplacementDatabase());
        packs = {};
        load({source});
    }
}

TEST_F(Packs, AreNotSavedOverWhatCouldNotBeRead)
{
    const auto sound = folder.make("sound", {manifest({})});
    for (const std::string text : {"{", R"({"textures": [5]})", R"({"configuration": {"hashVersion": 6}})"}) {
        load({sound});
        load({folder.make("pack", {{packDatabaseName, text}})});
        EXPECT_FALSE(packs.saveReplacementDatabase());
        EXPECT_EQ(base::read_file(folder.path / "pack" / packDatabaseName), text);
    }
    load({folder.make("new", {{"a.dds", dds(4)}})});
    EXPECT_TRUE(packs.saveReplacementDatabase());
    const auto large = folder.make("large", {{packDatabaseName, ""}});
    std::filesystem::resize_file(large.path / packDatabaseName, 200 << 20);
    load({large});
    EXPECT_FALSE(packs.saveReplacementDatabase());
    load({sound, sound});
    EXPECT_FALSE(packs.saveReplacementDatabase());
}

TEST(LowMipCache, IsReadWholeOrNotAtAll)
{
    std::string file;
    add_low_mip(file, "in\\a", 1, "old!");
    add_low_mip(file, "b", 2, "0123456789abcdef");
    add_low_mip(file, "in/a", 1, "new!");
    const LowMips read = readLowMipCache(base::bytes_of(file)).value();
    const auto texels = [&](const char* path) { return std::string(read.at(path).texels.begin(), read.at(path).texels.end()); };
    EXPECT_EQ(texels("b"), "0123456789abcdef");
    EXPECT_EQ(texels("in/a"), "new!");

    EXPECT_FALSE(readLowMipCache(base::bytes_of(file).first(file.size() - 1)));
    constexpr std::size_t second = 768, pitch = 8;
    for (std::size_t word = 0; word <= pitch; ++word) {
        std::string wrong = file;
        wrong.replace(second + 4 * word, 4, "\xFF\xFF\xFF\xFF");
        EXPECT_FALSE(readLowMipCache(base::bytes_of(wrong))) << word;
    }
}

// While it lives, no thread but the test's own gets a texture from the GPU.
class HeldWorkers {
    inline static std::atomic<bool> is_held, has_caught_one;
    inline static std::thread::id own;
    inline static PFN_vkCreateImage create;

    static VkResult createLater(VkDevice device, const VkImageCreateInfo* info, const VkAllocationCallbacks* callbacks,
                                VkImage* image)
    {
        if (is_held && std::this_thread::get_id() != own) {
            has_caught_one = true;
            has_caught_one.notify_all();
            is_held.wait(true);
        }
        return create(device, info, callbacks, image);
    }

public:
    static void prepare()  // before there are workers
    {
        if (vkCreateImage != createLater) create = std::exchange(vkCreateImage, createLater);
    }
    HeldWorkers()
    {
        own = std::this_thread::get_id();
        has_caught_one = false;
        is_held = true;
    }
    ~HeldWorkers()
    {
        is_held = false;
        is_held.notify_all();
    }
    void waitForOne() const { has_caught_one.wait(false); }
};

// Its pictures are told apart by their sizes.
class Pool : public OnGpu {
protected:
    static constexpr uint64_t bytes_of_16 = 16 * 16 * 4;

    const PackFolder folder;
    PackSet packs;
    std::optional<ReplacementPool> pool;

    void SetUp() override
    {
        OnGpu::SetUp();
        HeldWorkers::prepare();
        pool.emplace(*device);
    }
    void load(const std::vector<TexturePackSource>& sources)
    {
        ASSERT_TRUE(packs.loadReplacementDirectories(sources));
        pool->setPacks(packs);
    }
    uint32_t sizeOf(uint64_t hash)
    {
        const Replacement replacement = pool->find(hash);
        return replacement.texture ? replacement.texture->colors->width : 0;
    }
    bool becomes(uint64_t hash, uint32_t size)
    {
        for (int tries = 0; tries < 10'000 && sizeOf(hash) != size; ++tries)
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        return sizeOf(hash) == size;
    }
    TexturePackSource makeFour(const std::string& operation)
    {
        PackFiles files{
            manifest({entry(0, "0", operation), entry(1, "1", operation), entry(2, "2", operation), entry(3, "3", operation)})};
        for (const char* name : {"0.dds", "1.dds", "2.dds", "3.dds"}) files.push_back({name, dds(16)});
        return folder.make("four.vtz", files);
    }
};

TEST_F(Pool, StreamsBehindLowMipsAndMakesNobodyWait)
{
    std::string lowMips;
    add_low_mip(lowMips, "a.dds", 2);
    load({folder.make("pack.vtz",
                      {manifest({entry(1, "a"), entry(2, "a"), entry(3, "b"), entry(4, "c", stalls), entry(5, "d", preloads)}),
                       {lowMipCacheName, lowMips},
                       {"a.dds", dds(8)},
                       {"b.dds", dds(9)},
                       {"c.dds", dds(10)},
                       {"d.dds", dds(16)}})});
    EXPECT_EQ(pool->getStatistics().cached, bytes_of_16 + 2 * 2 * 4);
    {
        const HeldWorkers held;
        EXPECT_EQ(sizeOf(1), 2u);
        held.waitForOne();
        EXPECT_EQ(std::vector({sizeOf(1), sizeOf(2), sizeOf(3), sizeOf(4), sizeOf(5), sizeOf(6)}),
                  std::vector({2u, 2u, 0u, 10u, 16u, 0u}));
    }
    EXPECT_TRUE(becomes(1, 8) && becomes(3, 9));
    EXPECT_EQ(pool->find(1).texture, pool->find(2).texture);
    pool->setEnabled(false);
    EXPECT_EQ(sizeOf(1), 0u);
    load({});
    EXPECT_EQ(pool->getStatistics().cached, 0u);
}

TEST_F(Pool, ThrowsAwayWhatComesForAPackThatHasLeft)
{
    load({folder.make("old.vtz", {manifest({entry(1, "a")}), {"a.dds", dds(8)}})});
    {
        const HeldWorkers held;
        EXPECT_EQ(sizeOf(1), 0u);
        held.waitForOne();
        load({folder.make("new.vtz", {manifest({entry(1, "a", stalls)}), {"a.dds", dds(16)}})});
    }
    while (pool->getStatistics().averageLoadTime.count() == 0) std::this_thread::yield();  // it comes, and took its time
    EXPECT_EQ(sizeOf(1), 16u);
    EXPECT_EQ(pool->getStatistics().cached, bytes_of_16);
    load({});
    EXPECT_EQ(pool->getStatistics().cached, 0u);
}

TEST_F(Pool, KeepsThePicturesOfAPackUntilItsFilesChange)
{
    const auto source = folder.make("pack", {manifest({entry(1, "in/a", stalls)}), {"in/a.dds", dds(8)}});
    load({source});
    const auto texture = pool->find(1).texture;
    load({makeFour(preloads), source});
    EXPECT_EQ(pool->find(1).texture, texture);
    load({folder.make("pack", {manifest({entry(1, "in/a", stalls), entry(2, "b", stalls)}), {"b.dds", dds(10)}})});
    EXPECT_EQ(sizeOf(2), 10u);
    EXPECT_EQ(pool->find(1).texture, texture) << "although the pack has more now";
    load({folder.make("pack", {{"in/a.dds", dds(9)}})});
    EXPECT_EQ(sizeOf(1), 9u);
    load({});
    EXPECT_EQ(pool->getStatistics().cached, 0u);
}

TEST_F(Pool, LosesOnlyTheTextureOfABrokenFile)
{
    const std::string sound = dds(8);
    PackFiles files{{"0.dds", sound.substr(0, 200)},
                    {"1.dds", sound, Method::Deflate, 0xFFFFFFF0},
                    {"2.dds", sound, Method::Deflate, 1000},
                    {"3.png", "\x89PNG and no more"},
                    {"4.dds", ""},
                    {"5.dds", dds(60'000, "four")},
                    {"6.dds", sound}};
    const uint64_t count = files.size();
    files.push_back({lowMipCacheName, "LOMC"});
    for (const std::string& operation : {preloads, stalls}) {
        std::vector<std::string> entries;
        for (uint64_t i = 0; i < count; ++i) entries.push_back(entry(i, std::to_string(i), operation));
        files.push_back(manifest(entries));
        load({});
        load({folder.make("pack.vtz", files)});
        for (uint64_t i = 0; i < count; ++i) pool->find(i);
        for (uint64_t i = 0; i < count; ++i) EXPECT_EQ(sizeOf(i), i + 1 == count ? 8u : 0u) << i << operation;
    }
}

TEST_F(Pool, CountsTheAlphaThatATextureGets)
{
    std::string file = dds(1, std::string(20 + 3 * sizeof(float), 0));  // a newer header, and one texel
    file.replace(80, 8, std::string("\4\0\0\0DX10", 8));
    file[128] = 6;  // three floats
    file[132] = 3;  // flat
    load({folder.make("pack.vtz", {manifest({entry(1, "a", preloads)}), {"a.dds", file}})});
    EXPECT_EQ(sizeOf(1), 1u);
    EXPECT_EQ(pool->getStatistics().cached, 4 * sizeof(float));
}

TEST_F(Pool, DropsWhatWasNotDrawnForTheLongest)
{
    load({makeFour(stalls)});
    pool->setTexturePoolLimit(2 * bytes_of_16);
    uint64_t ids[4];
    for (const uint64_t hash : {2, 0, 3, 1}) ids[hash] = pool->find(hash).texture->id;
    uint64_t workload = 0;
    for (const uint64_t hash : {1, 3, 0, 2}) {
        pool->evict(++workload);
        pool->find(hash);
    }
    EXPECT_EQ(pool->getStatistics().cached, 4 * bytes_of_16) << "all are in sight";

    pool->evict(100);
    EXPECT_EQ(pool->getStatistics().cached, 2 * bytes_of_16);
    EXPECT_EQ(pool->getStatistics().used, 0u);
    for (uint64_t hash = 0; hash < 4; ++hash) EXPECT_EQ(pool->find(hash).texture->id == ids[hash], hash % 2 == 0) << hash;
}

TEST_F(Pool, KeepsPreloadsAndStreamsThoseAboveTheLimit)
{
    const auto source = makeFour(preloads);
    load({source});
    pool->setTexturePoolLimit(0);
    pool->evict(100);
    EXPECT_EQ(pool->getStatistics().used, 4 * bytes_of_16);

    load({});
    load({source});
    for (const uint64_t workload : {200, 300}) {
        pool->evict(workload);
        EXPECT_EQ(pool->getStatistics().cached, 0u);
        {
            const HeldWorkers held;
            EXPECT_EQ(sizeOf(2), 0u) << "drawing waits for it";
        }
        EXPECT_TRUE(becomes(2, 16));
    }
}

}
