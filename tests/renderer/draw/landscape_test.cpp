/*
 * Draws a foggy scene of textured squares and balls at twice the console's resolution, and
 * compares nine places of it with stored colours. The test projects and lights the corners itself
 * in place, while add sets up a draw call and addSquare and addBall fill it with triangles. The
 * order of the calls matters: the meadow leaves the depth that the road and the arrow need as
 * decals, and the glass comes last to mix with what lies behind it. The textures come from
 * formulas, so the picture doesn't change from run to run.
 */
#include "tests/renderer/draw/canvas.h"

#include <cmath>

namespace {

// The sky has the fog's colour, so that far things fade into it without an edge.
constexpr Float4 fog_color{0.62f, 0.72f, 0.85f, 1}, sky_color = fog_color;
constexpr float width = 320, height = 240, nearest = 0.5f, farthest = 60;

// The combiner gives texture times light. The first cycle of the blender mixes that with fog by the light's alpha.
constexpr uint32_t combiner_low = 1 << 20 | 4 << 15 | 7 << 12 | 7 << 9 | 8 << 5 | 16;
// The second cycle passes on the first: its inputs are codes for zero, except the last of colour
// and of alpha, which are 0 for the combined value.
constexpr uint32_t combiner_high = 8u << 28 | 8 << 24 | 7 << 21 | 7 << 18 | 7 << 15 | 7 << 12 | 1 << 9 | 7 << 3;
// In the first blender cycle 3 << 30 takes the fog's colour and 2 << 26 weighs it by the shade's
// alpha. The fields left at 0 add the pixel by the rest. For see_through, 1 << 20 chooses the
// memory as the second colour of the second cycle.
constexpr uint32_t fogged = 3u << 30 | 2 << 26, compares = 1 << 4, updates = 1 << 5, decal = 3 << 10,
                   see_through = 1 << 20 | 1 << 14;
constexpr uint32_t cut_out = 1 << 12 | 1 << 13, bilinear = 2 << 12, two_cycles = 1 << 20, no_conversion = 6 << 9;

judge::Picture paint(const std::function<std::array<int, 4>(int x, int y)>& color)
{
    judge::Picture picture{32, 32, {}};
    for (int i = 0; i < 32 * 32; ++i) {
        const std::array<int, 4> texel = color(i % 32, i / 32);
        picture.texels.push_back({uint8_t(texel[0]), uint8_t(texel[1]), uint8_t(texel[2]), uint8_t(texel[3])});
    }
    return picture;
}

// A place in the world as it reaches the rasteriser: in pixels of the screen, lit, and with its fog.
ScreenVertex place(const Float3& at, const Float3& normal, const Float2& texcoord, float alpha = 1)
{
    // The eye is 1.6 above the ground, and its height falls on row 100.8. Ground at a distance of
    // 6.8 lies 1.6 * 220 / 6.8 = 51.8 rows lower, at 152.6, which is row 305 of the finer picture,
    // where the test looks for the arrow.
    const float z = at[2], scale = 220 / z;
    // The light's direction has length 1. Ground gets 0.64 of it, the walls 0.48 and the trees
    // 0.6. What is turned away gets 0 and keeps the constant part of the colours below.
    const float light = std::max(0.0f, normal[1] * 0.64f - normal[0] * 0.48f - normal[2] * 0.6f);
    const float red = 0.3f + 0.7f * light, blue = 0.4f + 0.55f * light;
    // Fog begins at a distance of 8 and is full at 53: at 26 it is 18 / 45 = 0.4.
    const float fog = std::clamp((z - 8) / 45, 0.0f, 1.0f);
    // This is 0 at the nearest distance and 1 at the farthest, the value to which the depth is
    // cleared.
    const float depth = farthest / (farthest - nearest) * (1 - nearest / z);
    return {{width / 2 + at[0] * scale, height * 0.42f - (at[1] - 1.6f) * scale, depth, z},
            texcoord,
            {red, red, blue, alpha < 1 ? alpha : fog}};
}

class Landscape : public Canvas {
protected:
    std::vector<Call> calls;

