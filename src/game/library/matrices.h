// Matrices for the graphics microcode. Points are rows and stand on the left, so the last row moves them.
#pragma once

#include "guest/routine.h"

namespace game {

struct Mat4 {
    f32 rows[4][4];
};

// The microcode's format, two elements to a word.
struct FixedMat4 {
    u32 whole[8];
    u32 fractions[8];  // in 65536ths
};
static_assert(sizeof(FixedMat4) == 64);

extern Routine<void(const Mat4& from, FixedMat4& to)> mtxf_to_fixed;
extern Routine<void(Mat4& to, const FixedMat4& from)> mtx_fixed_to_float;

extern Routine<void(Mat4& matrix)> mtxf_identity;
extern Routine<void(Mat4& matrix, f32 left, f32 right, f32 bottom, f32 top, f32 near, f32 far, f32 scale)> mtxf_ortho;
extern Routine<void(Mat4& matrix, f32 eye_x, f32 eye_y, f32 eye_z, f32 target_x, f32 target_y, f32 target_z, f32 up_x, f32 up_y,
                    f32 up_z)>
    mtxf_look_at;

// The view's height is an angle in degrees. The microcode wants to know the normalisation; null for who doesn't draw with it.
extern Routine<void(Mat4& matrix, Ptr<u16> normalisation, f32 height, f32 aspect, f32 near, f32 far, f32 scale)>
    mtxf_perspective;

// The same for the microcode.
extern Routine<void(FixedMat4& matrix)> mtx_identity;
extern Routine<void(FixedMat4& matrix, f32 left, f32 right, f32 bottom, f32 top, f32 near, f32 far, f32 scale)> mtx_ortho;
extern Routine<void(FixedMat4& matrix, f32 eye_x, f32 eye_y, f32 eye_z, f32 target_x, f32 target_y, f32 target_z, f32 up_x,
                    f32 up_y, f32 up_z)>
    mtx_look_at;
extern Routine<void(FixedMat4& matrix, Ptr<u16> normalisation, f32 height, f32 aspect, f32 near, f32 far, f32 scale)>
    mtx_perspective;

}
