/*
 * Gives the frame being written its room for matrices and vertices, and adds the commands that
 * load matrices, images and palettes. Room is taken from the front and never given back; a new
 * Canvas starts again at the beginning of its slot. The last image and palette are remembered, so
 * repeated use costs no new load.
 */
#include "game/scene/stand_in/canvas.h"

#include "base/log.h"
#include "game/scene/stand_in/textures.h"
#include "guest/extended_commands.h"

namespace game {

// Behind the game's own memory, and below the 16 MiB that lists can name. Each slot has a list, then room of the same size.
constexpr u32 first_room = 0x80E00000, room_size = 0x40000;
const DisplayList node_list{first_room + 4 * room_size, room_size};

static void add(const DisplayList& list, const std::array<Vantor::DisplayListCommand, 2>& command)
{
    list.add(GraphicsCommand{command[0].w0, command[0].w1}, GraphicsCommand{command[1].w0, command[1].w1});
}

Mat4 matrix_of(const Mat3& axes, const Vec3& origin)
{
    const auto& [x, y, z] = axes;
    return {{{x.x, x.y, x.z, 0}, {y.x, y.y, y.z, 0}, {z.x, z.y, z.z, 0}, {origin.x, origin.y, origin.z, 1}}};
}

// Slot 0 has its list at 0x80E00000 and its room at 0x80E40000, slot 1 at 0x80E80000 and
// 0x80EC0000. end_of_room is worked out from next_room, which must therefore stay declared first.
Canvas::Canvas() : next_room(first_room + (2 * current_slot + 1) * room_size), end_of_room(next_room + room_size)
{
    node_list.start(Ptr<GraphicsCommand>(next_room - room_size));
    scene_list.add(GraphicsCommand{Vantor::enableExtendedGBI.w0, Vantor::enableExtendedGBI.w1});
}

u32 Canvas::take_bytes(u32 size)
{
    // A request that doesn't fit takes nothing, so a smaller one may still succeed.
    if (size <= end_of_room - next_room) return std::exchange(next_room, next_room + size);
    base::log_once("A scene has too many parts; some are left out");
    return 0;
}

bool Canvas::load_matrix(const DisplayList& list, const Mat4& matrix, MatrixUse use)
{
    // The command holds only an address, so the matrix must be copied to where it outlasts this
    // call.
    const Ptr<Mat4> kept = take<Mat4>();
    if (!kept) return false;
    *kept = matrix;
    add(list, Vantor::encodeLoadMatrixFloat(gfx::physical(kept), u32(use)));
    return true;
}

bool Canvas::place(const DisplayList& list, const NodeTransform& world, f32 scale, u32 id, bool vertices_move)
{
    // The view goes into the top four bits, so that one object seen by two cameras has two ids: 5
    // in view 0 becomes 0x10000005. Ids must stay below 1 << 28.
    add(list,
        Vantor::encodePushMatrixGroup(u32(view + 1) << 28 | id, false, false, {.vertices = vertices_move, .ordering = 0}));
    const auto& [right, up, forward] = world.rotation;
    // Vertices are in 16ths, so at scale 1 a coordinate of 40 ends up at 2.5.
    const f32 factor = scale / 16;
    return load_matrix(list, matrix_of({right * factor, up * factor, forward * factor}, world.position), MatrixUse::World);
}

std::optional<u32> Canvas::use_image(const DisplayList& list, Ptr<TextureHeader> image, Ptr<PaletteHeader> palette)
{
    const Pixels pixels{image->format, image->pixel_size, image->width, image->height, image->flags};
    const bool has_palette = pixels.format == PixelFormat::Palette;
    // A palette given by the caller goes before the image's own, and is ignored for other formats.
    const Ptr<void> colours = !has_palette ? nullptr : palette ? palette->colours : image->palette;
    if (!image->image || pixels.width == 0 || pixels.height > pixels.lines_that_fit() || has_palette != bool(colours)) {
        base::log_once("An image is empty, too large or without its palette; it is left out");
        return {};
    }

    // Models load no images of their own, so the last one is still there.
    if (colours != std::exchange(loaded_palette, colours) && colours) load_palette(list, colours);
    if (image->image != std::exchange(loaded_pixels, image->image)) load_pixels(list, image->image, pixels);
    return gfx::Filtered | (has_palette ? u32(gfx::WithPalette) : 0);
}

}
