// The console's signal processor, which moves, lights and clips vertices. Here it only notes what does that; the GPU does it.
#pragma once

#include "renderer/record/lists/gbi.h"
#include "renderer/record/rdp/rdp.h"

#include <bitset>

namespace Vantor {

// Records of display lists.
struct RawVertex {
    Small<s16> x, y, z, flag, s, t;
    Small<u8> color[4];  // or a normal and the alpha
};
// x and y are in quarter pixels and z in 1/1024. The fourth numbers are not read when a viewport
// is loaded.
struct RawViewport {
    Small<s16> scale[4], translate[4];
};
// find lays these over the console's memory and multiplies the count by the size, so three
// vertices must span exactly 48 bytes.
static_assert(sizeof(RawVertex) == 16 && sizeof(RawViewport) == 16);

struct ViewportAlign {
    // no_origin leaves a side unanchored. Only the left origin shifts the viewport's centre on
    // loading; the right one is stored beside it.
    u16 leftOrigin = no_origin, rightOrigin = no_origin;
    s16 offsetX = 0, offsetY = 0;  // in quarter pixels
};

// Holds what display lists have set, and turns vertices and triangles into records of the
// workload. Setters are cheap: they store a value and raise a flag or mark a draw attribute. reset
// must run before the first vertex, because the table of vertex slots has no value until then.
class RSP {
public:
    static constexpr u32 vertex_slots = 256;

    // Keeps references to all six, so they must outlive this object.
    RSP(const RecordSettings& settings, const Rdram& rdram, Cursor& cursor, Workload& workload, DrawCallAssembler& calls,
        RDP& rdp)
        : settings(settings), rdram(rdram), cursor(cursor), workload(workload), calls(calls), rdp(rdp)
    {}
    // Does the work of the next two as well, after setting the defaults.
    void reset();          // at the start of a task
    void resetExtended();  // and at the start of a workload
    // Keeps modes, matrices and lights, but marks them to be recorded again and empties the vertex
    // slots.
    void forgetRecords();  // those of the workload before
    // Copies both arguments, then passes the culling and shading masks to the draw state.
    void setMicrocode(const GBIDescriptor& descriptor, const GBIConstants& meanings);

    // Addresses
    void setSegment(u32 segment, u32 base) { segments[segment] = base; }
    u32 fromSegmented(u32 address) const;
    // Also turns the address into a physical one. Extended addresses are not rounded.
    u32 fromSegmentedMasked(u32 address, u32 alignment = 8) const;
    template <class T> const T* find(u32 address, u32 count = 1) const  // null outside memory
    {
        // Memory refuses addresses that are no multiple of 4, so an extended address, which is not
        // rounded, can give null for that too.
        return rdram.at<T>(fromSegmentedMasked(address), count);
    }

    // Matrices
    void loadMatrix(u32 address, u32 parameters);
    void loadMatrixFloat(u32 address, u32 parameters);
    void setMatrix(const Matrix& matrix, u32 address, u32 parameters);
    void popMatrix(u32 count);
    void pushProjectionMatrix() { projection.push(); }
    void popProjectionMatrix();
    void forceMatrix(u32 address);
    void insertMatrix(u16 offset, u32 value);
    void rebuildModelViewProjection();
    void setModelViewProjChanged(bool changed) { modelViewProjChanged = changed; }
    // The pointer to member picks the matrix that is meant, such as &RSP::extViewMatrix.
    void loadExtendedMatrix(u32 address, Matrix RSP::* reference);
    // Both return to identity at the start of each workload.
    Matrix extViewMatrix = identity, extProjMatrix = identity;

    void pushMatrixGroup(bool push, bool isProjection, const TransformGroup& group);
    void editMatrixGroups(u32 address, bool isProjection, const TransformGroup& group);
    void popMatrixGroups(u32 count, bool isProjection);

    // Viewport
    void loadViewport(u32 address) { loadViewportAligned(address, viewportAlign); }
    void loadViewportAligned(u32 address, const ViewportAlign& align);
    // Holds for viewports loaded from now on; the current one stays where it is.
    void setViewportAlign(const ViewportAlign& align) { viewportAlign = align; }
    void pushViewport() { viewport.push(); }
    // The |= keeps a change noted earlier when there is nothing to pop.
    void popViewport() { viewportChanged |= viewport.pop(); }
    // Sets one of the four limits; an index past them is ignored.
    void setClipRatioWord(u32 index, s16 value);
    void setClipRatio(s16 ratio);

    // Modes
    void maskGeometryBits(u32 keep, u32 set);
    void pushGeometryMode();
    // Leaves the mode alone when nothing was pushed.
    void popGeometryMode();
    void setOtherMode(const OtherMode& mode);
    // The data comes already shifted into its place in the word.
    void setOtherModeL(u32 length, u32 shift, u32 data);
    void setOtherModeH(u32 length, u32 shift, u32 data);
    void pushOtherMode() { otherModes.push(); }
    void popOtherMode();
    void setTexture(u32 tile, u32 levels, bool on, u16 scaleS, u16 scaleT);
    void setObjectRenderMode(u32 mode);
    void setNearClipping(bool noNearClipping);

    // Light
    void loadLight(u32 slot, u32 address);
    void setLightColor(u32 slot, u32 color);
    void setLightCount(u32 count);
    void loadLookAt(u32 which, u32 address);
    void setLookAtVectors(const Float3& first, const Float3& second);
    void setFog(s16 multiplier, s16 offset);

    // Images
    void setColorImage(Image image);
    void setTextureImage(Image image);
    void setDepthImage(u32 address);

