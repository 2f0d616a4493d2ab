// What each family's commands say, and whom they tell it.

#include "guest/extended_commands.h"
#include "renderer/record/s2dex.h"
#include "renderer/record/state.h"

namespace Vantor {

namespace {

struct Entry {
    u8 opcode;
    Handler handler;
};

// The table is taken by value, so a family can start from another's table without changing it. Of
// two entries with one opcode the later wins.
constexpr Handlers with(Handlers handlers, std::initializer_list<Entry> entries)
{
    for (const Entry& entry : entries) handlers[entry.opcode] = entry.handler;
    return handlers;
}

// The rasteriser's commands, which every family has

FixedRect rectangle(const Cursor& c) { return {s32(c->p1(12, 12)), s32(c->p1(0, 12)), s32(c->p0(12, 12)), s32(c->p0(0, 12))}; }

// The command holds the width less one: 319 means 320.
Image image(const Cursor& c) { return {c->w1, u8(c->p0(21, 3)), u8(c->p0(19, 2)), u16(c->p0(0, 12) + 1)}; }

// The casts keep the sign of each half: 0xFFE00010 gives -32 and 16.
RectTexture rectTexture(u32 start, u32 step, bool flip)
{
    return {s16(start >> 16), s16(start), s16(step >> 16), s16(step), flip};
}

template <bool flip> void drawTexRect(State& state, Cursor& c)
{
    // Start and step are the second words of the two commands that follow. They are taken in this
    // order, and taking them also keeps them from being run as commands. The rectangle itself is
    // still read from the first command.
    const u32 start = c.next().w1, step = c.next().w1;
    state.rdp.texRect(rectangle(c), u8(c->p1(24, 3)), rectTexture(start, step, flip));
}

// The three loads lay out their fields alike, so only the type differs between them.
template <LoadOperation::Type type> void load(State& state, Cursor& c)
{
    state.rdp.load(type, u8(c->p1(24, 3)), u16(c->p0(12, 12)), u16(c->p0(0, 12)), u16(c->p1(12, 12)), u16(c->p1(0, 12)));
}

void setTile(State& state, Cursor& c)
{
    // A fresh descriptor, so whatever this command does not carry starts from its default and not
    // from the tile's earlier state.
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
    state.rdp.setTile(u8(c->p1(24, 3)), tile);
}

void setConvert(State& state, Cursor& c)
{
    const auto number = [&](int shift) { return s32(c->p1(shift, 9)); };
    // The third number is split over both words: 4 bits end the first and 5 begin the second. With
    // 2 and 10 there, it is 2 << 5 | 10 = 74.
    state.rdp.setConvert(
        {s32(c->p0(13, 9)), s32(c->p0(4, 9)), s32(c->p0(0, 4) << 5 | c->p1(27, 5)), number(18), number(9), number(0)});
}

// The base of every table below that holds commands, directly or through another table. Image
// addresses go through the rsp here, which resolves segments; rawCommands replaces just those
// three handlers with the rdp's own.
constexpr Handlers rdp_commands = with(
    {},
    {{0xE4, drawTexRect<false>},
     {0xE5, drawTexRect<true>},
     {0xE9, [](State& s, Cursor&) { s.fullSync(); }},
     {0xEA,
      [](State& s, Cursor& c) {
          // One command sets keys 1 and 2; key 0 has its own, 0xEB.
          s.rdp.setKey(1, c->p1(24, 8), c->p1(16, 8));
          s.rdp.setKey(2, c->p1(8, 8), c->p1(0, 8));
      }},
     {0xEB, [](State& s, Cursor& c) { s.rdp.setKey(0, c->p1(8, 8), c->p1(0, 8)); }},
     {0xEC, setConvert},
     {0xED,
      [](State& s, Cursor& c) {
          // The first corner is in the first word here, while rectangle() finds it in the second.
          s.rdp.setScissor(u8(c->p1(24, 2)), {s32(c->p0(12, 12)), s32(c->p0(0, 12)), s32(c->p1(12, 12)), s32(c->p1(0, 12))});
      }},
     {0xEE, [](State& s, Cursor& c) { s.rdp.setPrimDepth(u16(c->w1 >> 16), u16(c->w1)); }},
     {0xEF,
      [](State& s, Cursor& c) {
          // The low half comes first. The high half has only 24 bits, since the opcode takes the
          // top byte of its word.
          s.rdp.setOtherMode({c->w1, c->p0(0, 24)});
      }},
     {0xF0, load<LoadOperation::Palette>},
     {0xF2,
      [](State& s, Cursor& c) {
          s.rdp.setTileSize(u8(c->p1(24, 3)), u16(c->p0(12, 12)), u16(c->p0(0, 12)), u16(c->p1(12, 12)), u16(c->p1(0, 12)));
      }},
     {0xF3, load<LoadOperation::Block>},
     {0xF4, load<LoadOperation::Tile>},
     {0xF5, setTile},
     {0xF6, [](State& s, Cursor& c) { s.rdp.fillRect(rectangle(c)); }},
     {0xF7, [](State& s, Cursor& c) { s.rdp.setFillColor(c->w1); }},
     {0xF8, [](State& s, Cursor& c) { s.rdp.setColor(s.rdp.fogColor, DrawAttribute::FogColor, c->w1); }},
     {0xF9, [](State& s, Cursor& c) { s.rdp.setColor(s.rdp.blendColor, DrawAttribute::BlendColor, c->w1); }},
     {0xFA, [](State& s, Cursor& c) { s.rdp.setPrimColor(c->p0(0, 8), c->p0(8, 5), c->w1); }},
     {0xFB, [](State& s, Cursor& c) { s.rdp.setColor(s.rdp.envColor, DrawAttribute::EnvColor, c->w1); }},
     {0xFC,
      [](State& s, Cursor& c) {
          s.rdp.setCombine({c->w0, c->w1});
      }},
     {0xFD, [](State& s, Cursor& c) { s.rsp.setTextureImage(image(c)); }},
     {0xFE, [](State& s, Cursor& c) { s.rsp.setDepthImage(c->w1); }},
     {0xFF, [](State& s, Cursor& c) { s.rsp.setColorImage(image(c)); }}});

// As the rasteriser gets them itself: without segments, and with numbers from 0

template <bool flip> void drawRawTexRect(State& state, Cursor& c)
{
    // In this form one command holds both start and step, in its two words, where drawTexRect has
    // to take two commands.
    const DisplayListCommand texture = c.next();
    state.rdp.texRect(rectangle(c), u8(c->p1(24, 3)), rectTexture(texture.w0, texture.w1, flip));
}

constexpr Handlers rawCommands()
{
    Handlers handlers{};
    // 0xC0 to 0xFF move down to 0 to 0x3F, so 0xE4 becomes 0x24. The replacements below must come
    // after this copy, or it would undo them.
    for (std::size_t i = 0; i < 0x40; ++i) handlers[i] = rdp_commands[0xC0 + i];
    // All eight kinds of triangle share a decoder. It gets the cursor because a triangle is longer
    // than one command.
    for (std::size_t i = 0x08; i < 0x10; ++i) handlers[i] = [](State& s, Cursor& c) { s.rdp.decodeTriangle(c); };
    return with(handlers, {{0x24, drawRawTexRect<false>},
                           {0x25, drawRawTexRect<true>},
                           {0x3D, [](State& s, Cursor& c) { s.rdp.setTextureImage(image(c)); }},
                           {0x3E, [](State& s, Cursor& c) { s.rdp.setDepthImage(c->w1); }},
                           {0x3F, [](State& s, Cursor& c) { s.rdp.setColorImage(image(c)); }}});
}

// What the microcodes share

void callList(State& state, Cursor& c)
{
    const u32 target = state.rsp.fromSegmentedMasked(c->w1);
    // The bit asks for a jump, which does not come back to this list; without it, the list goes on
    // after the called one ends.
    if (c->p0(16, 1)) c.jump(target);
    else c.call(target);
}

void endList(State&, Cursor& c) { c.endList(); }
void setHalf1(State& s, Cursor& c) { s.rdpHalf1 = c->w1; }
void setHalf2(State& s, Cursor& c) { s.rdpHalf2 = c->w1; }
// The second address is what the last setHalf1 left, so that command has to come before this one.
void loadMicrocode(State& s, Cursor& c) { s.setupUcode(c->w1, s.rdpHalf1, false); }

// A number that does nothing on the console, so lists can ask whether somebody knows more.
void handleExtendedEscape(State& state, Cursor& c)
{
    // Any other number here leaves the command without effect, as on the console.
    if (c->p0(0, 24) != extended_escape) return;
    const u32 argument = c->p1(0, 28);
    // The top 4 bits choose the request and the other 28 are its argument: 0x10000064 sets the
    // extended opcode to 0x64. Request 0 answers the list by writing a 1 where it can read it.
    // Requests above 4 are ignored.
    switch (c->p1(28, 4)) {
    case 0: state.rdram.write(state.rsp.fromSegmentedMasked(argument), 1); break;
    case 1: state.extendedOpcode = u8(argument); break;
    case 2: state.extendedOpcode = 0; break;
    case 3: c.call(state.rsp.fromSegmentedMasked(argument)); break;
    case 4: c.jump(state.rsp.fromSegmentedMasked(argument)); break;
    }
}

// Vertices by their numbers, as the first microcodes have them: multiplied
template <u32 size> void drawTriangle(State& s, u32 numbers)
{
    // Only the lower 24 bits count, so callers may pass a first word with its opcode still in it.
    // With a size of 10, the byte 30 is vertex 3.
    s.rsp.drawTriangle((numbers >> 16 & 255) / size, (numbers >> 8 & 255) / size, (numbers & 255) / size);
}

template <u32 size> void drawQuadrangle(State& s, Cursor& c)
{
    // The four bytes a, b, c, d give the triangles a, b, c and a, c, d. With a size of 2,
    // 0x00020406 draws 0, 1, 2 and 0, 2, 3.
    drawTriangle<size>(s, c->w1 >> 8);
    drawTriangle<size>(s, (c->w1 >> 24) << 16 | (c->w1 & 0xFFFF));
}

template <u32 size> void drawOneTriangle(State& s, Cursor& c) { drawTriangle<size>(s, c->w1); }

template <u32 size> void drawTwoTriangles(State& s, Cursor& c)
{
    drawTriangle<size>(s, c->w0);
    drawTriangle<size>(s, c->w1);
}

// F3D

constexpr u32 f3d_vertex = 10, index_by_5_vertex = 5, f3dex_vertex = 2;

void moveMemoryF3D(State& s, Cursor& c)
{
    enum : u32 { Viewport = 0x80, LookAtY = 0x82, LookAtX = 0x84, Light = 0x86, LastLight = 0x94, Matrix = 0x9E };
    // Lights are two numbers apart: 0x86 is light 0 and 0x94 is light 7. Odd numbers between them
    // match nothing.
    const u32 index = c->p0(16, 8), address = c->w1;
    if (index == Viewport) s.rsp.loadViewport(address);
    else if (index == LookAtY) s.rsp.loadLookAt(1, address);
    else if (index == LookAtX) s.rsp.loadLookAt(0, address);
    else if (index >= Light && index <= LastLight && index % 2 == 0) s.rsp.loadLight((index - Light) / 2, address);
    else if (index == Matrix) {
        s.rsp.forceMatrix(address);
        // Skipped, or they would be run as commands. Only the first address is used, which relies
        // on the quarters lying one after another in memory.
        for (int i = 0; i < 3; ++i) c.next();  // its other quarters
    }
}

void moveWordF3D(State& s, Cursor& c)
{
    enum : u32 { LightCount = 2, Clip = 4, Segment = 6, Fog = 8, LightColor = 10, Vertex = 12 };
    constexpr u32 vertex_size = 40;
    // The offset sits above the kind here, the other way round than in moveWordF3DEX2. For a
    // vertex it holds both number and field: 96 is vertex 2, byte 16.
    const u32 offset = c->p0(8, 16), value = c->w1;
    switch (c->p0(0, 8)) {
    // Lights take 32 bytes, and the ambient one is included in the value but not in the count: 96
    // gives 96 / 32 - 1 = 2.
    case LightCount: s.rsp.setLightCount((value >> 5) - 1); break;
    // The offsets 4, 12, 20 and 28 become the words 0 to 3.
    case Clip: s.rsp.setClipRatioWord((offset - 4) >> 3, s16(value)); break;
    // Reading from bit 10 instead of 8 divides the offset by the 4 bytes of an entry: 0x18 is
    // segment 6.
    case Segment: s.rsp.setSegment(c->p0(10, 4), value); break;
    case Fog: s.rsp.setFog(s16(value >> 16), s16(value)); break;
    case LightColor: s.rsp.setLightColor(offset >> 5, value); break;
    case Vertex: s.rsp.modifyVertex(offset / vertex_size, offset % vertex_size, value); break;
    }
}

void drawPackedTriangles(State& s, Cursor& c)
{
    // Up to four triangles, with 4 bits for each vertex: two in a byte of the second word, the
    // third in the first word. If they end in 0x3210 and 0x54, this draws 0, 1, 4 and 2, 3, 5. It
    // stops once the remaining pairs are all zero, which is how a list leaves places unused.
    u32 pairs = c->w1, thirds = c->w0;
    for (; pairs; pairs >>= 8, thirds >>= 4) s.rsp.drawTriangle(pairs & 15, pairs >> 4 & 15, thirds & 15);
}

// Only lists, halves and mode bits, without any geometry, so that S2DEX can build on it as well as
// F3D.
constexpr Handlers first_generation =
    with(rdp_commands, {{0x00, handleExtendedEscape},
                        {0x06, callList},
                        {0xB3, setHalf2},
                        {0xB4, setHalf1},
                        {0xB8, endList},
                        {0xB9, [](State& s, Cursor& c) { s.rsp.setOtherModeL(c->p0(0, 8), c->p0(8, 8), c->w1); }},
                        {0xBA, [](State& s, Cursor& c) { s.rsp.setOtherModeH(c->p0(0, 8), c->p0(8, 8), c->w1); }}});

// The vertex load holds its count less one, so 4 bits reach from 1 to 16. 0xB6 and 0xB7 share one
// method that first keeps the bits of a mask and then sets others: the one clears bits and sets
// none, the other keeps all and adds some.
constexpr Handlers f3d_commands =
    with(first_generation,
         {{0x01, [](State& s, Cursor& c) { s.rsp.loadMatrix(c->w1, c->p0(16, 8)); }},
          {0x03, moveMemoryF3D},
          {0x04, [](State& s, Cursor& c) { s.rsp.loadVertices(c->w1, c->p0(20, 4) + 1, c->p0(16, 4)); }},
          {0xB5, drawQuadrangle<f3d_vertex>},
          {0xB6, [](State& s, Cursor& c) { s.rsp.maskGeometryBits(~c->w1, 0); }},
          {0xB7, [](State& s, Cursor& c) { s.rsp.maskGeometryBits(~0u, c->w1); }},
          {0xBB,
           [](State& s, Cursor& c) { s.rsp.setTexture(c->p0(8, 3), c->p0(11, 3), c->p0(0, 8), u16(c->w1 >> 16), u16(c->w1)); }},
          {0xBC, moveWordF3D},
          {0xBD,
           [](State& s, Cursor& c) {
               // 0 names the model-view matrix, the only one with a stack.
               if (c->w1 == 0) s.rsp.popMatrix(1);
           }},
          {0xBF, drawOneTriangle<f3d_vertex>}});

constexpr GBIConstants f3d_constants{1, 2, 4, 0x200, 0x1000, 0x3000};

void resetF3D(State& state)
{
    state.rsp.setLookAtVectors({0, 1, 0}, {1, 0, 0});
    state.rsp.setFog(256, 0);
}

// 0xBD pops a matrix in f3d_commands but is a second move word here, beside 0xBC, so this family
// has no command left that pops.
constexpr Handlers packed_tris_commands = with(f3d_commands, {{0xB1, drawPackedTriangles}, {0xBD, moveWordF3D}});

constexpr Handlers packed_tris_color_commands = with(
    f3d_commands, {{0x04, [](State& s, Cursor& c) { s.rsp.loadVerticesColorIndexed(c->w1, c->p0(20, 4) + 1, c->p0(16, 4)); }},
                   {0x07, [](State& s, Cursor& c) { s.rsp.setVertexColorBase(c->w1); }},
                   {0xB1, drawPackedTriangles}});

// The vertex load has its plain count, not less one, and its first place times 5. As 0xB1 draws
// here, the halves sit one number lower than in first_generation, and the null takes away the
// setHalf1 inherited at 0xB4.
constexpr Handlers index_by_5_commands =
    with(f3d_commands, {{0x04, [](State& s, Cursor& c) { s.rsp.loadVertices(c->w1, c->p0(9, 7), c->p0(16, 8) / 5); }},
                        {0xB1, drawTwoTriangles<index_by_5_vertex>},
                        {0xB2, setHalf2},
                        {0xB3, setHalf1},
                        {0xB4, nullptr},
                        {0xB5, drawQuadrangle<index_by_5_vertex>},
                        {0xBF, drawOneTriangle<index_by_5_vertex>}});

// F3DEX

void modifyVertex(State& s, Cursor& c) { s.rsp.modifyVertex(c->p0(1, 15), c->p0(16, 8), c->w1); }
// Gets the cursor because culling ends the list.
void cullList(State& s, Cursor& c) { s.rsp.cullDisplayList(c->p0(1, 15), c->p1(1, 15), c); }
// The target comes from an earlier setHalf1, since this command has room only for the vertex and
// the depth to compare with.
void branchOnDepth(State& s, Cursor& c) { s.rsp.branchOnDepth(s.rdpHalf1, c->p0(1, 11), c->w1, c); }
void branchOnW(State& s, Cursor& c) { s.rsp.branchOnW(s.rdpHalf1, c->p0(1, 7), c->w1, c); }

// The count has moved to bits 10 to 15. The first place is doubled like other vertex numbers, so
// it is read from bit 17.
constexpr Handlers f3dex_commands =
    with(f3d_commands, {{0x04, [](State& s, Cursor& c) { s.rsp.loadVertices(c->w1, c->p0(10, 6), c->p0(17, 7)); }},
                        {0xAF, loadMicrocode},
                        {0xB0, branchOnDepth},
                        {0xB1, drawTwoTriangles<f3dex_vertex>},
                        {0xB2, modifyVertex},
                        {0xB5, drawQuadrangle<f3dex_vertex>},
                        {0xBE, cullList},
                        {0xBF, drawOneTriangle<f3dex_vertex>}});

// F3DEX2, which the game uses

void loadVerticesF3DEX2(State& s, Cursor& c)
{
    // The command names the place after the last vertex, not the first: a count of 8 with an end
    // of 20 fills 12 to 19.
    const u32 count = c->p0(12, 8), end = c->p0(1, 7);
    s.rsp.loadVertices(c->w1, count, end - count);
}

void moveMemoryF3DEX2(State& s, Cursor& c)
{
    enum : u32 { Viewport = 8, Light = 10, Matrix = 14 };
    constexpr u32 light_size = 24, look_at_size = 2 * light_size;
    // The offset is stored in units of 8 bytes. The look-at vectors lie before the lights in the
    // same 24 byte steps: 0 and 24 are look-at 0 and 1, 48 is light 0, 72 is light 1.
    const u32 offset = c->p0(8, 8) * 8 % 256, address = c->w1;
    switch (c->p0(0, 8)) {
    case Viewport: s.rsp.loadViewport(address); break;
    case Light:
        if (offset < look_at_size) s.rsp.loadLookAt(offset / light_size, address);
        else s.rsp.loadLight(offset / light_size - 2, address);
        break;
    // One command brings the whole matrix, so nothing is skipped as it is in moveMemoryF3D.
    case Matrix: s.rsp.forceMatrix(address); break;
    }
}

void moveWordF3DEX2(State& s, Cursor& c)
{
    enum : u32 { Matrix = 0, LightCount = 2, Clip = 4, Segment = 6, Fog = 8, LightColor = 10, ForceMatrix = 12 };
    constexpr u32 light_size = 24;
    const u32 offset = c->p0(0, 16), value = c->w1;
    switch (c->p0(16, 8)) {
    case Matrix: s.rsp.insertMatrix(u16(offset), value); break;
    // The ambient light is not included here, so 48 means 2 lights and nothing is subtracted.
    case LightCount: s.rsp.setLightCount(value / light_size); break;
    case Clip: s.rsp.setClipRatioWord((offset - 4) >> 3, s16(value)); break;
    case Segment: s.rsp.setSegment(c->p0(2, 4), value); break;
    case Fog: s.rsp.setFog(s16(value >> 16), s16(value)); break;
    case LightColor: s.rsp.setLightColor(offset / light_size, value); break;
    // The meaning turns round: a value other than 0 says that the combined matrix stands as it is
    // and need not be computed again.
    case ForceMatrix: s.rsp.setModelViewProjChanged(value == 0); break;
    }
}

// The second generation counts fields from the other end.
u32 fieldShift(const Cursor& c)
{
    // The command holds the length less one and 32 - shift - length, which add up to 31 - shift.
    // Three bits from bit 3 are stored as 2 and 26, and 31 - 28 gives 3 again. Larger sums give 0
    // instead of wrapping round.
    const u32 below = c->p0(0, 8) + c->p0(8, 8);
    return below < 31 ? 31 - below : 0;
}
void setOtherModeL(State& s, Cursor& c) { s.rsp.setOtherModeL(c->p0(0, 8) + 1, fieldShift(c), c->w1); }
void setOtherModeH(State& s, Cursor& c) { s.rsp.setOtherModeH(c->p0(0, 8) + 1, fieldShift(c), c->w1); }
// Goes to the rsp, unlike 0xEF in rdp_commands, so that whole modes and the single fields of
// setOtherModeL and setOtherModeH arrive at the same place.
void setOtherMode(State& s, Cursor& c) { s.rsp.setOtherMode({c->w1, c->p0(0, 24)}); }

constexpr Handlers second_generation = with(rdp_commands, {{0xDD, loadMicrocode},
                                                           {0xDE, callList},
                                                           {0xDF, endList},
                                                           {0xE0, handleExtendedEscape},
                                                           {0xE1, setHalf1},
                                                           {0xE2, setOtherModeL},
                                                           {0xE3, setOtherModeH},
                                                           {0xEF, setOtherMode},
                                                           {0xF1, setHalf2}});

// 0xDA flips the push bit, which this family stores inverted, so that loadMatrix can read it alike
// for all. 0xD8 gives bytes, not a number of matrices. 0xD9 clears and sets geometry bits in one
// command, where F3D needs two.
constexpr Handlers f3dex2_commands =
    with(second_generation,
         {{0x01, loadVerticesF3DEX2},
          {0x02, modifyVertex},
          {0x03, cullList},
          {0x04, branchOnDepth},
          {0x05, [](State& s, Cursor& c) { drawTriangle<f3dex_vertex>(s, c->w0); }},
          {0x06, drawTwoTriangles<f3dex_vertex>},
          {0x07, drawTwoTriangles<f3dex_vertex>},
          {0xD5,
           [](State& s, Cursor& c) {
               // Without that trait of the microcode, or with another parameter, the command is
               // passed over.
               if (c->p0(0, 8) == 1 && s.microcode.specialRebuildsMVP) s.rsp.rebuildModelViewProjection();
           }},
          {0xD7,
           [](State& s, Cursor& c) { s.rsp.setTexture(c->p0(8, 3), c->p0(11, 3), c->p0(1, 7), u16(c->w1 >> 16), u16(c->w1)); }},
          {0xD8, [](State& s, Cursor& c) { s.rsp.popMatrix(c->w1 / u32(sizeof(FixedMatrix))); }},
          {0xD9, [](State& s, Cursor& c) { s.rsp.maskGeometryBits(c->p0(0, 24), c->w1); }},
          {0xDA, [](State& s, Cursor& c) { s.rsp.loadMatrix(c->w1, c->p0(0, 8) ^ s.rsp.constants.pushMatrix); }},
          {0xDB, moveWordF3DEX2},
          {0xDC, moveMemoryF3DEX2}});

constexpr GBIConstants f3dex2_constants{4, 2, 1, 0x200000, 0x200, 0x600};

void resetF3DEX2(State& state) { state.rsp.setClipRatio(2); }

// S2DEX, for sprites and backgrounds

// Its sprites have the same number, but not what follows a texture rectangle.
template <u8 half> void drawTexRectS2DEX(State& s, Cursor& c)
{
    // Looks ahead without taking anything. The half is the family's own setHalf1, which begins the
    // rest of a texture rectangle; if something else follows, it stays in the list and is run as
    // usual.
    if (c.peek().opcode() == half) drawTexRect<false>(s, c);
}

template <Handler moveWord, u32 index_shift> void moveWordS2DEX(State& s, Cursor& c)
{
    constexpr u32 fog = 8;
    // Fog words are dropped and all others passed on. The shift says where the family keeps the
    // kind of word: bit 0 for F3D, bit 16 for F3DEX2.
    if (c->p0(index_shift, 8) != fog) moveWord(s, c);
}

void setObjectRenderMode(State& s, Cursor& c) { s.rsp.setObjectRenderMode(c->w1); }

// Built on first_generation and not on f3d_commands, so numbers for vertices, matrices and
// triangles do not carry over.
constexpr Handlers s2dex_commands = with(first_generation, {{0x01, drawBackground1Cycle},
                                                            {0x02, drawBackgroundCopy},
                                                            {0xAF, loadMicrocode},
                                                            {0xB1, setObjectRenderMode},
                                                            {0xBC, moveWordS2DEX<moveWordF3D, 0>},
                                                            {0xC1, loadObjectTexture},
                                                            {0xC2, loadObjectTexture},
                                                            {0xC3, loadObjectTexture},
                                                            {0xC4, loadObjectTexture},
                                                            {0xE4, drawTexRectS2DEX<0xB4>}});

// 0x05 to 0x07 draw triangles in f3dex2_commands, so this table too starts from the generation's
// common part.
constexpr Handlers s2dex2_commands = with(second_generation, {{0x05, loadObjectTexture},
                                                              {0x06, loadObjectTexture},
                                                              {0x07, loadObjectTexture},
                                                              {0x08, loadObjectTexture},
                                                              {0x09, drawBackground1Cycle},
                                                              {0x0A, drawBackgroundCopy},
                                                              {0x0B, setObjectRenderMode},
                                                              {0xDB, moveWordS2DEX<moveWordF3DEX2, 16>},
                                                              {0xE4, drawTexRectS2DEX<0xE1>}});

void resetS2DEX(State& state) { state.rsp.setObjectRenderMode(0); }
void resetS2DEX2(State& state)
{
    resetS2DEX(state);
    // Object textures noted under an earlier microcode must not be taken for loaded ones.
    state.objectTextures = {};
}

// findGBI uses the family's value as the index, so the rows must keep the order of GBIFamily, and
// a new family needs its row in the same place and a larger size. The empty first row stands for
// None and keeps the others in step.
constexpr std::array<GBI, 12> families{{
    {},
    {rawCommands(), {}},
    {f3d_commands, f3d_constants, resetF3D},
    {packed_tris_commands, f3d_constants, resetF3D},
    {packed_tris_color_commands, f3d_constants, resetF3D},
    {index_by_5_commands, f3d_constants, resetF3D},
    {f3dex_commands, f3d_constants, resetF3D, resetF3D},
    {f3dex2_commands, f3dex2_constants, resetF3DEX2, resetF3DEX2},
    {with(f3dex2_commands, {{0x04, branchOnW}}), f3dex2_constants, resetF3DEX2, resetF3DEX2},
    {s2dex_commands, f3d_constants, resetS2DEX},
    {s2dex2_commands, f3dex2_constants, resetS2DEX2, resetS2DEX2},
    {f3dex2_commands, f3dex2_constants, resetF3DEX2, resetF3DEX2},
}};

}

// The pointer leads into a constant table, so it stays valid and nobody has to free it. Callers
// must expect null for None.
const GBI* findGBI(GBIFamily family) { return family == GBIFamily::None ? nullptr : &families[std::size_t(family)]; }

}
