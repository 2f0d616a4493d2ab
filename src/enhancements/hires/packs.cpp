/*
 * Makes finer pictures of textures that the renderer has seen, and keeps them as texture packs in
 * the data folder. add only queues a batch; the worker takes it in work, and make sorts its
 * textures by group and looks for any that the group's pack lacks. KeptPack then upscales and
 * writes them, and register_hires_packs hands the list of packs over again, so that new pictures
 * come into use.
 */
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
    // Indexed by HiresGroup, so the order must be that of the enumeration.
    constexpr const char* folders[hires_group_count] = {"hires_font/v5", "hires_title/v5/pack"};
    return base::data_folder / folders[group];
}

HiresPacks::HiresPacks(Register register_packs, base::Path demonstration)
    : register_packs(std::move(register_packs)), demonstration(std::move(demonstration)), worker([this] { work(); })
{}

// Hands over the complete list each time, not just what is new. make calls it on the worker's
// thread, so register_packs has to cope with that.
void HiresPacks::register_hires_packs() const
{
    // The console's own pixels show one texel of several, so letters would lose strokes.
    if (resolution == Resolution::Original && downsampling < 2) return register_packs({});

    std::vector<base::Path> packs;
    const auto add_if_there = [&](const base::Path& folder) {
        // With an error code, a folder that can't be looked at counts as absent instead of
        // throwing.
        std::error_code ignored;
        if (std::filesystem::exists(folder / Vantor::packDatabaseName, ignored)) packs.push_back(folder);
    };
    if (hires_font) add_if_there(folder_of(HiresFont)), add_if_there(demonstration / "lettering");
    if (hires_title) add_if_there(folder_of(HiresTitle)), add_if_there(demonstration / "title");
    for (const char* const pack : {"menus", "race screen"}) add_if_there(demonstration / pack);
    register_packs(std::move(packs));
}

void HiresPacks::add(const Vantor::WantedImages& images, std::vector<SeenTexture> textures)
{
    batches.push({images, std::move(textures)});
}

static Picture picture_of(const SeenTexture& texture) { return {texture.width, texture.height, texture.texels}; }

// What was seen of an image, joined again: a texture alone would show its edges.
static Picture upscale_image(const WantedImage& image, const Textures& textures)
{
    Picture whole(image.width, image.height);
    for (const SeenTexture& texture : textures) whole.paste(picture_of(texture), texture.left, texture.top);
    if (image.parts.empty()) return upscale(whole, image.isCurved ? Steps::Curves : Steps::Details);

    // Each part is upscaled by itself, so that its neighbours on the page don't bleed into it, and
    // put at its old place times the factor. Edges are inclusive: left 8 and right 15 make a width
    // of 8.
    Picture fine(image.width * upscale_factor, image.height * upscale_factor);
    for (const auto& [left, top, right, bottom] : image.parts)
        fine.paste(upscale(whole.cut(left, top, right - left + 1u, bottom - top + 1u)), left * upscale_factor,
                   top * upscale_factor);
    return fine;
}

namespace {

// As it lies in its folder. Each picture is named after the texture that it replaces.
class KeptPack {
    // These three are initialized in this order, each from the one before, so they can't be
    // rearranged. Without a manifest the pack starts empty.
    const base::Path folder;
    const base::Path manifest = folder / Vantor::packDatabaseName;
    ReplacementDatabase database = ReplacementDatabase::load(base::read_file(manifest).value_or("{}"));

    base::Path place_of(u64 hash) const { return folder / (Vantor::hashToString(hash) + ".png"); }

    base::Outcome add(u64 hash, const Picture& picture)
    {
        // This entry is only in memory until the manifest is saved. If a write fails before that,
        // the file doesn't name the picture, and a later batch makes it again.
        database.addReplacement({"", {Vantor::hashToString(hash), ""}});
        return base::write_file_safely(place_of(hash),
                                       rhi::encodePng(picture.width, picture.height, picture.texels.data()->data()));
    }

public:
    explicit KeptPack(base::Path folder) : folder(std::move(folder)) {}

    // Needs both the entry and the file, so a picture that was deleted is made anew.
    bool has(u64 hash) const
    {
        std::error_code ignored;
        return std::ranges::count(database.textures, hash, &Vantor::ReplacementTexture::hash) > 0 &&
               std::filesystem::exists(place_of(hash), ignored);
    }

    // The manifest comes last, so it only names what is there.
    base::Outcome add(const WantedImages& images, const std::map<std::size_t, Textures>& textures)
    {
        std::error_code error;
        create_directories(folder, error);
        if (error) return {error};
        for (const auto& [number, seen] : textures) {
            const Picture fine = upscale_image(images[number], seen);
            for (const SeenTexture& texture : seen) {
                // One that has several places has several neighbours, too.
                const bool is_alone = std::ranges::count(seen, texture.hash, &SeenTexture::hash) > 1;
                // A texture that occurs once in the image is cut from the joined picture, where
                // its edges match its neighbours. One that repeats is upscaled alone, and written
                // to the same file each time, as its hash is the name.
                const Picture part = is_alone ? upscale(picture_of(texture))
                                              : fine.cut(texture.left * upscale_factor, texture.top * upscale_factor,
                                                         texture.width * upscale_factor, texture.height * upscale_factor);
                if (const auto written = add(texture.hash, part); !written) return written;
            }
        }
        // The database began with the old manifest's entries, so pictures from earlier batches
        // stay listed.
        return base::write_file_safely(manifest, database.save().value());
    }
};

}

// The renderer misses what is there, too, while a maker of packs has loaded another one in its place.
void HiresPacks::make(const Batch& batch) const
{
    for (int group = 0; group < hires_group_count; ++group) {
        KeptPack pack(folder_of(group));
        std::map<std::size_t, Textures> textures;  // by image
        // Stays true for a group that has no textures in the batch, which is then skipped.
        bool has_all = true;
        for (const SeenTexture& texture : batch.textures) {
            if (batch.images[texture.image].group != group) continue;
            // Collects those that are kept already, too: the image is joined from all of them, and
            // would have gaps otherwise. So a single missing picture has the batch's whole group
            // made again.
            textures[texture.image].push_back(texture);
            has_all &= pack.has(texture.hash);
        }
        if (has_all) continue;
        if (const base::Outcome added = pack.add(batch.images, textures)) register_hires_packs();
        else
            base::log_once((group == HiresFont ? "[hires font] " : "[hires title] ") +
                           ("no finer pictures can be kept in " + folder_of(group).string() + ": " + added.error.message()));
    }
}

// Runs until the queue hands out nothing more.
void HiresPacks::work()
{
    base::name_thread("Hires Pictures");
    base::lower_priority(base::Priority::Low);
    while (const auto batch = batches.pop()) make(*batch);
}

}
