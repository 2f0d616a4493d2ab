/*
 * Sends pixels from byte arrays in the console's layout to render targets and back, and compares
 * the bytes. uploadPixels() draws the bytes into a target and returns how many pixels differ from
 * what its FramebufferTransfer knows, and readBack() turns the target into bytes again. A transfer
 * remembers what has passed through it, so the tests make a new one wherever earlier pixels must
 * not count. Other tests look at the target's texture itself, to check the decoding of colours and
 * the averaging of squares.
 */
#include "tests/renderer/draw/drawing.h"

namespace {

// With one sample for each pixel, or with four, which are resolved by the GPU itself or by a shader.
class SampledPixels : public Drawing, public testing::WithParamInterface<std::pair<uint32_t, bool>> {
    void SetUp() override
    {
        Drawing::SetUp();
        createLibrary(true, GetParam().first, GetParam().second);
    }
};
INSTANTIATE_TEST_SUITE_P(, SampledPixels, testing::Values(std::pair(1, true), std::pair(4, true), std::pair(4, false)));

}

// Every 16-bit word once, highest byte first.
static std::vector<uint8_t> all_words(uint16_t mask)
{
    std::vector<uint8_t> bytes;
    // The mask drops words with a bit outside it. 0xFFFF keeps all 65536, enough for 256 by 256
    // pixels, and 0xFFFC keeps 16384, enough for 128 by 128.
    for (uint32_t word = 0; word < 0x10000; ++word)
        if ((word & mask) == word) bytes.insert(bytes.end(), {uint8_t(word >> 8), uint8_t(word)});
    return bytes;
}

TEST_P(SampledPixels, ComeBackAsTheyWere)
{
    // The numbers in rows are format, size, width, first row and the row after the last. Size 2
    // has two bytes for each pixel and size 3 has four, so the byte arrays must be exactly as long
    // as width, rows and size say.
    const struct {
        RenderTarget::Kind kind;
        PixelRows rows;
        std::vector<uint8_t> pixels;
    } cases[] = {
        {RenderTarget::Color, {RGBA, 2, 256, 0, 256}, all_words(0xFFFF)},
        {RenderTarget::Color, {RGBA, 3, 100, 0, 50}, random_bytes(100 * 50 * 4)},
        {RenderTarget::Depth, {Depth, 2, 128, 0, 128}, all_words(0xFFFC)},
    };
    for (const auto& [kind, rows, pixels] : cases) {
        FramebufferTransfer transfer;
        RenderTarget target = createTarget(kind);
        uploadPixels(transfer, target, rows, pixels);
        EXPECT_EQ(readBack(transfer, target, rows), pixels) << rows.fmt << ' ' << rows.siz;
    }
}

// The console has only one kind of memory, and games use it.
TEST_P(SampledPixels, AreDepthAndColoursAtOnce)
{
    const std::vector<uint8_t> words = all_words(0xFFFC);
    const PixelRows colors{RGBA, 2, 128, 0, 128}, depths{Depth, 2, 128, 0, 128};
    // The rectangle goes past both sides of the 128 columns and has to be cut there. Its first
    // row, 64, starts at byte 64 * 128 * 2 = 0x4000, which is why expected keeps its zeros up to
    // there.
    const rhi::Rect half{-5, 64, 500, 128};
    const std::vector<uint8_t> zeros(words.size());
    std::vector<uint8_t> expected = zeros;
    std::copy(words.begin() + 0x4000, words.end(), expected.begin() + 0x4000);

    for (const bool toDepth : {false, true}) {
        // Each target has its own transfer, so the zeros and the words don't get compared with
        // each other.
        FramebufferTransfer source, result;
        RenderTarget from = createTarget(toDepth ? RenderTarget::Color : RenderTarget::Depth);
        RenderTarget to = createTarget(toDepth ? RenderTarget::Depth : RenderTarget::Color);
        uploadPixels(source, from, toDepth ? colors : depths, words);
        uploadPixels(result, to, toDepth ? depths : colors, zeros);
        {
            const RenderWorkerScope scope(*worker);
            to.copyFromTarget(*worker, *library, from, half);
            to.copyFromTarget(*worker, *library, from, {200, 0, 300, 10});  // lies outside
        }
        EXPECT_EQ(readBack(result, to, toDepth ? depths : colors), expected);
    }
}

