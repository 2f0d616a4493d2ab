// What a display list draws, as plain data: everything up to one full sync of the console's rasteriser.
#pragma once

#include "renderer/record/containers.h"
#include "renderer/record/framebuffers/framebuffers.h"
#include "renderer/record/order/frame_notes.h"
#include "renderer/record/rsp/lights.h"
#include "renderer/record/rsp/matrix.h"
#include "renderer/record/textures/textures.h"

#include <map>
#include <string>

namespace Vantor {

enum class Cycle : u32 { One, Two, Copy, Fill };

// One cycle of the blender: color × weight + otherColor × otherWeight.
struct BlenderCycle {
    enum : u32 { Memory = 1, OneMinusA = 0, Zero = 3 };  // as a colour; as the second weight; as either weight
    u32 color, weight, otherColor, otherWeight;

    bool readsMemory() const { return color == Memory || otherColor == Memory; }
};

// The rasteriser's modes.
struct OtherMode {
    u32 low = 0, high = 0;

    Cycle cycle() const { return Cycle(high >> 20 & 3); }
    bool drawsWholePixels() const { return high >> 21 & 1; }  // copies or fills
    bool hasTextureLod() const { return high >> 16 & 1; }
    bool hasDetailTexture() const { return high >> 18 & 1; }
    u32 tlut() const { return high & 0xC000; }
    bool isBilinear() const { return (high >> 12 & 3) == 2; }
    u32 colorDither() const { return high >> 6 & 3; }
    bool comparesDepth() const { return low >> 4 & 1; }
    bool updatesDepth() const { return low >> 5 & 1; }
    // Only shows on the surface that was drawn before. The shader reads the depth there, so meanwhile nothing may write it.
    bool isDecal() const { return comparesDepth() && (low >> 10 & 3) == 3 && !drawsWholePixels(); }
    bool isPerspective() const { return high >> 19 & 1; }  // of textures
    bool forcesBlend() const { return low >> 14 & 1; }
    bool accumulatesCoverage() const { return low >> 8 & 1; }
    BlenderCycle blender(int cycle) const  // 0 or 1
    {
        const u32 fields = low >> (18 - 2 * cycle);
        return {fields >> 12 & 3, fields >> 8 & 3, fields >> 4 & 3, fields & 3};
    }
    friend bool operator==(const OtherMode&, const OtherMode&) = default;
};

// The colour combiner: its command, as the list has it.
struct Combiner {
    u32 w0 = 0, w1 = 0;
    friend bool operator==(const Combiner&, const Combiner&) = default;
};

struct Scissor {
    FixedRect rect;
    u8 mode = 0;
    u16 leftOrigin = 0, rightOrigin = 0;
};

struct TextureState {
    bool on = false;
    u8 tile = 0, levels = 0;
    friend bool operator==(const TextureState&, const TextureState&) = default;
};

// The console skips triangles whose vertex lies behind what was drawn.
enum class VertexTest : u8 { None, Begin, End };

// What extended commands ask of draws, whatever the player has chosen.
struct DrawFlags {
    enum Linear : u8 { AsChosen, WhenFiltered, Always };  // the GPU's filter instead of the console's

    bool upscales = false, scalesLod = false;
    Linear linear = AsChosen;
};

// What a draw call takes from the console's processors.
struct DrawState {
    Combiner combine;
    OtherMode otherMode;
    RDPParams colors{};
    u32 fillColor = 0;
    Scissor scissor;
    u32 geometryMode = 0, objRenderMode = 0;
    u32 cullBothMask = 0, shadingSmoothMask = 0;  // the bits of the geometry mode that mean it
    bool noNearClipping = false;
    VertexTest vertexTestMode = VertexTest::None;
    u32 vertexTestIndex = 0;
    DrawFlags drawFlags;
};

// The texels that a draw call's vertices reach.
struct TexcoordRange {
    Float2 low{std::numeric_limits<f32>::max(), std::numeric_limits<f32>::max()};
    Float2 high{std::numeric_limits<f32>::lowest(), std::numeric_limits<f32>::lowest()};

    void include(const Float2& texcoord)
    {
        for (std::size_t i = 0; i < 2; ++i) {
            low[i] = std::min(low[i], texcoord[i]);
            high[i] = std::max(high[i], texcoord[i]);
        }
    }
};

// What only the draw call of a rectangle has.
struct RectPlacement {
    enum : u8 { NeverSqueezed = 1, AlwaysSqueezed = 2 };  // as flags, whether a wide picture leaves its shape to it

    FixedRect rect;
    s16 dsdx = 0, dtdy = 0;
    u16 rectLeftOrigin = 0, rectRightOrigin = 0;
    u8 rectFlags = 0;
};

struct DrawCall : DrawState, RectPlacement {
    static constexpr u8 no_depth = 255;

