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
