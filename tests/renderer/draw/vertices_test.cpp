/*
 * Runs the renderer's compute passes over vertices on a real device and compares what comes back
 * with values reckoned on the CPU or written out by hand. A test fills a Vertices, whose
 * per-vertex arrays hold indices into its short lists of records; process uploads it all,
 * dispatches one pass and reads three buffers back as a Processed. The last test drives two other
 * passes itself: the first edits a buffer of screen positions in place, and the second reads that
 * same buffer against a depth target, so their order matters.
 */
#include "tests/renderer/draw/drawing.h"

#include <cmath>

namespace {

using Row = std::array<float, 4>;
using Matrix = std::array<Row, 4>;  // as the console has it: a vertex is a row, and stands before its matrix

constexpr Matrix identity{{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}};

// Sums the matrix's rows, each weighted by one element of the vertex. In a chain the matrix
// nearest to the vertex comes first: world, then viewProj.
Row multiply(const Row& row, const Matrix& matrix)
{
    Row result{};
    for (std::size_t i = 0; i < 4; ++i)
        for (std::size_t j = 0; j < 4; ++j) result[j] += row[i] * matrix[i][j];
    return result;
}

// Everything that the pass over vertices reads. Tests change what they look at.
struct Vertices {
    std::vector<Float3> positions, velocities;
    std::vector<Float2> texcoords, texcoordVelocities;
    std::vector<std::array<uint8_t, 4>> colors;
    // Indices into the lists of records below. They start at 0, which is why each of those lists
    // starts with one record: a test that leaves an index alone still reads something defined.
    std::vector<uint16_t> viewProj, world, fog, lights, lookAt;
    std::vector<uint8_t> lightCounts;
    std::vector<RSPViewport> viewports{{{1, 1, 1}, 0, {0, 0, 0}, 0}};
    std::vector<RSPFog> fogs{{0, 0}};
    std::vector<RSPLight> lightRecords{{}};
    std::vector<RSPLookAt> lookAts{{}};
    std::vector<Matrix> viewProjTransforms{identity}, worldTransforms{identity};
    // How far the frame has come: a vertex is drawn at its position less (1 - frameWeight) of its
    // velocity, so 1 leaves it where it is.
    float frameWeight = 1;

    explicit Vertices(std::size_t count)
        : positions(count),
          velocities(count),
          texcoords(count),
          texcoordVelocities(count),
          colors(count),
          viewProj(count),
          world(count),
          fog(count),
          lights(count),
          lookAt(count),
          lightCounts(count)
    {}
};

struct Processed {
    std::vector<Float4> positions;
    std::vector<Float2> texcoords;
    std::vector<Float4> colors;
};

class Vertex : public Drawing {
protected:
    std::vector<std::unique_ptr<rhi::RenderBuffer>> buffers;

    // Takes the values by copy, so that the padding doesn't reach the test's own arrays. Rounding
    // the count up to a multiple of four makes even single bytes fill whole words: ten light
    // counts become twelve, the last two zero. The buffer is kept in the fixture, because the set
    // is still to be used by the dispatch when this returns.
    template <class T> void bind(rhi::RenderDescriptorSet& set, uint32_t binding, std::vector<T> values)
    {
        values.resize((values.size() + 3) / 4 * 4);  // whole words
        buffers.push_back(upload(values, rhi::Storage));
        set.setBuffer(binding, *buffers.back());
    }

