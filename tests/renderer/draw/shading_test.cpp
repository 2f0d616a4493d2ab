#include "tests/renderer/draw/random_calls.h"

// The console's picture is cut into cells. Each shows one state.
TEST_F(Canvas, DrawsEveryStateAsTheConsoleDoes)
{
    constexpr int columns = 20, rows = 10, width = columns * Cell::size;
    RandomCalls random;
    std::vector<Cell> cells;
    std::vector<Call> calls;
    for (int i = 0; i < columns * rows; ++i) {
        cells.push_back(random.next(i % columns * Cell::size, i / columns * Cell::size));
        calls.push_back(cells[size_t(i)].call());
    }
    framebuffer.resolution = {width, rows * Cell::size};
    const auto clear = [&](rhi::RenderCommandList& commands) {
        commands.clearDepth(Cell::memoryDepth);
        for (const Cell& cell : cells)
            commands.clearColor({cell.memory[0], cell.memory[1], cell.memory[2], 1}, {{cell.area()}});
    };
    const std::vector<Texel> general = draw(calls, clear);

    // The software driver takes a tenth of a second for each new shader, so not all are made.
    constexpr size_t step = 8;
    std::vector<Call> some;
    std::vector<RasterShaderCache::Pipeline> pipelines;
    for (size_t i = 0; i < calls.size(); i += step) {
        some.push_back(calls[i]);
        pipelines.push_back(cache->create(calls[i].state));
    }
    const std::vector<Texel> special = draw(some, clear, pipelines);

    const auto differs = [](const Texel& texel, const judge::Color& color) {
        for (size_t i = 0; i < 3; ++i)
            if (std::abs(texel[i] / 65535.0 - color[i]) > 0.01) return true;
        return false;
    };
    for (size_t i = 0; i < cells.size(); ++i) {
        int wrong = 0, wrongSpecial = 0;
        for (int y = 0; y < Cell::size; ++y)
            for (int x = 0; x < Cell::size; ++x) {
                const judge::Color expected = cells[i].judge(x, y);
                const size_t place = size_t((cells[i].top + y) * width + cells[i].left + x);
                wrong += differs(general[place], expected);
                wrongSpecial += i % step == 0 && differs(special[place], expected);
            }
        const RenderParams& state = calls[i].state;
        EXPECT_EQ(std::pair(wrong, wrongSpecial), std::pair(0, 0))
            << i << std::hex << " om " << state.omH << ' ' << state.omL << " cc " << state.ccL << ' ' << state.ccH << " flags "
            << state.flags;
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

TEST_F(Canvas, MakesShadersAtOnceWhereTheGeneralOneWouldTakeLonger)
{
    cache = std::make_unique<RasterShaderCache>(*device, *library, samples, true);
    const RenderParams state{0, 0, 1 << 4, 0, renderHighPrecisionColor};
    const rhi::RenderPipeline* const own = cache->find(state);
    EXPECT_EQ(cache->shaderCount(), 1);
    EXPECT_EQ(cache->find(state), own);
    EXPECT_NE(cache->findGeneral(state), own);
}
