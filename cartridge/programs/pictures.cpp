/*
 * Writes finer versions of the game's images as PNG files, named by the hashes that the renderer
 * gives the original textures. For each image Namer builds a display list with the game's own
 * functions, runs it through the renderer's state and collects the textures that come back through
 * finish(). write_finer_packs() then cuts the finer image into pieces that match those textures,
 * and saves a manifest for each pack name at the end.
 */
#include "cartridge/programs/pictures.h"

#include "base/errors.h"
#include "cartridge/finer.h"
#include "cartridge/image.h"
#include "game/core/devices/screen.h"
#include "game/scene/stand_in/textures.h"
#include "renderer/record/hash.h"
#include "renderer/record/state.h"
#include "renderer/textures/pack_source.h"
#include "renderer/textures/replacement_database.h"
#include "rhi/image_files.h"

using namespace guest;
using namespace cartridge;
using Vantor::ReplacementOperation;
using Vantor::SeenTexture;

namespace {

// Draws images as the game does, and looks how the renderer names their textures.
class Namer : Vantor::WorkloadSink {
    static constexpr Ptr<u8> place{0x80900000};
    static constexpr Ptr<void> picture{0x80800000};
    static constexpr u32 microcode = 0x28CC0, microcode_data = 0x2DDF0;

    // It reports to this object: the textures of a list that has run arrive in finish().
    Vantor::State state{{memory, 16 << 20}, *this};
    std::vector<SeenTexture> textures;

    bool wantsTexture(u64, u32) override { return true; }
    void finish(Vantor::Workload& workload, const Vantor::SyncInfo&) override { textures = std::move(workload.seenTextures); }

public:
    // Whoever builds the program need not hear that its microcode is none of those that others use.
    Namer()
    {
        constexpr u32 size = 0x1000;
        // The hash is taken from the console's memory, so the microcode must have been written
        // there before a Namer is made.
        state.microcodes.text = {{size, Vantor::hash(state.rdram.bytes(microcode, size)), {{Vantor::GBIFamily::F3DEX2}}}};
    }

    std::vector<SeenTexture> textures_of(const Image& image)
    {
        using namespace game;
        for (std::size_t i = 0; i < image.pixels.size(); ++i) place[s64(i)] = image.pixels[i];
        state.notes.wantedImages = std::make_shared<const Vantor::WantedImages>(
            Vantor::WantedImages{{place.address - memory_start, image.width, image.height}});

        const Pixels whole{image.format, image.pixel_size, image.width, image.height};
        scene_list.start(scene_list_start());
        scene_list.add(gfx::whole_addresses, gfx::set_colour_image(picture, picture_width),
                       gfx::set_scissor(0, 0, picture_width, picture_height), gfx::set_modes(0, gfx::Blended),
                       gfx::set_combiner(gfx::Texel));
        // An image too large for one load is drawn in strips, each a texture with a hash of its
        // own: 100 lines, of which 40 fit, make strips of 40, 40 and 20. They may cover each other
        // on the picture, as only their textures matter.
        for (s32 top = 0; top < whole.height; top += whole.lines_that_fit()) {
            Pixels strip = whole;
            strip.height = std::min(whole.lines_that_fit(), whole.height - top);
            load_pixels(scene_list, place + top * whole.line_bytes(), strip);
            scene_list.add(gfx::textured_rectangle(0, 0, strip.width, strip.height, 0, 0, 1, 1));
        }
        scene_list.end_picture(nullptr);
        state.resetTask();
        state.setupUcode(microcode, microcode_data);
        state.runDisplayListHLE(scene_list_start().address - memory_start);
        // Leaves the list empty for the next image.
        return std::exchange(textures, {});
    }
};

}

static void write(const base::Path& path, const auto& content)
{
    if (const base::Outcome written = base::write_file_safely(path, content); !written)
        base::fail("Can't write %s: %s", path.c_str(), written.error.message().c_str());
}

void write_finer_packs(const base::Path& folder)
{
    // Must come before the Namer, which hashes the microcode in that memory.
    write_to_memory();
    Namer namer;
    std::map<std::string, Vantor::ReplacementDatabase> manifests;
    for (const FinerPack* const pack : finer_packs()) {
        // Packs of the same name share a folder and a manifest.
        Vantor::ReplacementDatabase& manifest = manifests[pack->name];
        manifest.config.defaultOperation = ReplacementOperation::Stall;  // nobody sees the others first
        create_directories(folder / pack->name);
        for (const auto& [image, finer] : pack->make())
            for (const SeenTexture& texture : namer.textures_of(image)) {
                const std::string name = Vantor::hashToString(texture.hash);
                const u8* const first = &finer.pixels[4 * std::size_t(finer.width) * texture.top * finer_texels];
                manifest.addReplacement({"", {name, ""}});
                write(folder / pack->name / (name + ".png"), rhi::encodePng(finer.width, texture.height * finer_texels, first));
            }
    }
    // Only now does each manifest hold the replacements of all packs that share its name.
    for (const auto& [name, manifest] : manifests) write(folder / name / Vantor::packDatabaseName, manifest.save().value());
}