    Processed process(const Vertices& given)
    {
        const std::size_t count = given.positions.size();
        const auto set = device->createDescriptorSet(rspProcessSet);
        bind(*set, 1, given.positions);
        bind(*set, 2, given.velocities);
        bind(*set, 3, given.texcoords);
        bind(*set, 4, given.texcoordVelocities);
        bind(*set, 5, given.colors);
        bind(*set, 7, given.viewProj);
        bind(*set, 8, given.world);
        bind(*set, 9, given.fog);
        bind(*set, 10, given.lights);
        bind(*set, 11, given.lightCounts);
        bind(*set, 12, given.lookAt);
        bind(*set, 13, given.viewports);
        bind(*set, 14, given.fogs);
        bind(*set, 15, given.lightRecords);
        bind(*set, 16, given.lookAts);
        bind(*set, 17, given.viewProjTransforms);
        bind(*set, 18, given.worldTransforms);
        // One element for each vertex, in the order of Processed: 16 bytes for a Float4, 8 for a
        // Float2. They take the bindings 19 to 21, right after the inputs.
        const std::unique_ptr<rhi::RenderBuffer> results[] = {
            device->createBuffer({count * 16, rhi::Heap::Device, rhi::Storage}),
            device->createBuffer({count * 8, rhi::Heap::Device, rhi::Storage}),
            device->createBuffer({count * 16, rhi::Heap::Device, rhi::Storage})};
        for (uint32_t i = 0; i < 3; ++i) set->setBuffer(19 + i, *results[i]);

        list->setPipeline(*library->rspProcess);
        list->setDescriptorSet(0, *set);
        list->setPushConstants(RSPProcessCB{0, uint32_t(count), 0, given.frameWeight});
        for (const auto& result : results) list->barrier(*result, rhi::BufferAccess::Write, rhi::Compute);
        // Groups of 64 vertices, rounded up so that the rest gets one too: 1000 vertices need 16
        // groups, ten need one.
        list->dispatch(uint32_t(count + 63) / 64);
        return {download<Float4>(*results[0]), download<Float2>(*results[1]), download<Float4>(*results[2])};
    }
};

}

TEST_F(Vertex, StandsOnTheScreenWhereTheConsolePutsIt)
{
    Vertices given(1000);
    given.frameWeight = 0.25f;
    // The viewport has no index of its own. It goes with viewProj, so this one must stand at the
    // same place in its list as the matrix added next.
    given.viewports.push_back({{160, 120, 512}, 0, {160, 120, 511}, 0});
    given.viewProjTransforms.push_back({{{1.2f, 0, 0, 0}, {0, 1.6f, 0, 0}, {0, 0, -1.01f, -1}, {0, 0, -20, 0}}});
    // Keeps the vertices well in front of the camera. The lens makes w = -z, and z is at most 140
    // away from -600, so w stays between 460 and 740 and the divisions below never come near zero.
    given.worldTransforms.push_back({{{0, 0.5f, 0, 0}, {-2, 0, 0, 0}, {0, 0, 1, 0}, {30, -40, -600, 1}}});
    // Six bytes for each vertex: three for its position, from -128 to 127, and three for its
    // velocity, which is an eighth of that.
    const std::vector<uint8_t> random = random_bytes(given.positions.size() * 6);
    for (std::size_t i = 0; i < given.positions.size(); ++i) {
        for (std::size_t axis = 0; axis < 3; ++axis) {
            given.positions[i][axis] = float(int8_t(random[i * 6 + axis]));
            given.velocities[i][axis] = float(int8_t(random[i * 6 + 3 + axis])) / 8;
        }
        // Every fourth vertex keeps the identity and the plain viewport, so both records are used
        // side by side within one dispatch.
        given.viewProj[i] = given.world[i] = uint16_t(i % 4 != 0);
    }
    const Processed result = process(given);
    for (std::size_t i = 0; i < given.positions.size(); ++i) {
        Row place{0, 0, 0, 1};
        for (std::size_t axis = 0; axis < 3; ++axis) place[axis] = given.positions[i][axis] - 0.75f * given.velocities[i][axis];
        const std::size_t moved = given.world[i];
        const Row clip = multiply(multiply(place, given.worldTransforms[moved]), given.viewProjTransforms[moved]);
        const RSPViewport& viewport = given.viewports[moved];
        ASSERT_NEAR(result.positions[i][0], clip[0] / clip[3] * viewport.scale[0] + viewport.translate[0], 0.01) << i;
        // Screen rows run downwards while y in clip space points up, hence the minus, which x and
        // z do without.
        ASSERT_NEAR(result.positions[i][1], clip[1] / -clip[3] * viewport.scale[1] + viewport.translate[1], 0.01) << i;
        ASSERT_NEAR(result.positions[i][2], clip[2] / clip[3] * viewport.scale[2] + viewport.translate[2], 0.01) << i;
        ASSERT_NEAR(result.positions[i][3], clip[3], 0.01) << i;
    }
}