    // Where a wide window shows it: within the console's screen, or beyond one of its edges, as in a mirror that stands there.
    enum Beside : u8 { None, Left, Right } beside = None;

    TextureState texture;
    u32 callIndex = 0;  // in the order of the list; its records lie there in rdpParams and renderParams
    u32 changes = 0;    // which attributes changed after it
    u16 minWorldIndex = 0xFFFF, maxWorldIndex = 0;
    u32 triangleCount = 0;
    u32 firstFaceIndex = 0, firstRdpTriVertex = 0;
    u32 testedIndexCount = 0;  // if it begins a vertex test: the face indices behind its own that depend on it
    u32 firstTile = 0, tileCount = 0;
    TexcoordRange texcoords;
    u32 firstLoad = 0, loadCount = 0;
    u8 minListDepth = no_depth;  // how many lists deep its first triangle stood, or another that was less deep

    // The inspector's.
    u32 highlightColor = 0;     // instead of its own; 0 for none
    bool presetVisible = true;  // in frames between the game's it moves

    // Fills a rectangle. The same cycle may draw triangles.
    bool isClear() const { return otherMode.cycle() == Cycle::Fill && rect.hasArea(); }
    bool isUnitScaleRect() const;  // one texel for each pixel
};

// A texture that a draw call samples. The entry of rdpTiles beside it is the shaders'.
struct DrawCallTile {
    TileDescriptor descriptor;
    u64 hash = 0;  // of the texture, or the id of a copy
    u16 sampleWidth = 0, sampleHeight = 0;
    u32 tlut = NoPalette;

    // The texels that the vertices reach. Unknown while a maximum lies below its minimum.
    s32 minS = std::numeric_limits<s32>::max(), minT = minS;
    s32 maxS = std::numeric_limits<s32>::min(), maxT = maxS;

    bool used = false;
    bool rawTmem = false;           // it may read more than texture memory holds, so the shader must do as the console does
    bool readsFramebuffer = false;  // from memory, so pixels must get there first
    bool usesTileCopy = false;
    bool reinterpret = false;
    TmemTile copy;
    u64 copyHash = 0;  // of what was copied, while the id is another one in each frame
};

struct Projection {
    enum Type : s32 { Unknown, Perspective, Orthographic, Rectangle, Triangle };

    Type type = Unknown;
    u32 transformsIndex = 0;
    std::vector<DrawCall> drawCalls;
    FixedRect scissor;
    std::vector<LightDescription> lights;  // for who lights it anew

    // Others have vertices of their own, which the rasteriser got as they are.
    bool usesIndexedVertices() const { return type == Perspective || type == Orthographic; }
    void reset();
    void addDrawCall(const DrawCall& call);
    void addLight(const LightDescription& light) { lights.push_back(light); }
};

// Draws into the same images.
struct FramebufferPair {
    enum class FlushReason : u32 { None, ColorIsSampled, DepthIsSampled, ColorChanged, DepthChanged, ListsEnded };

    Image colorImage;
    u32 depthImage = 0;
    FlushReason flushReason = FlushReason::None;
    u32 displayListAddress = 0;
    u64 displayListCount = 0;

    Recycled<Projection> projections;
    u32 drawCallCount = 0;
    std::array<u32, 4> ditherCounts{};
    bool readsDepth = false, writesDepth = false;
    bool fillOnly = true;
    bool clearsDepth = false;                                 // its colour image is the next pair's depth image
    bool colorOverwritten = false, depthOverwritten = false;  // since they were last drawn: load them from memory again
    bool needsSync = false;                                   // what was drawn before must be in memory

    std::vector<FramebufferOperation> startOperations, endOperations;
    std::vector<u32> ramUploads;  // the framebuffers that the game's processor drew anew

    FixedRect bounds;  // of the scissors
    FixedRect drawColorArea, drawDepthArea, viewportArea;

    void reset();
    bool isEmpty() const { return drawCallCount == 0 && startOperations.empty() && endOperations.empty(); }
    bool isLastProjection(u32 transformsIndex, Projection::Type type) const;
    void addProjection(u32 transformsIndex, Projection::Type type);
    void addDrawCall(const DrawCall& call);
    void addArea(const FixedRect& area, const OtherMode& otherMode);
    bool lacksBlendColorFill() const;
};

// How frames in between move what a matrix moves. The game's own lists never set it.
struct TransformGroup {
    static constexpr u32 no_id = 0, automatic = 0xFFFFFFFF;  // it never moves in between; it is recognised by what it draws
    enum : u8 { Never, Always, Decide };
    enum : u8 { InOrder, BySimilarity };  // how those with one id are told apart

