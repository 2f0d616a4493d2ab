/*
 * Checks how texels are decoded, by the compute shader and by decodeTexels on the CPU. The first
 * test packs random texels into an image of the texture memory, decodes it both ways, and compares
 * the result with colours that are worked out here from the bare texel values. The second gives
 * the reinterpreting shader a small picture and a palette and looks at single pixels of the
 * result. Both put their palettes into the upper 2048 bytes of the 4096.
 */
#include "renderer/record/textures/texels.h"
#include "tests/renderer/draw/drawing.h"

#include <functional>

namespace {

using Intensities = std::array<double, 4>;

// A picture of random texels, as a load leaves it in the console's texture memory.
struct Picture {
    // The address is in bytes and has to be a multiple of 8, because the tile descriptor counts in
    // words of 8 bytes.
    static constexpr uint32_t width = 24, height = 5, address = 64;
    uint32_t fmt, siz, tlut;
    std::function<Intensities(uint32_t texel)> color;

    // A row is rounded up to whole words and gets one more as a gap: 12 bytes become 24, and 24
    // become 32. Texels of 32 bits count as two bytes here, since their other two lie in the upper
    // half of the memory.
    uint32_t stride() const { return ((siz == 3 ? width * 2 : (width << siz) / 2) + 15) / 8 * 8; }
    void store(std::vector<uint8_t>& tmem, const std::vector<uint32_t>& texels) const;
};

}

// Odd rows have the words of each pair exchanged. Of 32-bit colours the upper half of the memory holds blue and alpha.
void Picture::store(std::vector<uint8_t>& tmem, const std::vector<uint32_t>& texels) const
{
    // The exclusive or with 4 exchanges the two halves of each 8 bytes: on an odd row offset 1
    // goes to 5, and 6 goes to 2.
    const auto place = [&](uint32_t y, uint32_t offset) -> uint8_t& {
        return tmem[address + y * stride() + (y % 2 ? offset ^ 4 : offset)];
    };
    for (uint32_t y = 0; y < height; ++y)
        for (uint32_t x = 0; x < width; ++x) {
            const uint32_t texel = texels[y * width + x];
            // Two texels share a byte, the even one in the upper four bits. They are combined with
            // an or, so the memory has to be zero before.
            if (siz == 0) place(y, x / 2) |= uint8_t(x % 2 ? texel : texel << 4);
            if (siz == 1) place(y, x) = uint8_t(texel);
            if (siz < 2) continue;
            // The bytes are stored with the higher one first. Of a 32-bit texel this takes red and
            // green, and the last two lines put blue and alpha 2048 bytes further on.
            const uint32_t upper = siz == 3 ? texel >> 16 : texel;
            place(y, x * 2) = uint8_t(upper >> 8);
            place(y, x * 2 + 1) = uint8_t(upper);
            if (siz == 2) continue;
            *(&place(y, x * 2) + 2048) = uint8_t(texel >> 8);
            *(&place(y, x * 2 + 1) + 2048) = uint8_t(texel);
        }
}

// Takes some bits of a value as a fraction of the largest they can hold: of five bits, 31 gives 1
// and 3 gives 0.097.
static double part(uint32_t value, int first, int bits)
{
    return (value >> first & ((1 << bits) - 1)) / double((1 << bits) - 1);
}
static Intensities grey(double intensity, double alpha) { return {intensity, intensity, intensity, alpha}; }
static Intensities rgba16(uint32_t v) { return {part(v, 11, 5), part(v, 6, 5), part(v, 1, 5), part(v, 0, 1)}; }
static Intensities ia16(uint32_t v) { return grey(part(v, 8, 8), part(v, 0, 8)); }

