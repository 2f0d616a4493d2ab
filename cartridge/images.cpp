#include "cartridge/images.h"

namespace cartridge {

constexpr u32 name_room = 16, header_size = 36;
constexpr u32 pixels_at_place = 0x08000000;

// Two chunks: the headers, and the pixels, from whose start the headers count.
File image_file(const std::map<std::string, Image>& images)
{
    File headers, pixels;
    for (const auto& [name, image] : images) {
        headers.add_text(name, name_room).add<u16>(image.width, image.height);
        headers.add<u8>(image.format, image.pixel_size, 0, 0).add<u32>(pixels.size(), pixels_at_place, 0);
        pixels.bytes.insert(pixels.bytes.end(), image.pixels.begin(), image.pixels.end());
        pixels.align(8);
    }

    constexpr u32 first_chunk = 8, chunk_size = 12;
    constexpr u32 first_header = first_chunk + 2 * chunk_size;
    const u32 first_pixel = (first_header + headers.size() + 7) & ~7u;
    File file;
    file.add<u32>(first_chunk, 2);
    file.add_text("TXHD", 4).add<u32>(first_header, headers.size() / header_size);
    file.add_text("IMAG", 4).add<u32>(first_pixel, pixels.size());
    for (const File* const part : {&headers, &pixels}) {
        file.bytes.insert(file.bytes.end(), part->bytes.begin(), part->bytes.end());
        file.align(8);
    }
    return file;
}

}
