// Draw calls in every state that the console's rasteriser can have.
#pragma once

#include "renderer/record/rdp/combiner.h"
#include "tests/renderer/draw/canvas.h"

// A square of the picture, with what is drawn over it. Colour changes from left to right, texture coordinates in both directions.
struct Cell : judge::DrawCall {
    // Width and height in pixels of the picture. judge() takes x and y from 0 to 7, counted from
    // the cell's own corner.
    static constexpr int size = 8;
    // The depth behind every cell. RandomCalls::depth() gives this very value too, so that equal
    // depths are tried as well.
    static constexpr float memoryDepth = 0.5f;

    int left, top;
    Float4 memory;  // what is there before
    float depth;
    // At the left and the right edge.
    Float4 colors[2];
    // Texture coordinates at the top left corner, and what is added to them for each pixel to the
    // right and for each pixel down.
    Float2 start, stepX, stepY;
    bool isFront;

    rhi::Rect area() const { return {left, top, left + size, top + size}; }

    // Gives the cell to the renderer as two triangles, while judge() works out the same pixels one
    // by one. Positions, coordinates and colours must therefore be the same in both.
    Call call() const
    {
        const auto corner = [&](int i, int j) {
            const float x = float(i * size), y = float(j * size);
            return ScreenVertex{{float(left) + x, float(top) + y, depth, 1},
                                {start[0] + stepX[0] * x + stepY[0] * y, start[1] + stepX[1] * x + stepY[1] * y},
                                colors[i]};
        };
        const ScreenVertex a = corner(0, 0), b = corner(1, 0), c = corner(0, 1), d = corner(1, 1);
        // isFront decides the direction in which the corners go round. Either way a triangle
        // begins with a or c, at the left, because without smooth shading judge() takes colors[0]
        // for the whole cell.
        return {*this, isFront ? std::vector{a, b, c, c, b, d} : std::vector{a, c, b, c, d, b}, area()};
    }

    judge::Color judge(int x, int y) const
    {
        judge::Pixel pixel{};
        pixel.memory = {memory[0], memory[1], memory[2], 1};
        pixel.memoryDepth = memoryDepth;
        pixel.depth = depth;
        // Values are taken at the pixel's middle. For x = 0 that is 0.5, so the right colour's
        // share is 0.5 / 8 = 0.0625.
        const double right = x + 0.5, down = y + 0.5, share = state.flags & renderSmoothShading ? right / size : 0;
        for (size_t i = 0; i < 4; ++i) pixel.shade[i] = colors[0][i] * (1 - share) + colors[1][i] * share;
        for (size_t i = 0; i < 2; ++i) {
            pixel.stepX[i] = stepX[i];
            pixel.stepY[i] = stepY[i];
            pixel.texcoord[i] = start[i] + stepX[i] * right + stepY[i] * down;
        }
        // A culled cell, or a pixel that judge::draw() gives no colour for, leaves what was there
        // before. Culling affects cells with isFront set, and not in copy mode.
        const bool isCulled = isFront && state.flags & renderCulling && OtherMode{0, state.omH}.cycle() != Cycle::Copy;
        return isCulled ? pixel.memory : judge::draw(*this, pixel).value_or(pixel.memory);
    }
};

class RandomCalls {
    // The seed is fixed, so a failing cell comes again in the next run. An additional random
    // number anywhere changes all that follow it.
    std::mt19937 random{7};
    // Tiles point to these pictures. Elements of a map stay where they are when others are added,
    // but this object has to outlive the cells it has made.
    std::map<std::pair<int, int>, judge::Picture> pictures;

    uint32_t below(uint32_t end) { return uint32_t(random() % end); }
    // From 0.0005 to 0.9995, so neither 0 nor 1 comes up.
    float part() { return float(below(1000) + 0.5) / 1000; }
    Float4 color() { return {part(), part(), part(), part()}; }