TEST_F(Drawing, DecodesTexelsOfAllFormats)
{
    constexpr uint32_t palette = 5;
    std::vector<uint32_t> colors(256);
    // The first random byte fills the upper half, and the second changes the lower one, so that
    // both halves vary: 0xAB and 0x0C make 0xABA7.
    for (uint32_t& color : colors) color = random_bytes(1)[0] * 0x101u ^ random_bytes(1)[0];
    // Each row holds fmt, siz, the palette mode and the expected colour. Without a palette mode,
    // indices show as grey, and those of four bits still get the palette's number above them:
    // texel 3 of palette 5 is 83. With a mode, the same 83 picks the colour.
    const Picture pictures[] = {
        {0, 2, 0, rgba16},
        {0, 3, 0, [](uint32_t v) { return Intensities{part(v, 24, 8), part(v, 16, 8), part(v, 8, 8), part(v, 0, 8)}; }},
        {2, 0, 0, [](uint32_t v) { return grey((palette * 16 + v) / 255.0, (palette * 16 + v) / 255.0); }},
        {2, 1, 0, [](uint32_t v) { return grey(part(v, 0, 8), part(v, 0, 8)); }},
        {3, 0, 0, [](uint32_t v) { return grey(part(v, 1, 3), part(v, 0, 1)); }},
        {3, 1, 0, [](uint32_t v) { return grey(part(v, 4, 4), part(v, 0, 4)); }},
        {3, 2, 0, ia16},
        {4, 0, 0, [](uint32_t v) { return grey(part(v, 0, 4), part(v, 0, 4)); }},
        {4, 1, 0, [](uint32_t v) { return grey(part(v, 0, 8), part(v, 0, 8)); }},
        {2, 0, 0x8000, [&](uint32_t v) { return rgba16(colors[palette * 16 + v]); }},
        {2, 1, 0x8000, [&](uint32_t v) { return rgba16(colors[v]); }},
        {2, 1, 0xC000, [&](uint32_t v) { return ia16(colors[v]); }},
    };
    const auto set = device->createDescriptorSet(textureDecodeSet);
    const auto result = device->createTexture({Picture::width, Picture::height, colorBufferFormat(false), rhi::StorageTexture});
    set->setTexture(2, *result, rhi::TextureLayout::General);
    for (const Picture& picture : pictures) {
        std::vector<uint8_t> tmem(4096);
        // A palette holds each colour four times.
        for (uint32_t i = 0; picture.tlut && i < 2048; ++i) tmem[2048 + i] = uint8_t(colors[i / 8] >> (i % 2 ? 0 : 8));
        std::vector<uint32_t> texels(Picture::width * Picture::height);
        for (uint32_t& texel : texels) {
            const std::vector<uint8_t> bytes = random_bytes(4);
            std::memcpy(&texel, bytes.data(), 4);
            // Keeps 4, 8, 16 or 32 bits. The shift is done in 64 bits, as shifting a 32-bit number
            // by 32 is undefined.
            texel &= uint32_t((1ull << (4 << picture.siz)) - 1);
        }
        picture.store(tmem, texels);
        // The shader reads the memory as a texture with a single row, one byte for each texel.
        const auto source = upload(tmem, {.width = 4096, .format = rhi::Format::R8_UINT, .dimension = 1});
        set->setTexture(1, *source);

        list->barrier(*result, rhi::TextureLayout::General, rhi::Compute);
        list->setPipeline(*library->textureDecode);
        list->setDescriptorSet(0, *set);
        list->setPushConstants(TextureDecodeCB{{Picture::width, Picture::height},
                                               picture.fmt,
                                               picture.siz,
                                               Picture::address,
                                               picture.stride(),
                                               picture.tlut,
                                               palette});
        // The 24 by 5 texels have to fit into three groups across and one down.
        list->dispatch(3, 1);
        const auto found = download<std::array<uint8_t, 4>>(*result);
        const TileDescriptor tile{.fmt = uint8_t(picture.fmt),
                                  .siz = uint8_t(picture.siz),
                                  .line = uint16_t(picture.stride() / 8),
                                  .tmem = Picture::address / 8,
                                  .palette = palette};
        // Shader and CPU have to agree to the bit, as either may decode a texture.
        EXPECT_EQ(decodeTexels(std::span(tmem).first<Tmem::size>(), tile, Picture::width, Picture::height, picture.tlut),
                  found);
        // Widening by repeating bits isn't quite a division: a five-bit 3 becomes 24, where the
        // fraction gives 24.7. Hence a tolerance of about one step.
        for (std::size_t i = 0; i < texels.size(); ++i)
            for (std::size_t channel = 0; channel < 4; ++channel)
                ASSERT_NEAR(found[i][channel], picture.color(texels[i])[channel] * 255, 1.01)
                    << picture.fmt << ' ' << picture.siz << ' ' << picture.tlut << ": " << std::hex << texels[i] << " at " << i;
    }
}

