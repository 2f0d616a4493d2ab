// What each family's commands say, and whom they tell it.

#include "guest/extended_commands.h"
#include "renderer/record/limits.h"
#include "renderer/record/lists/opcodes.h"
#include "renderer/record/lists/s2dex.h"
#include "renderer/record/machine.h"

namespace Vantor {

namespace {

using namespace opcodes;

// The rasteriser's commands, which every family has

FixedRect rectangle(const Cursor& c) { return {s32(c->p1(12, 12)), s32(c->p1(0, 12)), s32(c->p0(12, 12)), s32(c->p0(0, 12))}; }

// The width field holds the width less one, so 319 stands for 320 texels. Format and size are bits
// 21 to 23 and 19 to 20 of the first word, as in setTile.
Image image(const Cursor& c) { return {c->w1, u8(c->p0(21, 3)), u8(c->p0(19, 2)), u16(c->p0(0, 12) + 1)}; }

// Both words carry the s value in their upper half and the t value in their lower. The casts to
// s16 keep the sign, so a step can run backwards. A step word of 0x04000400 gives 1024 in both
// directions, one texel for a pixel.
RectTexture rectTexture(u32 start, u32 step, bool flip)
{
    return {s16(start >> 16), s16(start), s16(step >> 16), s16(step), flip};
}

template <bool flip> void drawTexRect(Machine& machine, Cursor& c)
{
    // The start lies in the command that follows and the step in the one after it. One declaration
    // reads them in this order; as arguments of a single call their order would be open. Both are
    // taken whatever their numbers are, so they are not run as commands of their own.
    const u32 start = c.next().w1, step = c.next().w1;
    // The rectangle and the tile are read after the two steps forward, so the cursor must still
    // show the command it was called for.
    machine.rdp.texRect(rectangle(c), u8(c->p1(24, 3)), rectTexture(start, step, flip));
}

// One layout serves for palettes, blocks and tiles: the first corner in the first word, the second
// corner in the second, twelve bits for each coordinate. What the last two numbers mean depends on
// the type; for a block the last one is no row but a step per word.
template <LoadOperation::Type type> void load(Machine& machine, Cursor& c)
{
    machine.rdp.load(type, u8(c->p1(24, 3)), u16(c->p0(12, 12)), u16(c->p0(0, 12)), u16(c->p1(12, 12)), u16(c->p1(0, 12)));
}

// Unpacks a tile's layout and addressing. Its line length and its place in texture memory count
// words of 8 bytes, so nine bits reach all 512 words. The corners are not part of this command;
// setTileSize and the loads bring them.
void setTile(Machine& machine, Cursor& c)
{
    TileDescriptor tile;
    tile.fmt = u8(c->p0(21, 3));
    tile.siz = u8(c->p0(19, 2));
    tile.line = u16(c->p0(9, 9));
    tile.tmem = u16(c->p0(0, 9));
    tile.palette = u8(c->p1(20, 4));
    tile.cmt = u8(c->p1(18, 2));
    tile.maskt = u8(c->p1(14, 4));
    tile.shiftt = u8(c->p1(10, 4));
    tile.cms = u8(c->p1(8, 2));
    tile.masks = u8(c->p1(4, 4));
    tile.shifts = u8(c->p1(0, 4));
    machine.rdp.setTile(u8(c->p1(24, 3)), tile);
}

// Six numbers of nine bits fill the two words without a gap, so the third is split: its upper four
// bits end the first word and its lower five begin the second. Upper bits 0001 and lower bits
// 00010 make 1 << 5 | 2 = 34.
void setConvert(Machine& machine, Cursor& c)
{
    const auto number = [&](int shift) { return s32(c->p1(shift, 9)); };
    machine.rdp.setConvert(
        {s32(c->p0(13, 9)), s32(c->p0(4, 9)), s32(c->p0(0, 4) << 5 | c->p1(27, 5)), number(18), number(9), number(0)});
}

// Every table below starts from this one, directly or through another. Numbers without an entry
// stay null, so whoever runs a table has to test for that. The images go through the RSP here,
// because lists name them by segmented addresses.
constexpr Handlers rdp_commands = with(
    {}, {{rdp::TexRect, drawTexRect<false>},
         {rdp::TexRectFlip, drawTexRect<true>},
         {rdp::FullSync, [](Machine& m, Cursor&) { m.sync = Machine::Sync::Within; }},
         {rdp::SetKeyGreenBlue,
          [](Machine& m, Cursor& c) {
              // Green is component 1 and blue is 2; red is 0 and has its own command, since the
              // two words have no room for a third pair.
              m.rdp.setKey(1, c->p1(24, 8), c->p1(16, 8));
              m.rdp.setKey(2, c->p1(8, 8), c->p1(0, 8));
          }},
         {rdp::SetKeyRed, [](Machine& m, Cursor& c) { m.rdp.setKey(0, c->p1(8, 8), c->p1(0, 8)); }},
         {rdp::SetConvert, setConvert},
         {rdp::SetScissor,
          [](Machine& m, Cursor& c) {
              // The corners come the other way round than in rectangle(): here the first word
              // holds the upper left one, there the lower right. Using that helper here would swap
              // them.
              m.rdp.setScissor(u8(c->p1(24, 2)),
                               {s32(c->p0(12, 12)), s32(c->p0(0, 12)), s32(c->p1(12, 12)), s32(c->p1(0, 12))});
          }},
         {rdp::SetPrimDepth, [](Machine& m, Cursor& c) { m.rdp.setPrimDepth(u16(c->w1 >> 16), u16(c->w1)); }},
         {rdp::SetOtherMode, [](Machine& m, Cursor& c) { m.rdp.setOtherMode({c->w1, c->p0(0, 24)}); }},
         {rdp::LoadPalette, load<LoadOperation::Palette>},
         {rdp::SetTileSize,
          [](Machine& m, Cursor& c) {
              // The same layout as in load(), but nothing is loaded: it changes the corners of the
              // tile and leaves its texels alone.
              m.rdp.setTileSize(u8(c->p1(24, 3)), u16(c->p0(12, 12)), u16(c->p0(0, 12)), u16(c->p1(12, 12)), u16(c->p1(0, 12)));
          }},
         {rdp::LoadBlock, load<LoadOperation::Block>},
         {rdp::LoadTile, load<LoadOperation::Tile>},
         {rdp::SetTile, setTile},
         {rdp::FillRect, [](Machine& m, Cursor& c) { m.rdp.fillRect(rectangle(c)); }},
         {rdp::SetFillColor, [](Machine& m, Cursor& c) { m.rdp.setFillColor(c->w1); }},
         {rdp::SetFogColor, [](Machine& m, Cursor& c) { m.rdp.setFogColor(c->w1); }},
         {rdp::SetBlendColor, [](Machine& m, Cursor& c) { m.rdp.setBlendColor(c->w1); }},
         {rdp::SetPrimColor, [](Machine& m, Cursor& c) { m.rdp.setPrimColor(c->p0(0, 8), c->p0(8, 5), c->w1); }},
         {rdp::SetEnvColor, [](Machine& m, Cursor& c) { m.rdp.setEnvColor(c->w1); }},
         {rdp::SetCombine, [](Machine& m, Cursor& c) { m.rdp.setCombine({c->w0, c->w1}); }},
         {rdp::SetTextureImage, [](Machine& m, Cursor& c) { m.rsp.setTextureImage(image(c)); }},
         {rdp::SetDepthImage, [](Machine& m, Cursor& c) { m.rsp.setDepthImage(c->w1); }},
         {rdp::SetColorImage, [](Machine& m, Cursor& c) { m.rsp.setColorImage(image(c)); }}});

// As the rasteriser gets them itself: without segments, and with numbers from 0

template <bool flip> void drawRawTexRect(Machine& machine, Cursor& c)
{
    // Here the start and the step fill both words of one slot behind the rectangle. Lists for a
    // microcode spread them over the second words of two commands, so drawTexRect would take one
    // slot too many.
    const DisplayListCommand texture = c.next();
    machine.rdp.texRect(rectangle(c), u8(c->p1(24, 3)), rectTexture(texture.w0, texture.w1, flip));
}

// Built in the numbers of the display lists first, so that the entries can be shared, and moved
// down to the rasteriser's own numbers at the end.
constexpr Handlers rawCommands()
{
    // These go straight to the RDP and pass over the RSP, which would look up segments in
    // addresses that have none.
    Handlers all = with(rdp_commands, {{rdp::TexRect, drawRawTexRect<false>},
                                       {rdp::TexRectFlip, drawRawTexRect<true>},
                                       {rdp::SetTextureImage, [](Machine& m, Cursor& c) { m.rdp.setTextureImage(image(c)); }},
                                       {rdp::SetDepthImage, [](Machine& m, Cursor& c) { m.rdp.setDepthImage(c->w1); }},
                                       {rdp::SetColorImage, [](Machine& m, Cursor& c) { m.rdp.setColorImage(image(c)); }}});
    // Eight numbers share a handler, since their low bits say whether shade, texture and depth
    // follow. It gets the cursor itself because a triangle is longer than one command.
    for (u32 i = rdp::FirstTriangle; i <= rdp::LastTriangle; ++i)
        all[i] = [](Machine& m, Cursor& c) { m.rdp.decodeTriangle(c); };
    // The last 64 entries, 0xC0 to 0xFF, land on 0 to 63, so 0xE4 is found at 0x24. What lies
    // above 63 stays null.
    Handlers handlers{};
    std::copy(all.end() - rdp_command_count, all.end(), handlers.begin());
    return handlers;
}

// What the microcodes share

void callList(Machine& machine, Cursor& c)
{
    // With bit 16 set the list goes on at the target and does not come back; otherwise the target
    // is called, and its end returns to the command behind this one.
    const u32 target = machine.rsp.fromSegmentedMasked(c->w1);
    if (c->p0(16, 1)) c.jump(target);
    else c.call(target);
}

void endList(Machine&, Cursor& c) { c.endList(); }

// Tells whether the frame's work ends here or goes on. It is the end if this is the outermost list
// and the next command ends it. peek() leaves that command in place, so it still runs.
template <u8 end_list> void fullSync(Machine& m, Cursor& c)
{
    // A list may have given the number of the list's end to the extended commands, through escape
    // 1. Then the next command says nothing about the end.
    const bool isLast = c.depth() == 0 && c.peek().opcode() == end_list && m.extendedOpcode != end_list;
    m.sync = isLast ? Machine::Sync::AtEnd : Machine::Sync::Within;
}

// Keeps a word for a later command that needs more than its own two: the data address of
// loadMicrocode, or the target of a branch. So it has to come before them.
void setHalf1(Machine& m, Cursor& c) { m.rdpHalf1 = c->w1; }
void loadMicrocode(Machine& m, Cursor& c)
{
    // The second word is the microcode's code and the half word kept before is its data. The
    // budget is asked first; when it is spent, the list goes on with the microcode it has.
    if (c.spend(cost_of_microcode)) m.setupUcode(c->w1, m.rdpHalf1, false);
}

// A number that does nothing on the console, so lists can ask whether somebody knows more.
void handleExtendedEscape(Machine& machine, Cursor& c)
{
    // Without the agreed number in its low 24 bits this is an ordinary command that does nothing,
    // so old lists pass through unchanged.
    if (c->p0(0, 24) != extended_escape) return;
    // The upper four bits of the second word choose the function and the other 28 are its
    // argument. Function 0 answers the list by writing 1 to the address it gives. Function 1 takes
    // the low byte as the number of the extended commands, and 2 sets it back to 0. Functions
    // above 4 do nothing.
    const u32 argument = c->p1(0, 28);
    switch (c->p1(28, 4)) {
    case 0: machine.rdram.write(machine.rsp.fromSegmentedMasked(argument), 1); break;
    case 1: machine.extendedOpcode = u8(argument); break;
    case 2: machine.extendedOpcode = 0; break;
    case 3: c.call(machine.rsp.fromSegmentedMasked(argument)); break;
    case 4: c.jump(machine.rsp.fromSegmentedMasked(argument)); break;
    }
}

// Vertices by their numbers, as the first microcodes have them: multiplied
template <u32 size> void drawTriangle(Machine& m, u32 numbers)
{
    // With a size of 10 the word 0x000A14 names the vertices 0, 1 and 2. The upper byte is masked
    // away, so a whole command word can be passed, its number included.
    m.rsp.drawTriangle((numbers >> 16 & 255) / size, (numbers >> 8 & 255) / size, (numbers & 255) / size);
}

// Four bytes a, b, c, d become the triangles a, b, c and a, c, d. With a size of 2 the word
// 0x00020406 draws 0, 1, 2 and then 0, 2, 3.
template <u32 size> void drawQuadrangle(Machine& m, Cursor& c)
{
    drawTriangle<size>(m, c->w1 >> 8);
    drawTriangle<size>(m, (c->w1 >> 24) << 16 | (c->w1 & 0xFFFF));
}

template <u32 size> void drawOneTriangle(Machine& m, Cursor& c) { drawTriangle<size>(m, c->w1); }

// The first word carries one triangle under its command number, the second word another.
template <u32 size> void drawTwoTriangles(Machine& m, Cursor& c)
{
    drawTriangle<size>(m, c->w0);
    drawTriangle<size>(m, c->w1);
}

// F3D

constexpr u32 f3d_vertex = 10, index_by_5_vertex = 5, f3dex_vertex = 2;

void moveMemoryF3D(Machine& m, Cursor& c)
{
    enum : u32 { Viewport = 0x80, LookAtY = 0x82, LookAtX = 0x84, Light = 0x86, LastLight = 0x94, Matrix = 0x9E };
    // Lights lie at the even numbers from 0x86 to 0x94, which gives 0 to 7: 0x8A is (0x8A - 0x86)
    // / 2 = 2. An index that fits none of the cases is ignored.
    const u32 index = c->p0(16, 8), address = c->w1;
    if (index == Viewport) m.rsp.loadViewport(address);
    else if (index == LookAtY) m.rsp.loadLookAt(1, address);
    else if (index == LookAtX) m.rsp.loadLookAt(0, address);
    else if (index >= Light && index <= LastLight && index % 2 == 0) m.rsp.loadLight((index - Light) / 2, address);
    else if (index == Matrix) {
        // The whole matrix is read from the address of its first quarter, so the quarters must lie
        // one behind the other. The three commands for the others are stepped over unread.
        m.rsp.forceMatrix(address);
        for (int i = 0; i < 3; ++i) c.next();  // its other quarters
    }
}

// Writes one word into the microcode's own memory, told by a table index and a byte offset. The
// offsets are turned back into the numbers of lights, segments and vertices, which depends on how
// large their records were there.
void moveWordF3D(Machine& m, Cursor& c)
{
    enum : u32 { LightCount = 2, Clip = 4, Segment = 6, Fog = 8, LightColor = 10, Vertex = 12 };
    constexpr u32 vertex_size = 40;
    const u32 offset = c->p0(8, 16), value = c->w1;
    switch (c->p0(0, 8)) {
    // The count comes as bytes of 32 for each light, with one light more for the ambient one: 96
    // gives 3 - 1 = 2.
    case LightCount: m.rsp.setLightCount((value >> 5) - 1); break;
    // The four words of the clip ratio lie 8 bytes apart from offset 4 on, so 4, 12, 20 and 28
    // become 0 to 3. Some of them are negative, hence the signed cast.
    case Clip: m.rsp.setClipRatioWord((offset - 4) >> 3, s16(value)); break;
    // The offset is four times the segment and begins at bit 8, so bit 10 is where the number
    // itself begins: offset 24 is segment 6.
    case Segment: m.rsp.setSegment(c->p0(10, 4), value); break;
    case Fog: m.rsp.setFog(s16(value >> 16), s16(value)); break;
    // A light takes 32 bytes and holds its colour twice, so offsets 32 and 36 both mean light 1.
    case LightColor: m.rsp.setLightColor(offset >> 5, value); break;
    // The offset covers the vertex and the field in it: 96 is byte 16 of vertex 2, as 96 = 2 * 40
    // + 16.
    case Vertex: m.rsp.modifyVertex(offset / vertex_size, offset % vertex_size, value); break;
    }
}

// Up to four triangles in one command. The second word holds their first two vertices, four bits
// each, and the low half of the first word the third ones. With 0x4310 and 0x0052 it draws 0, 1, 2
// and 3, 4, 5. It stops once the remaining pairs are zero, so unused places at the top must be
// zero.
void drawPackedTriangles(Machine& m, Cursor& c)
{
    u32 pairs = c->w1, thirds = c->w0;
    for (; pairs; pairs >>= 8, thirds >>= 4) m.rsp.drawTriangle(pairs & 15, pairs >> 4 & 15, thirds & 15);
}

// What F3D and the first S2DEX have in common. The rasteriser's FullSync is replaced, because here
// the end of the list has a known number and the last sync can be told from others.
constexpr Handlers first_generation = with(
    rdp_commands, {{f3d::NoOperation, handleExtendedEscape},
                   {f3d::CallList, callList},
                   {f3d::Half1, setHalf1},
                   {f3d::EndList, endList},
                   {rdp::FullSync, fullSync<f3d::EndList>},
                   {f3d::SetOtherModeL, [](Machine& m, Cursor& c) { m.rsp.setOtherModeL(c->p0(0, 8), c->p0(8, 8), c->w1); }},
                   {f3d::SetOtherModeH, [](Machine& m, Cursor& c) { m.rsp.setOtherModeH(c->p0(0, 8), c->p0(8, 8), c->w1); }}});

// The table from which the other triangle microcodes of this generation are made. Vertices come as
// their count less one in bits 20 to 23, so 15 loads 16, and the first slot in the four bits
// below. Of the geometry mode one command keeps all bits but its own, and the other keeps
// everything and adds its own.
constexpr Handlers f3d_commands = with(
    first_generation,
    {{f3d::Matrix, [](Machine& m, Cursor& c) { m.rsp.loadMatrix(c->w1, c->p0(16, 8)); }},
     {f3d::MoveMemory, moveMemoryF3D},
     {f3d::Vertices, [](Machine& m, Cursor& c) { m.rsp.loadVertices(c->w1, c->p0(20, 4) + 1, c->p0(16, 4)); }},
     {f3d::Quadrangle, drawQuadrangle<f3d_vertex>},
     {f3d::ClearGeometryMode, [](Machine& m, Cursor& c) { m.rsp.maskGeometryBits(~c->w1, 0); }},
     {f3d::SetGeometryMode, [](Machine& m, Cursor& c) { m.rsp.maskGeometryBits(~0u, c->w1); }},
     {f3d::Texture,
      [](Machine& m, Cursor& c) { m.rsp.setTexture(c->p0(8, 3), c->p0(11, 3), c->p0(0, 8), u16(c->w1 >> 16), u16(c->w1)); }},
     {f3d::MoveWord, moveWordF3D},
     {f3d::PopMatrix,
      [](Machine& m, Cursor& c) {
          // A zero word takes one matrix off the stack, and other words do nothing. The second
          // generation gives a number of bytes in the same place.
          if (c->w1 == 0) m.rsp.popMatrix(1);
      }},
     {f3d::Triangle, drawOneTriangle<f3d_vertex>}});

// The bits for culling both sides include the one for the front, so a test for both must compare
// the whole field: 0x1000 alone is the front.
constexpr GBIConstants f3d_constants{
    .projectionMatrix = 1, .loadMatrix = 2, .pushMatrix = 4, .shadingSmooth = 0x200, .cullFront = 0x1000, .cullBoth = 0x3000};

// Gives a task defined look-at vectors and fog, so that it does not start with what the task
// before it has left. The fog multiplier of 256 comes with an offset of 0.
void resetF3D(Machine& machine)
{
    machine.rsp.setLookAtVectors({0, 1, 0}, {1, 0, 0});
    machine.rsp.setFog(256, 0);
}

// These builds have moved some commands to the numbers of others.
constexpr Handlers packed_tris_commands =
    with(f3d_commands, {{f3d::Triangles, drawPackedTriangles}, {f3d::PopMatrix, moveWordF3D}});

// Count and first slot lie as in F3D, but the colours are looked up from a base that command 0x07
// sets. Command 0xBD still pops a matrix here, while the table above has made it a move of a word.
constexpr Handlers packed_tris_color_commands =
    with(f3d_commands,
         {{f3d::Vertices, [](Machine& m, Cursor& c) { m.rsp.loadVerticesColorIndexed(c->w1, c->p0(20, 4) + 1, c->p0(16, 4)); }},
          {f3d::VertexColors, [](Machine& m, Cursor& c) { m.rsp.setVertexColorBase(c->w1); }},
          {f3d::Triangles, drawPackedTriangles}});

// Vertex numbers are multiplied by 5, so the byte 15 is slot 3. The half word comes under 0xB3,
// and 0xB4 is set to null so that F3D's entry for it is not inherited.
constexpr Handlers index_by_5_commands = with(
    f3d_commands, {{f3d::Vertices, [](Machine& m, Cursor& c) { m.rsp.loadVertices(c->w1, c->p0(9, 7), c->p0(16, 8) / 5); }},
                   {f3d::Triangles, drawTwoTriangles<index_by_5_vertex>},
                   {f3d::Half2, setHalf1},
                   {f3d::Half1, nullptr},
                   {f3d::Quadrangle, drawQuadrangle<index_by_5_vertex>},
                   {f3d::Triangle, drawOneTriangle<index_by_5_vertex>}});

// F3DEX

void modifyVertex(Machine& m, Cursor& c) { m.rsp.modifyVertex(c->p0(1, 15), c->p0(16, 8), c->w1); }
// The vertex numbers are doubled, so both fields start at bit 1: 30 means vertex 15.
void cullList(Machine& m, Cursor& c) { m.rsp.cullDisplayList(c->p0(1, 15), c->p1(1, 15)); }
// The target was kept by setHalf1 and the second word is the depth to compare with. The vertex
// number is doubled here too, so the field skips bit 0.
void branchOnDepth(Machine& m, Cursor& c) { m.rsp.branchOnDepth(m.rdpHalf1, c->p0(1, 11), c->w1); }
// Like the branch above, with the same half word as target, but it compares W. F3DZEX2 puts it
// under the number at which F3DEX2 has the branch on depth.
void branchOnW(Machine& m, Cursor& c) { m.rsp.branchOnW(m.rdpHalf1, c->p0(1, 7), c->w1); }

// Room for more vertices than in F3D: the count itself has six bits from bit 10, and the slot is
// doubled from bit 16. So 0x04042000 loads 8 vertices from slot 2.
constexpr Handlers f3dex_commands =
    with(f3d_commands, {{f3d::Vertices, [](Machine& m, Cursor& c) { m.rsp.loadVertices(c->w1, c->p0(10, 6), c->p0(17, 7)); }},
                        {f3d::LoadMicrocode, loadMicrocode},
                        {f3d::BranchOnDepth, branchOnDepth},
                        {f3d::Triangles, drawTwoTriangles<f3dex_vertex>},
                        {f3d::ModifyVertex, modifyVertex},
                        {f3d::Quadrangle, drawQuadrangle<f3dex_vertex>},
                        {f3d::CullList, cullList},
                        {f3d::Triangle, drawOneTriangle<f3dex_vertex>}});

// F3DEX2, which the game uses

void loadVerticesF3DEX2(Machine& m, Cursor& c)
{
    // The command tells the slot behind the last vertex, doubled, and not the first one. A count
    // of 8 with an end of 10 fills the slots 2 to 9.
    const u32 count = c->p0(12, 8), end = c->p0(1, 7);
    m.rsp.loadVertices(c->w1, count, end - count);
}

void moveMemoryF3DEX2(Machine& m, Cursor& c)
{
    enum : u32 { Viewport = 8, Light = 10, Matrix = 14 };
    // The look-at vectors lie in front of the lights as two records of the same size, so offsets 0
    // and 24 are theirs and light 0 begins at 48.
    constexpr u32 light_size = 24, look_at_size = 2 * light_size;
    // The field counts steps of 8 bytes and wraps at 256. A field of 9 is offset 72, and so light
    // 72 / 24 - 2 = 1.
    const u32 offset = c->p0(8, 8) * 8 % 256, address = c->w1;
    switch (c->p0(0, 8)) {
    case Viewport: m.rsp.loadViewport(address); break;
    case Light:
        if (offset < look_at_size) m.rsp.loadLookAt(offset / light_size, address);
        else m.rsp.loadLight(offset / light_size - 2, address);
        break;
    case Matrix: m.rsp.forceMatrix(address); break;
    }
}

// The same as moveWordF3D, but the index has moved to bits 16 to 23 and the offset to the low
// half, and lights are 24 bytes apart.
void moveWordF3DEX2(Machine& m, Cursor& c)
{
    enum : u32 { Matrix = 0, LightCount = 2, Clip = 4, Segment = 6, Fog = 8, LightColor = 10, ForceMatrix = 12 };
    constexpr u32 light_size = 24;
    const u32 offset = c->p0(0, 16), value = c->w1;
    switch (c->p0(16, 8)) {
    // Changes a part of a matrix in place. The offset stays in bytes, as the RSP has to find out
    // which elements it covers.
    case Matrix: m.rsp.insertMatrix(u16(offset), value); break;
    // Counted in bytes of 24 and without the extra light of the first generation: 48 gives 2.
    case LightCount: m.rsp.setLightCount(value / light_size); break;
    case Clip: m.rsp.setClipRatioWord((offset - 4) >> 3, s16(value)); break;
    case Segment: m.rsp.setSegment(c->p0(2, 4), value); break;
    case Fog: m.rsp.setFog(s16(value >> 16), s16(value)); break;
    case LightColor: m.rsp.setLightColor(offset / light_size, value); break;
    // The word is zero when the combined matrix is no longer valid, which is the opposite of what
    // the flag says, so it is turned over.
    case ForceMatrix: m.rsp.setModelViewProjChanged(value == 0); break;
    }
}

// The second generation counts fields from the other end.
u32 fieldShift(const Cursor& c)
{
    // The first byte is the length less one and the second is 32 less the shift and the length, so
    // their sum is 31 less the shift. A field of 29 bits at bit 3 comes as 28 and 0, and 31 - 28
    // gives 3 again. Larger sums give 0, since the unsigned difference would wrap.
    const u32 below = c->p0(0, 8) + c->p0(8, 8);
    return below < 31 ? 31 - below : 0;
}
// The length comes less one here, while the first generation sends length and shift as they are.
void setOtherModeL(Machine& m, Cursor& c) { m.rsp.setOtherModeL(c->p0(0, 8) + 1, fieldShift(c), c->w1); }
void setOtherModeH(Machine& m, Cursor& c) { m.rsp.setOtherModeH(c->p0(0, 8) + 1, fieldShift(c), c->w1); }
// Both words at once. It goes through the RSP, like the two partial changes above, and not
// straight to the rasteriser as in rdp_commands.
void setOtherMode(Machine& m, Cursor& c) { m.rsp.setOtherMode({c->w1, c->p0(0, 24)}); }

// What F3DEX2 and S2DEX2 share. The entries for FullSync and SetOtherMode replace those of the
// rasteriser's table.
constexpr Handlers second_generation = with(rdp_commands, {{f3dex2::LoadMicrocode, loadMicrocode},
                                                           {f3dex2::CallList, callList},
                                                           {f3dex2::EndList, endList},
                                                           {rdp::FullSync, fullSync<f3dex2::EndList>},
                                                           {f3dex2::NoOperation, handleExtendedEscape},
                                                           {f3dex2::Half1, setHalf1},
                                                           {f3dex2::SetOtherModeL, setOtherModeL},
                                                           {f3dex2::SetOtherModeH, setOtherModeH},
                                                           {rdp::SetOtherMode, setOtherMode}});

// A single triangle lies in the first word here, and a quadrangle comes as two complete triangles.
// The geometry command keeps the bits in its first word and adds those of its second. The push bit
// of a matrix comes inverted, so the XOR makes it mean the same as in F3D: 2 becomes 3, which
// loads and pushes. A pop is told in bytes.
constexpr Handlers f3dex2_commands = with(
    second_generation,
    {{f3dex2::Vertices, loadVerticesF3DEX2},
     {f3dex2::ModifyVertex, modifyVertex},
     {f3dex2::CullList, cullList},
     {f3dex2::Branch, branchOnDepth},
     {f3dex2::Triangle, [](Machine& m, Cursor& c) { drawTriangle<f3dex_vertex>(m, c->w0); }},
     {f3dex2::Triangles, drawTwoTriangles<f3dex_vertex>},
     {f3dex2::Quadrangle, drawTwoTriangles<f3dex_vertex>},
     {f3dex2::Special,
      [](Machine& m, Cursor& c) {
          // Builds that share this table differ here, so the descriptor of the running microcode
          // decides. Without its flag the command does nothing.
          if (c->p0(0, 8) == 1 && m.rsp.microcode.specialRebuildsMVP) m.rsp.rebuildModelViewProjection();
      }},
     {f3dex2::Texture,
      [](Machine& m, Cursor& c) { m.rsp.setTexture(c->p0(8, 3), c->p0(11, 3), c->p0(1, 7), u16(c->w1 >> 16), u16(c->w1)); }},
     {f3dex2::PopMatrix, [](Machine& m, Cursor& c) { m.rsp.popMatrix(c->w1 / u32(sizeof(FixedMatrix))); }},
     {f3dex2::GeometryMode, [](Machine& m, Cursor& c) { m.rsp.maskGeometryBits(c->p0(0, 24), c->w1); }},
     {f3dex2::Matrix, [](Machine& m, Cursor& c) { m.rsp.loadMatrix(c->w1, c->p0(0, 8) ^ m.rsp.constants.pushMatrix); }},
     {f3dex2::MoveWord, moveWordF3DEX2},
     {f3dex2::MoveMemory, moveMemoryF3DEX2}});

// The generations gave these meanings other bits, and push and projection have changed places. The
// RSP must therefore take them from the constants of the running family.
constexpr GBIConstants f3dex2_constants{
    .projectionMatrix = 4, .loadMatrix = 2, .pushMatrix = 1, .shadingSmooth = 0x200000, .cullFront = 0x200, .cullBoth = 0x600};

void resetF3DEX2(Machine& machine) { machine.rsp.setClipRatio(2); }

// S2DEX, for sprites and backgrounds

// Its sprites have the same number, but not what follows a texture rectangle.
template <u8 half> void drawTexRectS2DEX(Machine& m, Cursor& c)
{
    // A real texture rectangle is followed by a half word. Without one this is a sprite, and
    // drawTexRect would swallow the two commands behind it. Its number differs between the
    // generations, hence the parameter.
    if (c.peek().opcode() == half) drawTexRect<false>(m, c);
}

// The index lies at bit 0 in the first generation and at bit 16 in the second. Fog is dropped, so
// the triangle microcode's setting outlives the sprites; other words go on to the handler of their
// generation.
template <Handler moveWord, u32 index_shift> void moveWordS2DEX(Machine& m, Cursor& c)
{
    constexpr u32 fog = 8;
    if (c->p0(index_shift, 8) != fog) moveWord(m, c);
}

void setObjectRenderMode(Machine& m, Cursor& c) { m.rsp.setObjectRenderMode(c->w1); }

// Starts from the shared commands and not from F3D's, so matrices, vertices and triangles have no
// handlers here. Numbers 0x01 and 0xB1, which are a matrix and triangles in F3DEX, mean a
// background and the render mode.
constexpr Handlers s2dex_commands = with(first_generation, {{s2dex::Background1Cycle, drawBackground1Cycle},
                                                            {s2dex::BackgroundCopy, drawBackgroundCopy},
                                                            {f3d::LoadMicrocode, loadMicrocode},
                                                            {s2dex::ObjectRenderMode, setObjectRenderMode},
                                                            {f3d::MoveWord, moveWordS2DEX<moveWordF3D, 0>},
                                                            {s2dex::LoadTexture, loadObjectTexture},
                                                            {s2dex::LoadAndSprite, loadObjectTexture},
                                                            {s2dex::LoadAndRect, loadObjectTexture},
                                                            {s2dex::LoadAndMovedRect, loadObjectTexture},
                                                            {rdp::TexRect, drawTexRectS2DEX<f3d::Half1>}});

// The same handlers as above under the numbers of the second generation, with its index place and
// its half word for the two templates.
constexpr Handlers s2dex2_commands = with(second_generation, {{s2dex2::LoadTexture, loadObjectTexture},
                                                              {s2dex2::LoadAndSprite, loadObjectTexture},
                                                              {s2dex2::LoadAndRect, loadObjectTexture},
                                                              {s2dex2::LoadAndMovedRect, loadObjectTexture},
                                                              {s2dex2::Background1Cycle, drawBackground1Cycle},
                                                              {s2dex2::BackgroundCopy, drawBackgroundCopy},
                                                              {s2dex2::ObjectRenderMode, setObjectRenderMode},
                                                              {f3dex2::MoveWord, moveWordS2DEX<moveWordF3DEX2, 16>},
                                                              {rdp::TexRect, drawTexRectS2DEX<f3dex2::Half1>}});

// Forgets which object textures are loaded. Otherwise loadObjectTexture could find the status of
// an earlier task, take its texture for loaded and skip it.
void resetS2DEX(Machine& machine)
{
    machine.rsp.setObjectRenderMode(0);
    machine.objectTextures = {};
}

// findGBI uses the family as the index, so the order must be that of GBIFamily, and a new family
// needs its entry at the same place. Entries left out would be empty without an error. The resets
// are null where none are given, so they must be tested before a call. L3DEX2 runs on F3DEX2's
// table.
constexpr std::array<GBI, 12> families{{
    {},
    {rawCommands(), {}},
    {f3d_commands, f3d_constants, resetF3D},
    {packed_tris_commands, f3d_constants, resetF3D},
    {packed_tris_color_commands, f3d_constants, resetF3D},
    {index_by_5_commands, f3d_constants, resetF3D},
    {f3dex_commands, f3d_constants, resetF3D, resetF3D},
    {f3dex2_commands, f3dex2_constants, resetF3DEX2, resetF3DEX2},
    {with(f3dex2_commands, {{f3dex2::Branch, branchOnW}}), f3dex2_constants, resetF3DEX2, resetF3DEX2},
    {s2dex_commands, f3d_constants, resetS2DEX, resetS2DEX},
    {s2dex2_commands, f3dex2_constants, resetS2DEX, resetS2DEX},
    {f3dex2_commands, f3dex2_constants, resetF3DEX2, resetF3DEX2},
}};

}

// The pointer leads into a constant table, so it stays valid and nobody has to free it.
const GBI* findGBI(GBIFamily family) { return family == GBIFamily::None ? nullptr : &families[std::size_t(family)]; }

}