    const judge::Picture& picture(int width, int height)
    {
        judge::Picture& picture = pictures[{width, height}];
        // A new entry has no texels yet. Later tiles of the same size share the picture made for
        // the first.
        if (!picture.texels.empty()) return picture;
        picture = {width, height, std::vector<std::array<uint8_t, 4>>(size_t(width * height))};
        for (auto& texel : picture.texels)
            for (uint8_t& channel : texel) channel = uint8_t(random());
        return picture;
    }

    // One direction of a tile. Gives the texture's size, and the number of the sampler that goes on as the tile does.
    struct Axis {
        int mask, mode, size, sampler;
        float start, end;
    };
    Axis axis()
    {
        const int start = int(below(40));
        // Three ways to go on past the picture. The first repeats 4 or 8 texels without a clamp,
        // so its end can be any number. The second has no mask and clamps at the last of 16
        // texels, 15 * 4 quarters after the start. The third repeats 8 texels and clamps only
        // after 20, which no single sampler does, hence -1.
        switch (below(3)) {
        case 0: {
            const int mask = 4 << below(2), mode = int(below(2));
            return {mask, mode, mask, mode, float(start), float(start + int(below(40)))};
        }
        case 1: return {0, int(addressClamp), 16, 2, float(start), float(start + 15 * 4)};
        default: return {8, int(addressClamp | below(2)), 8, -1, float(start), float(start + 20 * 4)};
        }
    }

    judge::Tile tile()
    {
        const Axis s = axis(), t = axis();
        const float scales[] = {0.5f, 1, 2};
        RDPTile tile{};
        tile.masks = s.mask;
        tile.maskt = t.mask;
        tile.shifts = scales[below(3)];
        tile.shiftt = scales[below(3)];
        tile.uls = s.start;
        tile.ult = t.start;
        tile.lrs = s.end;
        tile.lrt = t.end;
        tile.cms = s.mode;
        tile.cmt = t.mode;
        // Numbers from 1 to 9 for the pairs of samplers: 2 across and 1 down make 1 + 3 * 2 + 1 =
        // 8. 0 means that at least one direction has none.
        tile.nativeSampler = s.sampler < 0 || t.sampler < 0 ? 0 : uint32_t(1 + 3 * s.sampler + t.sampler);
        return {tile, &picture(s.size, t.size)};
    }

    uint32_t otherModeLow()
    {
        // Half of the modes have none of these depth bits. The field at bit 10 gets 0 to 2 here,
        // and 3 comes from decal, one time in eight.
        const uint32_t alphaCompare = below(4) == 0, depth = below(2) * (below(3) << 10 | below(2) << 5 | 1 << 4);
        const uint32_t decal = below(8) == 0 ? 3 << 10 | 1 << 4 : 0, coverage = below(4) == 0 ? below(4) << 12 : 0;
        uint32_t mode = alphaCompare | below(8) / 7 << 2 | depth | decal | below(2) << 9 | coverage | below(2) << 14;
        // The two cycles of the blender. Their two-bit fields alternate: the first cycle has bits
        // 30, 26, 22 and 18, the second 28, 24, 20 and 16. After a weight of 3 the other may be
        // anything, otherwise it is 0 or 3.
        for (const int a : {26, 24}) {
            const uint32_t p = below(4), weight = below(4), m = below(4);
            // Other weights than these two add up to more than 1.
            const uint32_t other = weight == 3 ? below(4) : below(2) * 3;
            mode |= p << (a + 4) | weight << a | m << (a - 4) | other << (a - 8);
        }
        return mode;
    }

    static uint32_t tileFlags(const std::vector<judge::Tile>& tiles)
    {
        // With a single tile the second is the same as the first. There has to be at least one.
        const RDPTile &first = tiles[0].tile, &second = tiles[tiles.size() > 1].tile;
        return uint32_t(first.cms) << renderTile0AddressS | uint32_t(first.cmt) << renderTile0AddressT |
               uint32_t(second.cms) << renderTile1AddressS | uint32_t(second.cmt) << renderTile1AddressT |
               first.nativeSampler << renderTile0NativeSampler | second.nativeSampler << renderTile1NativeSampler;
    }