// A copied picture is read as if its pixels had another format.
TEST_F(Drawing, ReadsCopiedPicturesInOtherFormats)
{
    std::vector<uint8_t> tmem(4096);
    // Both bytes of entry n are the low eight bits of 7 * n, so grey and alpha come out alike:
    // entry 0x11 gives 0x77, and entry 0x95 gives 1043 - 1024 = 0x13.
    for (std::size_t i = 0; i < 2048; ++i) tmem[2048 + i] = uint8_t(i / 8 * 7);  // a palette of greys
    const auto palette = upload(tmem, {.width = 4096, .format = rhi::Format::R8_UINT, .dimension = 1});
    const auto source =
        upload<std::array<uint8_t, 4>>({{0x12, 0x34, 0x56, 0xFF}, {0xFF, 0xFF, 0xFF, 0xFF}}, {2, 1, colorBufferFormat(false)});
    const auto result = device->createTexture({4, 1, colorBufferFormat(false), rhi::StorageTexture});
    const auto set = device->createDescriptorSet(framebufferReinterpretSet);
    set->setTexture(1, *source);
    set->setTexture(2, *palette);
    set->setTexture(3, *result, rhi::TextureLayout::General);

    // With a scale of 0.5 a pixel of the source covers two of the result, one for each byte of its
    // 16 bits. The 8-bit cases take the byte 0x12 from red: as intensity it stays, and as
    // intensity with alpha it splits into 1 and 2, widened to 0x11 and 0x22. The last case keeps
    // the format and has to keep the colour's full eight bits too.
    const struct {
        uint32_t srcSiz, srcFmt, dstSiz, dstFmt, tlut;
        float scale;
        uint32_t texel;
        std::array<uint8_t, 4> color;
    } cases[] = {
        // The first colour is 0x1195 as a 16-bit pixel: two indices.
        {2, 0, 1, 2, 0xC001, 0.5f, 0, {0x77, 0x77, 0x77, 0x77}}, {2, 0, 1, 2, 0xC001, 0.5f, 1, {0x13, 0x13, 0x13, 0x13}},
        {1, 2, 1, 4, 0, 1, 0, {0x12, 0x12, 0x12, 0x12}},         {1, 2, 1, 3, 0, 1, 0, {0x11, 0x11, 0x11, 0x22}},
        {2, 0, 2, 3, 0, 1, 1, {0xFF, 0xFF, 0xFF, 0xFF}},         {2, 0, 2, 0, 0, 1, 0, {0x12, 0x34, 0x56, 0xFF}},
    };
    for (const auto& [srcSiz, srcFmt, dstSiz, dstFmt, tlut, scale, texel, color] : cases) {
        list->barrier(*result, rhi::TextureLayout::General, rhi::Compute);
        list->setPipeline(*library->fbReinterpret);
        list->setDescriptorSet(0, *set);
        list->setPushConstants(FbReinterpretCB{{4, 1}, scale, srcSiz, srcFmt, dstSiz, dstFmt, tlut, 3, 0, {0, 0}, 0});
        list->dispatch(1);
        using Texel = std::array<uint8_t, 4>;
        EXPECT_EQ(download<Texel>(*result)[texel], color) << dstSiz << ' ' << dstFmt << ' ' << texel;
    }
}
