// What the drawing of nodes and of quads share: the view, room for matrices and vertices, and the image that is loaded.
#pragma once

#include "game/core/display_list.h"
#include "game/library/matrices.h"
#include "game/scene/views.h"

namespace game {

// The nodes have a list of their own, so that models lie two calls deep: there the renderer may sort what is see-through.
extern const DisplayList node_list;

constexpr NodeTransform world_axes{{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}, {0, 0, 0}};

enum class MatrixUse : u32 { World = 0x3, Lens = 0x7, Camera = 0x5 };

class Canvas {
    u32 next_room, end_of_room;
    Ptr<void> loaded_pixels, loaded_palette;

    u32 take_bytes(u32 size);

public:
    s32 view = 0;
    f32 range = 0;
    u32 shows_sky = 0;  // without depth or fog

    Canvas();  // for the frame that is being written

    const NodeTransform& camera() const { return views[view].camera; }
    const DisplayList& models() const { return shows_sky ? scene_list : node_list; }

    // Until the frame is drawn. Null when there is no more room.
    template <class T> Ptr<T> take(u32 count = 1) { return Ptr<T>(take_bytes(count * u32(sizeof(T)))); }

    bool load_matrix(const DisplayList& list, const Mat4& matrix, MatrixUse use);

    // Where what comes next stands, in 16ths. Frames in between know it by its id; its vertices may move too.
    bool place(const DisplayList& list, const NodeTransform& world, f32 scale, u32 id, bool vertices_move);

    // Returns the pixel modes that go with the image, or nothing when it can't be used.
    std::optional<u32> use_image(const DisplayList& list, Ptr<TextureHeader> image, Ptr<PaletteHeader> palette);
};

Mat4 matrix_of(const Mat3& axes, const Vec3& origin);

}
