#include "renderer/record/combiner.h"
#include "tests/renderer/draw/canvas.h"

namespace {

constexpr int cell = 8, columns = 20, rows = 10;
constexpr size_t specialised = 8;

// Draw calls in every state, each in its own cell of the picture.
class RandomStates {
    std::mt19937 random{7};
    std::map<std::pair<int, int>, judge::Picture> pictures;

    uint32_t below(uint32_t end) { return uint32_t(random() % end); }
    float part() { return float(below(1000) + 0.5) / 1000; }
    Float4 color() { return {part(), part(), part(), part()}; }

    const judge::Picture& picture(int width, int height)
    {
        judge::Picture& picture = pictures[{width, height}];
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
        tile.nativeSampler = s.sampler < 0 || t.sampler < 0 ? 0 : uint32_t(1 + 3 * s.sampler + t.sampler);
        return {tile, &picture(s.size, t.size)};
    }

    uint32_t otherModeLow()
    {
        const uint32_t alphaCompare = below(4) == 0, depth = below(2) * (below(3) << 10 | below(2) << 5 | 1 << 4);
        const uint32_t decal = below(8) == 0 ? 3 << 10 | 1 << 4 : 0, coverage = below(4) == 0 ? below(4) << 12 : 0;
        uint32_t mode = alphaCompare | below(8) / 7 << 2 | depth | decal | below(4) << 8 | coverage | below(2) << 14;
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
        const RDPTile &first = tiles[0].tile, &second = tiles[tiles.size() > 1].tile;
        return uint32_t(first.cms) << renderTile0AddressS | uint32_t(first.cmt) << renderTile0AddressT |
               uint32_t(second.cms) << renderTile1AddressS | uint32_t(second.cmt) << renderTile1AddressT |
               first.nativeSampler << renderTile0NativeSampler | second.nativeSampler << renderTile1NativeSampler;
    }

public:
    float depth() { return std::array{0.25f, 0.5f, 0.75f}[below(3)]; }
    Float4 memory() { return color(); }

    Call next(int left, int top)
    {
        constexpr uint32_t noise = 7;
        Call call{};
        RenderParams& state = call.state;
        do {
            state.ccL = random() & 0xFFFFFF;
            state.ccH = uint32_t(random());
        } while ((state.ccL >> 20 & 15) == noise || (state.ccL >> 5 & 15) == noise);
        const uint32_t filter[] = {0, 2, 2, 3};
        state.omH = std::min(below(8), 2u) << 20 | below(3) / 2 << 16 | below(4) << 17 | filter[below(4)] << 12 | 6 << 9;
        state.omL = otherModeLow();

        RDPParams& parameters = call.parameters;
        parameters = {color(),
                      {part(), part()},
                      {depth(), 0},
                      color(),
                      color(),
                      color(),
                      {part(), part(), part()},
                      0,
                      {part(), part(), part()},
                      0,
                      {0, 0, 0, 0, int(below(512)), int(below(512))},
                      {}};

        const OtherMode mode{state.omL, state.omH};
        const bool oneCycle = mode.cycle() == Cycle::One, hasLod = mode.hasTextureLod();
        for (uint32_t i = 0; i < (hasLod ? 1 + below(4) : 2); ++i) call.tiles.push_back(tile());
        state.flags = hasLod ? renderDynamicTiles : tileFlags(call.tiles);
        for (const uint32_t texel : {0u, 1u})
            if (combinerUsesTexel({state.ccL, state.ccH}, mode, texel, oneCycle))
                state.flags |= texel ? renderUsesTexel1 : renderUsesTexel0;
        for (const uint32_t flag :
             {renderNoNearClipping, renderCulling, renderSmoothShading, renderLinearFiltering, renderScaleLod})
            state.flags |= below(2) * flag;
        state.flags |= renderUpscale | renderHighPrecisionColor;

        // Colour changes from left to right, texture coordinates in both directions.
        const float z = depth(), x = float(left), y = float(top);
        const Float4 colors[] = {color(), color()};
        // No pixel lies at a texel's edge, where the last bit would decide.
        const auto step = [&, size = std::array{4u, 16u, 64u}[below(3)]] { return float(below(size)) / 8; };
        const float start[] = {float(below(640)) / 16 - 10 + 1 / 32.0f, float(below(640)) / 16 - 10 + 1 / 32.0f};
        const float steps[2][2] = {{step(), step()}, {-step(), step()}};
        const auto corner = [&](int i, int j) {
            const float right = float(i * cell), down = float(j * cell);
            return ScreenVertex{
                {x + right, y + down, z, 1},
                {start[0] + steps[0][0] * right + steps[1][0] * down, start[1] + steps[0][1] * right + steps[1][1] * down},
                colors[i]};
        };
        const ScreenVertex a = corner(0, 0), b = corner(1, 0), c = corner(0, 1), d = corner(1, 1);
        call.vertices = below(4) ? std::vector{a, c, b, c, d, b} : std::vector{a, b, c, c, b, d};
        call.area = {left, top, left + cell, top + cell};
        return call;
    }
};

}