TEST_F(Drawing, DecodesColoursAsVulkanDoes)
{
    const std::vector<uint8_t> words = all_words(0xFFFF);
    std::vector<uint16_t> texels(0x10000);
    // Texel i holds the word i, as does pixel i of words. Only the byte order differs: words has
    // the high byte first, while the texture takes the machine's own 16-bit numbers.
    for (uint32_t i = 0; i < texels.size(); ++i) texels[i] = uint16_t(i);
    const rhi::TextureDesc desc{256, 256, rhi::Format::R5G5B5A1_UNORM};
    if (!device->createTexture(desc)) GTEST_SKIP() << "this GPU doesn't know the format";
    const auto theirs = upload(texels, desc);

    RenderTarget ours = createTarget(RenderTarget::Color);
    FramebufferTransfer transfer;
    uploadPixels(transfer, ours, {RGBA, 2, 256, 0, 256}, words);
    const auto set = device->createDescriptorSet(textureSet);
    set->setTexture(1, *theirs);
    // The GPU's reading of the texture is drawn into a target of the renderer's colour format, so
    // that both pictures can be downloaded as four bytes for each pixel.
    const auto copy = device->createTexture({256, 256, colorBufferFormat(false), rhi::RenderTarget});
    list->barrier(*copy, rhi::TextureLayout::ColorWrite, rhi::Graphics);
    list->setFramebuffer({copy.get()});
    list->setViewport({0, 0, 256, 256});
    list->setScissor({0, 0, 256, 256});
    list->setPipeline(*library->textureCopy);
    list->setDescriptorSet(0, *set);
    list->setPushConstants(TextureCopyCB{{0, 0}, {256, 256}});
    list->draw(3);
    using Texel = std::array<uint8_t, 4>;
    const auto expected = download<Texel>(*copy), found = download<Texel>(*ours.texture());
    // Five bits can be widened to eight in two usual ways that differ by 1: 3 becomes 24 if its
    // bits are repeated, and 25 if 3 * 255 / 31 is rounded. The message i is also the word that
    // was decoded.
    for (std::size_t i = 0; i < found.size(); ++i)
        for (std::size_t channel = 0; channel < 4; ++channel) ASSERT_NEAR(found[i][channel], expected[i][channel], 1) << i;
}

TEST_F(Drawing, FindsWhatTheGameWroteOver)
{
    FramebufferTransfer transfer;
    RenderTarget target = createTarget(RenderTarget::Color);
    // All is 32 * 16 = 512 pixels. Upper ends at byte 10 * 32 * 2 = 640, where lower begins, and
    // lower goes four rows further than all.
    const PixelRows all{RGBA, 2, 32, 0, 16}, upper{RGBA, 2, 32, 0, 10}, lower{RGBA, 2, 32, 10, 20};
    std::vector<uint8_t> pixels = random_bytes(all.bytes());
    EXPECT_EQ(uploadPixels(transfer, target, all, pixels), 512) << "nothing is known before";
    EXPECT_EQ(uploadPixels(transfer, target, all, pixels), 0);

    // What is drawn and read back is known as well. The other rows stay as they were.
    {
        const RenderWorkerScope scope(*worker);
        target.clear(*worker);
    }
    const std::vector<uint8_t> black = readBack(transfer, target, upper);
    // The game's memory now has the cleared rows at the top and the first upload's rows below. Two
    // pixels are then changed: byte 1 belongs to pixel 0, in the part read back, and byte 700 to
    // pixel 350 in row 10, which was not read back and is compared with the first upload.
    std::copy(black.begin(), black.end(), pixels.begin());
    pixels[1] = 0xFF;
    pixels[700] ^= 1;
    EXPECT_EQ(uploadPixels(transfer, target, all, pixels), 2);
    const std::vector<uint8_t> drawn = readBack(transfer, target, upper);
    EXPECT_EQ(drawn[1], 0xFF);
    EXPECT_TRUE(std::equal(drawn.begin() + 2, drawn.end(), black.begin() + 2)) << "only what has changed is drawn";

    // So it is when more rows come than ever before.
    std::vector<uint8_t> more(pixels.begin() + 640, pixels.end());
    // Rows 10 to 15 are unchanged and the four new rows are filled with zeros. Just the very last
    // pixel differs from zero, so 1 is expected.
    more.resize(lower.bytes());
    more.back() = 1;
    EXPECT_EQ(uploadPixels(transfer, target, lower, more), 1);

    RenderTarget empty = createTarget(RenderTarget::Color);
    EXPECT_TRUE(readBack(transfer, empty, all).empty());
}

