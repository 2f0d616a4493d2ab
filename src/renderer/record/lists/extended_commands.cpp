/*
 * Runs the commands that extend the usual display lists. The number in a command picks a handler
 * from a table, and the handler unpacks the bits and passes them to the RSP, the RDP or the
 * workload. Some commands are longer than one entry: their handlers take the rest with `next`,
 * which moves the cursor past it. Many handlers only change state that stays in the machine.
 */
#include "guest/extended_commands.h"

#include "renderer/record/machine.h"

namespace Vantor {

namespace {

// Both halves are signed: 0xFFFC0008 gives -4 and 8.
s16 high(u32 word) { return s16(word >> 16); }
s16 low(u32 word) { return s16(word); }

// Each word holds two signed coordinates, the upper half first. A `w0` of 0x0010FFF0 begins with
// 16 and -16.
FixedRect corners(const DisplayListCommand& command)
{
    return {high(command.w0), low(command.w0), high(command.w1), low(command.w1)};
}

// The first origin of two begins at that bit.
RectAlign anchors(const Cursor& c, u32 bit, const FixedRect& offset = {0, 0, 0, 0})
{
    // The right origin takes the 12 bits after the left one. With `bit` 3, they are bits 3 to 14
    // and 15 to 26, so a flag fits at 27, as `texRect` has it.
    RectAlign align;
    align.leftOrigin = u16(c->p1(bit, 12));
    align.rightOrigin = u16(c->p1(bit + 12, 12));
    align.offset = offset;
    return align;
}

// Bits 0 and 1 are not read here, since they belong to the handlers that push or edit. The id
// comes from another word.
TransformGroup matrixGroup(u32 id, u32 bits)
{
    // Settings have two bits each, and `mode` and `edit` have one. Bits of 0x28 give a mode of 0,
    // a position of 5 & 3 = 1 and a rotation of 1.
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

void texRect(Machine& m, Cursor& c)
{
    // The order of these two matters, as each `next` takes one entry: first the corners, then the
    // texture coordinates. `c` itself still shows the command that began it all.
    const DisplayListCommand rect = c.next(), texture = c.next();
    m.rdp.texRectAligned(corners(rect), u8(c->p1(0, 3)),
                         {high(texture.w0), low(texture.w0), high(texture.w1), low(texture.w1), c->p1(27, 1) != 0},
                         anchors(c, 3));
}

void setScissorAlign(Machine& m, Cursor& c)
{
    const DisplayListCommand offset = c.next(), bounds = c.next();
    // This replaces the whole alignment, so the bounds have to be set after it, through the
    // reference.
    RectAlign& align = m.rdp.scissorAlign = anchors(c, 0, corners(offset));
    // Unlike the offset, the bounds are unsigned: 0xFFFF is 65535 here, but -1 in `corners`.
    align.bounds = {s32(bounds.w0 >> 16), s32(bounds.w0 & 0xFFFF), s32(bounds.w1 >> 16), s32(bounds.w1 & 0xFFFF)};
}

void setViewportAlign(Machine& m, Cursor& c)
{
    const DisplayListCommand offset = c.next();
    const u16 left = u16(c->p1(0, 12)), right = u16(c->p1(12, 12));
    // Without this flag the left origin serves both sides, and the 12 bits of the right one are
    // ignored.
    const bool hasRight = c->p1(24, 1);
    m.rsp.setViewportAlign({left, hasRight ? right : left, high(offset.w0), low(offset.w0)});
}

void loadViewport(Machine& m, Cursor& c)
{
    const u16 origin = u16(c->p1(0, 12));
    // One origin holds for both sides, and there is no offset. The address is in the second word
    // of the next entry.
    m.rsp.loadViewportAligned(c.next().w1, {origin, origin, 0, 0});
}

void pushMatrixGroup(Machine& m, Cursor& c)
{
    // The flags come in the entry after the command, while `w1` of the command itself is the
    // group's id.
    const u32 bits = c.next().w0;
    m.rsp.pushMatrixGroup(bits & 1, bits & 2, matrixGroup(c->w1, bits));
}

void editMatrixGroups(Machine& m, Cursor& c)
{
    const u32 bits = c.next().w0;
    // Only bit 1 is passed on its own. Bit 0, which a push reads as well, has no effect here.
    m.rsp.editMatrixGroups(c->w1, bits & 2, matrixGroup(c->w1, bits));
}

void setVertexPositionSource(Machine& m, Cursor& c)
{
    // One entry carries both addresses, one in each word.
    const DisplayListCommand addresses = c.next();
    m.rsp.setVertexPositionSource(c->p1(0, 1), c->p1(1, 4), addresses.w0, addresses.w1);
}

// These three make handlers out of members, so that commands without operands need no function of
// their own. The member is a template argument, which leaves a plain function that fits in the
// table.
template <void (RSP::*change)()> void tellRsp(Machine& m, Cursor&) { (m.rsp.*change)(); }
template <auto saved> void push(Machine& m, Cursor&) { m.rdp.push(saved); }
template <auto saved> void pop(Machine& m, Cursor&) { m.rdp.pop(saved); }

// The table is built at compile time. The lambda around it keeps the short command names of `using
// enum` out of the rest of the file.
constexpr Handlers extended_commands = [] {
    using enum ExtendedGbiCommand;
    // Handlers may mix `c.next()` and `c->p1` among the arguments of one call, whose order C++
    // leaves open, because `next` moves the cursor but keeps the current command. Some operands
    // are changed on the way: a noise strength of 512 becomes 0.5, a texcoord wrap of 6 becomes
    // 1.5, near clipping is stored as its opposite, and the push bit of a float matrix is flipped.
    return with(
        {}, {{TexRect, texRect},
             {FillRect, [](Machine& m, Cursor& c) { m.rdp.fillRectAligned(corners(c.next()), anchors(c, 0)); }},
             {LoadViewport, loadViewport},
             {SetScissor,
              [](Machine& m, Cursor& c) { m.rdp.setScissorAligned(u8(c->p1(0, 2)), corners(c.next()), anchors(c, 2)); }},
             {SetRectAlign, [](Machine& m, Cursor& c) { m.rdp.rectAlign = anchors(c, 0, corners(c.next())); }},
             {SetViewportAlign, setViewportAlign},
             {SetScissorAlign, setScissorAlign},
             {SetRefreshRate, [](Machine& m, Cursor& c) { m.refreshRate = low(c->w1); }},
             {BeginVertexDepthTest, [](Machine& m, Cursor& c) { m.rsp.beginVertexDepthTest(c->p1(0, 8)); }},
             {EndVertexDepthTest, tellRsp<&RSP::endVertexDepthTest>},
             {PushMatrixGroup, pushMatrixGroup},
             {EditMatrixGroups, editMatrixGroups},
             {PopMatrixGroups, [](Machine& m, Cursor& c) { m.rsp.popMatrixGroups(c->p1(0, 8), c->p1(8, 1)); }},
             {SetUpscale, [](Machine& m, Cursor& c) { m.rdp.changeDrawFlags().upscales = c->p1(0, 1); }},
             {SetBilinear, [](Machine& m, Cursor& c) { m.rdp.changeDrawFlags().linear = DrawFlags::Linear(c->p1(0, 2)); }},
             {SetScaleLod, [](Machine& m, Cursor& c) { m.rdp.changeDrawFlags().scalesLod = c->p1(0, 1); }},
             {SetForceBranch, [](Machine& m, Cursor& c) { m.rsp.forceBranch = c->p1(0, 1); }},
             {SetRenderToRam, [](Machine& m, Cursor& c) { m.renderToRam = c->p1(0, 1); }},
             {LoadVertices, [](Machine& m, Cursor& c) { m.rsp.loadVerticesExtended(c.next().w1, c->p1(8, 8), c->p1(0, 8)); }},
             {PushViewport, tellRsp<&RSP::pushViewport>},
             {PopViewport, tellRsp<&RSP::popViewport>},
             {PushScissor, push<&RDP::scissors>},
             {PopScissor, pop<&RDP::scissors>},
             {PushOtherMode, tellRsp<&RSP::pushOtherMode>},
             {PopOtherMode, tellRsp<&RSP::popOtherMode>},
             {PushCombine, push<&RDP::combiners>},
             {PopCombine, pop<&RDP::combiners>},
             {PushProjectionMatrix, tellRsp<&RSP::pushProjectionMatrix>},
             {PopProjectionMatrix, tellRsp<&RSP::popProjectionMatrix>},
             {PushEnvColor, push<&RDP::envColors>},
             {PopEnvColor, pop<&RDP::envColors>},
             {PushBlendColor, push<&RDP::blendColors>},
             {PopBlendColor, pop<&RDP::blendColors>},
             {PushFogColor, push<&RDP::fogColors>},
             {PopFogColor, pop<&RDP::fogColors>},
             {PushFillColor, push<&RDP::fillColors>},
             {PopFillColor, pop<&RDP::fillColors>},
             {PushPrimColor, push<&RDP::primColors>},
             {PopPrimColor, pop<&RDP::primColors>},
             {PushGeometryMode, tellRsp<&RSP::pushGeometryMode>},
             {PopGeometryMode, tellRsp<&RSP::popGeometryMode>},
             {SetDitherNoiseStrength, [](Machine& m, Cursor& c) { m.workload.ditherNoiseStrength = f32(c->p1(0, 16)) / 1024; }},
             {SetExtendedRdram, [](Machine& m, Cursor& c) { m.rdp.extendedRdram = c->p1(0, 1); }},
             {LoadExtProjMatrix, [](Machine& m, Cursor& c) { m.rsp.loadExtendedMatrix(c->w1, &RSP::extProjMatrix); }},
             {LoadExtViewMatrix, [](Machine& m, Cursor& c) { m.rsp.loadExtendedMatrix(c->w1, &RSP::extViewMatrix); }},
             {SetNearClipping, [](Machine& m, Cursor& c) { m.rsp.setNearClipping(!c->p1(0, 1)); }},
             {LoadMatrixFloat,
              [](Machine& m, Cursor& c) { m.rsp.loadMatrixFloat(c.next().w1, c->p1(0, 8) ^ m.rsp.constants.pushMatrix); }},
             {SetVertexPositionSource, setVertexPositionSource},
             {SetTexcoordWrap,
              [](Machine& m, Cursor& c) { m.workload.texcoordWrap = {f32(high(c->w1)) / 4, f32(low(c->w1)) / 4}; }},
             {SetRectFlags, [](Machine& m, Cursor& c) { m.rdp.rectFlags = u8(c->p1(0, 2)); }}});
}();

}

void runExtendedGbiCommand(Machine& machine, Cursor& cursor)
{
    const u32 number = cursor->p0(0, 24);
    // The number comes from the list and may be anything, so it is checked before the lookup. A
    // number beyond the table or without a handler does nothing.
    const Handler handler = number < extended_commands.size() ? extended_commands[number] : nullptr;
    if (handler) handler(machine, cursor);
}

}
