// What it takes to find a cartridge image of 16 MiB in a 7z archive and store it, beside unpacking it with 7z.

#include "base/folders.h"
#include "bench/report.h"
#include "bench/time.h"
#include "runtime/discovery.h"
#include "tests/folder.h"

#include <fstream>
#include <random>

constexpr int rounds = 5;

// Like a real cartridge, it can be packed to about half its size.
static std::string make_image()
{
    std::string image = "\x80\x37\x12\x40" + std::string((16 << 20) - 4, 0);
    std::minstd_rand random(1);
    for (std::size_t i = 0x40; i < image.size(); ++i) image[i] = char(random() % 16 * (i / 4096 % 2 ? 1 : random() % 16));
    return image;
}

int main()
{
    const TestFolder folder;
    std::filesystem::current_path(folder.path);
    setenv("HOME", folder.path.c_str(), 1);
    base::data_folder = folder.path / "data";
    const std::string image = make_image();
    std::ofstream("image.z64", std::ios::binary) << image;
    zarn::register_game({"benchmark", "Benchmark", "", 0, [](std::span<const u8>) { return true; }});
    const auto run = [](const char* command) { return std::system(command) == 0; };
    run("7z a image.7z image.z64 > log && rm image.z64");

    const auto measure = [](const auto& work) {
        return milliseconds([&] {
            if (!work()) give_up("The archive was not read");
        });
    };
    double ours = 0, others = 0;
    for (int i = 0; i < rounds; ++i) {
        others += measure([&] { return run("7z x -aoa -ounpacked image.7z > log"); }) / rounds;
        ours += measure([] { return zarn::find_rom(zarn::games().at("benchmark")); }) / rounds;
        std::filesystem::remove_all(base::data_folder);
    }
    report("cartridge in a 7z, found and stored", ours, "ms", at_most(2, "7z", others));
}