    // Vertices
    void loadVertices(u32 address, u32 count, u32 first);
    void loadVerticesColorIndexed(u32 address, u32 count, u32 first);
    void loadVerticesExtended(u32 address, u32 count, u32 first);
    // Resolved at once, so a later change of the segment does not move it.
    void setVertexColorBase(u32 address) { vertexColorBase = fromSegmentedMasked(address); }
    void setVertexPositionSource(bool enabled, u32 slot, u32 positions, u32 vertices);
    void modifyVertex(u32 slot, u32 field, u32 value);
    void branchOnDepth(u32 target, u32 slot, u32 depth);
    void branchOnW(u32 target, u32 slot, u32 w);
    void cullDisplayList(u32 first, u32 last);

    // Triangles
    void drawTriangle(u32 a, u32 b, u32 c);
    void beginVertexDepthTest(u32 slot);
    void endVertexDepthTest();

    GBIConstants constants;
    GBIDescriptor microcode;
    bool forceBranch = false;

private:
    // no_vertex marks a slot that holds no vertex of this workload.
    static constexpr u32 no_vertex = 0xFFFFFFFF, no_move = 0xFFFFFFFF;
    enum Move { Place, Depth };  // as modifyPositions has them

    struct ModelView {
        Matrix matrix;
        u32 segmentedAddress, physicalAddress;
    };
    struct ProjectionLevel {
        Matrix matrix;      // as the list built it
        Matrix view, lens;  // what it was probably built of
        u32 physicalAddress;
    };
    // The origins lie on the stack beside the viewport, so a pop restores both together.
    struct ViewportLevel {
        RSPViewport viewport;
        u16 leftOrigin, rightOrigin;
    };
    struct Groups {
        Stack<TransformGroup, 256> stack;
        bool changed = false;
        u32 index = 0;  // of its top in the workload

        void update(Workload& workload);
    };
    struct PositionSource {
        u32 positions = 0, vertices = 0;
        bool enabled = false;
    };
    // A vertex in the one form that processVertices takes, with its position as floats and its own
    // movement.
    struct SourceVertex {
        Float3 position, velocity;
        s16 s, t;
        std::array<u8, 4> color;
    };

    // The draw state holds the only current copy; the stack below has saved ones.
    u32 geometryMode() const { return calls.setup().geometryMode; }
    // True when at least one of the bits given is set, not necessarily all.
    bool has(u32 mode) const { return geometryMode() & mode; }
    bool branchesAlways() const;
    void updateWorldTransform();
    void updateProjection();
    void updateLights();
    void updateFog();
    void updateLookAt();
    bool accepts(u32 first, u32 count) const;
    void processVertices(u32 first, std::span<const SourceVertex> vertices, u32 address, u32 stride);
    void projectVertices(u32 first);
    void overridePositions(const PositionSource& source, std::span<Float3> list, u32 address, u32 stride) const;
    bool drawIndexedTriangle(std::array<u32, 3> vertices);  // false when it is culled
    void drawVertexTest(VertexTest mode, u32 vertex);
    void copyUsedVertex(u32 slot);
    void moveVertex(u32 slot, Move kind, u32 value);
    void extendAreas(const std::array<u32, 3>& vertices);

    const RecordSettings& settings;
    const Rdram& rdram;
    Cursor& cursor;
    Workload& workload;
    DrawCallAssembler& calls;
    RDP& rdp;

    // fromSegmented looks at four bits, hence 16 entries. setSegment does not check its index, so
    // callers must stay below 16.
    std::array<u32, 16> segments{};

    Stack<ModelView, 32> modelView;
    Stack<ProjectionLevel> projection;
    Matrix modelViewProj;
    // An inserted product takes the place of the one computed from the stacks, and forgetRecords
    // leaves it standing.
    bool modelViewProjChanged = false, modelViewProjInserted = false, projectionChanged = false;
    Matrix extWorldMatrix = identity;
    Groups modelViewGroups, projectionGroups;

    Stack<ViewportLevel> viewport;
    bool viewportChanged = false;
    // Two positive limits, then two negative ones; reset makes them 1, 1, -1, -1.
    std::array<s16, 4> clipRatios{};
    ViewportAlign viewportAlign;  // of those that the list loads
    FixedRect viewportArea, clipArea;

    // The top is out of date until pushGeometryMode copies the current mode into it.
    Stack<u32> savedGeometryModes;
    Stack<OtherMode> otherModes;
    // What the list chose for triangles. Textured rectangles bring their own tile and do not
    // change this.
    TextureState texture;
    u16 textureScaleS = 0, textureScaleT = 0;

    LightSet lights;
    std::array<Float3, 2> lookAt{};
    RSPFog fog{};
    // Raised by setters and by forgetRecords, so that a new workload gets its own records even if
    // the list sets nothing.
    bool lightsHavePoints = false, lightsChanged = false, lookAtChanged = true, fogChanged = true;

    u32 vertexColorBase = 0;
    std::array<PositionSource, 2> positionSources;  // of positions, and of how they move
    // From a slot to the vertex's index in the workload, or no_vertex. Filled by forgetRecords,
    // not by the constructor.
    std::array<u32, vertex_slots> vertexIndices;
    // Cleared with each workload, together with the indices above.
    std::bitset<vertex_slots> usedVertices;                    // some triangle has them
    std::array<std::array<u32, 2>, vertex_slots> vertexMoves;  // where modifyPositions has those that the list moved

    // The records of the workload that hold for the next vertices.
    u16 viewProjIndex = 0, worldIndex = 0, fogIndex = 0, lightIndex = 0, lookAtIndex = 0;
    u16 workloadLightIndex = 0;
    u8 vertexLightCount = 0;
};

}
