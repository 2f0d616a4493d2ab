#include "guest/extended_commands.h"

#include "renderer/record/state.h"

namespace Vantor {

namespace {

s16 high(u32 word) { return s16(word >> 16); }
s16 low(u32 word) { return s16(word); }

FixedRect corners(const DisplayListCommand& command)
{
    return {high(command.w0), low(command.w0), high(command.w1), low(command.w1)};
}

RectAlign alignment(u32 left, u32 right, const FixedRect& offset = {0, 0, 0, 0})
{
    RectAlign align;
    align.leftOrigin = u16(left);
    align.rightOrigin = u16(right);
    align.offset = offset;
    return align;
}

TransformGroup matrixGroup(u32 id, u32 bits)
{
    const auto setting = [&](int shift) { return u8(bits >> shift & 3); };
    TransformGroup group;
    group.matrixId = id;
    group.mode = bits >> 2 & 1;
    group.position = setting(3);
    group.rotation = setting(5);
    group.scale = setting(7);
    group.skew = setting(9);
    group.perspective = setting(11);
    group.vertices = setting(13);
    group.tile = setting(15);
    group.ordering = setting(17);
    group.edit = bits >> 19 & 1;
    group.aspect = setting(20);
    group.texcoords = setting(22);
    group.lookAt = setting(24);
    return group;
}

void texRect(State& state, Cursor& cursor)
{
    const DisplayListCommand rect = cursor.next(), texture = cursor.next();
    state.rdp.texRectAligned(corners(rect), u8(cursor->p1(0, 3)),
                             {high(texture.w0), low(texture.w0), high(texture.w1), low(texture.w1), cursor->p1(27, 1) != 0},
                             alignment(cursor->p1(3, 12), cursor->p1(15, 12)));
}

void setScissorAlign(State& state, Cursor& cursor)
{
    const DisplayListCommand offset = cursor.next(), bounds = cursor.next();
    RectAlign& align = state.rdp.scissorAlign = alignment(cursor->p1(0, 12), cursor->p1(12, 12), corners(offset));
    align.bounds = {s32(bounds.w0 >> 16), s32(bounds.w0 & 0xFFFF), s32(bounds.w1 >> 16), s32(bounds.w1 & 0xFFFF)};
}

void setViewportAlign(State& state, Cursor& cursor)
{
    const DisplayListCommand offset = cursor.next();
    const u16 left = u16(cursor->p1(0, 12)), right = u16(cursor->p1(12, 12));
    const bool hasRight = cursor->p1(24, 1);
    state.rsp.setViewportAlign({left, hasRight ? right : left, high(offset.w0), low(offset.w0)});
}

using Command = ExtendedGbiCommand;

}

void runExtendedGbiCommand(State& state, Cursor& cursor)
{
    RSP& rsp = state.rsp;
    RDP& rdp = state.rdp;
    const u32 argument = cursor->w1;
    switch (Command(cursor->p0(0, 24))) {
    case Command::TexRect: texRect(state, cursor); break;
    case Command::FillRect:
        rdp.fillRectAligned(corners(cursor.next()), alignment(cursor->p1(0, 12), cursor->p1(12, 12)));
        break;
    case Command::LoadViewport: {
        const u16 origin = u16(cursor->p1(0, 12));
        rsp.loadViewportAligned(cursor.next().w1, {origin, origin, 0, 0});
        break;
    }
    case Command::SetScissor:
        rdp.setScissorAligned(u8(cursor->p1(0, 2)), corners(cursor.next()), alignment(cursor->p1(2, 12), cursor->p1(14, 12)));
        break;
    case Command::SetRectAlign: rdp.rectAlign = alignment(cursor->p1(0, 12), cursor->p1(12, 12), corners(cursor.next())); break;
    case Command::SetViewportAlign: setViewportAlign(state, cursor); break;
    case Command::SetScissorAlign: setScissorAlign(state, cursor); break;
    case Command::SetRefreshRate: state.setRefreshRate(s16(argument)); break;
    case Command::BeginVertexDepthTest: rsp.beginVertexDepthTest(argument & 0xFF); break;
    case Command::EndVertexDepthTest: rsp.endVertexDepthTest(); break;
    case Command::PushMatrixGroup: {
        const u32 bits = cursor.next().w0;
        rsp.pushMatrixGroup(bits & 1, bits & 2, matrixGroup(argument, bits));
        break;
    }
    case Command::EditMatrixGroups: {
        const u32 bits = cursor.next().w0;
        rsp.editMatrixGroups(argument, bits & 2, matrixGroup(argument, bits));
        break;
    }
    case Command::PopMatrixGroups: rsp.popMatrixGroups(argument & 0xFF, argument & 0x100); break;
    case Command::SetUpscale: rdp.changeDrawFlags().upscales = argument & 1; break;
    case Command::SetBilinear: rdp.changeDrawFlags().linear = DrawFlags::Linear(argument & 3); break;
    case Command::SetScaleLod: rdp.changeDrawFlags().scalesLod = argument & 1; break;
    case Command::SetForceBranch: rsp.forceBranch = argument & 1; break;
    case Command::SetRenderToRam: state.setRenderToRam(argument & 1); break;
    case Command::LoadVertices: rsp.loadVerticesExtended(cursor.next().w1, cursor->p1(8, 8), cursor->p1(0, 8)); break;
    case Command::PushViewport: rsp.pushViewport(); break;
    case Command::PopViewport: rsp.popViewport(); break;
    case Command::PushScissor: rdp.push(DrawAttribute::Scissor); break;
    case Command::PopScissor: rdp.pop(DrawAttribute::Scissor); break;
    case Command::PushOtherMode: rsp.pushOtherMode(); break;
    case Command::PopOtherMode: rsp.popOtherMode(); break;
    case Command::PushCombine: rdp.push(DrawAttribute::Combine); break;
    case Command::PopCombine: rdp.pop(DrawAttribute::Combine); break;
    case Command::PushProjectionMatrix: rsp.pushProjectionMatrix(); break;
    case Command::PopProjectionMatrix: rsp.popProjectionMatrix(); break;
    case Command::PushEnvColor: rdp.push(DrawAttribute::EnvColor); break;
    case Command::PopEnvColor: rdp.pop(DrawAttribute::EnvColor); break;
    case Command::PushBlendColor: rdp.push(DrawAttribute::BlendColor); break;
    case Command::PopBlendColor: rdp.pop(DrawAttribute::BlendColor); break;
    case Command::PushFogColor: rdp.push(DrawAttribute::FogColor); break;
    case Command::PopFogColor: rdp.pop(DrawAttribute::FogColor); break;
    case Command::PushFillColor: rdp.push(DrawAttribute::FillColor); break;
    case Command::PopFillColor: rdp.pop(DrawAttribute::FillColor); break;
    case Command::PushPrimColor: rdp.push(DrawAttribute::PrimColor); break;
    case Command::PopPrimColor: rdp.pop(DrawAttribute::PrimColor); break;
    case Command::PushGeometryMode: rsp.pushGeometryMode(); break;
    case Command::PopGeometryMode: rsp.popGeometryMode(); break;
    case Command::SetDitherNoiseStrength: state.setDitherNoiseStrength(f32(argument & 0xFFFF) / 1024); break;
    case Command::SetExtendedRdram: rdp.extendedRdram = argument & 1; break;
    case Command::LoadExtProjMatrix: rsp.loadExtendedMatrix(argument, &RSP::extProjMatrix); break;
    case Command::LoadExtViewMatrix: rsp.loadExtendedMatrix(argument, &RSP::extViewMatrix); break;
    case Command::SetNearClipping: rsp.setNearClipping(!(argument & 1)); break;
    case Command::LoadMatrixFloat: rsp.loadMatrixFloat(cursor.next().w1, (argument & 0xFF) ^ rsp.constants.pushMatrix); break;
    case Command::SetVertexPositionSource: {
        const DisplayListCommand addresses = cursor.next();
        rsp.setVertexPositionSource(argument & 1, cursor->p1(1, 4), addresses.w0, addresses.w1);
        break;
    }
    case Command::SetTexcoordWrap: state.setTexcoordWrap({f32(high(argument)) / 4, f32(low(argument)) / 4}); break;
    case Command::SetRectFlags: rdp.rectFlags = argument & 3; break;
    case Command::NoOperation:
    case Command::Count: break;
    }
}

}
