// Triangles as the console's rasteriser gets them: by their edges, and by how colour, texture and depth change along them.

#include "renderer/record/rdp/rdp.h"

#include <cmath>

namespace Vantor {

namespace {

// Where a triangle's vertices lie: down from the first row of its long edge, and right of that edge.
struct Offset {
    f32 down, right;
};

// A number that changes evenly over the triangle.
struct Slope {
    // perRow is the change from row to row along the long edge, not straight down, because an
    // offset's right is measured from that edge.
    f32 start = 0, perColumn = 0, perRow = 0;

    f32 at(const Offset& offset) const { return start + perRow * offset.down + perColumn * offset.right; }
};

// Signed, with 16 bits of fraction: 0x00018000 is 1.5 and 0xFFFF8000 is -0.5.
f32 fixed(u32 value) { return f32(s32(value)) / 0x10000; }

// Four numbers, of which each has its whole part and its fraction in different words.
std::array<Slope, 4> readSlopes(Cursor& cursor)
{
    std::array<u32, 16> words;
    for (std::size_t i = 0; i < words.size(); i += 2) {
        const DisplayListCommand pair = cursor.next();
        words[i] = pair.w0;
        words[i + 1] = pair.w1;
    }
    std::array<Slope, 4> slopes;
    for (std::size_t i = 0; i < slopes.size(); ++i) {
        const auto value = [&](std::size_t integers, std::size_t fractions) {
            const std::size_t word = i / 2;
            const int shift = i % 2 ? 0 : 16;
            // Even numbers lie in the upper half of a word, odd ones in the lower. With 0x00010002
            // as the whole parts and 0x80004000 as the fractions, number 0 is 0x00018000, or 1.5,
            // and number 1 is 0x00024000, or 2.25.
            return fixed((words[integers + word] >> shift) << 16 | (words[fractions + word] >> shift & 0xFFFF));
        };
        // Start, change per column and change per row. Words 10, 11, 14 and 15 are read only to
        // move the cursor past them.
        slopes[i] = {value(0, 4), value(2, 6), value(8, 12)};
    }
    return slopes;
}

}

void RDP::decodeTriangle(Cursor& cursor)
{
    // next() moves the cursor on, so the order of reading is the layout: the head, the low edge,
    // the long edge, and a fourth command whose values are not needed. Shade, texture and depth
    // follow in this order, each only if its bit in the opcode is set.
    const DisplayListCommand head = *cursor.operator->(), low = cursor.next(), major = cursor.next();
    cursor.next();
    const u32 parts = head.opcode();
    const bool hasShade = parts & 4, hasTexture = parts & 2, hasDepth = parts & 1;

    const auto row = [](u32 value) { return f32(s16(value)) / 4; };
    const f32 bottom = row(head.w0), middle = row(head.w1 >> 16), top = row(head.w1), firstRow = std::floor(top);
    // The edge's x belongs to the whole row at or above the top. With a top of 2.5, an x of 10 and
    // a slope of 2, the top vertex lies at 11.
    const auto majorEdge = [&](f32 y) { return fixed(major.w0) + fixed(major.w1) * (y - firstRow); };
    // Top, bottom, middle, the same order as the positions below. The first two lie on the long
    // edge, so only the middle one has a distance from it, negative if it is to the left.
    const std::array<Offset, 3> offsets{
        {{top - firstRow, 0}, {bottom - firstRow, 0}, {middle - firstRow, fixed(low.w0) - majorEdge(middle)}}};
    std::array<Float4, 3> positions{
        {{majorEdge(top), top, 0, 1}, {majorEdge(bottom), bottom, 0, 1}, {fixed(low.w0), middle, 0, 1}}};
    std::array<Float4, 3> colors{};
    std::array<Float2, 3> texcoords{};

    if (hasShade) {
        const auto shade = readSlopes(cursor);
        for (std::size_t i = 0; i < 3; ++i)
            for (std::size_t channel = 0; channel < 4; ++channel) colors[i][channel] = shade[channel].at(offsets[i]) / 255;
    }
    if (hasTexture) {
        const auto texture = readSlopes(cursor);
        for (std::size_t i = 0; i < 3; ++i) {
            // Without perspective the constant makes the result a sixteenth of the value: 512
            // gives 32.
            const f32 w = otherMode().isPerspective() ? texture[2].at(offsets[i]) : 16384;
            if (otherMode().isPerspective()) positions[i][3] = 65536000 / w;
            texcoords[i] = {texture[0].at(offsets[i]) / w * 1024, texture[1].at(offsets[i]) / w * 1024};
        }
    }
    if (hasDepth) {
        const DisplayListCommand first = cursor.next(), second = cursor.next();
        // Whole 32-bit numbers here, not split into halves. The second command's w1 is not used.
        const Slope depth{f32(s32(first.w0)), f32(s32(first.w1)), f32(s32(second.w0))};
        for (std::size_t i = 0; i < 3; ++i) positions[i][2] = depth.at(offsets[i]) * 0x1p-31f;
    }

    calls.setTexture({true, u8(head.p0(16, 3)), u8(head.p0(19, 3) + 1)});
    calls.addTriangle({positions, colors, texcoords});

    // Begins empty and grows by each vertex. One at x 10.25 adds 41 to 44: the left side in
    // quarter pixels, the right side rounded up to a whole pixel.
    FixedRect area;
    for (const Float4& position : positions)
        area.include({guest::truncate(position[0] * 4), guest::truncate(position[1] * 4),
                      guest::truncate(std::ceil(position[0]) * 4), guest::truncate(std::ceil(position[1]) * 4)});
    calls.addArea(area);
}

}
