#include "cartridge/image.h"

#include "base/errors.h"
#include "cartridge/contents.h"
#include "cartridge/packing.h"

#include <algorithm>
#include <string>

namespace cartridge {

void write_to_memory(Section overlay)
{
    const Contents contents = collect();
    for (std::size_t i = 0; i < blocks.size(); ++i)
        if (blocks[i].section == Section::Resident || blocks[i].section == overlay)
            std::ranges::copy(contents.words[i], &*Ptr<u32>(blocks[i].address));
}

static void check_size(const Block& block, std::size_t size, const Claims& claims)
{
    if (size <= block.room) return;
    std::string parts;
    for (const auto& [subject, bytes] : claims.sizes())
        parts += "\n  " + std::string(subject->name) + ": " + std::to_string(bytes) + " bytes";
    base::fail("Cartridge: the %s block takes %zu bytes and has room for %u. In it lie, unpacked:%s", block.name, size,
               block.room, parts.c_str());
}

std::vector<u8> build_image()
{
    const Contents contents = collect();
    std::vector<u8> image(image_size);
    const auto copy = [&](u32 offset, const std::vector<u8>& bytes) { std::ranges::copy(bytes, image.begin() + offset); };

    copy(0, File().add<u32>(0x80371240).bytes);
    copy(0x20, File().add_text("Dravik Demonstration", 20).bytes);
    for (std::size_t i = 0; i < blocks.size(); ++i) {
        File block;
        for (const u32 word : contents.words[i]) block.add<u32>(word);
        if (blocks[i].offset != boot_offset) block.bytes = pack_deflate(block.bytes);
        check_size(blocks[i], block.bytes.size(), contents.claims[i]);
        copy(blocks[i].offset, block.bytes);
    }
    for (const auto& [offset, bytes] : contents.files) copy(offset, bytes);
    return image;
}

}