    u32 matrixId = automatic;
    u8 mode = 1;  // 1: by position, rotation and scale; 0: by the matrix's elements
    u8 position = Decide, rotation = Decide, scale = Decide, skew = Decide, perspective = Decide;
    u8 vertices = Never, texcoords = Never, tile = Decide, lookAt = Decide;
    u8 ordering = BySimilarity, aspect = 0, edit = 0;

    friend bool operator==(const TransformGroup&, const TransformGroup&) = default;
};

struct Warning {
    enum Kind : u32 { Load, Tile, Blender } kind;
    std::string message;
    u32 number;  // of the load or tile, or the callIndex
};

// The draw calls of one background, by their callIndex. Its picture has this hash.
struct CallRange {
    u32 firstCall = 0, callCount = 0;
    u64 tag = 0;
};

// What a viewport covers. The ratios say how far beyond its edges triangles are kept.
FixedRect computeViewportRect(const RSPViewport& viewport, const std::array<s16, 4>& clipRatios);

// The lists of a workload that a frame in between has its own of.
struct MovingRecords {
    std::vector<Matrix> viewProjTransforms;   // for each projection
    std::vector<Matrix> worldTransforms;      // for each matrix that moves vertices
    std::vector<Matrix> prevWorldTransforms;  // the same, in the frame that was drawn before; only for who asks for it
    std::vector<RDPTile> rdpTiles;            // for each tile of each draw call
    std::vector<RSPLookAt> lookAts;
};

struct Workload : MovingRecords {
    u64 id = 0;
    FrameNotes notes;

    // An element for each vertex.
    std::vector<Float3> positions, velocities;
    std::vector<Float2> texcoords, texcoordVelocities;
    std::vector<std::array<u8, 4>> colors;  // or a normal and the alpha
    std::vector<u16> viewProjIndices, worldIndices;
    std::vector<u16> fogIndices;  // + 1; 0 without fog
    std::vector<u16> lightIndices;
    std::vector<u8> lightCounts;     // with the ambient light, which is the last; 0 without lighting
    std::vector<u16> lookAtIndices;  // × 4 + 1, + 2 when linear; 0 when texture coordinates come from the game
    std::vector<Float4> transformedPositions, screenPositions;

    std::vector<u32> faceIndices;
    // Twice the vertex, + 1 for its depth; and the value. With bit 31 the vertex is an end of a line, and the value has the other
    // end, the side and the width: the shader knows that, but no command asks for it.
    std::vector<std::array<u32, 2>> modifyPositions;

    // An element for each draw call.
    std::vector<RDPParams> rdpParams;
    std::vector<RenderParams> renderParams;

    // An element for each tile of each draw call.
    std::vector<DrawCallTile> drawCallTiles;

    // Of rectangles and the rasteriser's own triangles, three for each triangle.
    std::vector<Float4> rdpTriPositions, rdpTriColors;
    std::vector<Float2> rdpTriTexcoords;

    // An element for each projection. The first stands for none.
    std::vector<Matrix> viewTransforms, projTransforms;
    std::vector<RSPViewport> viewports;
    std::vector<std::array<s16, 4>> clipRatios;
    std::vector<u16> viewportLeftOrigins, viewportRightOrigins;
    std::vector<u32> viewProjGroupIndices;

    // An element for each matrix that moves vertices. The first stands for none.
    std::vector<u32> worldGroupIndices, worldSegmentedAddresses, worldPhysicalAddresses, worldFirstVertices;

    std::vector<RSPFog> fogs;
    std::vector<RSPLight> lights;
    std::vector<TransformGroup> transformGroups;
    std::multimap<u32, u32> worldKeyMap;  // from the memory address of a matrix to its indices

    std::vector<LoadOperation> loadOperations;
    std::vector<TextureUpload> textureUploads;
    std::vector<SeenTexture> seenTextures;  // of the images that the notes name

    Recycled<FramebufferPair> framebufferPairs;
    u32 drawCallCount = 0;
    u32 testZIndexCount = 0;  // the face indices between vertex tests
    RdramCopyBuffer ramCopies;

    f32 ditherNoiseStrength = 0;
    Float2 texcoordWrap{};  // how far a texture may scroll between frames

    std::vector<Warning> warnings;
    std::vector<CallRange> callRanges;

    void reset(u64 id);
    std::size_t bytes() const;                                         // about as many as its lists hold
    bool addFramebufferPair(const Image& colorImage, u32 depthImage);  // false when the last one was still empty
    FramebufferPair& pair() { return framebufferPairs.back(); }
    GameLights lightsOf(const Projection& projection) const;
    const TransformGroup& groupOfWorld(u32 index) const { return transformGroups[worldGroupIndices[index]]; }
    const TransformGroup& groupOfViewProj(u32 index) const { return transformGroups[viewProjGroupIndices[index]]; }

    u32 copyVertex(u32 vertex);
};

}