// Dither is added before a colour loses its lowest bits.
TEST_F(Drawing, DithersAsTheConsoleDoes)
{
    const PixelRows rows{RGBA, 2, 8, 0, 8};
    RenderTarget target = createTarget(RenderTarget::Color);
    {
        const RenderWorkerScope scope(*worker);
        target.resize(*worker, 8, 8);
        target.clear(*worker);
        // Red is 3 of 255, which is 0 in five bits. Dither adds 0 to 7, and from 3 + 5 = 8 on the
        // result is 1.
        worker->list->clearColor({3 / 255.0f, 0, 0, 1});
    }
    const auto count_raised = [&](const Dither& dither, std::size_t from, std::size_t to) {
        FramebufferTransfer transfer;
        const std::vector<uint8_t> pixels = readBack(transfer, target, rows, dither);
        int count = 0;
        // Red is in the top five bits of the word, so a red of 1 makes its high byte 8.
        for (std::size_t i = from; i < to; ++i) count += pixels[i * 2] == 8;
        return count;
    };
    // Values of 5 to 7 raise it. Here is how many each row of the square has, and the whole noise.
    const int magic[] = {2, 1, 1, 2}, bayer[] = {1, 1, 2, 2};
    // The square is four pixels wide and high, so a row of eight pixels crosses it twice, and the
    // rows repeat after four.
    for (std::size_t row = 0; row < 8; ++row) {
        EXPECT_EQ(count_raised({0}, row * 8, row * 8 + 8), 2 * magic[row % 4]) << row;
        EXPECT_EQ(count_raised({1}, row * 8, row * 8 + 8), 2 * bayer[row % 4]) << row;
    }
    // Three of the eight values raise the colour, so noise should do so for about 64 * 3 / 8 = 24
    // pixels. Mode 3 must leave them all as they are.
    EXPECT_NEAR(count_raised({2, 7}, 0, 64), 24, 12);
    EXPECT_EQ(count_raised({3}, 0, 64), 0);
}

TEST_F(Drawing, AveragesSquaresOfPixels)
{
    RenderTarget target = createTarget(RenderTarget::Color);
    FramebufferTransfer transfer;
    std::vector<uint8_t> pixels(10 * 7 * 4);
    // All four channels of a pixel hold 20 * row + 3 * column, at most 147, so nothing wraps
    // around. In such an even slope the average of a square is the value of its middle pixel.
    for (std::size_t i = 0; i < pixels.size(); ++i) pixels[i] = uint8_t(i / 40 * 20 + i / 4 % 10 * 3);
    uploadPixels(transfer, target, {RGBA, 3, 10, 0, 7}, pixels);
    target.downsampleFactor = 3;
    target.misalignment = 1;
    rhi::RenderTexture* small = nullptr;
    {
        const RenderWorkerScope scope(*worker);
        small = target.downsample(*worker, *library);
    }
    // Misalignment leaves out column 0, and columns 1 to 9 make three squares. Of the seven rows,
    // six make two squares and the last is left over.
    ASSERT_EQ(small->size(), std::pair(3u, 2u));
    const std::vector<uint32_t> result = download<uint32_t>(*small);
    for (uint32_t i = 0; i < result.size(); ++i) {
        // Square 4 has columns 4 to 6 and rows 3 to 5. Its middle is column 5 in row 4, so 4 * 20
        // + 5 * 3 = 95.
        const double middle = i / 3 * 60 + 20 + (i % 3 * 3 + 2) * 3;
        EXPECT_NEAR(result[i] & 255, middle, 1) << i;
    }
}
