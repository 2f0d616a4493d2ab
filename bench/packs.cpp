// How fast a zip of 10,000 textures is listed, beside unzip; and what the thread that records loses when packs change, and while
// pictures are streamed.

#include "bench/report.h"
#include "bench/time.h"
#include "renderer/textures/replacement_pool.h"
#include "tests/renderer/textures/pack_files.h"

#include <random>

using namespace Vantor;

// Times three things with packs that it makes itself: listing a large zip, handing a large pack to
// a ReplacementPool, and the frames in which pictures are still arriving. The first two take the
// fastest of several runs, but streaming keeps every frame's time, as its worst frame matters too.
// Listing needs no device and comes first, so its figures are reported even where none can be
// created.
constexpr int runs = 11;

// Spreads the pictures over twenty folders by their hash, so that 43 lies in track3, and names
// each in the manifest, which has to come last because it is made of all entries. The file is
// named by the count: a second pack of the same count in this folder has the same name.
static TexturePackSource make_pack(const PackFolder& folder, uint64_t count, const std::string& picture)
{
    PackFiles files;
    std::vector<std::string> entries;
    for (uint64_t hash = 0; hash < count; ++hash) {
        files.push_back({"track" + std::to_string(hash % 20) + '/' + hashToString(hash) + ".dds", picture});
        entries.push_back(entry(hash, files.back().name));
    }
    files.push_back(manifest(entries));
    return folder.make(std::to_string(count) + ".vtz", files);
}

static void measure_listing(const PackFolder& folder)
{
    const TexturePackSource pack = make_pack(folder, 10'000, dds(16));
    // With exec the shell becomes unzip instead of starting another process for it.
    const std::string unzip = "exec unzip -Z1 " + pack.path.string() + " > /dev/null";
    const double ours = fastest(runs, [&] { openFileSystem(pack)->list(); });
    const double others = fastest(runs, [&] { std::ignore = std::system(unzip.c_str()); });
    report("listing 10,000 textures", ours, "ms", at_most(1, "unzip", others));
    const double loading = fastest(runs, [&] { PackSet().loadReplacementDirectories({pack}); });
    report("the same as a pack, with its manifest", loading, "ms");
}

static void measure_change(const PackFolder& folder, rhi::RenderDevice& device)
{
    PackSet packs;
    packs.loadReplacementDirectories({make_pack(folder, 10'000, dds(16))});
    ReplacementPool pool(device);
    pool.setPacks(packs);
    report("frame's loss when another pack than it changes", fastest(runs, [&] { pool.setPacks(packs); }), "ms");
}

// Each frame asks for all pictures, until they have come.
static void measure_streaming(const PackFolder& folder, rhi::RenderDevice& device)
{
    constexpr uint32_t count = 64, size = 1024;
    std::string texels(size * size * 4, 0);
    std::minstd_rand random;
    // The generator has its default seed, so the texels are the same in each run. A picture has
    // 1024 * 1024 * 4 bytes, 4 MiB, and all 64 have 256 MiB.
    for (char& byte : texels) byte = char(random() % 4);
    PackSet packs;
    packs.loadReplacementDirectories({make_pack(folder, count, dds(size, texels))});
    ReplacementPool pool(device);
    pool.setPacks(packs);

    std::vector<double> frames;
    // The count starts again in each frame, so the loop ends only when a single frame finds all 64
    // pictures. The sleep lies outside the timed part.
    for (uint32_t shown = 0; shown < count; std::this_thread::sleep_for(std::chrono::milliseconds(4)))
        frames.push_back(milliseconds([&] {
            pool.evict(frames.size());
            shown = 0;
            for (uint64_t hash = 0; hash < count; ++hash) shown += bool(pool.find(hash).texture);
        }));
    report("frame's loss while pictures are streamed", median_of(frames), "ms");
    report("the worst of them", std::ranges::max(frames), "ms");
}

int main()
{
    const PackFolder folder;
    measure_listing(folder);
    const auto device = rhi::RenderDevice::create();
    if (!device) return 1;
    measure_change(folder, *device);
    measure_streaming(folder, *device);
}
