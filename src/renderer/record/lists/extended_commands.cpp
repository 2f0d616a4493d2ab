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

// The first origin of two begins at that bit.
RectAlign anchors(const Cursor& c, u32 bit, const FixedRect& offset = {0, 0, 0, 0})
{
    RectAlign align;
    align.leftOrigin = u16(c->p1(bit, 12));
    align.rightOrigin = u16(c->p1(bit + 12, 12));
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

void texRect(State& s, Cursor& c)
{
    const DisplayListCommand rect = c.next(), texture = c.next();
    s.rdp.texRectAligned(corners(rect), u8(c->p1(0, 3)),
                         {high(texture.w0), low(texture.w0), high(texture.w1), low(texture.w1), c->p1(27, 1) != 0},
                         anchors(c, 3));
}

void setScissorAlign(State& s, Cursor& c)
{
    const DisplayListCommand offset = c.next(), bounds = c.next();
    RectAlign& align = s.rdp.scissorAlign = anchors(c, 0, corners(offset));
    align.bounds = {s32(bounds.w0 >> 16), s32(bounds.w0 & 0xFFFF), s32(bounds.w1 >> 16), s32(bounds.w1 & 0xFFFF)};
}

void setViewportAlign(State& s, Cursor& c)
{
    const DisplayListCommand offset = c.next();
    const u16 left = u16(c->p1(0, 12)), right = u16(c->p1(12, 12));
    const bool hasRight = c->p1(24, 1);
    s.rsp.setViewportAlign({left, hasRight ? right : left, high(offset.w0), low(offset.w0)});
}

void loadViewport(State& s, Cursor& c)
{
    const u16 origin = u16(c->p1(0, 12));
    s.rsp.loadViewportAligned(c.next().w1, {origin, origin, 0, 0});
}

void pushMatrixGroup(State& s, Cursor& c)
{
    const u32 bits = c.next().w0;
    s.rsp.pushMatrixGroup(bits & 1, bits & 2, matrixGroup(c->w1, bits));
}

void editMatrixGroups(State& s, Cursor& c)
{
    const u32 bits = c.next().w0;
    s.rsp.editMatrixGroups(c->w1, bits & 2, matrixGroup(c->w1, bits));
}

void setVertexPositionSource(State& s, Cursor& c)
{
    const DisplayListCommand addresses = c.next();
    s.rsp.setVertexPositionSource(c->p1(0, 1), c->p1(1, 4), addresses.w0, addresses.w1);
}

template <void (RSP::*change)()> void tellRsp(State& s, Cursor&) { (s.rsp.*change)(); }
template <DrawAttribute attribute> void push(State& s, Cursor&) { s.rdp.push(attribute); }
template <DrawAttribute attribute> void pop(State& s, Cursor&) { s.rdp.pop(attribute); }

constexpr Handlers extended_commands = [] {
    using enum ExtendedGbiCommand;
    return with(
        {},
        {{TexRect, texRect},
         {FillRect, [](State& s, Cursor& c) { s.rdp.fillRectAligned(corners(c.next()), anchors(c, 0)); }},
         {LoadViewport, loadViewport},
         {SetScissor, [](State& s, Cursor& c) { s.rdp.setScissorAligned(u8(c->p1(0, 2)), corners(c.next()), anchors(c, 2)); }},
         {SetRectAlign, [](State& s, Cursor& c) { s.rdp.rectAlign = anchors(c, 0, corners(c.next())); }},
         {SetViewportAlign, setViewportAlign},
         {SetScissorAlign, setScissorAlign},
         {SetRefreshRate, [](State& s, Cursor& c) { s.setRefreshRate(low(c->w1)); }},
         {BeginVertexDepthTest, [](State& s, Cursor& c) { s.rsp.beginVertexDepthTest(c->p1(0, 8)); }},
         {EndVertexDepthTest, tellRsp<&RSP::endVertexDepthTest>},
         {PushMatrixGroup, pushMatrixGroup},
         {EditMatrixGroups, editMatrixGroups},
         {PopMatrixGroups, [](State& s, Cursor& c) { s.rsp.popMatrixGroups(c->p1(0, 8), c->p1(8, 1)); }},
         {SetUpscale, [](State& s, Cursor& c) { s.rdp.changeDrawFlags().upscales = c->p1(0, 1); }},
         {SetBilinear, [](State& s, Cursor& c) { s.rdp.changeDrawFlags().linear = DrawFlags::Linear(c->p1(0, 2)); }},
         {SetScaleLod, [](State& s, Cursor& c) { s.rdp.changeDrawFlags().scalesLod = c->p1(0, 1); }},
         {SetForceBranch, [](State& s, Cursor& c) { s.rsp.forceBranch = c->p1(0, 1); }},
         {SetRenderToRam, [](State& s, Cursor& c) { s.setRenderToRam(c->p1(0, 1)); }},
         {LoadVertices, [](State& s, Cursor& c) { s.rsp.loadVerticesExtended(c.next().w1, c->p1(8, 8), c->p1(0, 8)); }},
         {PushViewport, tellRsp<&RSP::pushViewport>},
         {PopViewport, tellRsp<&RSP::popViewport>},
         {PushScissor, push<DrawAttribute::Scissor>},
         {PopScissor, pop<DrawAttribute::Scissor>},
         {PushOtherMode, tellRsp<&RSP::pushOtherMode>},
         {PopOtherMode, tellRsp<&RSP::popOtherMode>},
         {PushCombine, push<DrawAttribute::Combine>},
         {PopCombine, pop<DrawAttribute::Combine>},
         {PushProjectionMatrix, tellRsp<&RSP::pushProjectionMatrix>},
         {PopProjectionMatrix, tellRsp<&RSP::popProjectionMatrix>},
         {PushEnvColor, push<DrawAttribute::EnvColor>},
         {PopEnvColor, pop<DrawAttribute::EnvColor>},
         {PushBlendColor, push<DrawAttribute::BlendColor>},
         {PopBlendColor, pop<DrawAttribute::BlendColor>},
         {PushFogColor, push<DrawAttribute::FogColor>},
         {PopFogColor, pop<DrawAttribute::FogColor>},
         {PushFillColor, push<DrawAttribute::FillColor>},
         {PopFillColor, pop<DrawAttribute::FillColor>},
         {PushPrimColor, push<DrawAttribute::PrimColor>},
         {PopPrimColor, pop<DrawAttribute::PrimColor>},
         {PushGeometryMode, tellRsp<&RSP::pushGeometryMode>},
         {PopGeometryMode, tellRsp<&RSP::popGeometryMode>},
         {SetDitherNoiseStrength, [](State& s, Cursor& c) { s.setDitherNoiseStrength(f32(c->p1(0, 16)) / 1024); }},
         {SetExtendedRdram, [](State& s, Cursor& c) { s.rdp.extendedRdram = c->p1(0, 1); }},
         {LoadExtProjMatrix, [](State& s, Cursor& c) { s.rsp.loadExtendedMatrix(c->w1, &RSP::extProjMatrix); }},
         {LoadExtViewMatrix, [](State& s, Cursor& c) { s.rsp.loadExtendedMatrix(c->w1, &RSP::extViewMatrix); }},
         {SetNearClipping, [](State& s, Cursor& c) { s.rsp.setNearClipping(!c->p1(0, 1)); }},
         {LoadMatrixFloat,
          [](State& s, Cursor& c) { s.rsp.loadMatrixFloat(c.next().w1, c->p1(0, 8) ^ s.rsp.constants.pushMatrix); }},
         {SetVertexPositionSource, setVertexPositionSource},
         {SetTexcoordWrap,
          [](State& s, Cursor& c) {
              s.setTexcoordWrap({f32(high(c->w1)) / 4, f32(low(c->w1)) / 4});
          }},
         {SetRectFlags, [](State& s, Cursor& c) { s.rdp.rectFlags = u8(c->p1(0, 2)); }}});
}();

}

void runExtendedGbiCommand(State& state, Cursor& cursor)
{
    const u32 number = cursor->p0(0, 24);
    const Handler handler = number < extended_commands.size() ? extended_commands[number] : nullptr;
    if (handler) handler(state, cursor);
}

}