// All vertices lie at (0, 0, 1), and their normals point along x.
TEST_F(Vertex, IsLitFoggedAndMirrored)
{
    const RSPLight ambient{{}, 0, {0.25f, 0, 0}, 0, {}, 0}, along{{1, 0, 0}, 0, {0, 1, 0}, 0, {}, 0};
    const RSPLight near{{2, 0, 1}, 24, {0, 0, 1}, 0, {}, 0};    // strength 1 / 2
    const RSPLight nearest{{2, 0, 1}, 8, {0, 0, 1}, 0, {}, 0};  // 1, which wraps to nothing
    // The light is 3 away in x and 4 in z, so the distance is √(9 + 2 × 16) = 6.4031, and 1 /
    // 7.4031 gives the 0.13508 expected below.
    const RSPLight far{{3, 0, 5}, 8, {0, 0, 1}, 32768, {}, 0};  // 1 / (1 + distance), in which z counts twice

    const struct {
        // A fog of 0 means none, and n takes record n - 1. The light is the index of the first
        // record of a run of lightCount; a run of none passes the vertex's colour on. In lookAt
        // the record's index stands above two bits of flags, so 1 + 4 is record 1 with the lowest
        // flag set.
        uint16_t fog, light;
        uint8_t lightCount;
        uint16_t lookAt;
        Float4 color;
        Float2 texcoord;
    } cases[] = {
        {0, 0, 0, 0, {127 / 255.0f, 0, 0, 0.2f}, {64, 32}},
        {1, 0, 0, 0, {127 / 255.0f, 0, 0, 1}, {64, 32}},
        {2, 0, 0, 0, {127 / 255.0f, 0, 0, 0.5f}, {64, 32}},
        {0, 3, 1, 0, {0.25f, 0, 0, 0.2f}, {64, 32}},
        {0, 0, 2, 0, {0.25f, 1, 0, 0.2f}, {64, 32}},
        {0, 2, 2, 0, {0.25f, 0, 0.5f, 0.2f}, {64, 32}},
        {0, 4, 2, 0, {0.25f, 0, 0, 0.2f}, {64, 32}},
        {0, 6, 2, 0, {0.25f, 0, 0.13508f, 0.2f}, {64, 32}},
        // Mirrored surroundings: by the cosine, or by the angle. The normal lies along the first axis, across the second.
        {0, 0, 0, 1 + 4, {127 / 255.0f, 0, 0, 0.2f}, {64 * 1024 / 65536.0f, 32 * 512 / 65536.0f}},
        {0, 0, 0, 3 + 4, {127 / 255.0f, 0, 0, 0.2f}, {64 * 1024 / 65536.0f, 32 * 512 / 65536.0f}},
    };
    Vertices given(std::size(cases));
    // Each light is followed by the ambient one, which ends its run. A run of two therefore starts
    // at an even index, and the run of one at 3 has nothing but ambient light.
    given.lightRecords = {along, ambient, near, ambient, nearest, ambient, far, ambient};
    // With a factor of 0 only the offset counts, and it replaces alpha: 255 becomes 1 and 127.5
    // becomes 0.5.
    given.fogs = {{0, 255}, {0, 127.5f}};
    // The axes are 5 and 7 long, but the expected coordinates are those of unit axes, so length
    // must not matter.
    given.lookAts.push_back({{5, 0, 0}, 0, {0, 7, 0}, 0});
    for (std::size_t i = 0; i < std::size(cases); ++i) {
        given.positions[i] = {0, 0, 1};
        // The same bytes serve as normal and as colour: 127 is a full step along x when lit, and
        // 127 / 255 of red when not. Alpha is 51 / 255 = 0.2.
        given.colors[i] = {127, 0, 0, 51};
        given.texcoords[i] = {64, 32};
        given.fog[i] = cases[i].fog;
        given.lights[i] = cases[i].light;
        given.lightCounts[i] = cases[i].lightCount;
        given.lookAt[i] = cases[i].lookAt;
    }
    const Processed result = process(given);
    for (std::size_t i = 0; i < std::size(cases); ++i) {
        for (std::size_t channel = 0; channel < 4; ++channel)
            EXPECT_NEAR(result.colors[i][channel], cases[i].color[channel], 1e-3) << i << ' ' << channel;
        for (std::size_t axis = 0; axis < 2; ++axis)
            EXPECT_NEAR(result.texcoords[i][axis], cases[i].texcoord[axis], 1e-3) << i << ' ' << axis;
    }
}

