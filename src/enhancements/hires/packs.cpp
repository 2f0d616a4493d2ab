#include "enhancements/hires/packs.h"

#include "base/folders.h"
#include "base/log.h"
#include "base/threads.h"
#include "renderer/textures/pack_source.h"
#include "renderer/textures/replacement_database.h"
#include "rhi/image_files.h"
#include "settings/settings.h"

#include <map>

namespace dravik {

using Vantor::ReplacementDatabase;
using Vantor::SeenTexture;
using Vantor::WantedImage;
using Vantor::WantedImages;
using Textures = std::vector<SeenTexture>;

// The number is that of the way in which they are made: another one makes them anew.
static base::Path folder_of(int group)
{
    constexpr const char* folders[hires_group_count] = {"hires_font/v4", "hires_title/v4/pack"};
    return base::data_folder / folders[group];
}

HiresPacks::HiresPacks(Register register_packs) : register_packs(std::move(register_packs)), worker([this] { work(); }) {}

void HiresPacks::register_hires_packs() const
{
    const bool is_wanted[hires_group_count] = {hires_font, hires_title};
    std::vector<base::Path> packs;
    for (int group = 0; group < hires_group_count; ++group) {
        std::error_code ignored;
        if (is_wanted[group] && std::filesystem::exists(folder_of(group) / Vantor::packDatabaseName, ignored))
            packs.push_back(folder_of(group));
    }
    register_packs(std::move(packs));
}

void HiresPacks::add(const Vantor::WantedImages& images, std::vector<SeenTexture> textures)
{
    batches.push({images, std::move(textures)});
}

// What was seen of an image, joined again: a texture alone would show its edges.
static Picture upscale_image(const WantedImage& image, const Textures& textures)
{
    Picture whole(image.width, image.height);
    for (const SeenTexture& texture : textures)
        whole.paste({texture.width, texture.height, texture.texels}, texture.left, texture.top);
    if (image.parts.empty()) return upscale(whole);

    Picture fine(image.width * upscale_factor, image.height * upscale_factor);
    for (const auto& [left, top, right, bottom] : image.parts)
        fine.paste(upscale(whole.cut(left, top, right - left + 1u, bottom - top + 1u)), left * upscale_factor,
                   top * upscale_factor);
    return fine;
}

static base::Outcome write_picture(const base::Path& path, const Picture& picture)
{
    return base::write_file_safely(path, rhi::encodePng(picture.width, picture.height, picture.texels.data()->data()));
}

// The manifest comes last, so it only names what is there.
static base::Outcome extend_pack(const base::Path& folder, const WantedImages& images,
                                 const std::map<std::size_t, Textures>& textures)
{
    const base::Path manifest = folder / Vantor::packDatabaseName;
    std::error_code error;
    create_directories(folder, error);
    if (error) return {error};
    ReplacementDatabase pack = ReplacementDatabase::load(base::read_file(manifest).value_or("{}"));
    for (const auto& [number, seen] : textures) {
        const Picture fine = upscale_image(images[number], seen);
        for (const SeenTexture& texture : seen) {
            const std::string name = Vantor::hashToString(texture.hash);
            const Picture part = fine.cut(texture.left * upscale_factor, texture.top * upscale_factor,
                                          texture.width * upscale_factor, texture.height * upscale_factor);
            if (const auto written = write_picture(folder / (name + ".png"), part); !written) return written;
            pack.addReplacement({"", {name, ""}});
        }
    }
    return base::write_file_safely(manifest, pack.save().value());
}

void HiresPacks::make(const Batch& batch) const
{
    std::map<std::size_t, Textures> textures[hires_group_count];  // by image
    for (const SeenTexture& texture : batch.textures)
        textures[batch.images[texture.image].group][texture.image].push_back(texture);
    for (int group = 0; group < hires_group_count; ++group) {
        if (textures[group].empty()) continue;
        const base::Path folder = folder_of(group);
        const base::Outcome extended = extend_pack(folder, batch.images, textures[group]);
        if (extended) register_hires_packs();
        else base::log_once("No finer pictures can be kept in " + folder.string() + ": " + extended.error.message());
    }
}

void HiresPacks::work()
{
    base::name_thread("Hires Pictures");
    base::lower_priority(base::Priority::Low);
    while (const auto batch = batches.pop()) make(*batch);
}

}