    RenderParams state()
    {
        constexpr uint32_t noise = 7;
        RenderParams state{};
        // Tries again while the combiner takes noise as an input, because judge() couldn't know
        // its value.
        do {
            state.ccL = random() & 0xFFFFFF;
            state.ccH = uint32_t(random());
        } while ((state.ccL >> 20 & 15) == noise || (state.ccL >> 5 & 15) == noise);
        const uint32_t filter[] = {0, 2, 2, 3};
        // The field at bit 20 is never 3. The one at bit 12 is never 1, and is 2 half of the time.
        state.omH = std::min(below(8), 2u) << 20 | below(3) / 2 << 16 | below(4) << 17 | filter[below(4)] << 12 | 6 << 9;
        state.omL = otherModeLow();
        state.flags = renderUpscale | renderHighPrecisionColor;
        for (const uint32_t flag :
             {renderNoNearClipping, renderCulling, renderSmoothShading, renderLinearFiltering, renderScaleLod})
            state.flags |= below(2) * flag;
        return state;
    }

    RDPParams parameters()
    {
        RDPParams parameters{};
        for (Float4* const each : {&parameters.primColor, &parameters.envColor, &parameters.fogColor, &parameters.blendColor})
            *each = color();
        parameters.primLOD = {part(), part()};
        parameters.primDepth = {depth(), 0};
        parameters.keyCenter = {part(), part(), part()};
        parameters.keyScale = {part(), part(), part()};
        for (int& number : parameters.convertK) number = int(below(512));
        return parameters;
    }

    // In front of what is there, level with it, or behind it.
    float depth() { return std::array{0.25f, Cell::memoryDepth, 0.75f}[below(3)]; }

    // No pixel lies at a texel's edge, where the last bit would decide.
    float texcoord() { return float(below(640)) / 16 - 10 + 1 / 32.0f; }

public:
    Cell next(int left, int top)
    {
        Cell cell{{state(), parameters(), {}}, left, top, color(),      depth(), {color(), color()},
                  {texcoord(), texcoord()},    {},   {},  below(4) == 0};
        const uint32_t fastest = std::array{4u, 16u, 64u}[below(3)];
        // Steps are eighths, so half a pixel adds sixteenths and the coordinate stays an odd
        // number of 1/32: 1/32 + 0.5 / 8 = 3/32. The fastest are 3/8, 15/8 or 63/8 of a texel for
        // each pixel, to both enlarge and shrink the texture.
        const auto step = [&] { return float(below(fastest)) / 8; };
        cell.stepX = {step(), step()};
        // With one negative part the texture is turned and slanted, but never mirrored.
        cell.stepY = {-step(), step()};

        const OtherMode mode{cell.state.omL, cell.state.omH};
        // With levels of detail there are 1 to 4 tiles, and one more for a detail texture.
        // Otherwise there are two, one for each texel of the combiner.
        const uint32_t count = mode.hasTextureLod() ? 1 + below(4) + mode.hasDetailTexture() : 2;
        for (uint32_t i = 0; i < count; ++i) cell.tiles.push_back(tile());
        // The tiles must exist by now, as tileFlags() reads how they repeat from them.
        cell.state.flags |= mode.hasTextureLod() ? renderDynamicTiles : tileFlags(cell.tiles);
        const auto uses = [&](uint32_t texel) {
            return combinerUsesTexel({cell.state.ccL, cell.state.ccH}, mode, texel, mode.cycle() == Cycle::One);
        };
        // Worked out from the combiner chosen in state(), so that the flags agree with the texels
        // it really reads.
        cell.state.flags |= (uses(0) ? renderUsesTexel0 : 0) | (uses(1) ? renderUsesTexel1 : 0);
        return cell;
    }
};