    // The reference holds until the next add, which may move the calls in memory, so a call must
    // be finished before another begins. The picture is kept by its address and must outlive the
    // drawing.
    Call& add(const judge::Picture& picture, uint32_t modes)
    {
        RDPTile tile{};
        // The period is the width and height of what paint makes, so coordinates beyond 32 repeat
        // the picture.
        tile.masks = tile.maskt = 32;
        tile.shifts = tile.shiftt = 1;
        Call& call = calls.emplace_back();
        call.tiles = {{tile, &picture}};
        call.parameters.fogColor = fog_color;
        // renderTile0NativeSampler is the number of a bit and needs the shift, while the other
        // flags here are masks.
        call.state = {combiner_low, combiner_high, modes, two_cycles | bilinear | no_conversion,
                      renderUsesTexel0 | renderSmoothShading | renderUpscale | renderHighPrecisionColor |
                          1 << renderTile0NativeSampler};
        return call;
    }

    // The corners go row by row and not around the square: the triangles share the diagonal from 1
    // to 2.
    static void addSquare(Call& call, const std::array<ScreenVertex, 4>& corners)
    {
        for (const size_t i : {0, 1, 2, 2, 1, 3}) call.vertices.push_back(corners[i]);
    }

    static void addBall(Call& call, const Float3& middle, float radius, float alpha = 1)
    {
        constexpr int parts = 20;
        const auto at = [&](int i, int j) {
            // The last column comes back to the first place, but with the texture coordinate 128
            // instead of 0. So the texture runs on over the seam, four times around the ball.
            const float around = float(i) * 6.2831853f / parts, up = float(j) * 3.1415927f / parts;
            const Float3 normal{std::cos(around) * std::sin(up), std::cos(up), std::sin(around) * std::sin(up)};
            return place({middle[0] + normal[0] * radius, middle[1] + normal[1] * radius, middle[2] + normal[2] * radius},
                         normal, {float(i) * 128 / parts, float(j) * 64 / parts}, alpha);
        };
        for (int i = 0; i < parts; ++i)
            for (int j = 0; j < parts; ++j) addSquare(call, {at(i, j), at(i + 1, j), at(i, j + 1), at(i + 1, j + 1)});
    }
};

}

