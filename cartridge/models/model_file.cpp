#include "cartridge/models/model_file.h"

#include "base/errors.h"

#include <algorithm>
#include <cmath>

namespace cartridge {

using namespace game;

namespace {

struct Chunk {
    const char* tag;
    const File& contents;
    u32 length;
};

// Triangles whose vertices the microcode holds all at once.
struct Batch {
    std::vector<std::array<u32, 4>> vertices;
    std::vector<u32> triangles;

    u32 place_of(const std::array<u32, 4>& vertex)
    {
        for (u32 place = 0; place < vertices.size(); ++place)
            if (vertices[place][0] == vertex[0] && vertices[place] == vertex) return place;  // most differ in the first word
        vertices.push_back(vertex);
        return u32(vertices.size() - 1);
    }
};

}

constexpr u32 name_room = 16;
constexpr u32 start_size = 8;  // of the file: where its chunks are listed, and how many

static void append(File& file, const std::vector<u8>& bytes)
{
    file.bytes.insert(file.bytes.end(), bytes.begin(), bytes.end());
    file.align(8);
}

static File& add_name(File& file, const std::string& name)
{
    if (name.size() >= name_room) base::fail("The name %s is too long for a model file", name.c_str());
    return file.add_text(name, name_room);
}

static s32 fixed(f32 value, f32 steps)
{
    if (std::abs(value * steps) > 0x7FFF) base::fail("A vertex can't hold %f", f64(value));
    return s32(std::lround(value * steps));
}

static std::array<u32, 4> vertex_of(const Corner& corner, const Vec3* normal, u32 flags)
{
    const auto [x, y, z] = corner.position;
    const auto part = [](f32 value) { return u32(u8(fixed(value, 127))); };
    return {gfx::pair(fixed(x, 16), fixed(y, 16)), gfx::pair(fixed(z, 16), s32(flags)),
            gfx::pair(fixed(corner.s, 32), fixed(corner.t, 32)),
            normal ? part(normal->x) << 24 | part(normal->y) << 16 | part(normal->z) << 8 | 0xFF : corner.colour.word()};
}

static std::vector<Batch> batches_of(const Detail& detail, u32 flags)
{
    const std::vector<Vec3> normals = detail.lit ? detail.mesh.normals(0.7f) : std::vector<Vec3>();
    std::vector<Batch> batches;
    for (std::size_t i = 0; i < detail.mesh.triangles.size(); ++i) {
        if (batches.empty() || batches.back().vertices.size() + 3 > gfx::vertex_places) batches.emplace_back();
        u32 places[3];
        for (std::size_t k = 0; k < 3; ++k)
            places[k] = batches.back().place_of(
                vertex_of(detail.mesh.triangles[i][k], detail.lit ? &normals[3 * i + k] : nullptr, flags));
        batches.back().triangles.push_back(gfx::corners(places[0], places[1], places[2]));
    }
    return batches;
}

// Its vertices in one run, then its list, whose place is returned.
static u32 write_list(File& file, const Detail& detail, u32 lettering_width)
{
    std::vector<Batch> batches = batches_of(detail, another_follows | lettering_width);
    if (!batches.empty()) batches.back().vertices.back()[1] &= ~another_follows;

    std::vector<GraphicsCommand> commands;
    for (const auto& [vertices, triangles] : batches) {
        commands.push_back(gfx::load_vertices(file.size(), u32(vertices.size())));
        for (const auto& words : vertices) file.add<u32>(words[0], words[1], words[2], words[3]);
        for (std::size_t i = 0; i < triangles.size(); i += 2)
            commands.push_back(i + 1 < triangles.size() ? gfx::triangles(triangles[i], triangles[i + 1])
                                                        : gfx::triangle(triangles[i]));
    }
    commands.push_back(gfx::end);

    const u32 place = file.size();
    for (const GraphicsCommand& command : commands) file.add<u32>(command.high, command.low);
    return place;
}

static f32 radius_of(const Model& model)
{
    f32 square = 0;
    for (const Detail& detail : model)
        for (const Mesh::Triangle& corners : detail.mesh.triangles)
            for (const Corner& corner : corners) square = std::max(square, dot(corner.position, corner.position));
    return std::sqrt(square);
}

static void write_slot(File& file, File& headers, const Detail& detail, const std::map<std::string, Image>& images)
{
    const auto image = images.find(detail.image);
    const bool has_image = image != images.end();
    if (!has_image && !detail.image.empty())
        base::fail("A model names the image %s, which its file lacks", detail.image.c_str());
    headers.add<u16>(has_image ? std::distance(images.begin(), image) + 1 : 0, detail.see_through ? slot_see_through : 0);
    headers.add<f32>(detail.distance)
        .add<u32>(write_list(file, detail, has_image && detail.lettering ? image->second.width : 0), 0);
}

// Their lists go into the file.
static File model_headers(File& file, const ModelFile& contents)
{
    File headers;
    for (const auto& [name, model] : contents.models) {
        if (model.size() > object_slots) base::fail("The model %s has too many levels of detail", name.c_str());
        const u32 end = headers.size() + u32(sizeof(ObjectHeader));
        add_name(headers, name).add<f32>(radius_of(model)).add<u16>(0, model.size());
        for (const Detail& detail : model) write_slot(file, headers, detail, contents.images);
        headers.bytes.resize(end);
    }
    return headers;
}

static void write_chunks(File& file, const std::vector<Chunk>& chunks)
{
    File list;
    for (const Chunk& chunk : chunks) {
        list.add_text(chunk.tag, 4).add<u32>(file.size(), chunk.length);
        append(file, chunk.contents.bytes);
    }
    file.set<u32>(0, file.size());
    file.set<u32>(4, u32(chunks.size()));
    append(file, list.bytes);
}

File ModelFile::write() const
{
    File file, image_headers, palette_headers, pixels;
    file.bytes.resize(start_size);
    for (const auto& [name, image] : images) {
        add_name(image_headers, name)
            .add<u16>(image.width, image.height)
            .add<u8>(image.format, image.pixel_size, image.bottom_up, 0);
        image_headers.add<u32>(pixels.size(), image.flags | image_is_pixels, image.palette.address);
        append(pixels, image.pixels);
    }
    for (const auto& [name, colours] : palettes) {
        add_name(palette_headers, name).add<u32>(0, pixels.size());
        for (const Colour& colour : colours) pixels.add<u16>(colour.pixel());
    }
    const File model_list = model_headers(file, *this);
    std::vector<Chunk> chunks{{"OBHD", model_list, u32(models.size())},
                              {"TXHD", image_headers, u32(images.size())},
                              {"PLHD", palette_headers, u32(palettes.size())},
                              {"IMAG", pixels, pixels.size()}};
    const GraphicsCommand load = gfx::set_image(nullptr, 0, 1);
    const File loads = File().add<u32>(load.high, load.low);
    constexpr u32 past_end = 0x10000;
    if (is_second_cartridge()) chunks.push_back({"TXLD", loads, past_end});
    write_chunks(file, chunks);
    return file;
}

}