// What reaches a pixel of a call's cell, counted from the cell's corner.
static judge::Pixel pixel_of(const Call& call, int x, int y)
{
    const ScreenVertex& start = call.vertices[0];
    const ScreenVertex &right = call.vertices[call.vertices[1].position[0] > start.position[0] ? 1 : 2],
                       &below = call.vertices[call.vertices[1].position[0] > start.position[0] ? 2 : 1];
    const double toRight = (x + 0.5) / cell, down = (y + 0.5) / cell;
    judge::Pixel pixel{};
    for (size_t i = 0; i < 4; ++i) {
        const double share = call.state.flags & renderSmoothShading ? toRight : 0;
        pixel.shade[i] = start.color[i] + share * (double(right.color[i]) - start.color[i]);
    }
    for (size_t i = 0; i < 2; ++i) {
        pixel.stepX[i] = (double(right.texcoord[i]) - start.texcoord[i]) / cell;
        pixel.stepY[i] = (double(below.texcoord[i]) - start.texcoord[i]) / cell;
        pixel.texcoord[i] = start.texcoord[i] + (pixel.stepX[i] * toRight + pixel.stepY[i] * down) * cell;
    }
    pixel.depth = start.position[2];
    return pixel;
}

TEST_F(Canvas, DrawsEveryStateAsTheConsoleDoes)
{
    RandomStates states;
    std::vector<Call> calls;
    std::vector<Float4> memory;
    for (int i = 0; i < columns * rows; ++i) {
        calls.push_back(states.next(i % columns * cell, i / columns * cell));
        memory.push_back(states.memory());
    }
    framebuffer.resolution = {columns * cell, rows * cell};
    const auto clear = [&](rhi::RenderCommandList& commands) {
        commands.clearDepth(0.5f);
        for (size_t i = 0; i < calls.size(); ++i)
            commands.clearColor({memory[i][0], memory[i][1], memory[i][2], 1}, {{calls[i].area}});
    };
    const std::vector<Texel> general = draw(calls, clear);

    // The software driver takes a tenth of a second for each new shader.
    std::vector<Call> some;
    std::vector<RasterShaderCache::Pipeline> pipelines;
    for (size_t i = 0; i < calls.size(); i += specialised) {
        some.push_back(calls[i]);
        pipelines.push_back(cache->create(calls[i].state));
    }
    const std::vector<Texel> special = draw(some, clear, pipelines);

    for (size_t i = 0; i < calls.size(); ++i) {
        const Call& call = calls[i];
        const bool isFront = call.vertices[1].position[0] > call.vertices[0].position[0];
        const bool isCulled = isFront && call.state.flags & renderCulling && Cycle(call.state.omH >> 20 & 3) != Cycle::Copy;
        int wrong = 0, differing = 0;
        for (int y = 0; y < cell; ++y)
            for (int x = 0; x < cell; ++x) {
                judge::Pixel pixel = pixel_of(call, x, y);
                pixel.memory = {memory[i][0], memory[i][1], memory[i][2], 1};
                pixel.memoryDepth = 0.5;
                const judge::Color expected = isCulled ? pixel.memory : judge::draw(call, pixel).value_or(pixel.memory);
                const size_t place = size_t((call.area.top + y) * columns * cell + call.area.left + x);
                bool isWrong = false;
                for (size_t channel = 0; channel < 3; ++channel) {
                    isWrong |= std::abs(general[place][channel] / 65535.0 - expected[channel]) > 0.01;
                    differing += i % specialised == 0 && std::abs(general[place][channel] - special[place][channel]) > 200;
                }
                wrong += isWrong;
            }
        EXPECT_EQ(wrong, 0) << i << std::hex << " om " << call.state.omH << ' ' << call.state.omL << " cc " << call.state.ccL
                            << ' ' << call.state.ccH << " flags " << call.state.flags;
        EXPECT_EQ(differing, 0) << i;
    }
}

// Frames go on with the general shader while a state's own is made.
TEST_F(Canvas, MakesShadersInTheBackground)
{
    const RenderParams state{0, 0, 1 << 4, 0, renderHighPrecisionColor},
        other{0, 0, 1 << 4, 0, renderHighPrecisionColor | renderUpscale};
    const rhi::RenderPipeline* const general = cache->findGeneral(state);
    EXPECT_EQ(cache->find(state), general);
    while (cache->find(state) == general) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    EXPECT_EQ(cache->shaderCount(), 1);
    EXPECT_EQ(cache->findGeneral(other), general) << "it draws all states with the same depth test";
    cache->find(other);
    cache.reset();  // which waits for no more than the shader that is being made
}