TEST_F(Landscape, LooksRight)
{
    framebuffer = {{width, height}, {2, 2}, 0};
    // Half a drawn pixel to the right and down: the screen is 2 units wide, so 1 / 640 of a unit
    // is a quarter of a console pixel.
    screenOffset = {1 / (2 * width), -1 / (2 * height)};
    const judge::Picture grass =
        paint([](int x, int y) { return std::array{60 + x * 7 % 23, 120 + (x * 5 + y * 11) % 37, 50, 255}; });
    const judge::Picture road = paint([](int x, int y) {
        const int grey = x < 2 || x > 29 ? 230 : 90 + (x * 13 + y * 7) % 19;
        return std::array{grey, grey, grey, 255};
    });
    const judge::Picture bricks = paint([](int x, int y) {
        // Every second row of bricks is moved by half a brick: gaps lie at x = 0 and 16 in the
        // first row, at 8 and 24 in the next.
        const bool isGap = y % 8 == 0 || (x + y / 8 % 2 * 8) % 16 == 0;
        return isGap ? std::array{190, 180, 170, 255} : std::array{170, 70 + y % 8 * 3, 50, 255};
    });
    // Clear texels have a leaf-like colour and not black, because the filter mixes them into the
    // edges that stay visible.
    const judge::Picture leaves = paint([](int x, int y) {
        const bool isTrunk = std::abs(x - 16) < 2 && y > 18,
                   isCrown = std::hypot(x - 16, (y - 11) * 1.2) < 11 + (x * 7 + y * 3) % 3;
        return isCrown   ? std::array{30 + x, 110 + y * 2, 40, 255}
               : isTrunk ? std::array{110, 75, 40, 255}
                         : std::array{60, 90, 40, 0};
    });
    const judge::Picture arrow =
        paint([](int x, int y) { return std::array{250, 210, 40, std::abs(x - 16) < y / 2 ? 255 : 0}; });

    const Float3 up{0, 1, 0}, ahead{0, 0, -1};
    Call& meadow = add(grass, fogged | compares | updates);
    addSquare(meadow, {place({-60, 0, 58}, up, {0, 1000}), place({60, 0, 58}, up, {1600, 1000}), place({-60, 0, 1}, up, {0, 0}),
                       place({60, 0, 1}, up, {1600, 0})});
    // The road lies in the plane of the meadow and doesn't update the depth, so the arrow finds
    // the meadow's depth as well.
    Call& way = add(road, fogged | compares | decal);
    addSquare(way, {place({-2, 0, 58}, up, {0, 640}), place({2, 0, 58}, up, {32, 640}), place({-2, 0, 1}, up, {0, 0}),
                    place({2, 0, 1}, up, {32, 0})});
    Call& sign = add(arrow, fogged | compares | decal | cut_out);
    addSquare(sign, {place({-0.7f, 0, 9}, up, {0, 0}), place({0.7f, 0, 9}, up, {32, 0}), place({-0.7f, 0, 6}, up, {0, 32}),
                     place({0.7f, 0, 6}, up, {32, 32})});
    Call& wall = add(bricks, fogged | compares | updates);
    for (const float z : {9.0f, 16.0f, 25.0f, 40.0f})
        addSquare(wall, {place({3, 2, z + 4}, {-1, 0, 0}, {64, 0}), place({3, 2, z}, {-1, 0, 0}, {0, 0}),
                         place({3, 0, z + 4}, {-1, 0, 0}, {64, 32}), place({3, 0, z}, {-1, 0, 0}, {0, 32})});
    addBall(wall, {-2.4f, 1, 8}, 1);
    Call& trees = add(leaves, fogged | compares | updates | cut_out);
    for (const float z : {40.0f, 26.0f, 15.0f, 10.0f})
        addSquare(trees, {place({-6, 4, z}, ahead, {0, 0}), place({-3, 4, z}, ahead, {32, 0}),
                          place({-6, 0, z}, ahead, {0, 32}), place({-3, 0, z}, ahead, {32, 32})});
    Call& glass = add(grass, see_through | compares);
    // The alpha now comes from the shade and not from the texel, as place puts the glass's opacity
    // there.
    glass.state.ccH = (glass.state.ccH & ~(7u << 9)) | 4 << 9;
    // The shade's alpha is no fog here, so the first cycle leaves the pixel as it is: 3 << 26
    // weighs the first colour by 0, and 2 << 18 the second, again the pixel, by 1.
    glass.state.omL = 3 << 26 | 2 << 18 | see_through | compares;
    addBall(glass, {1, 0.9f, 5}, 0.8f, 0.45f);

    std::vector<RasterShaderCache::Pipeline> pipelines;
    for (const Call& call : calls) pipelines.push_back(cache->create(call.state));
    const std::vector<Texel> picture = draw(
        calls,
        [](rhi::RenderCommandList& commands) {
            commands.clearColor({sky_color[0], sky_color[1], sky_color[2], 1});
            commands.clearDepth(1);
        },
        pipelines);

    // The picture was looked at. These places tell whether it is still the same.
    const struct {
        const char* what;
        size_t x, y;
        std::array<int, 3> color;
    } places[] = {
        {"the sky", 320, 40, {158, 184, 217}},
        {"the sky beside a crown of leaves", 80, 105, {158, 184, 217}},
        {"a far tree in the fog", 271, 188, {122, 157, 163}},
        {"the meadow's end in the fog", 40, 219, {127, 157, 162}},
        {"the road", 320, 420, {73, 74, 76}},
        {"an arrow on the road", 320, 305, {187, 157, 31}},
        {"a ball before a tree", 200, 200, {123, 55, 36}},
        {"a lit wall", 450, 200, {110, 61, 42}},
        {"the wall behind glass", 445, 245, {65, 75, 36}},
    };
    // Channels have 16 bits, and 65535 / 257 = 255 brings them to the scale of the stored colours.
    // A row has 640 texels, twice the console's 320.
    for (const auto& [what, x, y, color] : places)
        for (size_t channel = 0; channel < 3; ++channel)
            EXPECT_NEAR(picture[y * 640 + x][channel] / 257, color[channel], 8) << what;
}
