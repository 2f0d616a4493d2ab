// The console's rasteriser: its modes and colours, textures, and the rectangles and triangles that lists give it directly.
#pragma once

#include "renderer/record/gbi.h"
#include "renderer/record/rsp.h"
#include "renderer/record/workload.h"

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

// Moves a rectangle or a scissor to the edges of a picture that is wider than the console's.
struct RectAlign {
    u16 leftOrigin = no_origin, rightOrigin = no_origin;
    FixedRect offset{0, 0, 0, 0};
    // Only of a scissor.
    FixedRect bounds{std::numeric_limits<s32>::min(), std::numeric_limits<s32>::min(), std::numeric_limits<s32>::max(),
                     std::numeric_limits<s32>::max()};
};

// How a texture lies on a rectangle.
struct RectTexture {
    s16 s = 0, t = 0, dsdx = 0, dtdy = 0;
    bool flip = false;  // s runs down, t runs right
};

class RDP {
public:
    explicit RDP(State& state) : state(state) { reset(); }
    void reset();
    void resetExtended();
    void fill(DrawState& draw) const;

    // Modes and colours
    void setOtherMode(const OtherMode& mode);
    bool isBilinear() const { return otherMode.isBilinear(); }
    void setCombine(const Combiner& value);
    void setColor(Stack<Float4>& stack, DrawAttribute attribute, u32 color);
    void setPrimColor(u32 lodFraction, u32 minimumLevel, u32 color);
    void setFillColor(u32 color);
    void setPrimDepth(u16 z, u16 dz);
    void setConvert(const std::array<s32, 6>& coefficients);
    void setKey(u32 channel, u32 center, u32 scale);
    void setDrawFlags(u32 mask, u32 flags);

    struct PrimColor {
        Float4 color{};
        Float2 lod{};
    };
    Stack<Combiner> combine;
    Stack<PrimColor> primColor;
    Stack<Float4> envColor, fogColor, blendColor;
    Stack<u32> fillColor;
    Stack<Scissor> scissor;

    // Rectangles
    void setScissor(u8 mode, const FixedRect& rect) { setScissorAligned(mode, rect, scissorAlign); }
    void setScissorAligned(u8 mode, const FixedRect& rect, const RectAlign& align);
    void fillRect(const FixedRect& rect) { fillRectAligned(rect, rectAlign); }
    void fillRectAligned(FixedRect rect, const RectAlign& align);
    void texRect(const FixedRect& rect, u8 tile, const RectTexture& texture) { texRectAligned(rect, tile, texture, rectAlign); }
    void texRectAligned(FixedRect rect, u8 tile, RectTexture texture, const RectAlign& align);
    RectAlign rectAlign, scissorAlign;
    u8 rectFlags = 0;
    s32 originOffset(u16 origin) const;  // by how many quarter pixels an anchor moves

    // Triangles
    void decodeTriangle(Cursor& cursor);

    // Images and tiles
    void setColorImage(const Image& image);
    void setDepthImage(u32 address);
    void setTextureImage(const Image& image);
    void setTile(u8 tile, const TileDescriptor& descriptor);  // keeps its size
    void setTileSize(u8 tile, u16 uls, u16 ult, u16 lrs, u16 lrt);
    void setTileTextureHash(u8 tile, u64 hash);  // 0: it has that of its content again
    void load(LoadOperation::Type type, u8 tile, u16 uls, u16 ult, u16 lrs, u16 lrt);
    Image colorImage, textureImage;
    u32 depthImage = 0;
    std::array<TileDescriptor, 8> tiles{};
    std::array<u64, 8> tileTextureHashes{};

private:
    FixedRect anchor(const FixedRect& rect, const RectAlign& align) const;
    void drawRect(const FixedRect& rect, const RectTexture& texture, const RectAlign& align);
    void warnOfSizes(const LoadOperation& load, u8 tile) const;

    State& state;
    OtherMode otherMode;
    Float2 primDepth{};
    std::array<s32, 6> convert{};
    Float3 keyCenter{}, keyScale{};
    u32 drawFlags = 0;
};

}
