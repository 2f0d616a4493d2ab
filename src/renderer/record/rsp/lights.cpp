#include "renderer/record/rsp/lights.h"

namespace Vantor {

Float3 RawLight::color(u32 offset) const
{
    return {f32(byte(offset)) / 255, f32(byte(offset + 1)) / 255, f32(byte(offset + 2)) / 255};
}

Float3 RawLight::direction() const { return {f32(s8(byte(8))), f32(s8(byte(9))), f32(s8(byte(10)))}; }

}
