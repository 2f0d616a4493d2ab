/*
 * Paints images at several texels to a pixel, and lists the packs of such images as each is
 * constructed.
 */
#include "cartridge/finer.h"

namespace cartridge {

Image smooth(s32 width, s32 height, s32 texels, const Painter& colour_at)
{
    const auto colour_of_texel = [&](f32 x, f32 y) { return colour_at(x / f32(texels), y / f32(texels)); };
    return paint(u16(width * texels), u16(height * texels), PixelFormat::Colour, PixelSize::Bits32, colour_of_texel, 4);
}

static std::vector<const FinerPack*>& packs()
{
    // Made at the first call, so it exists whichever file's pack is constructed first.
    static std::vector<const FinerPack*> all;
    return all;
}

FinerPack::FinerPack(const char* name, std::vector<FinerImage> (*make)()) : name(name), make(make) { packs().push_back(this); }

const std::vector<const FinerPack*>& finer_packs() { return packs(); }

}
