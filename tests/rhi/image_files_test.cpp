#include "rhi/image_files.h"
#include "tests/folder.h"
#include "tests/gpu.h"
#include "tests/output_of.h"
#include "tests/rhi/compiled.h"

using namespace rhi;

namespace {

class ImageFiles : public OnGpu {
protected:
    const TestFolder folder;

    std::vector<uint8_t> make(const std::string& name, const std::string& options)
    {
        const std::string path = folder.path / name;
        output_of("convert rose: -resize '50x37!' " + options + " " + path);
        const std::string content = base::read_file(path).value_or("");
        return {content.begin(), content.end()};
    }

    // As shaders see it.
    std::vector<uint8_t> show(const Image& image, int32_t level)
    {
        std::unique_ptr<RenderBuffer> staging;
        const auto texture = createTexture(*device, *list, image, staging);
        const int32_t width = int32_t(image.width) >> level, height = int32_t(image.height) >> level;
        const auto result = device->createBuffer({uint64_t(width * height * 4), Heap::Device, Storage});
        const DescriptorSetDesc resources{{RangeType::Texture, 1}, {RangeType::StructuredBuffer, 2}};
        const auto pipeline =
            device->createPipeline(ComputePipelineDesc{{{resources}, {8, ComputeStage}}, shaders::sample, {}});
        const auto set = device->createDescriptorSet(resources);
        set->setTexture(1, *texture);
        set->setBuffer(2, *result);
        list->setPipeline(*pipeline);
        list->setDescriptorSet(0, *set);
        list->setPushConstants(std::array{level, width});
        list->barrier(*result, BufferAccess::Write, Compute);
        list->dispatch(8, 8);
        return download<uint8_t>(*result);
    }

    // A file that numbers its format, with one level.
    static std::vector<uint8_t> makeDds(uint32_t format, uint32_t dimension, uint32_t width, uint32_t height,
                                        const auto& texels)
    {
        std::array<uint32_t, 37> header{0x20534444, 124};
        header[3] = height;
        header[4] = width;
        header[20] = 4;           // it has a code:
        header[21] = 0x30315844;  // "DX10"
        header[32] = format;
        header[33] = dimension;
        std::vector<uint8_t> file(sizeof(header) + sizeof(texels));
        std::memcpy(file.data(), header.data(), sizeof(header));
        std::memcpy(file.data() + sizeof(header), texels.data(), sizeof(texels));
        return file;
    }
};

}

TEST_F(ImageFiles, ShowWhatImageMagickSees)
{
    const struct {
        std::string name, options;
        int tolerance;  // decoders of compressed texels may round
    } files[] = {{"flat.png", "-depth 8", 0},
                 {"flat.dds", "-alpha set -define dds:compression=none", 0},
                 {"dxt1.dds", "-define dds:compression=dxt1 -define dds:mipmaps=3", 2},
                 {"dxt5.dds", "-define dds:compression=dxt5 -define dds:mipmaps=3", 2}};
    for (const auto& [name, options, tolerance] : files) {
        const std::optional<Image> image = readImage(make(name, options));
        ASSERT_TRUE(image) << name;
        for (int32_t level = 0; level < int32_t(image->mipLevels); ++level) {
            const std::string expected = output_of("convert -define dds:skip-mipmaps=false '" + (folder.path / name).string() +
                                                   "[" + std::to_string(level) + "]' -depth 8 rgba:-")
                                             .str();
            const std::vector<uint8_t> texels = show(*image, level);
            ASSERT_EQ(texels.size(), expected.size()) << name << ' ' << level;
            for (std::size_t i = 0; i < texels.size(); ++i)
                ASSERT_NEAR(texels[i], uint8_t(expected[i]), tolerance) << name << ' ' << level << ' ' << i;
        }
    }
}

TEST_F(ImageFiles, CanBeALineOfColorsWithoutAlpha)
{
    constexpr uint32_t three_floats = 6, line = 2;
    const auto image = readImage(makeDds(three_floats, line, 2, 0, std::array{1.0f, 0.2f, 0.0f, 0.0f, 0.4f, 1.0f}));
    ASSERT_TRUE(image);
    EXPECT_EQ(show(*image, 0), (std::vector<uint8_t>{255, 51, 0, 255, 0, 102, 255, 255}));
}

TEST_F(ImageFiles, MayLeaveTheTypeOfTheirBlocksOpen)
{
    constexpr uint32_t flat = 3;
    constexpr std::array<uint8_t, 64> block{200, 10,   0xE4, 0x1B, 0x72, 0x5A, 0xC3, 0x96,
                                            0,   0xF8, 0x1F, 0,    0xE4, 0x1B, 0x72, 0x5A};
    for (const uint32_t format : {27, 70, 73, 76, 79}) {
        const auto open = readImage(makeDds(format, flat, 4, 4, block)),
                   typed = readImage(makeDds(format + 1, flat, 4, 4, block));
        ASSERT_TRUE(open && typed) << format;
        EXPECT_EQ(show(*open, 0), show(*typed, 0)) << format;
    }
}

TEST_F(ImageFiles, MayDescribeTheirGreysInSeveralWays)
{
    constexpr uint32_t code = 4, grey = 0x20000;
    const auto read = [&](const std::array<uint32_t, 7>& pixels) {  // kind, code, and the bits of a texel and of each channel
        std::array<uint32_t, 33> file{0x20534444, 124};
        file[3] = 1;  // high
        file[4] = 2;  // wide
        std::ranges::copy(pixels, &file[20]);
        file[32] = 0x3CC8FA0A;  // texels
        const auto image = readImage({reinterpret_cast<const uint8_t*>(file.data()), sizeof(file)});
        return image ? show(*image, 0) : std::vector<uint8_t>();
    };
    const std::vector<uint8_t> plain{0x0A, 0x0A, 0x0A, 0xFF, 0xFA, 0xFA, 0xFA, 0xFF},
        withAlpha{0x0A, 0x0A, 0x0A, 0xFA, 0xC8, 0xC8, 0xC8, 0x3C};
    EXPECT_EQ(read({grey, 0, 8, 0xFF}), plain);
    EXPECT_EQ(read({code, 28}), plain);
    EXPECT_EQ(read({grey, 0, 16, 0xFF, 0, 0, 0xFF00}), withAlpha);
    EXPECT_EQ(read({grey, 0, 8, 0xFF, 0, 0, 0xFF00}), withAlpha) << "only the grey's bits are counted";
}

TEST_F(ImageFiles, AreRefusedWhenTheyAreDamaged)
{
    const std::vector<uint8_t> dds = make("rose.dds", "-define dds:compression=dxt1 -define dds:mipmaps=3");
    ASSERT_TRUE(readImage(dds));
    for (const std::size_t size : {std::size_t(0), std::size_t(3), std::size_t(100), dds.size() - 1})
        EXPECT_FALSE(readImage(std::span(dds).first(size))) << size;
    std::vector<uint8_t> huge = dds;
    huge[14] = huge[18] = 255;  // its height and width
    EXPECT_FALSE(readImage(huge));

    const std::vector<uint8_t> png = make("rose.png", "");
    ASSERT_TRUE(readImage(png));
    EXPECT_FALSE(readImage(std::span(png).first(200)));
    EXPECT_FALSE(readImage(make("rose.jpg", "")));
}