TEST_F(Vertex, CanBeEditedAndHidden)
{
    std::vector<Float4> positions{{0, 0, 0.5f, 1}, {10, 0, 0.5f, 1}, {5, 5, 0.5f, 1}, {5, 5, 0.5f, 1}};
    const auto screen = upload(positions, rhi::Storage);
    // Pairs of words: which vertex and what to change, then the value. The second sets a depth of
    // 32768 / 65536 = 0.5, which vertex 2 has already. The third sets x and y in signed quarters
    // of a pixel: 0xFFFC is -4 and gives -1, and 8 gives 2.
    const auto edits = upload<uint32_t>({0u << 1 | 1u << 31, 1u << 9 | 1u << 8 | 5,  // widen the line from 0 to 1 by 2 × 2
                                         2u << 1 | 1, 32768, 3u << 1, 0xFFFC0008},
                                        rhi::Formatted);
    auto set = device->createDescriptorSet(rspModifySet);
    set->setBuffer(1, *edits, rhi::Format::R32_UINT);
    set->setBuffer(2, *screen);
    list->barrier(*screen, rhi::BufferAccess::Write, rhi::Compute);
    list->setPipeline(*library->rspModify);
    list->setDescriptorSet(0, *set);
    list->setPushConstants(RSPModifyCB{3});
    list->dispatch(1);
    positions = download<Float4>(*screen);
    EXPECT_EQ(positions[0], (Float4{0, 2, 0.5f, 1}));
    EXPECT_EQ(positions[2], (Float4{5, 5, 0.5f, 1}));
    EXPECT_EQ(positions[3], (Float4{-1, 2, 0.5f, 1}));

    // The background is near at the left and as far as the vertices at the right.
    RenderTarget background = createTarget(RenderTarget::Depth);
    {
        const RenderWorkerScope scope(*worker);
        background.resize(*worker, 40, 20);
        background.clear(*worker);
        const rhi::Rect right{12, 0, 40, 20};
        worker->list->clearDepth(0.5f, {&right, 1});
    }
    // The 9s around the three indices, like the 7s in the result, would show up or vanish if the
    // pass read or wrote one place too far.
    const auto faces = upload<uint32_t>({9, 3, 1, 2, 9}, rhi::Storage);
    const auto result = upload<uint32_t>({7, 7, 7, 7, 7, 7, 7, 7}, rhi::Storage);
    set = device->createDescriptorSet(vertexTestZSet);
    set->setBuffer(1, *screen);
    set->setBuffer(2, *faces);
    set->setBuffer(3, *result);
    const auto target = device->createDescriptorSet(framebufferSet);
    target->setTexture(2, *background.texture(), rhi::TextureLayout::DepthRead);
    list->barrier(*background.texture(), rhi::TextureLayout::DepthRead, rhi::Graphics | rhi::Compute);
    list->setPipeline(*library->rspVertexTestZ);
    list->setDescriptorSet(0, *set);
    list->setDescriptorSet(1, *target);
    // Positions are doubled to find their pixel: vertex 0 lands in column 0, and vertex 1 in
    // column 20, where the background's depth equals its own.
    for (const auto& [vertex, place] : {std::pair(0u, 1u), std::pair(1u, 4u)}) {
        list->barrier(*result, rhi::BufferAccess::Write, rhi::Compute);
        list->setPushConstants(RSPVertexTestZCB{{2, 2}, {0, 0}, vertex, 1, place, 3});
        list->dispatch(1);
    }
    // For vertex 0 the three indices are copied as they are. For vertex 1 all three become 1, so
    // the triangle shrinks to a point and draws nothing.
    EXPECT_EQ(download<uint32_t>(*result), (std::vector<uint32_t>{7, 3, 1, 2, 1, 1, 1, 7}));
}
