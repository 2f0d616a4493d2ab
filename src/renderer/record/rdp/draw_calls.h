// How the state of the console's processors becomes draw calls: geometry of one kind and with one state shares a call.
#pragma once

#include "renderer/record/framebuffers/framebuffer_pairs.h"
#include "renderer/record/lists/cursor.h"
#include "renderer/record/settings.h"

namespace Vantor {

// Says which attribute a command changed. The inspector names them by these numbers.
enum class DrawAttribute : u32 {
    Zero = 0,
    UID = 1,
    Tris = 2,
    Scissor = 5,
    Combine = 7,
    Texture = 8,
    OtherMode = 9,
    GeometryMode = 11,
    PrimColor = 12,
    EnvColor = 13,
    FogColor = 14,
    FillColor = 15,
    BlendColor = 16,
    Lights = 18,
    ColorDepthImage = 21,
    PrimDepth = 22,
    Convert = 23,
    Key = 24,
    ObjRenderMode = 25,
    Extended = 26,
    ExtendedRdpFlags = 27
};
const char* drawAttributeName(u32 attribute);

// What commands have set, and the next geometry is drawn with.
struct DrawSetup : DrawState {
    Image colorImage, textureImage;
    u32 depthImage = 0;
    std::array<TileDescriptor, 8> tiles{};
    std::array<u64, 8> tileTextureHashes{};  // 0 for a tile that has the name of its content
};

// A triangle that the rasteriser got as it is.
struct RawTriangle {
    std::array<Float4, 3> positions{}, colors{};
    std::array<Float2, 3> texcoords{};
};

struct RectTexcoords {
    Float2 upperLeft, upperRight, lowerLeft, lowerRight;
    TexcoordRange visible;
};

class DrawCallAssembler {
public:
    DrawCallAssembler(const RecordSettings& settings, Cursor& cursor, Workload& workload, FramebufferManager& framebuffers,
                      PairTracker& pairs)
        : settings(settings), cursor(cursor), workload(workload), framebuffers(framebuffers), pairs(pairs)
    {}
    void startWorkload();

    const DrawSetup& setup() const { return current; }

    // The only way to write the setup, so no change can go unnoticed.
    DrawSetup& change(DrawAttribute attribute)
    {
        changes |= 1u << u32(attribute);
        return current;
    }
    void setTexture(const TextureState& texture);

    void addTriangle(Projection::Type type, u32 transformsIndex, const std::array<u32, 3>& vertices);
    void addTriangle(const RawTriangle& triangle);
    void addRectangle(const RectPlacement& placement, const RectTexcoords& texcoords);

    // Where the last triangle lies on the screen, and its viewport. The scissor cuts both.
    void addArea(const FixedRect& area);
    void addViewportArea(const FixedRect& area);

    void addLoad(const LoadOperation& load);
    void endPairBeforeReading(const LoadOperation::Source& source);

    // Marks the draw calls that show one background. A range that is not ended is dropped.
    void beginCallRange(u64 tag);
    void endCallRange();

    // Ends the pending call.
    void flush();

private:
    void beginGeometry(Projection::Type type, u32 transformsIndex);
    void updateDrawStatus();
    void addTile(u32 number);

    const RecordSettings& settings;
    Cursor& cursor;
    Workload& workload;
    FramebufferManager& framebuffers;
    PairTracker& pairs;

    DrawSetup current;
    u32 changes = 0;  // a bit for each attribute in which the setup differs from the call
    DrawCall call;
    u32 loadsTaken = 0;  // by draw calls
    CallRange callRange;
};

}
